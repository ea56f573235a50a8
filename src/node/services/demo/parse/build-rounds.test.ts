/*
 * Feeds buildRounds small invented recordings, all ending at tick 200, and compares the rounds
 * that come back. A table of cases covers restarts, a knife round, gaps and rounds replayed from a
 * backup, checking numbers, ticks and start times. A test of its own covers the winner and the
 * reason of the end. Two helpers build the marks, so a case gives little more than ticks and round
 * counts.
 */
import { expect, test } from 'vitest';
import type { RoundEnd, RoundMark } from '../../../../../native/tolvanex-demo-entities/match-extract.ts';
import { buildRounds } from './build-rounds.ts';

const tickrate = 10;
/**
 * The count is of rounds already over, so a mark with 0 belongs to round 1. By default a mark
 * passes the filter for starts; more is spread last and can make it a warm-up or take its freeze
 * time away.
 */
const mark = (tick: number, totalRoundsPlayed: number, more: Partial<RoundMark> = {}): RoundMark => ({
  tick,
  gameTime: tick / tickrate,
  totalRoundsPlayed,
  warmup: false,
  freeze: true,
  ...more,
});
/**
 * Here the count includes the round that has just ended: end(100, 1) closes round 1. Any winner
 * but 2 gets the reason ct_win, even 0.
 */
const end = (tick: number, totalRoundsPlayed: number, winner = 2): RoundEnd => ({
  ...mark(tick, totalRoundsPlayed),
  winner,
  reason: winner === 2 ? 't_win' : 'ct_win',
});

type Case = {
  name: string;
  starts: RoundMark[];
  freezeEnds: RoundMark[];
  ends: RoundEnd[];
  /** Round, start, end of the freeze time, end. */
  rounds: number[][];
};

// In the backup case round 2 starts at 50 and again at 120. Its last freeze end is 130 and the
// freeze end before that is 100, so its start is the one at 120. Round 1 ends at 49, just before
// the abandoned try, and ticks 50 to 119 belong to no round.
test.each<Case>([
  {
    name: 'rounds follow one another to the end of the recording',
    starts: [mark(10, 0), mark(110, 1)],
    freezeEnds: [mark(30, 0), mark(130, 1)],
    ends: [end(100, 1), end(190, 2)],
    rounds: [
      [1, 10, 30, 109],
      [2, 110, 130, 200],
    ],
  },
  {
    name: 'a warm-up, and a start without a freeze time, begin nothing',
    starts: [mark(1, 0, { warmup: true }), mark(5, 0, { freeze: false }), mark(10, 0)],
    freezeEnds: [mark(3, 0, { warmup: true }), mark(30, 0)],
    ends: [],
    rounds: [[1, 10, 30, 200]],
  },
  {
    name: 'a recording that calls everything a warm-up is taken at its freeze times',
    starts: [mark(10, 0, { warmup: true })],
    freezeEnds: [mark(30, 0, { warmup: true }), mark(130, 1, { warmup: true })],
    ends: [],
    rounds: [
      [1, 30, 30, 129],
      [2, 130, 130, 200],
    ],
  },
  {
    name: 'the match begins with the last of its restarts',
    starts: [mark(10, 0), mark(20, 0), mark(30, 0), mark(110, 1), mark(115, 1)],
    freezeEnds: [mark(15, 0), mark(50, 0), mark(130, 1)],
    ends: [end(100, 1)],
    rounds: [
      [1, 30, 50, 109],
      [2, 110, 130, 200],
    ],
  },
  {
    name: 'the knife round ends with its own end',
    starts: [mark(10, 0), mark(60, 0), mark(110, 1)],
    freezeEnds: [mark(20, 0), mark(70, 0), mark(130, 1)],
    ends: [end(50, 1), end(100, 1), end(190, 2)],
    rounds: [
      [0, 10, 20, 50],
      [1, 60, 70, 109],
      [2, 110, 130, 200],
    ],
  },
  {
    name: 'a round whose beginning was not recorded lies between its neighbours',
    starts: [mark(10, 0), mark(150, 3)],
    freezeEnds: [mark(20, 0), mark(155, 3)],
    ends: [end(50, 1), end(100, 2), end(140, 3)],
    rounds: [
      [1, 10, 20, 50],
      [2, 51, 51, 100],
      [3, 101, 101, 149],
      [4, 150, 155, 200],
    ],
  },
  {
    name: 'the first round after a knife round, too',
    starts: [mark(10, 0), mark(110, 1)],
    freezeEnds: [mark(20, 0), mark(130, 1)],
    ends: [end(50, 1), end(100, 1)],
    rounds: [
      [0, 10, 20, 50],
      [1, 51, 51, 109],
      [2, 110, 130, 200],
    ],
  },
  {
    name: 'a recording that begins in the middle knows nothing of what came before',
    starts: [mark(110, 7)],
    freezeEnds: [mark(130, 7)],
    ends: [end(190, 8)],
    rounds: [[8, 110, 130, 200]],
  },
  {
    name: 'rounds that were played again from a backup count as they were played last',
    starts: [mark(10, 0), mark(50, 1), mark(90, 2), mark(120, 1), mark(160, 2)],
    freezeEnds: [mark(20, 0), mark(60, 1), mark(100, 2), mark(130, 1), mark(170, 2)],
    ends: [end(40, 1), end(80, 2), end(150, 2), end(190, 3)],
    rounds: [
      [1, 10, 20, 49],
      [2, 120, 130, 159],
      [3, 160, 170, 200],
    ],
  },
  {
    name: 'a round that the recording cuts off in its freeze time is there',
    starts: [mark(10, 0), mark(190, 1)],
    freezeEnds: [mark(20, 0)],
    ends: [end(180, 1)],
    rounds: [
      [1, 10, 20, 189],
      [2, 190, 190, 200],
    ],
  },
])('$name', ({ starts: roundStarts, freezeEnds, ends: roundEnds, rounds }) => {
  const built = buildRounds({ roundStarts, freezeEnds, roundEnds, lastTick: 200, tickrate });
  expect(
    built.map(({ round, startTick, freezeEndTick, endTick }) => [round, startTick, freezeEndTick, endTick]),
  ).toEqual(rounds);
  // A round filled into a gap has no mark of its own, so its time is reckoned back from the next
  // round: tick 101 must give 15 - 4.9 = 10.1 seconds.
  for (const { startTick, startGameTime } of built) expect(startGameTime).toBeCloseTo(startTick / tickrate);
});

test('tells who won, and how', () => {
  const rounds = buildRounds({
    roundStarts: [mark(10, 0), mark(110, 1)],
    freezeEnds: [mark(20, 0), mark(120, 1)],
    roundEnds: [end(90, 0, 0), end(100, 1, 3)],
    lastTick: 200,
    tickrate,
  });
  // Both ends lie within round 1, which runs from 10 to 109. The one at 90 names no side, so the
  // later one is taken.
  expect(rounds[0]).toMatchObject({ endEventTick: 100, winner: 'CT', endReason: 'ct_win' });
  // Nothing ended in round 2, so the fields must be missing altogether.
  expect(rounds[1]).not.toHaveProperty('winner');
  expect(rounds[1]).not.toHaveProperty('endEventTick');
});
