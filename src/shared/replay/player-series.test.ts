/*
 * Checks how a round's table of mixed rows is split by player, and how one series is read at,
 * between and beyond its rows. A single small table serves all the tests, and the second block
 * adds optional columns to it.
 */
import { describe, expect, test } from 'vitest';
import type { ArtifactPlayer } from '../records/artifact.ts';
import { samplePlayerAt, seriesPositionAt, splitPlayerSeries } from './player-series.ts';

const player = (steamId: string, more: Partial<ArtifactPlayer> = {}): ArtifactPlayer => ({
  steamId,
  name: `name of ${steamId}`,
  teamNum: 2,
  ...more,
});

/**
 * Player 9 has no rows but controls 7 for a while, so the name has to come from the full list of
 * players.
 */
const players = [player('7', { controlledBy: [{ steamId: '9', startTick: 1, endTick: 2 }] }), player('8'), player('9')];

const ticks = {
  tick: [8, 8, 16, 16, 16],
  // The third player has no row, a fourth doesn't exist.
  playerIdx: [0, 1, 0, 1, 3],
  x: [0, 100, 80, 100, 1],
  y: [0, 0, 0, 0, 1],
  z: [10, 0, 20, 0, 1],
  yaw: [179, 0, -179, 0, 1],
  health: [100, 50, 70, 0, 1],
  alive: [1, 1, 1, 0, 1],
};

test('splits a round by player', () => {
  const series = splitPlayerSeries({ players, ticks });
  expect(series.map(({ steamId }) => steamId)).toEqual(['7', '8']);
  expect(series[0]).toMatchObject({
    name: 'name of 7',
    controlledBy: [{ name: 'name of 9', startTick: 1, endTick: 2 }],
    ticks: Float64Array.of(8, 16),
    x: Float64Array.of(0, 80),
  });
  expect(series[1]).not.toHaveProperty('controlledBy');
  expect(series[1]).not.toHaveProperty('armor');
});

describe('between two rows', () => {
  // Tick 12 lies halfway between the rows at 8 and 16. The yaw goes from 179 to -179 the short
  // way, by 2 degrees, and so reads 180, not 0. The weapon stays 4 until tick 16.
  const columns = { ...ticks, duck: [0, 0, 100, 0, 0], weaponIdx: [4, 0, 5, 0, 0], punchYaw: [1, 0, 2, 0, 0] };
  const [series] = splitPlayerSeries({ players, ticks: columns });

  test('positions and angles are between them, all else is as it was', () => {
    expect(samplePlayerAt(series!, 12)).toEqual({
      x: 40,
      y: 0,
      z: 15,
      yaw: 180,
      pitch: 0,
      duck: 0.5,
      punchYaw: 1.5,
      health: 100,
      alive: true,
      weaponIdx: 4,
      scoped: 0,
      armor: 0,
      money: 0,
      defuser: false,
      helmet: false,
      loadoutIdx: -1,
      score: -1,
      mvps: -1,
      equipValue: -1,
    });
  });

  // Outside the rows a sample holds the nearest end row, while the position is null.
  test.each([
    { tick: 0, sampled: 0, position: null },
    { tick: 8, sampled: 0, position: 0 },
    { tick: 10, sampled: 20, position: 20 },
    { tick: 16, sampled: 80, position: 80 },
    { tick: 17, sampled: 80, position: null },
  ])('at tick $tick the player stands at $sampled', ({ tick, sampled, position }) => {
    expect(samplePlayerAt(series!, tick)?.x).toBe(sampled);
    expect(seriesPositionAt(series!, tick)?.x ?? null).toBe(position);
  });
});
