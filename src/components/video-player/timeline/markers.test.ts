/*
 * Checks the path from recorded events to marks, merged kills and jump targets with made-up
 * matches. The helpers take seconds and turn them into timestamps on one shared clock, so the
 * expected numbers can be read as video seconds. With a video of 1000 seconds, ten seconds are one
 * percent of the bar. Fights from the demo, notes and the pointer's choice of a mark are covered,
 * too.
 */
import { expect, test } from 'vitest';
import type { DemoSnapshot } from '../../../shared/records/demo-snapshot.ts';
import { matchFights, povFights } from './demo-fights.ts';
import { allEvents, type EventFilters } from './event-filters.ts';
import { jumpTargets, nextTarget } from './jump-targets.ts';
import { killClusters } from './kill-clusters.ts';
import { deathMarkers, killMarkers, type KillMarker, openingDuelMarkers } from './markers.ts';
import { noteMarkers } from './note-markers.ts';
import { nearestMark } from './track-marks.ts';

const clock = { videoStartTime: 1_000_000, durationSeconds: 1000 };
/**
 * Second 0 is the start of the video, so a negative number gives an event before the recording
 * began.
 */
const atSecond = (seconds: number, round = 1) => ({ round, timestamp: 1_000_000 + seconds * 1000 });
const kill = (seconds: number, round = 1) => ({
  ...atSecond(seconds, round),
  type: 'kill' as const,
  playerName: 'Zoë',
  weapon: 'ak47',
  isHeadshot: false,
  roundKillCount: 1,
});
const death = (seconds: number, round = 1) => ({
  ...atSecond(seconds, round),
  type: 'death' as const,
  playerName: 'Zoë',
});
const roundStart = (round: number, seconds: number) => ({
  ...atSecond(seconds, round),
  type: 'roundStart' as const,
  playerTeam: 'CT' as const,
  ctScore: 0,
  tScore: 0,
});
/**
 * Stand for a match without known trades and without a demo, so that markers carry just what the
 * event itself says.
 */
const noTrades = { tradeKills: new Set<number>(), tradedDeaths: new Set<number>() };
const unknown = () => undefined;

// Round 1 was measured: 10 s after its timestamp is second 90 + 10 = 100, although the plain clock
// would say 110. Round 2 has a video time of 0, which counts as not measured, so its kill stays at
// 210. The kills at 1001 and -1 lie outside the bar and are dropped.
test('events lie where the round was measured, and those outside the video nowhere', () => {
  const measured = { absoluteTimestamp: atSecond(100).timestamp, phaseEndsInAtStart: 15, videoTimeSeconds: 90 };
  const noted = { ...measured, videoTimeSeconds: 0 };
  const markers = killMarkers(
    [kill(110), kill(210, 2), kill(1001, 3), kill(-1, 4)],
    {
      ...clock,
      roundCalibration: { 1: measured, 2: noted },
    },
    noTrades,
    unknown,
  );
  expect(markers.map(({ videoTime, positionPercentage }) => [videoTime, positionPercentage])).toEqual([
    [100, 10],
    [210, 21],
  ]);
});

// The deaths come unsorted on purpose: round 1 has to keep the one at 50, not the one listed
// first. Round 2 finds no fight and stays without killer or weapon.
test('a round has one death, told with what the demo knows of it', () => {
  const fight = {
    victimSteamId: 'me',
    attackerSteamId: 'x',
    attackerName: 'Bram',
    weapon: 'awp',
    headshot: true,
    traded: false,
  };
  const markers = deathMarkers([death(70), death(50), death(150, 2)], clock, noTrades, ({ round }) =>
    round === 1 ? (fight as never) : undefined,
  );
  expect(markers).toMatchObject([
    { videoTime: 50, killerName: 'Bram', weapon: 'awp', isHeadshot: true, traded: false },
    { videoTime: 150 },
  ]);
});

test('a demo kill explains one marker only, the closest', () => {
  const fights = [{ wallMs: atSecond(10).timestamp, victimName: 'Bram' }] as never;
  const events = [atSecond(12), atSecond(10.2), atSecond(20)];
  const fightOf = matchFights(events, fights);
  expect(events.map((event) => fightOf(event)?.victimName)).toEqual([undefined, 'Bram', undefined]);
});

