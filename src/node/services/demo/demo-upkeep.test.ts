/*
 * Runs tidyDemoMatches on one sidecar in a temporary folder and checks what it leaves on disk. The
 * tidy helper stores the sidecar, derives the library video from it, runs the upkeep and reads the
 * file back. Feeding its result in again shows that a second start finds nothing left to do. The
 * match data is made once and shared, while the folder and the mock calls start fresh for each
 * test.
 */
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { playMatch } from '../../../../test/pretend/match-maker/play-match.ts';
import { artifactOf } from '../../../../test/pretend/match-maker/to-artifact.ts';
import { sidecarOf } from '../../../../test/pretend/match-maker/to-sidecar.ts';
import { snapshotOf as exactSnapshot } from '../../../../test/pretend/match-maker/to-snapshot.ts';
import type { ArtifactSummary } from '../../../shared/records/artifact.ts';
import type { DemoSync } from '../../../shared/records/demo-snapshot.ts';
import type { Sidecar } from '../../../shared/records/sidecar.ts';
import { libraryVideoOf } from '../library/matches/library-video.ts';
import { tidyDemoMatches } from './demo-upkeep.ts';

const clock = { startMs: Date.UTC(2026, 0, 5, 18) };
/**
 * Summary, sidecar and snapshot all come from this one match, so their events and players fit
 * together.
 */
const played = playMatch({ rounds: 4 });
const summary = artifactOf(played, { clouds: false }) as ArtifactSummary;
const me = summary.players[0]!.steamId;
const sidecar = sidecarOf(played, clock);
const demo = exactSnapshot(played, clock, 'match.demo.json.gz');
const log = { debug: vi.fn(), info: vi.fn(), warn: vi.fn(), error: vi.fn() };
const reparse = vi.fn(async () => {});
const readSummary = vi.fn(async () => summary);

let folder: string;
beforeEach(async () => {
  vi.clearAllMocks();
  folder = await mkdtemp(join(tmpdir(), 'tolvanex-upkeep-'));
});
afterEach(() => rm(folder, { recursive: true }));

async function tidy(stored: Sidecar, knownPlayers: string[] = [], atRest = async () => {}) {
  await writeFile(join(folder, 'match.json'), JSON.stringify(stored));
  const video = libraryVideoOf({ path: join(folder, 'match.mkv'), name: 'match.mkv', size: 1, created: 1 }, stored);
  const changed = await tidyDemoMatches({
    matches: async () => [video],
    readSummary,
    knownPlayers: async () => knownPlayers,
    reparse,
    atRest,
    log,
  });
  // The upkeep turns the error of a single match into a warning, so without this check a crash
  // would look like "nothing changed".
  expect(log.warn).not.toHaveBeenCalled();
  return { changed, after: JSON.parse(await readFile(join(folder, 'match.json'), 'utf8')) as Sidecar };
}

/**
 * Version 2 is one behind the version 3 that the tests expect afterwards. The change comes last,
 * so it can override any field of the sync.
 */
const oldSync = (change: Partial<DemoSync>): Sidecar => ({
  ...sidecar,
  demo: { ...demo, sync: { ...demo.sync!, syncVersion: 2, ...change } },
});
/**
 * The errors are above zero, so the sync doesn't count as synthetic. With 0 paired events, any
 * rebuilt sync pairs at least as many and wins.
 */
const quality = { grade: 'good', pairedEvents: 0, medianAbsMs: 30, p95AbsMs: 90 } as const;

// The second case claims 999 paired events, more than the rebuilt sync reaches, so only its
// version moves on. The third keeps the quality of the exact snapshot and comes out marked as
// synthetic.
test.each([
  { name: 'is built anew', stored: oldSync({ quality }), rebuilt: true, synthetic: undefined },
  {
    name: 'stays when it paired more',
    stored: oldSync({ quality: { ...quality, pairedEvents: 999 } }),
    rebuilt: false,
  },
  { name: 'without any error was made up', stored: oldSync({}), rebuilt: false, synthetic: true },
])('an old sync $name', async ({ stored, rebuilt, synthetic }) => {
  const { changed, after } = await tidy(stored);
  expect(changed).toBe(true);
  expect(after.demo!.sync).toMatchObject({ syncVersion: 3 });
  expect(after.demo!.sync!.synthetic).toBe(synthetic);
  // A count strictly between 0 and 999 is neither of the numbers planted above: it was either
  // rebuilt or belongs to the exact snapshot.
  expect(after.demo!.sync!.quality.pairedEvents > 0 && after.demo!.sync!.quality.pairedEvents < 999).toBe(
    rebuilt || synthetic === true,
  );
  expect(await tidy(after)).toMatchObject({ changed: false });
});

test('a live match lets old matches wait', async () => {
  const rest = Promise.withResolvers<void>();
  const isAsked = Promise.withResolvers<void>();
  const stored = oldSync({ quality });
  const tidied = tidy(stored, [], () => {
    isAsked.resolve();
    return rest.promise;
  });
  // Once the upkeep has asked for rest it hangs on the open promise, so the artifact must still be
  // unread here.
  await isAsked.promise;
  expect(readSummary).not.toHaveBeenCalled();
  rest.resolve();
  expect(await tidied).toMatchObject({ changed: true });
});

test('an import shows the eyes of the user, once the app knows them', async () => {
  const imported: Sidecar = {
    ...sidecar,
    demoOnly: true,
    matchContext: undefined,
    demo: { ...demo, povSteamId: undefined },
  };
  // Nobody called "somebody" plays in the demo, so there is no one to follow and nothing is
  // written.
  expect(await tidy(imported, ['somebody'])).toMatchObject({ changed: false });
  const { after } = await tidy(imported, ['somebody', me]);
  expect(after).toMatchObject({ matchContext: { povPlayerSteamId: me }, demo: { povSteamId: me } });
  // Once over both runs: the first changed nothing and so asked for no reading.
  expect(reparse).toHaveBeenCalledExactlyOnceWith(join(folder, 'match.mkv'));
  expect(await tidy(after, [me])).toMatchObject({ changed: false });
});
