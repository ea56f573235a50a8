/*
 * Holds the cloud simulation to two standards: a slow second writing of the same rules must agree
 * with it bit for bit, and replays must put smoke in the right places, steps and ticks. One
 * made-up journal drives the tests, with a solid floor below z 15, a wall beyond x 21, 44 seeds in
 * its first frame and a tick distance of 7. The expected numbers follow from it, so changing the
 * journal shifts them. A rule changed in the simulation must change in the plain version too.
 */
import { expect, test } from 'vitest';
import type { SmokeJournalFrame } from './journal.ts';
import { SmokeReplay } from './replay.ts';
import { mortonIndex, voxelCount, voxelGeometry } from './voxel-grid.ts';
import { SmokeVoxelSim } from './voxel-sim.ts';

const origin = { x: 100.5, y: -20.25, z: 33 };
const frame = (rest: Partial<SmokeJournalFrame> = {}): SmokeJournalFrame => ({
  seq: 0,
  tick: 0,
  stopSeeding: false,
  seeds: null,
  blocked: [],
  ...rest,
});

/** Everything below the floor and beyond a wall is solid; seeds form an uneven dome. */
function journal(steps: number): SmokeJournalFrame[] {
  const { x, z } = voxelGeometry();
  const blocked: number[] = [];
  for (let cube = 0; cube < voxelCount / 64; cube++) {
    const words = [0, 0];
    for (let bit = 0; bit < 64; bit++) {
      const index = cube * 64 + bit;
      // Bit 37 of a cube lands in the second word as its bit 5; bits 0 to 31 stay in the first.
      if (z[index]! < 15 || x[index]! > 21) words[bit >> 5]! |= 1 << (bit & 31);
    }
    // Cubes without a solid voxel are left out, so their voxels stay free. The `>>> 0` makes a
    // word unsigned again when its top bit has turned it negative.
    if (words[0] || words[1]) blocked.push(cube, words[0]! >>> 0, words[1]! >>> 0);
  }
  // The positions spread over x 12 to 20, y 12 to 19 and z 16 to 19, clear of floor and wall.
  // Since 9 and 8 share no factor, a pair of x and y comes back only after 72 seeds, so no two of
  // these 44 share a voxel.
  const seeds = Array.from({ length: 44 }, (_, i) => ({
    index: mortonIndex(12 + ((i * 7) % 9), 12 + ((i * 5) % 8), 16 + (i % 4)),
    age: i % 3 === 0 ? 0 : 0.2,
  }));
  // With 90 steps seeding is stopped from step 62 on; with 28 or fewer it is stopped from the very
  // first.
  return Array.from({ length: steps }, (_, step) =>
    frame({
      tick: 1000 + step * 7,
      stopSeeding: step >= steps - 28,
      ...(step === 0 && { seeds, blocked }),
    }),
  );
}

/** The same rules over plain coordinates and without any short cut. */
class PlainCloud {
  private readonly f = Math.fround;
  density = new Map<number, number>();
  flow = new Map<number, [number, number]>();
  active = new Set<number>();
  walls = new Set<number>();
  seeds: { index: number; age: number }[] = [];
  stepped = false;

  near(index: number): number[] {
    return [...voxelGeometry().neighbours.subarray(index * 6, index * 6 + 6)];
  }

