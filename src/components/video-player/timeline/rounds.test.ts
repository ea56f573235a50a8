/*
 * Checks the rules for rounds, trades, the planted bomb, clutches and ratings on small made-up
 * matches. The helpers take seconds and turn them into the timestamps in milliseconds that the
 * code works with. The bar starts at 0 and is 1000 s long, so 10 s are always 1 %, and expected
 * places can be worked out in the head.
 */
import { expect, test } from 'vitest';
import type { Side } from '../../../shared/records/basics.ts';
import type { BombMarker, ClutchMarker } from './markers.ts';
import { roundEntries, roundResults, roundSummary, sideSwitches } from './round-entries.ts';
import { clutchSpans, postPlantSpans, ratingBars } from './bar-spans.ts';
import { findTrades } from './trades.ts';

const bar = { videoStartTime: 0, durationSeconds: 1000 };
/**
 * Content from 0 on and no knife round: no round start in these tests is left out.
 */
const wholeRecording = { matchStart: 0, knifeStart: null, contentStart: 0 };

/**
 * The side may be missing at run time, though the type demands one; the cast lets tests leave it
 * out.
 */
const start = (round: number, seconds: number, playerTeam?: Side) => ({
  type: 'roundStart' as const,
  round,
  timestamp: seconds * 1000,
  playerTeam: playerTeam as Side,
  ctScore: 0,
  tScore: 0,
});
const end = (round: number, seconds: number, winTeam: Side, ctScore = 0, tScore = 0) => ({
  type: 'roundEnd' as const,
  round,
  timestamp: seconds * 1000,
  winTeam,
  ctScore,
  tScore,
});

/**
 * Serves as a kill or as a death; the enemy is the victim of the one and the killer of the other.
 */
const fight = (seconds: number, round = 1, enemy?: string) => ({ round, timestamp: seconds * 1000, enemy });

// The death is at 10 s. Exactly 5 s later still counts, 15.1 s doesn't, and neither does the same
// moment. A kill whose victim is unknown can be a trade, but one of somebody else can't.
test.each([
  { name: 'avenged within 5 s', kill: fight(15), traded: true },
  { name: 'too late', kill: fight(15.1), traded: false },
  { name: 'at the same moment', kill: fight(10), traded: false },
  { name: 'in the next round', kill: fight(12, 2), traded: false },
  { name: 'someone else than the killer', kill: fight(12, 1, 'other'), traded: false },
])('a trade: $name', ({ kill, traded }) => {
  const { tradeKills, tradedDeaths } = findTrades([kill], [fight(10, 1, 'killer')]);
  // Both sides of a trade are found by their own timestamps, and either both are marked or neither
  // is.
  expect([tradeKills.has(kill.timestamp), tradedDeaths.has(10_000)]).toEqual([traded, traded]);
});

const bomb = (type: BombMarker['type'], seconds: number, round = 1): BombMarker => ({
  type,
  round,
  timestamp: seconds * 1000,
  videoTime: seconds,
  positionPercentage: seconds / 10,
});

// Expected are the outcome, the end in percent and whether the round's end cut it off. The plant
// is at 10 %, and with nothing known the span ends 40 s later at 14. A defuse at 146 s is past
// that and is ignored, while an explosion at 141 s is still taken.
test.each([
  { name: 'defused', bombs: [bomb('bombDefuse', 130)], expected: ['defused', 13, false] },
  { name: 'exploded', bombs: [bomb('bombExplode', 141)], expected: ['exploded', 14.1, false] },
  { name: 'nothing known', bombs: [], expected: ['unknown', 14, false] },
  { name: 'a defuse that belongs elsewhere', bombs: [bomb('bombDefuse', 146)], expected: ['unknown', 14, false] },
  { name: 'until the next round', boundary: 12, bombs: [bomb('bombDefuse', 130)], expected: ['defused', 12, true] },
  { name: 'planted twice in a round', bombs: [bomb('bombPlant', 105)], expected: ['unknown', 14, false] },
])('the bomb is down: $name', ({ bombs, boundary = 50, expected }) => {
  // The second boundary is the start of the next round: at 12 it cuts off the defuse at 13. A
  // second plant in the same round must not add a second span.
  const spans = postPlantSpans([bomb('bombPlant', 100), ...bombs], [10, boundary], 1000);
  expect(spans.map(({ outcome, endPercent, endsAtRoundEnd }) => [outcome, endPercent, endsAtRoundEnd])).toEqual([
    expected,
  ]);
});

// Round 1 is a win although Leetify says otherwise, round 2 has no side and takes Leetify's word,
// and round 3 is lost because T faced a win of CT.
test('results come from the recording, then from Leetify, which alone knows rounds without a side', () => {
  const starts = [start(1, 0, 'CT'), start(2, 100), start(3, 200, 'T')];
  const ends = [end(1, 90, 'CT'), end(2, 190, 'CT'), end(3, 290, 'CT')];
  const results = roundResults(starts, ends, { 1: 'loss', 2: 'loss' });
  expect(Object.fromEntries(results)).toEqual({ 1: 'win', 2: 'loss', 3: 'loss' });
});

