/*
 * Runs the clean-up code against real files in the system's temporary folder and checks what is
 * left on disk. Each test makes its own files and registers their removal, so they go even when an
 * expectation fails. The pending saves pass through the real loader, which ties the rules for
 * reading a job to the rules for freeing its chunks.
 */
import { existsSync, mkdirSync, mkdtempSync, readdirSync, rmSync, utimesSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { stagingRootOf } from './chunk-snapshot.ts';
import { cleanUpSnapshots } from './clean-up.ts';
import { loadExtractionJobs } from './extraction-job.ts';
import { cleanUpTemporaryFiles } from './temporary-files.ts';

const silent = { debug() {}, info() {}, warn() {}, error() {} };

/**
 * Holds what the loader's schema asks for except `stagingDir`, which the test adds once its folder
 * exists.
 */
const job = {
  version: 1,
  id: 'a',
  createdAt: 1,
  attempts: 1,
  failures: 0,
  session: { gameStartTime: 1, gameEndTime: 2 },
  metadata: { id: 'a' },
  videoFolder: '',
  outputFile: '',
  targetDir: '',
};

// A version 2 job fails the schema and counts for nothing, so both clips go. In the last case the
// loader rejects, and nothing is removed.
test.each<{ name: string; pending: Record<string, object> | null; kept: string[] }>([
  { name: 'what a pending save needs stays', pending: { 'a.json': job }, kept: ['clip-1'] },
  { name: 'a save of a later version needs nothing', pending: { 'a.json': { ...job, version: 2 } }, kept: [] },
  { name: 'all stays while nobody can tell what is needed', pending: null, kept: ['clip-1', 'clip-2'] },
])('$name', async ({ pending, kept }) => {
  const folder = mkdtempSync(join(tmpdir(), 'tolvanex-clean-up-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const staging = stagingRootOf(folder);
  for (const name of ['clip-1', 'clip-2']) mkdirSync(join(staging, name), { recursive: true });
  const saves = join(folder, 'pending-saves');
  // A plain file in the folder's place makes the listing fail with an error other than "missing",
  // which would count as no saves at all.
  if (!pending) writeFileSync(saves, 'no folder any more');
  else mkdirSync(saves);
  for (const [name, content] of Object.entries(pending ?? {})) {
    writeFileSync(join(saves, name), JSON.stringify({ ...content, stagingDir: join(staging, 'clip-1') }));
  }
  await cleanUpSnapshots([folder], () => loadExtractionJobs(saves), silent);
  // With nothing to keep, the staging folder itself is removed, and listing it would throw.
  expect(readdirSync(folder).includes('tolvanex-staging') ? readdirSync(staging) : []).toEqual(kept);
});

test('a list of the pending saves leaves alone what is being written', async () => {
  const saves = mkdtempSync(join(tmpdir(), 'tolvanex-saves-'));
  onTestFinished(() => rmSync(saves, { recursive: true }));
  for (const name of ['a.json.tmp', 'b.json.tmp']) writeFileSync(join(saves, name), '{');
  // Only the first file is made old; the second keeps its fresh time and so passes for a write
  // under way.
  utimesSync(join(saves, 'a.json.tmp'), 1, 1);
  expect(await loadExtractionJobs(saves)).toEqual([]);
  expect(readdirSync(saves)).toEqual(['b.json.tmp']);
});

test('what a save has left goes, what another process still writes stays', async () => {
  // The digits after 1767000000000 are a process id: 99999999 for one that isn't running, and the
  // parent of this process for one that is.
  const numbers = { left: '1', ofDeadProcess: '176700000000099999999', ofLiving: `1767000000000${process.ppid}` };
  const paths = Object.values(numbers).map((number) => join(tmpdir(), `temp_video_${number}.mp4`));
  for (const path of paths) writeFileSync(path, '');
  onTestFinished(() => rmSync(paths[2]!, { force: true }));
  await cleanUpTemporaryFiles(silent);
  expect(paths.map((path) => existsSync(path))).toEqual([false, false, true]);
});