  step({ seeds, blocked, stopSeeding }: SmokeJournalFrame) {
    const { f } = this;
    const { x, y, z, onEdge } = voxelGeometry();
    // Seeds are copied because their ages change with each step, while the journal's frames are
    // also read by the other simulation.
    if (seeds) this.seeds = seeds.map(({ index, age }) => ({ index, age: f(age) }));
    for (let i = 0; i < blocked.length; i += 3) {
      for (let bit = 0; bit < 64; bit++) {
        const isWall = (blocked[i + 1 + (bit >> 5)]! >>> (bit & 31)) & 1;
        this.walls[isWall ? 'add' : 'delete'](blocked[i]! * 64 + bit);
      }
    }
    const now = this.density;
    const d = (index: number) => now.get(index) ?? 0;
    const fill = (density: number) => Math.min(1, Math.max(0, f(density / 50)));
    if (!this.stepped) {
      for (const { index } of this.seeds) {
        for (let near = 0; near < voxelCount; near++) {
          const reach = Math.max(
            Math.abs(x[near]! - x[index]!),
            Math.abs(y[near]! - y[index]!),
            Math.abs(z[near]! - z[index]!),
          );
          // A reach of 1 means the up to 26 voxels touching the seed. Active ones are skipped, so
          // a voxel beside two seeds gets its 30 only once.
          if (reach !== 1 || this.active.has(near) || this.walls.has(near)) continue;
          now.set(near, f(d(near) + 30));
          this.active.add(near);
        }
        this.active.add(index);
      }
    } else {
      const young = this.seeds.filter(({ age }) => age < f(0.01)).length;
      // With 15 young seeds the cap is 50 × 3.5 × (1 − 15 / 40) = 109.375; from 29 young seeds on
      // it is the plain 50.
      const cap = f(50 * Math.max(1, f(3.5 * f(1 - f(young / 40)))));
      for (const seed of this.seeds) {
        this.active.add(seed.index);
        if (stopSeeding) {
          now.set(seed.index, 0);
          continue;
        }
        const axis = (cell: number, at: number) => f(f(f(f((cell - 16) * 20) + f(at)) + 10) - f(at));
        const [dx, dy, dz] = [
          axis(x[seed.index]!, origin.x),
          axis(y[seed.index]!, origin.y),
          axis(z[seed.index]!, origin.z),
        ];
        const distance = f(Math.sqrt(f(f(f(dx * dx) + f(dy * dy)) + f(dz * dz))));
        const around = this.near(seed.index).reduce(
          (sum, near) => (near >= 0 && this.active.has(near) ? f(sum + fill(d(near))) : sum),
          0,
        );
        if (distance <= 80) seed.age = f(seed.age * f(0.8));
        else if (f(around / 6) <= f(0.2)) seed.age = 1;
        else if (seed.age > 0) seed.age = f(seed.age * f(0.8));
        now.set(seed.index, Math.min(cap, f(d(seed.index) + f(f(1 - seed.age) * 60))));
      }
    }
    if (stopSeeding) this.seeds = [];

    const next = new Map(now);
    const nextFlow = new Map(this.flow);
    const joining = new Set<number>();
    // The order matters: a voxel takes smoke out of `next`, and those after it find less there and
    // have more room themselves.
    for (const index of [...this.active].toSorted((a, b) => a - b)) {
      if (this.walls.has(index)) {
        next.set(index, 0);
        continue;
      }
      const room = f(1 - fill(next.get(index) ?? 0));
      let inflow = 0;
      const faces = this.near(index).map((near, face) => {
        // Undefined stands for a wall or the end of the grid, unlike the 0 of an empty voxel;
        // below it cancels the flow along that axis.
        if (near < 0 || this.walls.has(near)) return undefined;
        const flow = this.flow.get(near)?.[face >> 1] ?? 0;
        // Even faces look towards the lower coordinate, where a positive flow heads for this
        // voxel; on odd faces the sign turns around.
        const along = face % 2 ? -flow : flow;
        const rate = face === 4 ? f(0.79) : face === 5 ? f(1.2) : along > f(0.2) ? f(1.25) : f(0.9);
        const moved = f(f(room * rate) * f(d(near) / 6));
        if (this.active.has(near)) next.set(near, Math.max(0, f((next.get(near) ?? 0) - moved)));
        inflow = f(inflow + moved);
        if (!this.active.has(near) && d(index) > 5) joining.add(near);
        return d(near);
      });
      if (onEdge[index]) {
        next.set(index, f((next.get(index) ?? 0) * f(0.3)));
        continue;
      }
      const [west, east, south, north] = faces;
      const flowX = west === undefined || east === undefined ? 0 : f(west - east);
      const flowY = south === undefined || north === undefined ? 0 : f(south - north);
      const length = f(Math.sqrt(f(f(flowX * flowX) + f(flowY * flowY))));
      nextFlow.set(index, length > 0 ? [f(flowX / length), f(flowY / length)] : [0, 0]);
      next.set(index, Math.max(0, f(f((next.get(index) ?? 0) + inflow) - (stopSeeding ? 0.25 : 0.5))));
    }
    this.density = next;
    this.flow = nextFlow;
    // Voxels reached in this step join only now, so they draw their first smoke in the next one.
    for (const index of joining) this.active.add(index);
    this.stepped = true;
  }
}

