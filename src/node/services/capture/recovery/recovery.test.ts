/*
 * Checks recovery from the reading of Steam's timelines up to the choice of missed matches. Most
 * of the earlier tests feed plain functions with small windows and clips, in seconds that can be
 * worked out by hand; the later ones run MissedMatchRecovery, partly against timelines written
 * into a temporary folder. They get their instance from createRecovery and replace just the needs
 * that matter to them.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import { expect, onTestFinished, test, vi } from 'vitest';
import { MatchScript } from '../../../../../test/pretend/match-script.ts';
import { writeTimeline } from '../../../../../test/pretend/timeline.ts';
import { createAppEvents } from '../../../app-events.ts';
import { createAppLog } from '../../logging/app-log.ts';
import type { RecordingClip } from '../recording/recording-clips.ts';
import { clipsCovering } from '../recording/covering-clips.ts';
import type { EndedMatch, MatchSaver } from '../save/match-saver.ts';
import { MissedMatchRecovery } from './missed-match-recovery.ts';
import { overlapFraction, pickRecoveryCandidates, recoveryDefaults, type SavedWindow } from './pick-candidates.ts';
import { planSegments } from './plan-segments.ts';
import { type MatchWindow, mergeMatchWindows, readSteamTimelines, type TimelineEntry } from './steam-timelines.ts';
import { eventsFromTimeline } from './timeline-events.ts';

type Moment = { atS: number } & Partial<TimelineEntry>;

const event = ({ atS, ...entry }: Moment) => ({
  epochMs: atS * 1000,
  entry: { type: 'event' as const, time: atS * 1000, ...entry },
});
const round = (atS: number, number: number) => event({ atS, title: `Start of round ${number}` });

/**
 * The match that many cases start from: 2000 seconds long, in an allowed mode and with a second
 * round, so that it counts as scored. A case changes the properties it is about.
 */
const window = (changes: Partial<MatchWindow> = {}): MatchWindow => ({
  map: 'de_mirage',
  mode: 'competitive',
  startEpochS: 1000,
  endEpochS: 3000,
  events: [round(1000, 1), round(1100, 2)],
  ...changes,
});

const range = (from: number, to: number) => Array.from({ length: to - from + 1 }, (_, i) => from + i);

/**
 * A recording of 3-second chunks, numbered from 1 after its start. clip(90, range(1, 5)) covers
 * seconds 90 to 105, and its dir, '90', lets a test recognise it.
 */
function clip(startEpochS: number, chunkNumbers: number[]): RecordingClip {
  const [first = 1, last = 1] = [chunkNumbers[0], chunkNumbers.at(-1)];
  return {
    dir: String(startEpochS),
    name: '',
    appId: 730,
    startEpochS,
    clock: { startEpochMs: startEpochS * 1000, chunkMs: 3000, folderEpochMs: 0, phase: { appliedS: 0 } },
    chunkSeconds: 3,
    chunkNumbers,
    coverStartS: startEpochS + (first - 1) * 3,
    coverEndS: startEpochS + last * 3,
  };
}

