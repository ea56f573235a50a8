/*
 * Checks how a smoke's cloud grows, stands, is blown open and fades, on a smoke taken from a
 * pretend match. Its cells at a tick are gathered into a map, and the tests compare their sums or
 * their places rather than exact densities. Further tests cover the steps made up from frames when
 * no journal can be read, and the limits for grenades and fading.
 */
import { describe, expect, test } from 'vitest';
import { playMatch } from '../../../test/pretend/match-maker/play-match.ts';
import { artifactOf } from '../../../test/pretend/match-maker/to-artifact.ts';
import type { SmokeVoxels, UtilityEffect } from '../records/artifact.ts';
import { heClearing, heInSmoke, smokeBloomRadial } from './cloud-shape.ts';
import { smokeCellsAt, smokeFade, smokeReplayOf, stepsFromFrames } from './smoke-clouds.ts';

const { utility = [] } = artifactOf(playMatch({ rounds: 2 }));
const smoke = utility.find(({ kind }) => kind === 'smoke')!;
const { startTick, endTick } = smoke;
const voxels = smoke.smokeVoxels!;

/**
 * Each option replaces one part of the scene: the voxels, the other utility, or the heights that
 * are kept. The answer is null when `smokeCellsAt` reports no cloud at this tick.
 */
function cellsAt(
  tick: number,
  { of = voxels, others = [] as UtilityEffect[], keepZ = (z: number) => z < Infinity } = {},
) {
  const cells = new Map<number, number>();
  const replay = smokeReplayOf(of, endTick)!;
  const isThere = smokeCellsAt(replay, smoke, tick, 64, others, (index, value) => cells.set(index, value), { keepZ });
  return isThere ? cells : null;
}
/**
 * No cloud counts as 0, so ticks before and after the smoke can be summed like the others.
 */
const total = (cells: Map<number, number> | null) =>
  [...(cells?.values() ?? [])].reduce((sum, value) => sum + value, 0);

describe('a smoke', () => {
  test('blooms, stands and fades', () => {
    const amounts = [startTick - 1, startTick + 20, startTick + 300, endTick - 40, endTick].map((tick) =>
      total(cellsAt(tick)),
    );
    const [before, blooming, standing, fading, gone] = amounts as [number, number, number, number, number];
    expect([before, gone]).toEqual([0, 0]);
    expect(blooming).toBeLessThan(standing);
    expect(fading).toBeLessThan(standing);
    expect(Math.min(blooming, fading)).toBeGreaterThan(0);
  });

  test('has a hole where a grenade went off, which closes again', () => {
    // The origin is spread last, so it replaces the smoke's own position and the grenade goes off
    // at the origin of the voxels.
    const blast = { ...smoke, kind: 'he' as const, startTick: startTick + 300, ...voxels.origin };
    const share = (tick: number) => total(cellsAt(tick, { others: [blast] })) / total(cellsAt(tick));
    // A tick before the blast `heInSmoke` leaves it out, so both sums are the same and the share
    // is exactly 1.
    expect(share(startTick + 299)).toBe(1);
    expect(share(startTick + 310)).toBeLessThan(0.3);
    // At 64 ticks a second this is 5 s after the blast, the moment from which it no longer counts.
    expect(share(startTick + 300 + 64 * 5)).toBe(1);
  });

  test('can be cut at a height', () => {
    const above = cellsAt(startTick + 300, { keepZ: (z) => z > voxels.origin.z + 60 })!;
    expect(above.size).toBeLessThan(cellsAt(startTick + 300)!.size);
    // Shifting by 10 divides by the 1,024 cells of a layer, which leaves the height of the cell:
    // none below layer 19 may remain.
    expect(Math.min(...[...above.keys()].map((index) => index >> 10))).toBe(19);
  });

  // The first journal throws in the decoder. The second is good base64 but holds 3 bytes, less
  // than a header, so it yields no frames.
  test.each([
    { name: 'not base64', journal: { data: '%%%', ticks: voxels.journal!.ticks } },
    { name: 'damaged at once', journal: { data: 'AAD/', ticks: voxels.journal!.ticks } },
    { name: 'missing', journal: undefined },
  ])('takes its shape from its frames when the journal is $name', ({ journal }) => {
    const guessed: SmokeVoxels = { ...voxels, journal };
    const [real, made] = [cellsAt(startTick + 400)!, cellsAt(startTick + 400, { of: guessed })!];
    // Only cells that are clearly filled count, so the thin edge of the cloud doesn't decide the
    // result.
    const filled = [...made].filter(([, value]) => value > 0.12).map(([index]) => index);
    const shared = filled.filter((index) => (real.get(index) ?? 0) > 0.12);
    // Without this, a cloud that still came from the journal would match itself and pass.
    expect(smokeReplayOf(guessed, endTick)!.exact).toBe(false);
    expect(shared.length / filled.length).toBeGreaterThan(0.8);
    // Keeps a tiny cloud that happens to lie inside the real one from passing on its share alone.
    expect(shared.length).toBeGreaterThan(300);
    // With neither a readable journal nor frames there is nothing to build a cloud from.
    expect(smokeReplayOf({ ...guessed, frames: [] }, endTick)).toBeNull();
  });
});

