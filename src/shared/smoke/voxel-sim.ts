/*
 * Grows smoke in a voxel grid, one journal record per call of `step`. A step takes over seeds and
 * walls, lets the seeds pour, moves smoke between neighbours while thinning it, and finally
 * activates the voxels the cloud has reached. During the flow `current` holds the state at its
 * start and `next` collects the result; the two are made equal for the listed voxels and swapped
 * at the end. Each step builds on the one before, so records must come in order, beginning with
 * the first.
 */
import type { SmokeJournalFrame, SmokeSeed } from './journal.ts';
import { faceCount, gridSide, voxelCount, voxelGeometry, voxelsAround, voxelSizeUnits } from './voxel-grid.ts';

export type Point = { x: number; y: number; z: number };

// Everything here is single precision, as in the game: each step feeds the next, so a rounding more or
// less grows into another cloud.
const f = Math.fround;

const seedNearRadius = f(80);
const seedInjection = f(60);
const seedCap = f(50);
const youngAge = f(0.01);
const youngSeedsForPlainCap = f(40);
/**
 * Few young seeds raise the cap: 15 of them give 50 × 3.5 × (1 − 15 / 40) = 109.375. From 29 on
 * the factor falls below 1 and the plain 50 holds.
 */
const burstCap = f(3.5);
const seedAgeFactor = f(0.8);
const crowdedFill = f(0.2);
const firstStepFill = f(30);
const fullDensity = f(50);
/**
 * A voxel draws less from the one below than from the one above, so smoke sinks more readily than
 * it rises.
 */
const fromBelow = f(0.79);
const fromAbove = f(1.2);
const downwind = f(1.25);
const sideways = f(0.9);
const downwindFlow = f(0.2);
const joinDensity = f(5);
const edgeFactor = f(0.3);
/**
 * Taken off as an amount, not a share, so thin voxels empty first.
 */
const decayWhileSeeding = f(0.5);
const decayAfterSeeding = f(0.25);

const below = 4;
const above = 5;

/**
 * Densities may exceed 50; they count as full, which leaves no room for inflow.
 */
const fillOf = (density: number) => Math.min(1, Math.max(0, f(density / fullDensity)));

/** Grows one smoke cloud, a journal record at a time. Voxels are named by their Morton code. */
export class SmokeVoxelSim {
  private readonly geometry = voxelGeometry();
  /** Four values a voxel: density, then the flow along x, y and z. */
  private current = new Float32Array(voxelCount * 4);
  /**
   * Between steps it equals `current` for the listed voxels. The flow relies on that, as it starts
   * from what is already here.
   */
  private next = new Float32Array(voxelCount * 4);

  private readonly active = new Uint8Array(voxelCount);
  /** The active voxels in ascending order; they stay active for good. */
  private list = new Uint16Array(voxelCount);
  private spareList = new Uint16Array(voxelCount);
  private count = 0;
  /**
   * Voxels flagged as active but not yet in the list; `merge` moves them over.
   */
  private readonly pending: number[] = [];

  private readonly joining = new Uint8Array(voxelCount);
  private readonly joined: number[] = [];
  private readonly blocked = new Uint8Array(voxelCount);
  private readonly densities = new Float32Array(faceCount);
  /** What each voxel can give to one neighbour in this step. */
  private readonly shares = new Float32Array(voxelCount);

  private readonly origin: [number, number, number];
  private seeds: SmokeSeed[] = [];
  private stepped = false;

  constructor({ x, y, z }: Point) {
    this.origin = [f(x), f(y), f(z)];
  }

  density(index: number): number {
    return this.current[index * 4]!;
  }

  isActive(index: number): boolean {
    return this.active[index] === 1;
  }

  /**
   * The flag is set at once, so a voxel is queued only once, but the flow sees it only after
   * `merge`.
   */
  activate(index: number) {
    if (this.active[index]) return;
    this.active[index] = 1;
    this.pending.push(index);
  }