test('Steam’s timelines are read, what is damaged left out', async () => {
  const root = mkdtempSync(join(tmpdir(), 'tolvanex-timelines-'));
  onTestFinished(() => rmSync(root, { recursive: true }));
  // There is no timelines folder yet, which must give an empty list and not an error.
  expect(await readSteamTimelines(root)).toEqual([]);
  mkdirSync(join(root, 'timelines'));
  const write = (name: string, content: unknown) =>
    writeFileSync(join(root, 'timelines', name), typeof content === 'string' ? content : JSON.stringify(content));
  const tags = [
    { group: 'Map', name: 'Dust II', icon: 'map_icon_de_dust2' },
    { group: 'Mode', name: 'Wingman', icon: '' },
  ];
  write('timeline_73020260131_180000.json', {
    daterecorded: '1000',
    entries: [
      { type: 'event', time: '40000', title: 'late' },
      { type: 'phase', time: '10000', duration: '20000', tags },
      { type: 'event', time: '5000', title: 'early' },
      { type: 'event', time: '4999', title: 'of another match' },
      { type: 'phase', time: '0', tags: [{ group: 'Map', name: 'Old  Town', icon: 'x' }] },
      { type: 'phase', time: '0', tags: [{ group: 'Mode', name: 'Menu' }] },
      { type: 'note' },
    ],
  });
  write('timeline_73020260131_190000.json', '{"daterecorded": 5');
  write('timeline_73020260131_200000.json', { daterecorded: 0, entries: [{ type: 'phase', time: '0', tags }] });
  // Its name begins with another number than the 730 that the other files carry, so it is left out
  // although its content would do.
  write('timeline_1020260131_180000.json', { daterecorded: 1, entries: [{ type: 'phase', time: '0', tags }] });
  const found = await readSteamTimelines(root);
  // The moment 5 seconds before the second phase belongs to both stretches, the one a millisecond
  // earlier just to the first. The moment 10 seconds after the second phase still counts for it.
  expect(found.map(({ events, ...rest }) => ({ ...rest, events: events.map(({ entry }) => entry.title) }))).toEqual([
    { map: 'old_town', mode: 'unknown', startEpochS: 1000, endEpochS: 1000, events: ['of another match', 'early'] },
    { map: 'de_dust2', mode: 'wingman', startEpochS: 1010, endEpochS: 1030, events: ['early', 'late'] },
  ]);
});

test.each([
  { name: 'after 15 minutes', second: { startEpochS: 3900, events: [round(3900, 7)] }, merged: 1 },
  { name: 'after 20 minutes', second: { startEpochS: 4200, events: [round(4200, 7)] }, merged: 2 },
  { name: 'without a round', second: { startEpochS: 3900, events: [] }, merged: 1 },
  { name: 'from round 1', second: { startEpochS: 3900 }, merged: 2 },
  { name: 'on another map', second: { startEpochS: 3900, map: 'de_nuke', events: [] }, merged: 2 },
])('a second stretch $name', ({ second, merged }) => {
  const first = window();
  // The first stretch ends at 3000, so a start at 3900 leaves a gap of 900 seconds and one at 4200
  // a gap of 1200. Unless a case replaces the events, the second stretch begins with round 1 and
  // thus is a new match.
  const result = mergeMatchWindows([first, window({ endEpochS: 5000, ...second })]);
  expect(result).toHaveLength(merged);
  expect(result[0]?.endEpochS).toBe(merged === 1 ? 5000 : 3000);
  expect(first.events).toHaveLength(2);
});

test('a missing chunk parts a plan, and its time is missing', () => {
  // Found are chunks 2 to 10 and 12 to 20, 54 of the 72 seconds. Missing are the 3 of chunk 11 and
  // the 15 after second 60; the other recording begins at 90, after the window.
  const plan = planSegments([clip(0, [...range(1, 10), ...range(12, 20)]), clip(90, range(1, 5))], 3, 75);
  expect(plan.segments).toMatchObject([
    { firstChunk: 2, lastChunk: 10, wallStartS: 3, wallEndS: 30 },
    { firstChunk: 12, lastChunk: 20, wallStartS: 33, wallEndS: 60 },
  ]);
  expect(plan.missingSeconds).toBe(18);
});

