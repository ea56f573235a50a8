/*
 * Replays the journal of a smoke through the voxel simulation and notes after each record which
 * voxels became visible or stopped being so. Frames are differences, so the cloud at a tick is the
 * sum of all frames up to it.
 */
import { readJournalRecords } from '../../src/shared/smoke/journal.ts';
import { voxelCount, voxelGeometry } from '../../src/shared/smoke/voxel-grid.ts';
import { SmokeVoxelSim } from '../../src/shared/smoke/voxel-sim.ts';
import type { SmokeJournal } from './match/smokes.ts';
import type { SmokeTrace } from './match-extract.ts';

/** Below 12 % of a full voxel nobody sees the smoke. */
const visibleDensity = 0.12 * 50;

/** Grows a cloud from its journal and lists the voxels that it takes and leaves. */
export function growSmoke({ origin, bytes, ticks }: SmokeJournal): SmokeTrace['frames'] {
  const { x, y, z } = voxelGeometry();
  // Five bits each for y and z, so both must stay below 32: x 1, y 2, z 3 gives 1024 + 64 + 3 =
  // 1091.
  const packed = (index: number) => (x[index]! << 10) | (y[index]! << 5) | z[index]!;
  const sim = new SmokeVoxelSim(origin);
  const isFilled = new Uint8Array(voxelCount);
  const frames: SmokeTrace['frames'] = [];
  for (const record of readJournalRecords(bytes, ticks)) {
    sim.step(record);
    const added: number[] = [];
    const removed: number[] = [];
    for (const index of sim.activeCells()) {
      const fills = sim.density(index) >= visibleDensity ? 1 : 0;
      if (fills === isFilled[index]) continue;
      isFilled[index] = fills;
      (fills ? added : removed).push(packed(index));
    }
    // The first record makes a frame even without changes, to mark the start.
    if (frames.length === 0 || added.length > 0 || removed.length > 0) {
      frames.push({ tick: record.tick, added, removed });
    }
  }
  return frames;
}