// Of three kills only the one against the other team counts, not the team-mate or the player
// himself. The bare death without attacker is left out as well. Another player's id or a snapshot
// without sync gives null rather than empty lists.
test('only enemies count as kills of the demo, and only for the recorded player', () => {
  const fight = (attackerSteamId: string, victimSteamId: string) => ({
    attackerSteamId,
    victimSteamId,
    weapon: 'awp',
    wallMs: 1,
  });
  const snapshot = {
    sync: {},
    povSteamId: 'me',
    players: [
      { steamId: 'me', teamNum: 2 },
      { steamId: 'mate', teamNum: 2 },
      { steamId: 'foe', teamNum: 3 },
    ],
    povKills: [fight('me', 'foe'), fight('me', 'mate'), fight('me', 'me')],
    povDeaths: [fight('foe', 'me'), { victimSteamId: 'me' }],
  } as unknown as DemoSnapshot;
  const fights = povFights(snapshot)!;
  expect([fights.kills.length, fights.deaths.length]).toEqual([1, 1]);
  expect(povFights(snapshot, 'foe')).toBeNull();
  expect(povFights({ ...snapshot, sync: undefined })).toBeNull();
});

/**
 * Goes through killMarkers so that the clusters are tested on markers of the real shape.
 */
const placed = (seconds: number, round = 1) =>
  killMarkers([kill(seconds, round)], clock, noTrades, unknown)[0] as KillMarker;

// Expected are pairs of kill count and position. At 1 px per second, 10 s apart leaves 4 px
// between 6 px marks, enough for the gap of 3. With 8 s only 2 px are left: the same round merges
// at the mean, two rounds move half a pixel each.
test.each([
  {
    name: 'apart',
    kills: [placed(100), placed(110)],
    expected: [
      [1, 10],
      [1, 11],
    ],
  },
  { name: 'touching', kills: [placed(100), placed(108)], expected: [[2, 10.4]] },
  {
    name: 'of two rounds',
    kills: [placed(100), placed(108, 2)],
    expected: [
      [1, 9.95],
      [1, 10.85],
    ],
  },
  { name: 'one after the other', kills: [placed(100), placed(108), placed(112)], expected: [[3, 10.67]] },
])('kills $name', ({ kills, expected }) => {
  // 1000 px for 1000 s.
  const view = { startSeconds: 0, spanSeconds: 1000, widthPx: 1000 };
  const clusters = killClusters(kills, view, 6);
  // Rounded to two decimals, since means such as 10.666… have no exact value to compare with.
  const told = (marker: (typeof clusters)[number]) => [
    marker.type === 'rapidKill' ? marker.killCount : 1,
    Math.round(marker.positionPercentage * 100) / 100,
  ];
  expect(clusters.map(told)).toEqual(expected);
  // Zoomed in, a merged mark falls apart again.
  expect(killClusters(clusters, { ...view, startSeconds: 90, spanSeconds: 50 }, 6)).toHaveLength(kills.length);
});

const note = (timestamp: number) => ({ videoSrc: '', timestamp, content: 'Look\nhere', createdAt: 1 });

// The note at 1000 sits at exactly 100 percent and stays, the one at 1001 goes. The note at 0
// comes out first although it was given last, and the label is the first line of the content.
test('notes are marked up to the very end of the video', () => {
  const marks = noteMarkers([note(1000), note(1001), note(0)], 1000, []);
  expect(marks.map(({ positionPercentage, label }) => [positionPercentage, label])).toEqual([
    [0, 'Look'],
    [100, 'Look'],
  ]);
});

/**
 * The recorded player is always one side by default: the victim becomes x if he attacks, and he
 * himself is the victim otherwise.
 */
const duel = (round: number, roundTime: number, attacker = 'me') => ({
  round,
  roundTime,
  attackerSteam64Id: attacker,
  victimSteam64Id: attacker === 'me' ? 'x' : 'me',
  attackerName: '',
  victimName: 'Bram',
});