test.each<{
  name: string;
  match?: Partial<MatchWindow>;
  saved?: SavedWindow[];
  deleted?: SavedWindow[];
  reason?: string;
}>([
  { name: 'a match nobody saved' },
  { name: 'deathmatch', match: { mode: 'deathmatch' }, reason: 'excluded-mode' },
  { name: 'left in round 1', match: { events: [round(1000, 1)] }, reason: 'scoreless' },
  {
    name: 'left in round 1 with a score',
    match: { events: [round(1000, 1), event({ atS: 1500, title: 'Won 1 - 0' })] },
  },
  { name: 'a short one', match: { endEpochS: 1299 }, reason: 'too-short' },
  { name: 'one that has just ended', match: { endEpochS: 9701 }, reason: 'ended-recently' },
  {
    name: 'a deleted one',
    saved: [{ startS: 0, endS: 9 }],
    deleted: [{ startS: 900, endS: 2000 }],
    reason: 'user-deleted',
  },
  {
    name: 'a saved one',
    saved: [
      { startS: 1000, endS: 1600 },
      { startS: 1500, endS: 2100 },
    ],
    reason: 'already-extracted',
  },
  { name: 'one saved for a small part', saved: [{ startS: 1000, endS: 1900 }] },
  { name: 'one that Steam has deleted mostly', match: { startEpochS: 0, endEpochS: 2400 }, reason: 'footage-gone' },
])('recovery of $name', ({ match, saved = [], deleted, reason }) => {
  // The footage runs from 1000 to 10000. For the match from 0 to 2400 the plan spans 2425 seconds
  // and finds 1416, a share of 0.58, below the 0.6 it needs.
  const clips = [clip(1000, range(1, 3000))];
  // Now is second 10000, so with a grace of 300 an end at 9701 is one second too recent. Other
  // cases are close too: an end at 1299 gives 299 of 300 seconds, the deleted window covers
  // exactly 0.5 of the match, the two saved ones together 0.55, and the small part 0.45.
  const options = { ...recoveryDefaults, nowMs: 10_000_000, deletedWindows: deleted };
  const { candidates, skipped } = pickRecoveryCandidates(clips, [window(match)], saved, options);
  expect(skipped.map((one) => one.reason)).toEqual(reason ? [reason] : []);
  expect(candidates).toHaveLength(reason ? 0 : 1);
});

test('saved windows that overlap each other count once', () => {
  const saved = [
    { startS: 900, endS: 2000 },
    { startS: 1000, endS: 1500 },
    { startS: 2500, endS: 9000 },
  ];
  // The first window gives 1000 to 2000, the second lies within it and adds nothing, the third
  // gives 2500 to 3000: 1500 of 2000 seconds.
  expect(overlapFraction(window(), saved)).toBe(0.75);
});

// A name with an "and" in it must stay one kill, while a list of three names becomes three. Each
// kill from the second on is followed by a multi-kill with the count so far.
test.each<{ name: string; entry: Partial<TimelineEntry>; events: object[]; skipped?: string[] }>([
  {
    name: 'one kill',
    entry: { title: 'You killed Tom and Jerry', description: 'with the AK-47', icon: 'steam_HeadShot' },
    events: [{ type: 'kill', playerName: 'Zoë', weapon: 'AK-47', isHeadshot: true, roundKillCount: 1 }],
  },
  {
    name: 'three kills',
    entry: { title: 'You killed three players', description: 'You killed Ana, Bo and Cy with the M4A4' },
    events: [
      { type: 'kill', weapon: 'M4A4', isHeadshot: false, roundKillCount: 1 },
      { type: 'kill', roundKillCount: 2 },
      { type: 'multiKill', killCount: 2 },
      { type: 'kill', roundKillCount: 3 },
      { type: 'multiKill', playerName: 'Zoë', killCount: 3, weapon: 'M4A4' },
    ],
  },
  { name: 'a death', entry: { title: 'You were killed by Ana' }, events: [{ type: 'death', playerName: 'Zoë' }] },
  { name: 'an assist', entry: { title: 'You assisted Bo' }, events: [{ type: 'assist', playerName: 'Zoë' }] },
  { name: 'a plant', entry: { title: 'Ana planted the bomb' }, events: [{ type: 'bombPlant' }] },
  { name: 'a defusal', entry: { title: 'bomb defused by Bo' }, events: [{ type: 'bombDefuse' }] },
  { name: 'an explosion', entry: { title: 'The bomb exploded' }, events: [{ type: 'bombExplode' }] },
  { name: 'anything else', entry: { title: 'You found a key' }, events: [], skipped: ['You found a key'] },
])('$name in Steam’s timeline', ({ entry, events, skipped = [] }) => {
  const match = window({ events: [round(1000, 4), event({ atS: 1012.4, ...entry })] });
  // The shift of 5 ms shows that timestamps come from the callback: 1012.4 seconds become
  // 1_012_405, while the round time is given as 12 whole seconds.
  const converted = eventsFromTimeline(match, (ms) => ms + 5, 'Zoë');
  expect(converted.events).toMatchObject([
    { type: 'roundStart', timestamp: 1_000_005, round: 4, roundTimeSeconds: 0 },
    ...events.map((one) => ({ ...one, timestamp: 1_012_405, round: 4, roundTimeSeconds: 12 })),
  ]);
  expect(converted.skipped).toEqual(skipped);
  // A moment that the callback has no place for gives no event, not even the start of the round.
  expect(eventsFromTimeline(match, () => null, 'Zoë').events).toEqual([]);
});