  /** Brings the queued voxels into the list, which stays in ascending order. */
  merge() {
    // Merges into the spare list, since writing in place would overwrite entries not yet read. A
    // list of 3, 9 with 12, 5 pending becomes 3, 5, 9, 12.
    const { pending, list, spareList: merged } = this;
    if (pending.length === 0) return;
    pending.sort((a, b) => a - b);
    let from = 0;
    let to = 0;
    for (const index of pending) {
      while (from < this.count && list[from]! < index) merged[to++] = list[from++]!;
      merged[to++] = index;
    }
    while (from < this.count) merged[to++] = list[from++]!;
    pending.length = 0;
    this.count = to;
    this.list = merged;
    this.spareList = list;
  }

  /**
   * Returns a view, not a copy; later merges reuse its memory, so read it before the next step.
   */
  activeCells(): Uint16Array {
    this.merge();
    return this.list.subarray(0, this.count);
  }

  step(frame: SmokeJournalFrame) {
    // The copy keeps ageing away from the journal's own seeds, so the same frames can be run
    // again.
    if (frame.seeds) this.seeds = frame.seeds.map(({ index, age }) => ({ index, age: f(age) }));
    this.applyWalls(frame.blocked);
    if (this.stepped) this.emit(frame.stopSeeding);
    else this.burst();
    // Cleared only after `emit`, which still has to empty the seed voxels in the step that stops
    // seeding.
    if (frame.stopSeeding) this.seeds = [];
    this.merge();

    this.flow(frame.stopSeeding ? decayAfterSeeding : decayWhileSeeding);
    // Without this copy the buffer that becomes `next` would lag a step behind.
    for (const index of this.list.subarray(0, this.count)) this.copyToCurrent(index);

    for (const index of this.joined) {
      this.joining[index] = 0;
      this.activate(index);
    }
    this.joined.length = 0;
    this.merge();
    [this.current, this.next] = [this.next, this.current];
    this.stepped = true;
  }

  private applyWalls(blocks: readonly number[]) {
    for (let i = 0; i < blocks.length; i += 3) {
      // A record is a cube number and two words, and it replaces all 64 flags: 2, 1, 0 blocks
      // voxel 128 and frees 129 to 191.
      const first = blocks[i]! * 64;
      for (let bit = 0; bit < 32; bit++) {
        this.blocked[first + bit] = (blocks[i + 1]! >>> bit) & 1;
        this.blocked[first + 32 + bit] = (blocks[i + 2]! >>> bit) & 1;
      }
    }
  }

  /** The first step: the canister bursts and fills the cells around each seed. */
  private burst() {
    for (const { index } of this.seeds) {
      for (const near of voxelsAround(index)) {
        if (this.active[near] || this.blocked[near]) continue;
        // Both buffers get the smoke, because the flow reads shares from one and takes what is
        // drawn out of the other.
        this.current[near * 4] = f(this.current[near * 4]! + firstStepFill);
        this.next[near * 4] = this.current[near * 4]!;
        this.activate(near);
      }
      this.activate(index);
    }
  }

  private emit(stopSeeding: boolean) {
    // Counted before any seed ages, so one cap holds for the whole step.
    const young = this.seeds.reduce((count, { age }) => count + Number(age < youngAge), 0);
    const cap = f(seedCap * Math.max(1, f(burstCap * f(1 - f(young / youngSeedsForPlainCap)))));
    for (const seed of this.seeds) {
      const at = seed.index * 4;
      if (stopSeeding) this.current[at] = 0;
      else {
        this.ageSeed(seed);
        // After ageing, a seed of age 0 adds 60, one of 0.2 adds 48 and one of 1 nothing. The cap
        // also cuts down a voxel that already held more.
        this.current[at] = Math.min(cap, f(this.current[at]! + f(f(1 - seed.age) * seedInjection)));
      }
      this.activate(seed.index);
      for (let k = 0; k < 4; k++) this.next[at + k] = this.current[at + k]!;
    }
  }

  /** Seeds near the canister always emit; those farther out only once the cloud has reached them. */
  private ageSeed(seed: SmokeSeed) {
    if (this.distanceFromOrigin(seed.index) <= seedNearRadius) {
      seed.age = f(seed.age * seedAgeFactor);
      return;
    }
    let fill = 0;
    for (let face = 0; face < faceCount; face++) {
      const near = this.geometry.neighbours[seed.index * faceCount + face]!;
      if (near >= 0 && this.active[near]) fill = f(fill + fillOf(this.current[near * 4]!));
    }
    // Walls and inactive neighbours count as empty: one full neighbour gives 1/6, too little,
    // while two give 1/3. Once reached, a waiting seed goes from age 1 to 0.8 and then 0.64.
    if (f(fill / faceCount) <= crowdedFill) seed.age = 1;
    else if (seed.age > 0) seed.age = f(seed.age * seedAgeFactor);
  }

