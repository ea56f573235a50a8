/*
 * Tries two helpers that buildArtifact relies on. addDefuserDrops gets deaths and pickups on a
 * straight line, and the drops it adds are compared by when, how and by whom they ended.
 * launchSpeedOf gets computed flight paths whose true speed is known, and paths it has to turn
 * down with null.
 */
import { describe, expect, test } from 'vitest';
import type { ExtractedPlayer, MatchExtract } from '../../../../../native/tolvanex-demo-entities/match-extract.ts';
import type { DroppedItem } from '../../../../shared/records/artifact.ts';
import { addDefuserDrops } from './defuser-drops.ts';
import { launchSpeedOf } from './launch-speed.ts';

describe('a defuse kit', () => {
  const player = (steamId: string, teamNum: number): ExtractedPlayer => ({
    steamId,
    name: steamId,
    isBot: false,
    teamNum,
    teams: [{ tick: 0, teamNum }],
    controlledBy: [],
  });
  // Positions differ only in `x`, so distances can be read off the numbers.
  const death = (tick: number, x: number, victimSteamId = 'ct', victimHadDefuser = true) =>
    ({
      round: 1,
      tick,
      victimSteamId,
      victimHadDefuser,
      victimPos: { x, y: 0, z: 0 },
    }) as MatchExtract['kills'][number] & {
      round: number;
    };
  const pickup = (tick: number, x: number, round = 1) => ({
    round,
    tick,
    playerSteamId: 'other',
    position: { x, y: 0, z: 0 },
  });
  // Ten ticks after the first death and 50 units away from it, near enough to be that player's
  // kit.
  const seen = {
    className: 'CItemDefuser',
    round: 1,
    dropTick: 110,
    samples: [{ tick: 110, position: { x: 50, y: 0, z: 0 } }],
  };

  // Drops are listed as first tick, last tick, reason and taker; 900 is the end of the round. A
  // pickup at 90 takes the kit at 100, only 10 away, and leaves the one at 0 lying.
  test.each([
    { name: 'lies to the end of its round', deaths: [death(100, 0)], drops: [[100, 900, 'removed', null]] },
    {
      name: 'is taken from where it is nearest',
      deaths: [death(100, 0), death(110, 100)],
      pickups: [pickup(200, 90)],
      drops: [
        [100, 900, 'removed', null],
        [110, 200, 'picked_up', 'other'],
      ],
    },
    {
      name: 'is not taken from afar, nor in another round',
      deaths: [death(100, 0)],
      pickups: [pickup(200, 500), pickup(300, 0, 2)],
      drops: [[100, 900, 'removed', null]],
    },
    {
      name: 'is not taken before it fell',
      deaths: [death(100, 0)],
      pickups: [pickup(50, 0)],
      drops: [[100, 900, 'removed', null]],
    },
    { name: 'that the recording shows is not told twice', deaths: [death(100, 0)], items: [seen], drops: [] },
    {
      name: 'never falls from terrorists, or from who had none',
      deaths: [death(1, 0, 't'), death(1, 0, 'ct', false)],
      drops: [],
    },
  ])('$name', ({ deaths, pickups = [], items = [], drops }) => {
    const told = addDefuserDrops(items as unknown as DroppedItem[], {
      deaths,
      pickups,
      players: [player('ct', 3), player('t', 2)],
      rounds: [{ round: 1, startTick: 0, freezeEndTick: 0, endTick: 900 }],
    });
    // Keeps the added drops only. The item passed in has no such index, so an empty list means
    // that nothing was added to it.
    const made = told.filter(({ entityIndex }) => entityIndex === 8192);
    expect(made.map((drop) => [drop.dropTick, drop.endTick, drop.endReason, drop.pickedUpBySteamId])).toEqual(drops);
  });
});

describe('the speed of a throw', () => {
  const tickrate = 64;
  const gravity = 320;
  /** Thrown at 400 forward and 300 up. */
  const flight = (ticks: number[], turn = 0) => {
    // Time counts from the first tick of the flight, whichever tick that is.
    const seconds = ticks.map((tick) => (tick - ticks[0]!) / tickrate);
    // With a `turn`, only the third place moves sideways: 300 over two ticks is about 9.4 units, a
    // kink that no free flight has.
    return {
      ticks,
      x: seconds.map((at) => 400 * at),
      y: seconds.map((at, i) => (i === 2 ? turn * at : 0)),
      z: seconds.map((at) => 300 * at - (gravity / 2) * at * at),
    };
  };
  // 400 forward and 300 up make 500 in all. Taking away a thrower's own 100 and 300 leaves 300
  // forward and nothing up.
  test.each([
    { name: 'is that of its first steps', flight: flight([10, 11, 12, 13]), speed: 500 },
    {
      name: 'leaves out how the thrower moved',
      flight: flight([10, 12, 14]),
      own: { x: 100, y: 0, z: 300 },
      speed: 300,
    },
    { name: 'needs three places', flight: flight([10, 11]), speed: null },
    { name: 'needs even steps', flight: flight([10, 11, 13]), speed: null },
    { name: 'is lost when it bounces at once', flight: flight([10, 11, 12], 300), speed: null },
  ])('$name', ({ flight: thrown, own = null, speed }) => {
    // Zero digits allow a difference of less than half a unit.
    const found = launchSpeedOf(thrown, own, tickrate);
    if (speed === null) expect(found).toBeNull();
    else expect(found).toBeCloseTo(speed, 0);
  });
});