test.each([
  { name: 'one recording', clips: [clip(0, range(1, 100))], expected: ['0'] },
  { name: 'the recorder began anew', clips: [clip(150, range(1, 50)), clip(0, range(1, 40))], expected: ['0', '150'] },
  { name: 'two recordings of the same time', clips: [clip(0, range(1, 100)), clip(30, range(1, 60))], expected: ['0'] },
  { name: 'a moment of another one', clips: [clip(0, range(1, 80)), clip(241, range(1, 3))], expected: ['0'] },
])('clips that cover a match: $name', ({ clips, expected }) => {
  // The match lasts from second 60 to 300. Recordings from 0 to 120 and from 150 to 300 are both
  // needed; one from 30 to 210 adds nothing to one that covers it all, and 9 seconds from 241 on
  // are too few to add.
  expect(clipsCovering(clips, 60_000, 300_000).map(({ dir }) => dir)).toEqual(expected);
});

type Needs = ConstructorParameters<typeof MissedMatchRecovery>[0];

function createRecovery(needs: Pick<Needs, 'recordingRoots'> & Partial<Needs>) {
  // Unless a test says otherwise, nothing is being saved, played or skipped. The pretend saver has
  // no save(), so a pass must not get as far as saving a match.
  const recovery = new MissedMatchRecovery({
    saver: { inFlight: { settled: () => true, count: () => 0 }, pendingJobs: () => [] } as unknown as MatchSaver,
    isLibraryThere: () => Promise.resolve(true),
    playerAccount: () => Promise.resolve(null),
    matchFolders: () => [],
    skippedWindows: () => Promise.resolve([]),
    eventsFolder: join(tmpdir(), 'none'),
    isInLiveMatch: () => false,
    appEvents: createAppEvents(),
    now: Date.now,
    log: createAppLog({ now: Date.now, lowest: 'error', sinks: [] }),
    ...needs,
  });
  // Clears a timer that a pass may have set for a later try, so that it doesn't fire after its
  // test.
  onTestFinished(() => recovery.shutdown());
  return recovery;
}

test.each([
  { name: 'opened in round 2', round: 2, startS: 0, isWhole: true },
  { name: 'opened in round 2, its beginning saved before', round: 2, savedS: 100, startS: 100 },
  { name: 'opened in time', round: 1, startS: 125 },
])(
  'the times of a match for an app $name and away at its end',
  async ({ round: firstRound, savedS, startS, isWhole }) => {
    const root = mkdtempSync(join(tmpdir(), 'tolvanex-late-'));
    onTestFinished(() => rmSync(root, { recursive: true }));
    const startMs = Date.UTC(2026, 0, 31, 18);
    // Round 1 runs from 0 to 120 seconds, round 2 from 125 to 245.
    const match = new MatchScript({ startMs }).freezeTime().wait(120).roundEnd('CT').wait(5).freezeTime().wait(120);
    writeTimeline(root, startMs, [match.roundEnd('CT')]);
    const eventsPath = join(root, 'events.json');
    writeFileSync(eventsPath, JSON.stringify({ events: [{ type: 'roundStart', round: firstRound }] }));
    const recovery = createRecovery({
      recordingRoots: async () => [{ root, source: 'player', accountId: null }],
      skippedWindows: async () => (savedS ? [{ startMs, endMs: startMs + savedS * 1000 }] : []),
    });
    // The app noted the match from round 2 on, saw it last at 130 and put its end at 900, long
    // after the recorded one at 245.
    const [gameStartTime, lastSeenMs, gameEndTime] = [125, 130, 900].map((second) => startMs + second * 1000);
    const seen = { map: 'de_mirage', gameStartTime, lastSeenMs, gameEndTime } as EndedMatch;
    expect(await recovery.timesOf(seen, eventsPath)).toEqual({
      gameStartTime: startMs + startS * 1000,
      gameEndTime: startMs + 245_000,
      isWhole,
    });
  },
);

