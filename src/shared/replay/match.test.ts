/*
 * Pins down what the replay helpers give for sides, the start of a match, deaths, the clock,
 * player numbers, demo stamps and fields of view. The tests feed them small literals and compare
 * the whole result, often with several rounds or ticks in one list. The builder for players is
 * shared, while those for moments and deaths belong to their own blocks. No test depends on
 * another having run.
 */
import { describe, expect, test } from 'vitest';
import type { ArtifactPlayer } from '../records/artifact.ts';
import type { DemoSnapshot, DemoSync } from '../records/demo-snapshot.ts';
import { artifactIdentityOf, demoSummaryOf, syncStamp } from './demo-stamps.ts';
import { viewFovForWeapon, widescreenHalfFov } from './field-of-view.ts';
import { dropMassWorldDeaths, isWorldDeath, openingKillOf } from './kills.ts';
import {
  contentStartOf,
  isBeforeMatchStart,
  matchStartOf,
  roundEventOf,
  roundLabel,
  roundShortLabel,
} from './match-rounds.ts';
import { controllerAt, hasSteamProfile, playerNumbers } from './players.ts';
import { clockDisplayAt, formatTenths, roundClockAt, roundTimeTag } from './round-clock.ts';
import { inferSides, sideFromStart, sideFromTeamNum, sideResolver } from './sides.ts';

/**
 * The steam id doubles as the name, and the extra fields are spread last so that they win over the
 * defaults.
 */
const player = (steamId: string, teamNum: number, more: Partial<ArtifactPlayer> = {}): ArtifactPlayer => ({
  steamId,
  name: steamId,
  teamNum,
  ...more,
});

describe('sides', () => {
  test('by round, with overtimes', () => {
    // With halves of 12 the sides change after round 12. Overtime halves last three rounds: 25 to
    // 27 are still T, 28 to 30 are CT. The next overtime begins on the side where the last one
    // ended, so 31 is CT and 34 is T.
    const sides = [1, 12, 13, 24, 25, 27, 28, 30, 31, 34, 37].map((round) => sideFromStart('CT', round, 12));
    expect(sides).toEqual(['CT', 'CT', 'T', 'T', 'T', 'T', 'CT', 'CT', 'CT', 'T', 'T']);
    // Halves of 8 end regular time at round 16, so the first overtime half is 17 to 19 and round
    // 20 is already on the other side.
    expect(sideFromStart('CT', 17, 8)).toBe('T');
    expect(sideFromStart('CT', 20, 8)).toBe('CT');
  });

  test('by team number, which is the side of the second half', () => {
    expect([1, 13, 25].map((round) => sideFromTeamNum(3, round, 12))).toEqual(['T', 'CT', 'CT']);
    // Team 2 has a starting side, which wins: by its number alone it would be CT in round 1. Team
    // 3 has none and goes by its number, so here both come out as T in round 1.
    const sideOf = sideResolver(12, [player('a', 2, { startingSide: 'T' }), player('b', 3)]);
    expect([sideOf(2, 1), sideOf(3, 1), sideOf(3, 13)]).toEqual(['T', 'T', 'CT']);
  });

  // One bot is known by its id and the other by its flag. They join the people in all the cases
  // below and must not count: with them, two people a side would look like three.
  const bots = [player('BOT-1', 2), player('b', 3, { isBot: true })];
  test.each([
    { name: 'two people a side', people: [player('1', 2), player('2', 2), player('3', 3), player('4', 3)], half: 8 },
    { name: 'five people in all', people: [2, 2, 2, 3, 3].map((team, i) => player(`${i}`, team)), half: 12 },
    { name: 'nobody', people: [player('1', 1)], half: 12 },
  ])('$name play halves of $half', ({ people, half }) => {
    expect(inferSides([...people, ...bots]).halfRounds).toBe(half);
  });
});

