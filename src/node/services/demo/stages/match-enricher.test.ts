/*
 * Follows an imported demo that turns out to belong to a recording in the library, with real files
 * in a temporary folder and pretend surroundings. The demo has to be parsed again for the right
 * player before anything of the recording changes. The first run fails in that parse and must
 * leave no trace, and the second one goes through with the same job.
 */
import { mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { playMatch } from '../../../../../test/pretend/match-maker/play-match.ts';
import { artifactOf } from '../../../../../test/pretend/match-maker/to-artifact.ts';
import { sidecarOf } from '../../../../../test/pretend/match-maker/to-sidecar.ts';
import type { ArtifactSummary } from '../../../../shared/records/artifact.ts';
import type { DemoJob } from '../../../../shared/records/demo-job.ts';
import type { Sidecar } from '../../../../shared/records/sidecar.ts';
import { createAppEvents } from '../../../app-events.ts';
import { libraryVideoOf } from '../../library/matches/library-video.ts';
import { MatchEnricher } from './match-enricher.ts';

const played = playMatch({ rounds: 4 });
/**
 * The artifact reader answers the bomb apart from the summary, so the fixture is split the same
 * way.
 */
const { bomb = [], ...summary } = artifactOf(played, { clouds: false }) as ArtifactSummary;
const [me, secondAccount] = played.players.map(({ steamId }) => steamId) as [string, string];
const sidecar = sidecarOf(played, { startMs: Date.UTC(2026, 0, 5, 18) });

let folder: string;
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'tolvanex-enricher-'));
  await writeFile(join(folder, 'match.json'), JSON.stringify(sidecar));
  // The content doesn't matter because the reader is a mock, but the file has to exist to be moved
  // to the recording.
  await writeFile(join(folder, 'drop_2d.demo.json.gz'), 'artifact');
});
afterEach(() => rm(folder, { recursive: true }));

test('a live match can stop a link until the moment that it changes the recording', async () => {
  const video = { path: join(folder, 'match.mkv'), name: 'match.mkv', size: 1, created: 1 };
  const parse = vi.fn();
  const enricher = new MatchEnricher({
    recordings: async () => [libraryVideoOf(video, sidecar)],
    // The second account is named first and is also the one the demo was parsed for, while the
    // recording shows the other. That mismatch calls for the second parse.
    knownPlayers: async () => [secondAccount, me],
    povOf: async () => secondAccount,
    parse,
    artifacts: { query: vi.fn(async () => ({ summary, bomb })) as never },
    silentTimelines: { make: vi.fn() },
    appEvents: createAppEvents(),
    now: () => 0,
    log: { debug: vi.fn(), info: vi.fn(), warn: vi.fn(), error: vi.fn() },
  });
  const job: DemoJob = {
    jobId: '1',
    videoPath: join(folder, 'drop_2d.mkv'),
    source: 'manual',
    sourceMatchId: 'local-drop.dem',
    demoFilePath: '/drop.dem',
    localDemo: true,
    standalone: true,
    autoLink: true,
    stage: 'enrich',
    enqueuedAt: 0,
  };
  const onCommit = vi.fn();
  const context = { signal: new AbortController().signal, onProgress() {}, onCommit };

  // It was the other account that played, so the demo is read once more: that takes its time.
  parse.mockRejectedValueOnce(new Error('stopped'));
  // Only the first call of the mock rejects, so the next run gets past it.
  await expect(enricher.enrich(job, context)).rejects.toThrow('stopped');
  expect(onCommit).not.toHaveBeenCalled();
  // Nothing was written before the failure, which is what makes a second run possible.
  expect(JSON.parse(await readFile(join(folder, 'match.json'), 'utf8'))).toEqual(sidecar);

  expect(await enricher.enrich(job, context)).toBe(true);
  expect(onCommit).toHaveBeenCalledTimes(1);
  // The second parse is for the player of the recording, and can still be aborted through the
  // job's signal.
  expect(parse).toHaveBeenLastCalledWith(expect.objectContaining({ povSteamId: me }), context.signal);
  const linked = JSON.parse(await readFile(join(folder, 'match.json'), 'utf8')) as Sidecar;
  expect(linked.demo).toMatchObject({ povSteamId: me, localDemoPath: '/drop.dem' });
  // The artifact bears the recording's name now and nothing is left under the import's. No video
  // or sidecar was made for it either; match.mkv itself was never written.
  expect(await readdir(folder)).toEqual(['match.demo.json.gz', 'match.json']);
});
