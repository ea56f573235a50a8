/*
 * Feeds made-up live events and a small demo to correctKills and checks which kills are taken out
 * or put in. The rows give times in seconds, round r starts at r times 100 s, and listed turns the
 * resulting kills and multi-kills into short texts to compare.
 */
import { expect, test } from 'vitest';
import type { DemoSnapshot, PovKill } from '../../../../shared/records/demo-snapshot.ts';
import type { MatchEvent } from '../../../../shared/records/match-event.ts';
import { correctKills } from './correct-kills.ts';

const players = [
  { steamId: '1', name: 'Anna', teamNum: 2 },
  { steamId: '2', name: 'Ben', teamNum: 2 },
  { steamId: '3', name: 'Cid', teamNum: 3 },
];

/**
 * The victim defaults to Cid, the only enemy. Victim 2 is Ben, of the attacker's own team, so that
 * kill doesn't count.
 */
const povKill = (second: number, round: number, victimSteamId = '3') =>
  ({ wallMs: second * 1000, round, attackerSteamId: '1', victimSteamId, weapon: 'ak47', headshot: true }) as PovKill;

/** Rounds begin every 100 s; the demo has the first two. */
const demoWith = (kills: PovKill[], more: Partial<DemoSnapshot['sync'] & object> = {}): DemoSnapshot => ({
  snapshotVersion: 1,
  source: 'valve',
  sourceMatchId: 'm',
  capturedAt: 0,
  parserVersion: 1,
  mapName: 'de_mirage',
  players,
  povSteamId: '1',
  sync: {
    syncVersion: 3,
    roundOffset: 0,
    gsiLagMs: 0,
    tickrate: 64,
    anchors: [
      { round: 1, tick: 0, wallMs: 100_000 },
      { round: 2, tick: 6400, wallMs: 200_000 },
    ],
    quality: { grade: 'good', pairedEvents: 9, medianAbsMs: 50, p95AbsMs: 200 },
    ...more,
  },
  povKills: kills,
  povDeaths: [],
});

const start = (round: number): MatchEvent => {
  return { type: 'roundStart', timestamp: round * 100_000, round, playerTeam: 'T', ctScore: 0, tScore: 0 };
};
/**
 * roundKillCount is what the live events claimed, which a correction may have to renumber.
 */
const kill = (second: number, round: number, roundKillCount: number, playerName = 'Anna'): MatchEvent => {
  return {
    type: 'kill',
    timestamp: second * 1000,
    round,
    playerName,
    weapon: 'ak47',
    isHeadshot: false,
    roundKillCount,
  };
};
const multiKill = (second: number, round: number, killCount: number): MatchEvent => {
  return { type: 'multiKill', timestamp: second * 1000, round, playerName: 'Anna', weapon: 'ak47', killCount };
};

/** Such as `Anna 2 at 150`: her second kill of the round. */
const listed = (events: readonly MatchEvent[]) =>
  events.flatMap((event) => {
    const at = `at ${event.timestamp / 1000}`;
    if (event.type === 'kill') return [`${event.playerName} ${event.roundKillCount} ${at}`];
    return event.type === 'multiKill' ? [`${event.killCount} kills ${at}`] : [];
  });

/**
 * Round 3 has no anchor in the demo, so its kills stay out of the comparison.
 */
const starts = [start(1), start(2), start(3)];

// In the first row 130 pairs with 129 and 140 with 140.2, so 150 goes, and both multi-kills give
// way to a single new one. The kill by You must count as the player's own, or the demo's kill at
// 130 would be added. With roundOffset 1 the demo's round 2 is live round 1. Where the clock fits
// nowhere, the nearest times lie 10 s apart, and two removals against no pair leave the events
// alone.
test.each([
  {
    name: 'a kill of the team mate watched after death',
    events: [kill(130, 1, 1), kill(140, 1, 2), multiKill(140, 1, 2), kill(150, 1, 3), multiKill(150, 1, 3)],
    demo: demoWith([povKill(129, 1), povKill(140.2, 1)]),
    correction: { removed: 1, added: 0 },
    expected: ['Anna 1 at 130', 'Anna 2 at 140', '2 kills at 140'],
  },
  {
    name: 'two kills that fell together',
    events: [kill(130, 1, 1), kill(250, 2, 1)],
    demo: demoWith([povKill(130, 1), povKill(130.1, 1), povKill(250, 2)]),
    correction: { removed: 0, added: 1 },
    expected: ['Anna 1 at 130', 'Anna 2 at 130.1', '2 kills at 130.1', 'Anna 1 at 250'],
  },
  {
    name: 'what the demo tells nothing about',
    events: [kill(50, 1, 1), kill(130, 1, 1), kill(140, 1, 1, 'Ben'), kill(350, 3, 1)],
    demo: demoWith([povKill(130, 1), povKill(135, 1, '2')]),
    expected: ['Anna 1 at 50', 'Anna 1 at 130', 'Ben 1 at 140', 'Anna 1 at 350'],
  },
  {
    name: 'a player of another name',
    events: [kill(130, 1, 1, 'You')],
    demo: demoWith([povKill(130, 1)]),
    expected: ['You 1 at 130'],
  },
  {
    name: 'rounds that the demo counts differently',
    events: [kill(130, 1, 1)],
    demo: demoWith([povKill(130, 2), povKill(150, 2)], { roundOffset: 1 }),
    correction: { removed: 0, added: 1 },
    expected: ['Anna 1 at 130', 'Anna 2 at 150', '2 kills at 150'],
  },
  {
    name: 'a clock that fits nowhere',
    events: [kill(130, 1, 1), kill(150, 1, 2)],
    demo: demoWith([povKill(110, 1), povKill(120, 1)]),
    expected: ['Anna 1 at 130', 'Anna 2 at 150'],
  },
  {
    name: 'a clock that is not trusted',
    events: [],
    demo: demoWith([povKill(110, 1)], { quality: { grade: 'fair', pairedEvents: 2, medianAbsMs: 900, p95AbsMs: 900 } }),
    expected: [],
  },
])('$name', ({ events, demo, correction = null, expected }) => {
  const all = [...starts, ...events].toSorted((a, b) => a.timestamp - b.timestamp);
  const corrected = correctKills(all, demo, { povPlayerSteamId: '1', povPlayerName: 'Anna' });
  expect(corrected.correction).toEqual(correction);
  expect(listed(corrected.events)).toEqual(expected);
  // Without a correction the very same array comes back, not a copy.
  if (!correction) expect(corrected.events).toBe(all);
});

test("another player's demo view corrects nothing", () => {
  // The demo belongs to player 1. If the ids weren't compared, its kill at 130 would be added
  // under Ben's name.
  const context = { povPlayerSteamId: '2', povPlayerName: 'Ben' };
  expect(correctKills(starts, demoWith([povKill(130, 1)]), context).correction).toBeNull();
});