describe('match start', () => {
  const at = (round: number, timestamp: number) => ({ round, timestamp });
  // In the restarted case 20 is the last first round before round 2 at 40, and the end at 15 lies
  // between 10 and 20, so 10 was the knife round. Without that end, 10 is a mere restart. In the
  // last case 50 comes after round 2, so it belongs to the next match and 10 stays the start.
  test.each([
    { name: 'nothing', moments: [], matchStart: null, knifeStart: null },
    { name: 'only first rounds', moments: [at(1, 10), at(1, 20)], matchStart: 20, knifeStart: null },
    { name: 'a knife round', moments: [at(0, 5), at(1, 10), at(2, 30)], matchStart: 10, knifeStart: 5 },
    {
      name: 'a first round that was played and restarted',
      moments: [at(2, 40), at(1, 10), at(1, 20)],
      finished: [at(1, 15)],
      matchStart: 20,
      knifeStart: 10,
    },
    {
      name: 'a first round that was only restarted',
      moments: [at(1, 10), at(1, 20), at(2, 40)],
      matchStart: 20,
      knifeStart: null,
    },
    {
      name: 'the next match already begun',
      moments: [at(1, 10), at(2, 20), at(1, 50)],
      matchStart: 10,
      knifeStart: null,
    },
  ])('$name', ({ moments, finished = [], matchStart, knifeStart }) => {
    const contentStart = knifeStart ?? matchStart;
    expect(matchStartOf(moments, finished)).toEqual({ matchStart, knifeStart, contentStart });
    // Only the empty case has no content start, and there the helper falls back to 0.
    expect(contentStartOf(moments, finished)).toBe(contentStart ?? 0);
  });

  test('a round is the last one before a later round', () => {
    // Round 4 at 30 is the newest later round, so round 3 is the one at 20; the one at 40 is of
    // the next match. Nothing follows round 4, so its own newest counts. The checks use toBe
    // because the very element of the list comes back.
    const moments = [at(3, 10), at(3, 20), at(4, 30), at(3, 40)];
    expect(roundEventOf(moments, 3)).toBe(moments[1]);
    expect(roundEventOf(moments, 4)).toBe(moments[2]);
    expect(roundEventOf(moments, 5)).toBeUndefined();
  });

  test('only the first rounds can lie before it', () => {
    // A moment at the start itself is not before it, and round 2 is not considered at all, however
    // early it is.
    expect([at(1, 5), at(1, 10), at(2, 5)].map((moment) => isBeforeMatchStart(moment, 10))).toEqual([
      true,
      false,
      false,
    ]);
  });

  test('labels', () => {
    expect([0, 7].map(roundLabel)).toEqual(['Knife round', 'Round 7']);
    expect([0, 7].map(roundShortLabel)).toEqual(['K', 'R7']);
  });
});

describe('deaths', () => {
  // The defaults make a death by the world without an attacker.
  const death = (tick: number, victimSteamId: string, attackerSteamId: string | null = null, weapon = 'world') => ({
    tick,
    victimSteamId,
    attackerSteamId,
    weapon,
    round: 1,
  });

  test('three at once by the world clear the field', () => {
    const two = [death(10, 'a'), death(10, 'b')];
    // The third victim is named as their own attacker, which still counts as a death by the world.
    // The shot at the same tick has to survive, and two deaths at tick 10 are too few to be
    // dropped.
    const three = [death(20, 'a'), death(20, 'b'), death(20, 'c', 'c')];
    const shot = death(20, 'd', 'e', 'ak47');
    expect(dropMassWorldDeaths([...two, ...three, shot])).toEqual([...two, shot]);
    // A missing attacker is not enough: the bomb kills without one too.
    expect(isWorldDeath(death(1, 'a', null, 'planted_C4'))).toBe(false);
  });

  test('the opening kill is between two sides', () => {
    const players = [player('a', 2), player('b', 2), player('c', 3), player('d', 1)];
    const index = new Map(players.map(({ steamId }, i) => [steamId, i]));
    // The first four are passed over in turn: no attacker, a victim on neither team, a teammate,
    // and an attacker who is not in the index. The fifth is the first between two sides.
    const kills = [death(1, 'a'), death(2, 'd', 'a'), death(3, 'b', 'a'), death(4, 'c', 'x'), death(5, 'c', 'a')];
    expect(openingKillOf(kills, 1, index, players, sideResolver(12, players))).toBe(kills[4]);
    // All the deaths are filed under round 1, so round 2 has no opening kill.
    expect(openingKillOf(kills, 2, index, players, sideResolver(12, players))).toBeNull();
  });
});

describe('clock', () => {
  // Freeze time lasts 10 s here. Tick 1960 is 0.4 s before its end and shows 0:01, so the rest is
  // rounded up. Tick 12500 is 105 s into the round, which leaves 10 s of 1:55.
  const round = { round: 3, startTick: 1000, freezeEndTick: 2000, endTick: 20_000 };
  // At tick 6000 the bomb has ticked for 10 s and shows 0:31. A defuse at 5500 stops it at 0:36,
  // which still stands at tick 9000.
  const planted = { kind: 'planted', tick: 5000 } as const;
  // 100 ticks a second.
  test.each([
    { name: 'warm-up', tick: 999, shows: null },
    { name: 'freeze time', tick: 1960, shows: { mainText: '0:01', color: '#ffffff', phase: 'Freeze' } },
    { name: 'start', tick: 2000, shows: { mainText: '1:55', color: '#ffffff' } },
    { name: 'last seconds', tick: 12_500, shows: { mainText: '0:10', color: '#f87171' } },
    { name: 'time up', tick: 13_600, shows: { mainText: 'C4', color: '#f87171' } },
    { name: 'bomb', tick: 6000, bomb: [planted], shows: { mainText: '0:31', color: '#f87171' } },
    {
      name: 'defused after five seconds',
      tick: 9000,
      bomb: [planted, { kind: 'defused', tick: 5500 } as const],
      shows: { mainText: '0:36', color: '#f87171' },
    },
  ])('$name', ({ tick, bomb = [], shows }) => {
    expect(clockDisplayAt(tick, round, 100, bomb)).toEqual(shows);
    // The flag follows the bomb events, not the text: after time is up the display reads C4 while
    // the flag is false.
    expect(roundClockAt(tick, round, 100, bomb).isC4).toBe(bomb.length > 0);
  });

  // The digit is cut, not rounded, as 3.45 shows. A whole second reads as .9, and only zero reads
  // as .0.
  test.each([
    [3, '.9'],
    [3.45, '.4'],
    [0, '.0'],
  ])('%f s have the tenths %s', (seconds, tenths) => expect(formatTenths(seconds)).toBe(tenths));

  test('round and time', () => {
    expect(roundTimeTag({ round: 12 }, 65)).toBe('R12 · 1:05');
    // 3729.9 s are 1 h, 2 min and 9.9 s; the fraction is dropped, and round 0 has a name in place
    // of a number.
    expect(roundTimeTag({ round: 0 }, 3729.9)).toBe('Knife · 1:02:09');
  });
});

