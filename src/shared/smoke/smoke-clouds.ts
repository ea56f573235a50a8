import type { SmokeVoxels, UtilityEffect } from '../records/artifact.ts';
import type { Vector } from '../records/basics.ts';
import { seededRandom } from '../seeded-random.ts';
import { applyClearing, heClearing, heInSmoke, smokeBloomClamp, smokeBloomRadial, smoothStep } from './cloud-shape.ts';
import { readSmokeJournal, type SmokeJournalFrame, type SmokeSeed } from './journal.ts';
import { SmokeReplay, type SmokeSnapshot } from './replay.ts';
import { gridSide, mortonIndex, voxelCount, voxelSizeUnits } from './voxel-grid.ts';

const ticksBetweenSteps = 7;
/** The last steps of a made-up journal, in which the cloud only thins. */
const endingSteps = 28;
const seedCount = 44;
const fadeSeconds = 3;
const middle = (gridSide - 1) / 2;

const known = new WeakMap<SmokeVoxels, SmokeReplay | null>();

/** The running cloud of a smoke; null when nothing tells its shape. */
export function smokeReplayOf(voxels: SmokeVoxels, endTick: number): SmokeReplay | null {
  let replay = known.get(voxels);
  if (replay === undefined) {
    const recorded = recordedSteps(voxels);
    const steps = recorded.length ? recorded : stepsFromFrames(voxels, endTick);
    replay = steps.length ? new SmokeReplay(voxels.origin, steps, recorded.length > 0) : null;
    known.set(voxels, replay);
  }
  return replay;
}

/** Frees what clouds have grown; they grow anew when they are shown again. */
export function forgetSmokes(effects: readonly UtilityEffect[]) {
  for (const { smokeVoxels } of effects) if (smokeVoxels) known.delete(smokeVoxels);
}

function recordedSteps({ journal }: SmokeVoxels): SmokeJournalFrame[] {
  if (!journal) return [];
  try {
    return readSmokeJournal(journal.data, journal.ticks);
  } catch {
    // A journal that can't be read is none: the frames may still tell the shape.
    return [];
  }
}

/** Without a journal, one is made up that lets the cloud grow wherever the frames ever showed smoke. */
export function stepsFromFrames({ entityId, frames }: SmokeVoxels, endTick: number): SmokeJournalFrame[] {
  if (!frames.length) return [];
  const startTick = frames[0]!.tick;
  const count = Math.max(1, Math.round((endTick - startTick) / ticksBetweenSteps) + 1);
  const isFree = new Uint8Array(voxelCount);
  for (const { added } of frames) {
    for (const packed of added) isFree[mortonIndex(packed >> 10, (packed >> 5) & 31, packed & 31)] = 1;
  }
  return Array.from({ length: count }, (_, seq) => ({
    seq,
    tick: startTick + ticksBetweenSteps * seq,
    stopSeeding: seq >= count - endingSteps,
    seeds: seq === 0 ? seedsAround(entityId, isFree) : null,
    blocked: seq === 0 ? wallsAround(isFree) : [],
  }));
}

/** All that isn't free, as a journal lists it: a cube of 64 voxels in two words. */
function wallsAround(isFree: Uint8Array): number[] {
  const walls: number[] = [];
  for (let cube = 0; cube < voxelCount / 64; cube++) {
    const words = [0, 0];
    for (let bit = 0; bit < 64; bit++) if (!isFree[cube * 64 + bit]) words[bit >> 5]! |= 1 << (bit & 31);
    walls.push(cube, words[0]! >>> 0, words[1]! >>> 0);
  }
  return walls;
}

/** The canister pours from a disc of five layers. */
function seedsAround(entityId: number, isFree: Uint8Array): SmokeSeed[] {
  const free: number[] = [];
  for (let z = 16; z <= 20; z++) {
    for (let dy = -4; dy <= 4; dy++) {
      for (let dx = -4; dx <= 4; dx++) {
        const code = mortonIndex(16 + dx, 16 + dy, z);
        if (dx * dx + dy * dy <= 20 && isFree[code]) free.push(code);
      }
    }
  }
  const random = seededRandom(Math.imul(entityId, 2654435761));
  for (let last = free.length - 1; last > 0; last--) {
    const other = Math.floor(random() * (last + 1));
    [free[last], free[other]] = [free[other]!, free[last]!];
  }
  return free.slice(0, seedCount).map((index) => ({ index, age: 0 }));
}

/** 1 until the smoke stops pouring out, then down to 0 at its end. */
export function smokeFade(replay: SmokeReplay, { endTick }: UtilityEffect, tick: number, tickrate: number): number {
  const { stopStep, stepCount, stepTicks } = replay;
  const stopTick = stopStep < stepCount - 1 ? stepTicks[stopStep]! : endTick - fadeSeconds * tickrate;
  return tick <= stopTick ? 1 : 1 - smoothStep(stopTick, Math.max(stopTick + 1, endTick), tick);
}

export type SmokeCellsOptions = {
  /** The whole cloud at once, as if it had bloomed. */
  instantBloom?: boolean;
  /** Asked with a world height. */
  keepZ?: (z: number) => boolean;
};

/** How dense each voxel is at the moment, by linear index; emptied after each use. */
const blended = new Float32Array(voxelCount);
const touched = new Uint16Array(voxelCount);

/** Names each voxel of a smoke at a tick with its density, 0 to 1. Answers whether the smoke is there at all. */
export function smokeCellsAt(
  replay: SmokeReplay,
  smoke: UtilityEffect,
  tick: number,
  tickrate: number,
  utility: readonly UtilityEffect[],
  output: (index: number, value: number) => void,
  { instantBloom = false, keepZ }: SmokeCellsOptions = {},
): boolean {
  const { step, next, blend } = replay.stepAt(tick);
  if (step < 0) return false;
  const bloom = instantBloom ? 1 : smokeBloomClamp((tick - smoke.startTick) / tickrate);
  const fade = smokeFade(replay, smoke, tick, tickrate);
  if (bloom <= 0 || fade <= 0) return false;
  const blasts = heInSmoke(smoke, utility, tick, tickrate);
  const { origin } = replay;

  let count = add(replay.at(step), 1 - blend, 0);
  if (blend > 0) count = add(replay.at(next), blend, count);
  const offset: Vector = { x: 0, y: 0, z: 0 };
  for (let i = 0; i < count; i++) {
    const index = touched[i]!;
    let value = (blended[index]! - tiny) * fade;
    blended[index] = 0;
    offset.x = ((index & 31) - middle) * voxelSizeUnits;
    offset.y = (((index >> 5) & 31) - middle) * voxelSizeUnits;
    offset.z = ((index >> 10) - middle) * voxelSizeUnits;
    if (keepZ && !keepZ(origin.z + offset.z)) continue;
    if (bloom < 1) value *= smokeBloomRadial(bloom, offset);
    for (const { x, y, z, seconds } of blasts) {
      const distance = Math.hypot(origin.x + offset.x - x, origin.y + offset.y - y, origin.z + offset.z - z);
      value = applyClearing(value, heClearing(distance, seconds));
    }
    output(index, value);
  }
  return true;
}

/** Marks a cell as touched even where it adds nothing. */
const tiny = 1e-9;

function add({ cells, density }: SmokeSnapshot, weight: number, count: number): number {
  for (let i = 0; i < cells.length; i++) {
    const index = cells[i]!;
    if (!blended[index]) {
      touched[count++] = index;
      blended[index] = tiny;
    }
    blended[index]! += (density[i]! / 255) * weight;
  }
  return count;
}