test('a match of which half is saved is missed for its other half only', async () => {
  const root = mkdtempSync(join(tmpdir(), 'tolvanex-half-'));
  onTestFinished(() => rmSync(root, { recursive: true }));
  const startMs = Date.UTC(2026, 0, 31, 18);
  const halves = [0, 900_000].map((afterMs) =>
    new MatchScript({ startMs: startMs + afterMs }).freezeTime().wait(600).roundEnd('CT').freezeTime(),
  );
  // The second one goes on after a lost connection.
  for (const moment of halves[1]?.moments ?? []) moment.title = 'Start of round 9';
  // Just 300 seconds part the halves and the second begins with round 9, so mergeMatchWindows
  // alone would join them.
  writeTimeline(root, startMs, halves);
  const recovery = createRecovery({
    recordingRoots: async () => [{ root, source: 'player', accountId: null }],
    skippedWindows: async () => [{ startMs, endMs: startMs + 600_000 }],
  });
  const { skipped } = await recovery.findMissed();
  // There are no recordings beside the timeline, so the second half ends as footage-gone. That it
  // gets that far, with a start of its own at 900, shows that it wasn't judged together with the
  // first.
  expect(skipped.map(({ match, reason }) => [match.startEpochS - startMs / 1000, reason])).toEqual([
    [0, 'user-deleted'],
    [900, 'footage-gone'],
  ]);
});

test('a deleted match stays away, though the next one is there and shares some seconds with it', async () => {
  const root = mkdtempSync(join(tmpdir(), 'tolvanex-deleted-'));
  onTestFinished(() => rmSync(root, { recursive: true }));
  const startMs = Date.UTC(2026, 0, 31, 18);
  const played = [0, 620_000].map((afterMs) =>
    new MatchScript({ startMs: startMs + afterMs })
      .freezeTime()
      .wait(300)
      .roundEnd('CT')
      .freezeTime()
      .wait(300)
      .roundEnd('CT'),
  );
  writeTimeline(root, startMs, played);
  // The windows span -10 to 615 and 610 to 1235 seconds, so they share five. Both are listed as
  // skipped, but the second one is in the folder as well and has to count as saved.
  const windows = [0, 620_000].map((afterMs) => ({
    startMs: startMs + afterMs - 10_000,
    endMs: startMs + afterMs + 615_000,
  }));
  const metadata = { id: '', mapName: 'de_mirage', ctScore: 0, tScore: 0, timestamp: windows[1]?.endMs };
  writeFileSync(join(root, 'second.json'), JSON.stringify({ metadata, videoStartTime: windows[1]?.startMs }));
  const recovery = createRecovery({
    recordingRoots: async () => [{ root, source: 'player', accountId: null }],
    matchFolders: () => [root],
    skippedWindows: async () => windows,
  });
  const { skipped } = await recovery.findMissed();
  expect(skipped.map(({ reason }) => reason)).toEqual(['user-deleted', 'already-extracted']);
});

test('without its library the app takes no match for missed', async () => {
  const recovery = createRecovery({ recordingRoots: async () => [], isLibraryThere: async () => false });
  const findMissed = vi.spyOn(recovery, 'findMissed');
  await recovery.run();
  expect(findMissed).not.toHaveBeenCalled();
});

test('a look asked for during another one comes after it', async () => {
  let looks = 0;
  // The Promise constructor runs its callback at once, so endFirst is the real resolve before
  // anything calls it.
  let endFirst = () => {};
  const first = new Promise<void>((resolve) => (endFirst = resolve));
  const recovery = createRecovery({
    async recordingRoots() {
      looks++;
      await first;
      return [];
    },
  });
  const run = recovery.run();
  await vi.waitFor(() => expect(looks).toBe(1));
  recovery.runWithin(0);
  // Gives the timer of 0 ms time to fire while the first pass is still held up.
  await setTimeout(20);
  endFirst();
  await run;
  // One pass asks for the roots in saveLeft and again in findMissed, so the count is taken after
  // it instead of being expected to be 1.
  const afterFirst = looks;
  await vi.waitFor(() => expect(looks).toBeGreaterThan(afterFirst));
});
