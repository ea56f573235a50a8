/*
 * Checks which files a cancelled job leaves behind, with real files in a temporary folder. The
 * parser and the enricher are empty mocks, as the clean-up needs neither.
 */
import { mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import type { DemoJob } from '../../../../shared/records/demo-job.ts';
import { DemoStages } from './demo-stages.ts';

/**
 * In the order of the listing, because toEqual compares arrays by position.
 */
const match = ['match.demo.json.gz', 'match.json', 'match.mkv'];

test.each<{ name: string; job: Partial<DemoJob>; keepRawDemos?: boolean; left: string[] }>([
  { name: 'a download', job: {}, left: match },
  { name: 'a download, when demos are kept', job: {}, keepRawDemos: true, left: ['match.dem', ...match] },
  { name: 'another reading of a known demo', job: { standalone: true, refresh: true }, left: match },
  { name: "an import of the user's own file", job: { standalone: true, localDemo: true }, left: ['match.dem'] },
  {
    name: 'an import out of an archive',
    job: { standalone: true, localDemo: true, managedDemo: true },
    keepRawDemos: true,
    left: [],
  },
])('what is left of $name that is cancelled', async ({ job, keepRawDemos = false, left }) => {
  const folder = mkdtempSync(join(tmpdir(), 'tolvanex-stages-'));
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }));
  // The other demo belongs to no job and has to survive in every row.
  for (const file of ['match.dem', ...match, 'other.dem']) writeFileSync(join(folder, file), '');
  const stages = new DemoStages({
    finders: [],
    demosFolder: () => folder,
    keepRawDemos: () => keepRawDemos,
    povOf: vi.fn(),
    parse: vi.fn(),
    enricher: { enrich: vi.fn() },
  });
  // The row's fields come last and win. Without them this is a plain download, neither standalone
  // nor local, so the match's own files must stay.
  await stages.cleanUp({
    jobId: '1',
    videoPath: join(folder, 'match.mkv'),
    source: 'valve',
    sourceMatchId: '1',
    demoFilePath: join(folder, 'match.dem'),
    stage: 'parse',
    enqueuedAt: 0,
    ...job,
  });
  expect(readdirSync(folder)).toEqual([...left, 'other.dem']);
});
