/*
 * Gives DemoImporter two demos and an archive in a temporary folder, with an archive step that
 * always rejects and a pipeline that accepts every job. The demos must still start, and the
 * archive must be reported by name.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { DemoImporter } from './demo-importer.ts';

test('an archive that takes too long doesn’t hold back the demo beside it', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'tolvanex-importer-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  // The long name is 244 letters with its ending, so the file itself can be created, but its stem
  // must be cut for the video.
  const paths = ['match.dem', `${'x'.repeat(240)}.dem`, 'season.zip'].map((name) => join(folder, name));
  for (const path of paths) writeFileSync(path, '');
  const importer = new DemoImporter({
    libraryFolder: () => folder,
    importFolder: () => join(folder, 'unpacked'),
    pipeline: { enqueue: async () => true, queuedJobs: [] },
    importArchives: () => Promise.reject(new Error('Unzipping took too long')),
    // No date is found, which must not stop an import either.
    dateDemo: async () => null,
    now: Date.now,
    log: { debug: vi.fn(), info: vi.fn(), warn: vi.fn(), error: vi.fn() },
  });
  expect(await importer.import(paths)).toMatchObject({
    started: 2,
    archiveErrors: [{ archiveName: 'season.zip', message: 'Unzipping took too long' }],
    // The second leaves room for the endings of its other files.
    videoPaths: ['match_2d.mkv', `${'x'.repeat(120)}_2d.mkv`].map((name) => join(folder, name)),
  });
});