test('players are numbered by team, people first', () => {
  const players = [player('BOT-1', 2), player('a', 2), player('c', 3), player('b', 2), player('a', 2)];
  const numbers = playerNumbers(players);
  // The second 'a' keeps number 1 but still uses up the third place, so the bot gets 4. Team 3
  // starts again from 1.
  expect(Object.fromEntries(numbers)).toEqual({ a: 1, b: 2, 'BOT-1': 4, c: 1 });
  // The same list must give the same map object, not an equal one.
  expect(playerNumbers(players)).toBe(numbers);
  expect([player('0', 2), player('BOT-7', 2), player('76561', 2)].map(hasSteamProfile)).toEqual([false, false, true]);
  // The end tick still belongs to the span.
  expect(controllerAt([{ startTick: 5, endTick: 7 }], 7)).not.toBeNull();
  expect(controllerAt([{ startTick: 5, endTick: 7 }], 8)).toBeNull();
});

test('stamps tell a new sync from a new artifact', () => {
  const sync: DemoSync = {
    syncVersion: 3,
    roundOffset: 1,
    gsiLagMs: 120.4,
    tickrate: 64,
    quality: { grade: 'good', pairedEvents: 9, medianAbsMs: 30, p95AbsMs: 90 },
    anchors: [
      { round: 1, tick: 100, wallMs: 1000.4 },
      { round: 2, tick: 200, wallMs: 2000 },
    ],
  };
  const calibration = {
    version: 2,
    basis: '',
    measuredAt: 77,
    view: { version: 4, spans: [1, 2, 3, 4, 5, 6], turns: 0, accepted: 0 },
  };
  expect(syncStamp(undefined)).toBe('none');
  // The lag and the wall times are rounded, so 120.4 becomes 120. The tick rate and the quality do
  // not show in the stamp, and the last three parts stay empty without a synthetic mark or a
  // calibration.
  expect(syncStamp(sync)).toBe('3:1:120:2:100@1000:200@2000:::');
  expect(syncStamp({ ...sync, synthetic: true, calibration })).toBe(
    '3:1:120:2:100@1000:200@2000:synthetic:2@77:view4/6',
  );

  const demo: DemoSnapshot = {
    snapshotVersion: 1,
    source: 'valve',
    sourceMatchId: '',
    capturedAt: 5,
    parserVersion: 24,
    mapName: 'de_nuke',
    players: [],
    povKills: [],
    povDeaths: [],
    artifactFile: 'a.gz',
  };
  const [bare, synced] = [demoSummaryOf(demo), demoSummaryOf({ ...demo, sync })];
  expect(bare).toEqual({ source: 'valve', hasSync: false, artifactStamp: '5|24|a.gz|none' });
  expect(synced).toMatchObject({ hasSync: true, medianAbsMs: 30, grade: 'good' });
  // The identity leaves the sync out, so syncing the same artifact again does not make it look
  // like a new one.
  expect(artifactIdentityOf(synced)).toBe(artifactIdentityOf(bare));
  // No summary at all gives null, while an empty one still has an identity.
  expect([artifactIdentityOf(undefined), artifactIdentityOf({})]).toEqual([null, 'replay']);
});

// Names come with or without the prefix, in either case and with a space. Zoom 0 is the plain 90
// degrees.
test.each([
  ['weapon_awp', 0, 90],
  ['weapon_awp', 1, 40],
  ['AWP', 2, 10],
  ['sg556', 1, 55],
  ['SG 553', 2, 55],
  ['ssg08', 2, 15],
])('%s at zoom %i shows %i degrees', (weapon, zoom, fov) => expect(viewFovForWeapon(weapon, zoom)).toBe(fov));

test('a wide picture shows more of it', () => {
  // The tangent of half the angle grows by 4/3: for 90 degrees it is 1, and the arctangent of 4/3
  // is 53.13.
  expect([90, 40, 15, 10].map((fov) => widescreenHalfFov(fov).toFixed(2))).toEqual(['53.13', '25.89', '9.96', '6.65']);
});
