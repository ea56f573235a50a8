/*
 * Checks the reconciliation at three levels: pairing live events with timeline events, picking the
 * right match from a timeline, and completing an events file on disk. The first two run on small
 * tables of cases with times in seconds. The last one writes a pretend timeline and a sidecar into
 * a temporary folder and reads back the result.
 */
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { MatchScript } from '../../../../../test/pretend/match-script.ts';
import { writeTimeline } from '../../../../../test/pretend/timeline.ts';
import type { MatchEvent } from '../../../../shared/records/match-event.ts';
import { reconcileEvents } from './reconcile-events.ts';
import { reconcileWithSteam } from './reconcile-with-steam.ts';
import { pickTimelineMatch } from './timeline-match.ts';

/**
 * Takes seconds and stores ms. The details are the same for every kill, so cases differ just by
 * time, player and round.
 */
const kill = (second: number, playerName = 'Zoë', round = 1): MatchEvent => {
  const details = { weapon: 'unknown', isHeadshot: false, roundKillCount: 1 };
  return { type: 'kill', timestamp: second * 1000, round, playerName, ...details };
};
const death = (second: number): MatchEvent => ({
  type: 'death',
  timestamp: second * 1000,
  round: 1,
  playerName: 'Zoë',
});

// The match runs from 0 to 100 s. The last case keeps a kill at 129 s but drops those at -31 s and
// 131 s, so it holds only for a margin of at least 29 s and less than 31 s.
test.each<{ name: string; live: MatchEvent[]; timeline: MatchEvent[]; added: MatchEvent[] }>([
  { name: 'a kill noted a little later is the same', live: [kill(10)], timeline: [kill(12)], added: [] },
  { name: 'a kill of another player is new', live: [kill(10)], timeline: [kill(10, 'Ana')], added: [kill(10, 'Ana')] },
  {
    name: 'a kill of another round is new',
    live: [kill(10)],
    timeline: [kill(10, 'Zoë', 2)],
    added: [kill(10, 'Zoë', 2)],
  },
  { name: 'a late note takes what is left', live: [kill(10), kill(30)], timeline: [kill(11), kill(50)], added: [] },
  { name: 'the nearest pair comes first', live: [kill(10), kill(12)], timeline: [kill(12), kill(13)], added: [] },
  {
    name: 'a kill after the own death is added',
    live: [kill(10), death(20)],
    timeline: [kill(10), death(20), kill(25)],
    added: [kill(25)],
  },
  {
    name: 'nothing from before or after the match',
    live: [],
    timeline: [kill(-31), kill(131), kill(129)],
    added: [kill(129)],
  },
])('$name', ({ live, timeline, added }) => {
  const { events, counts } = reconcileEvents(live, timeline, { startMs: 0, endMs: 100_000 });
  // The live events must all survive, with the added ones sorted in among them by time.
  expect(events).toEqual([...live, ...added].toSorted((a, b) => a.timestamp - b.timestamp));
  expect(counts.addedEvents).toBe(added.length);
});

// The match sought lasts from 30 to 100 s. In the first case the windows overlap it by 20 and 60
// s, so the second wins. In the next case both cover all 70 s, and the window of 90 s is preferred
// to the one of 500 s. The last case has no overlap at all.
test.each([
  {
    name: 'the one that overlaps most',
    matches: [
      [0, 50],
      [40, 100],
    ],
    picked: 1,
  },
  {
    name: 'the closer one of two that both cover it',
    matches: [
      [0, 500],
      [20, 110],
    ],
    picked: 1,
  },
  { name: 'none of another time', matches: [[200, 300]], picked: undefined },
])('of the matches on a timeline it is $name', ({ matches, picked }) => {
  const windows = matches.map(([startEpochS = 0, endEpochS = 0]) => ({ map: 'de_nuke', startEpochS, endEpochS }));
  // Puts a window on another map in front. In the last case it spans 30 to 300 s and covers the
  // whole match, so nothing but its map rules it out. The sought map is in capitals to show that
  // case doesn't matter.
  const found = pickTimelineMatch([{ ...windows[0]!, map: 'de_mirage', startEpochS: 30 }, ...windows], {
    map: 'DE_NUKE',
    startMs: 30_000,
    endMs: 100_000,
  });
  // Compares by identity: the picker has to return the very object it was given.
  expect(found).toBe(picked === undefined ? undefined : windows[picked]);
});

test("the file of a match's events is completed from Steam's own notes", async () => {
  const folder = await mkdtemp(join(tmpdir(), "tolvanex-Bob's "));
  // Registered right after the folder is made, so it is removed even when a later step fails.
  onTestFinished(() => rm(folder, { recursive: true }));
  const startMs = Date.UTC(2026, 0, 31, 18);
  const match = new MatchScript({ startMs }).freezeTime().wait(20).kill('Ana').wait(5).death('Bo').wait(5).explode();
  writeTimeline(folder, startMs, [match.wait(60).menu()]);
  const eventsPath = join(folder, 'events.json');
  // The only event known live is the kill. It carries the same name as povPlayerName in the file,
  // which lets the timeline's kill pair with it.
  const live = [{ ...kill(0), timestamp: startMs + 20_500 }];
  await writeFile(eventsPath, JSON.stringify({ events: live, matchContext: { povPlayerName: 'Zoë' } }));

  // The video folder sits two levels below the temporary folder, where the timeline was written,
  // so the code under test finds its way back there.
  const job = {
    videoFolder: join(folder, 'video', 'bg_730_20260131_180000'),
    session: { gameStartTime: startMs, gameEndTime: startMs + 90_000 },
    metadata: { id: 'a', mapName: 'de_mirage', ctScore: 1, tScore: 0, timestamp: startMs + 90_000 },
  };
  await reconcileWithSteam(eventsPath, job, { now: () => 7, log: { debug() {}, info() {}, warn() {}, error() {} } });
  const { events, eventReconciliation } = JSON.parse(await readFile(eventsPath, 'utf8'));
  expect(events.map(({ type }: MatchEvent) => type)).toEqual(['kill', 'death', 'bombExplode']);
  // Of the three timeline events the kill is matched, which leaves 3 - 1 = 2 added. The
  // reconciledAt of 7 comes from the pretend clock.
  expect(eventReconciliation).toEqual({
    source: 'steamTimeline',
    reconciledAt: 7,
    sourceEvents: 3,
    matchedEvents: 1,
    addedEvents: 2,
    addedByType: { death: 1, bombExplode: 1 },
  });
});