test('a made-up journal has a step every 7 ticks, and the same seeds each time', () => {
  // All cells come in one frame at tick 1000, so the later steps come from the end tick: 1070 is
  // ten steps of 7 on, which makes 11 with both ends.
  const frames = [{ tick: 1000, added: voxels.frames.flatMap(({ added }) => added), removed: [] }];
  const steps = stepsFromFrames({ ...voxels, frames }, 1070);
  expect(steps.map(({ tick }) => tick)).toEqual(Array.from({ length: 11 }, (_, i) => 1000 + 7 * i));
  expect(steps.every(({ stopSeeding }) => stopSeeding)).toBe(true);
  expect(steps[0]!.seeds).toHaveLength(44);
  // A second run has to give equal steps, or the same smoke would look different each time it is
  // built.
  expect(stepsFromFrames({ ...voxels, frames }, 1070)).toEqual(steps);
});

test('a smoke that never stops pouring fades over its last three seconds', () => {
  // A `stopStep` equal to the number of steps means that no step stops the seeding.
  const replay = { stopStep: 3, stepCount: 3, stepTicks: Int32Array.of(0, 7, 14) };
  const fadeAt = (tick: number) => smokeFade(replay as never, { ...smoke, endTick: 1000 }, tick, 64);
  // Three seconds are 192 ticks, so the fade starts at 1000 - 192 = 808 and is half done at 904.
  expect([808, 904, 1000].map(fadeAt)).toEqual([1, 0.5, 0]);
});

test('only grenades that went off in a standing smoke, and near it, clear it', () => {
  // Moved along x alone, so `away` is the distance from the smoke.
  const he = (after: number, away: number): UtilityEffect => ({
    ...smoke,
    kind: 'he',
    startTick: startTick + after,
    x: smoke.x + away,
  });
  // The smoke is looked at 200 ticks after its start, so a grenade at 201 hasn't gone off yet.
  const clears = (each: UtilityEffect) => heInSmoke(smoke, [each], startTick + 200, 64).length === 1;
  // The lead of 0.4 s is 25.6 ticks, which shuts out 20 and lets in 26. The search distance ends
  // between 806 and 807 units.
  expect([he(20, 0), he(26, 0), he(100, 806), he(100, 807), he(201, 0)].map(clears)).toEqual([
    false,
    true,
    true,
    false,
    false,
  ]);
  // After 0.1 s the push is still about 98 units, so a point at 100 counts as 198, under the 200
  // where smoke begins to return. The others are out of reach and before the blast.
  expect([heClearing(100, 0.1), heClearing(260, 0.1), heClearing(100, -1)]).toEqual([0, 1, 1]);
  // Half bloomed, the edge runs from about 0.32 to 0.68 of the cube's width: the centre is full,
  // and a point 640 units out is still empty.
  expect(smokeBloomRadial(0.5, { x: 0, y: 0, z: 0 })).toBe(1);
  expect(smokeBloomRadial(0.5, { x: 640, y: 0, z: 0 })).toBe(0);
});