// Round 1 starts at 100, so a duel 30 s into it lies at 130. The duel between y and z isn't the
// player's, and round 9 has no known start. The lost duel's empty attacker name comes out as
// undefined.
test('opening duels are placed by their round, and only the own ones', () => {
  const duels = [duel(1, 30), { ...duel(1, 20, 'y'), victimSteam64Id: 'z' }, duel(2, 10, 'x'), duel(9, 1)];
  const markers = openingDuelMarkers(duels, [roundStart(1, 100), roundStart(2, 200)], 'me', clock);
  expect(markers.map(({ type, videoTime, opponentName }) => [type, videoTime, opponentName])).toEqual([
    ['openingDuelWon', 130, 'Bram'],
    ['openingDuelLost', 210, undefined],
  ]);
});

const match = {
  ...clock,
  roundMarkers: [roundStart(1, 0), roundStart(2, 200)],
  killMarkers: [kill(1), kill(50), kill(50.2), kill(250, 2)],
  deathMarkers: [death(80), death(90)],
  bombMarkers: [{ ...atSecond(100), type: 'bombPlant' as const }],
  notes: [{ timestamp: 60 }],
  openingDuels: [duel(1, 49), duel(2, 20)],
  steamId: 'me',
  filteredRounds: [],
  filters: allEvents,
};

test.each<{ name: string; change: object; expected: number[] }>([
  { name: 'all', change: {}, expected: [0, 47, 60, 77, 97, 217, 247] },
  {
    name: 'filtered rounds',
    change: {
      filteredRounds: [
        { round: 1, matches: false },
        { round: 2, matches: true },
      ],
    },
    expected: [60, 217, 247],
  },
  { name: 'what the recording shows', change: { durationSeconds: 90 }, expected: [0, 47, 60, 77] },
  { name: 'only deaths', change: { filters: { ...onlyKeys(), deaths: true } }, expected: [77] },
])('the event keys lead to: $name', ({ change, expected }) => {
  expect(jumpTargets({ ...match, ...change })).toEqual(expected);
});

/**
 * Has to be a function declaration: the table above calls it while the module loads, before a
 * const down here would have its value.
 */
function onlyKeys(): EventFilters {
  const openingDuels = { enabled: false, kills: true, deaths: true };
  return { kills: false, deaths: false, bombs: false, notes: false, openingDuels };
}

// While playing, targets within the last second are skipped: from 20.4 the limit is 19.4, which
// leads to 10. Paused, the limit is just one frame back, so 20 still counts. Cases without
// isPlaying use the default, true.
test.each([
  { name: 'forwards', at: 20, direction: 1 as const, leadsTo: 30 },
  { name: 'forwards from the last one', at: 30, direction: 1 as const, leadsTo: undefined },
  { name: 'backwards, pressed again at once', at: 20.4, direction: -1 as const, leadsTo: 10 },
  { name: 'backwards while paused', at: 20.4, direction: -1 as const, isPlaying: false, leadsTo: 20 },
  {
    name: 'backwards from where the last jump has stopped',
    at: 19.99,
    direction: -1 as const,
    isPlaying: false,
    leadsTo: 10,
  },
])('the event keys go $name', ({ at, direction, isPlaying, leadsTo }) => {
  expect(nextTarget([10, 20, 30], at, direction, isPlaying)).toBe(leadsTo);
});

// At 1000 px, one percent is 10 px, so the marks lie at 100, 100 and 115. The height decides
// between the kill and the death at the same place. From 110 the mark at 115 is nearest; from 130
// it is 15 px away and out of reach.
test('the pointer takes the nearest mark within reach', () => {
  const mark = (key: string, type: 'kill' | 'death', percent: number) => ({ key, percent, marker: { type } as never });
  const marks = [mark('a', 'kill', 10), mark('b', 'death', 10), mark('c', 'kill', 11.5)];
  const at = (x: number, y: number) => nearestMark(marks, x, y, 1000)?.key;
  expect([at(100, 32), at(100, 52), at(110, 32), at(130, 32)]).toEqual(['a', 'b', 'c', undefined]);
});