test('a round counts only what happened in it, and its score from the own side', () => {
  const entries = roundEntries([start(1, 0, 'CT'), start(2, 100, 'T')], bar, wholeRecording);
  // Only round and time are read when counting, so the cast stands in for the other fields.
  const kill = (round: number, seconds: number) => ({ round, timestamp: seconds * 1000 }) as never;
  const events = {
    roundResultMarkers: [end(1, 90, 'CT', 1, 0), end(2, 190, 'CT', 2, 0)],
    killMarkers: [kill(1, 50), kill(2, 150), kill(2, 99)],
    deathMarkers: [],
  };
  // Index 1 is round 2, begun at 100 s. The kill at 99 s has its number but came too early, so one
  // is left. The score is turned round for T.
  const summary = roundSummary(entries, 1, new Map([[2, 'loss']]), events);
  expect(summary).toEqual({ result: 'loss', side: 'T', score: { us: 0, them: 2 }, kills: 1, deaths: 0 });
});

/**
 * Rounds follow each other every 10 s, so a switch in the second is expected at 10. A later first
 * start leaves room before it, which a switch in the opening round needs.
 */
const switched = (rounds: (readonly [round: number, side?: Side])[], firstAtSeconds = 0) => {
  const starts = rounds.map(([round, side], i) => start(round, firstAtSeconds + i * 10, side));
  const switches = sideSwitches(roundEntries(starts, bar, wholeRecording));
  return Array.from(switches, ([timestamp, { from, to }]) => [timestamp / 1000, from, to]);
};

test.each([
  {
    name: 'known sides that differ',
    rounds: [
      [5, 'CT'],
      [6, 'T'],
    ] as const,
    expected: [[10, 'CT', 'T']],
  },
  {
    name: 'the same side past the half',
    rounds: [
      [12, 'CT'],
      [13, 'CT'],
    ] as const,
    expected: [],
  },
  { name: 'by the rules', rounds: [[12], [13]] as const, expected: [[10, undefined, undefined]] },
  { name: 'half known', rounds: [[12, 'CT'], [13]] as const, expected: [[10, 'CT', 'T']] },
  {
    name: 'a round begun again',
    rounds: [
      [12, 'CT'],
      [12, 'T'],
    ] as const,
    expected: [],
  },
  { name: 'a recording from the half on', rounds: [[13, 'T']] as const, at: 20, expected: [[20, 'CT', 'T']] },
])('the sides change: $name', ({ rounds, expected, at }) => {
  expect(switched([...rounds], at)).toEqual(expected);
});

test('the knife round is marked, and what came before it left out', () => {
  // The first start is before the content and becomes null, but keeps its place in the list.
  const starts = [start(1, 0), start(0, 50), start(1, 100)];
  const entries = roundEntries(starts, bar, { matchStart: 100_000, knifeStart: 50_000, contentStart: 50_000 });
  expect(entries.map((entry) => entry && [entry.positionPercentage, entry.isKnifeRound])).toEqual([
    null,
    [5, true],
    [10, false],
  ]);
});

const clutch = (type: ClutchMarker['type'], round: number, seconds: number): ClutchMarker => ({
  type,
  round,
  timestamp: seconds * 1000,
  videoTime: seconds,
  positionPercentage: seconds / 10,
  playerName: 'Zoë',
  clutchSize: 2,
});

// The markers are out of order on purpose, and the spans must come sorted by time. A win without a
// start begins and ends at 200 s; a start without an end stays open at 300 s.
test('clutches run from start to end; half of one is open, or has no length', () => {
  const markers = [
    clutch('clutchStart', 3, 300),
    clutch('clutchWin', 2, 200),
    clutch('clutchStart', 1, 100),
    clutch('clutchLoss', 1, 110),
  ];
  expect(clutchSpans(markers).map((span) => [span.key, span.outcome, span.startTime, span.endTime])).toEqual([
    ['clutch-1-100000', 'lost', 100, 110],
    ['clutch-2-200000', 'won', 200, 200],
    ['clutch-3-300000', 'open', 300, 300],
  ]);
});

// Round 2 starts at 400 s, so the widths are 40 and 60. Round 1 has no rating and gets 0, but
// without a single rating there are no bars.
test('ratings fill their rounds, the weightiest reason first', () => {
  const entries = roundEntries([start(1, 0, 'CT'), start(2, 400, 'CT')], bar, wholeRecording);
  const categories = [
    { label: 'Trades', value: 0.01 },
    { label: 'Utility', value: -0.05 },
  ];
  expect(ratingBars(entries, {}, new Map())).toEqual([]);
  const bars = ratingBars(entries, { 2: { value: 0.1, categories } }, new Map());
  expect(bars.map(({ rating, widthPercent }) => [rating, widthPercent])).toEqual([
    [0, 40],
    [0.1, 60],
  ]);
  // Weight is the size without the sign: -0.05 comes before 0.01.
  expect(bars[1]!.categories[0]!.label).toBe('Utility');
});