// Sixty steps cover both phases, since seeding stops at step 32. The comparison runs after each
// step, so a failure shows the first step that differs.
test('the cloud grows to the bit as the plain rules say', () => {
  const sim = new SmokeVoxelSim(origin);
  const plain = new PlainCloud();
  for (const step of journal(60)) {
    sim.step(step);
    plain.step(step);
    const active = [...sim.activeCells()];
    expect(active).toEqual([...plain.active].toSorted((a, b) => a - b));
    // Collecting the differing voxels, instead of comparing one by one, makes a failure list their
    // codes.
    expect(active.filter((index) => sim.density(index) !== (plain.density.get(index) ?? 0))).toEqual([]);
  }
});

test('a wall keeps the smoke out and presses it to the other side', () => {
  const frames = journal(90);
  // Step 55 lies before seeding stops at 62, so the cloud is still being fed.
  const { cells, density } = new SmokeReplay(origin, frames, true).at(55);
  const sumWhere = (test: (x: number, y: number, z: number) => boolean) =>
    cells.reduce((sum, cell, i) => sum + (test(cell & 31, (cell >> 5) & 31, cell >> 10) ? density[i]! : 0), 0);
  expect(sumWhere((x, _, z) => x > 21 || z < 15)).toBe(0);
  // The lowest seed has x 12 and the burst reaches 11, so smoke below 10 must have flowed there.
  expect(sumWhere((x) => x < 10)).toBeGreaterThan(0);
});

test('the cloud thins out once the grenade is empty', () => {
  const replay = new SmokeReplay(origin, journal(90), true);
  const total = (step: number) => replay.at(step).density.reduce((sum, value) => sum + value, 0);
  expect(replay.stopStep).toBe(62);
  // Compares the last step that still seeds, 61, with the last of the journal.
  expect(total(89)).toBeLessThan(total(61) * 0.7);
});

// Three frames lie at ticks 1000, 1007 and 1014. Tick 1003.5 is halfway through the first gap,
// hence a blend of 0.5; from the last frame on, the replay stays at step 2.
test.each([
  [999, { step: -1, next: -1, blend: 0 }],
  [1000, { step: 0, next: 1, blend: 0 }],
  [1003.5, { step: 0, next: 1, blend: 0.5 }],
  [1014, { step: 2, next: 2, blend: 0 }],
  [5000, { step: 2, next: 2, blend: 0 }],
])('tick %d lies at %o', (tick, expected) => {
  expect(new SmokeReplay(origin, journal(3), true).stepAt(tick)).toEqual(expected);
});

test('a replay without frames, or before its first, shows nothing', () => {
  expect(new SmokeReplay(origin, [], true).at(3).cells).toHaveLength(0);
  expect(new SmokeReplay(origin, journal(2), true).at(-1).cells).toHaveLength(0);
});

test('at most 16 simulations stay alive, and a parked one goes on where it stopped', () => {
  const frames = journal(6);
  const whole = new SmokeReplay(origin, frames, true).at(5);
  const replays = Array.from({ length: 17 }, () => new SmokeReplay(origin, frames, true));
  for (const replay of replays) replay.run(1);
  // Running the seventeenth replay costs the first its simulation, as that one ran longest ago.
  expect(replays.map(({ sim }) => sim !== null)).toEqual([false, ...Array.from({ length: 16 }, () => true)]);
  expect(replays[0]!.at(2)).not.toEqual(whole);
  expect(replays[0]!.steps).toHaveLength(6);
  // The resumed run must end exactly like the one that went straight through.
  expect(replays[0]!.at(5)).toEqual(whole);
  for (const replay of replays) replay.park();
});