  private distanceFromOrigin(index: number): number {
    const { x, y, z } = this.geometry;
    const offset = (coordinate: number, origin: number) =>
      f(f(f(f((coordinate - gridSide / 2) * voxelSizeUnits) + origin) + voxelSizeUnits / 2) - origin);
    const dx = offset(x[index]!, this.origin[0]);
    const dy = offset(y[index]!, this.origin[1]);
    const dz = offset(z[index]!, this.origin[2]);
    return f(Math.sqrt(f(f(f(dx * dx) + f(dy * dy)) + f(dz * dz))));
  }

  /** Each voxel draws smoke from its neighbours, in ascending order and out of what earlier ones left. */
  private flow(decay: number) {
    const { current, next, shares, blocked, active, joining, joined, densities, list, count } = this;
    const { neighbours, onEdge } = this.geometry;
    for (let i = 0; i < count; i++) shares[list[i]!] = f(current[list[i]! * 4]! / faceCount);

    for (let i = 0; i < count; i++) {
      const index = list[i]!;
      const at = index * 4;
      if (blocked[index]) {
        next[at] = 0;
        continue;
      }
      // Read from `next`, so smoke that earlier voxels drew from here already makes room.
      const room = f(1 - fillOf(next[at]!));
      const spreads = current[at]! > joinDensity;
      let walledAxes = 0;
      let inflow = f(0);
      for (let face = 0; face < faceCount; face++) {
        const near = neighbours[index * faceCount + face]!;
        if (near < 0 || blocked[near]) {
          densities[face] = 0;
          walledAxes |= 1 << (face >> 1);
          continue;
        }
        if (!active[near]) {
          densities[face] = 0;
          if (spreads && !joining[near]) {
            joining[near] = 1;
            joined.push(near);
          }
          continue;
        }
        const nearAt = near * 4;
        densities[face] = current[nearAt]!;
        let rate = sideways;
        if (face === below) rate = fromBelow;
        else if (face === above) rate = fromAbove;
        else {
          // The component along this face's axis. A neighbour on the lower side blows towards this
          // voxel when it is positive, one on the upper side when it is negative.
          const flow = current[nearAt + 1 + (face >> 1)]!;
          if ((face & 1 ? -flow : flow) > downwindFlow) rate = downwind;
        }
        // A neighbour of density 48 offers a share of 8; with room 0.6 and rate 0.9, 4.32 moves.
        const moved = f(f(room * rate) * shares[near]!);
        const left = f(next[nearAt]! - moved);
        // Rates above 1 can ask for more than is left, so the rest stops at 0.
        next[nearAt] = left > 0 ? left : 0;
        inflow = f(inflow + moved);
      }
      // Voxels at the grid's edge drop their inflow and keep 0.3 of what is left, so smoke fades
      // out there.
      if (onEdge[index]) {
        next[at] = f(next[at]! * edgeFactor);
        continue;
      }
      let flowX = walledAxes & 1 ? 0 : f(densities[0]! - densities[1]!);
      let flowY = walledAxes & 2 ? 0 : f(densities[2]! - densities[3]!);
      const length = f(Math.sqrt(f(f(flowX * flowX) + f(flowY * flowY))));
      // Scales the flow to length 1; equal densities on both axes leave it at 0 and avoid dividing
      // by zero.
      if (length > 0) {
        flowX = f(flowX / length);
        flowY = f(flowY / length);
      }
      const density = f(f(next[at]! + inflow) - decay);
      next[at] = density > 0 ? density : 0;
      next[at + 1] = flowX;
      next[at + 2] = flowY;
      next[at + 3] = 0;
    }
  }

  private copyToCurrent(index: number) {
    for (let at = index * 4, end = at + 4; at < end; at++) this.current[at] = this.next[at]!;
  }
}
