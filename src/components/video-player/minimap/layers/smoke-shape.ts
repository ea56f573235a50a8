/*
 * Turns a smoke's voxels at one tick into shapes that can be painted. `smokeFootprintAt` flattens
 * the grid into columns seen from above, `smokeGeometry` lays these on the radar with their
 * bounds, and `smokePuffs` gives each column a swaying disc. A column's code holds its place, with
 * x above the lowest five bits and y in them, and entry i of each parallel array belongs to the
 * same column. Scratch arrays and the puff record are shared by all calls.
 */
import { type RadarCalibration, type RadarPoint, worldToRadar } from '../../../../shared/maps/radar-calibration.ts';
import type { SmokeVoxels, UtilityEffect } from '../../../../shared/records/artifact.ts';
import type { SmokeReplay } from '../../../../shared/smoke/replay.ts';
import { smokeCellsAt } from '../../../../shared/smoke/smoke-clouds.ts';
import { gridSide, voxelSizeUnits } from '../../../../shared/smoke/voxel-grid.ts';

/** Thinner smoke can't be seen. */
const visibleDensity = 0.12;
/**
 * Weight is density less this base, divided by the span: 0.12, the thinnest visible, gives 0.2,
 * and 0.44 or more gives 1.
 */
const weightBase = 0.04;
const weightSpan = 0.4;
/**
 * Falls between two cells on an even grid: 15.5 for a side of 32.
 */
const middle = (gridSide - 1) / 2;

/** A smoke from above: a column is one place of the voxel grid, with all that hangs over it. */
export type SmokeFootprint = {
  /** x × 32 + y, rising. */
  columns: Uint16Array;
  /**
   * Counts visible voxels only, so gaps in a column don't add to its depth.
   */
  columnDepths: Uint8Array;
  /** 0 to 1, by the densest voxel. */
  columnWeights: Float32Array;
  maxColumnDepth: number;
  occupiedVoxels: number;
  radiusWorld: number;
};

/**
 * One shared object for every empty result, so callers must not change it.
 */
const emptyFootprint: SmokeFootprint = {
  columns: new Uint16Array(),
  columnDepths: new Uint8Array(),
  columnWeights: new Float32Array(),
  maxColumnDepth: 0,
  occupiedVoxels: 0,
  radiusWorld: 0,
};

/**
 * Scratch space, wiped at the start of each call. Results are copied out, so a footprint outlives
 * the next call.
 */
const densest = new Float32Array(gridSide ** 2);
const counts = new Uint8Array(gridSide ** 2);

/** `zAbove` and `zUpTo` cut out one floor. */
export function smokeFootprintAt(
  replay: SmokeReplay,
  smoke: UtilityEffect,
  tick: number,
  tickrate: number,
  utility: readonly UtilityEffect[],
  zAbove = -Infinity,
  zUpTo = Infinity,
  instantBloom = false,
): SmokeFootprint {
  densest.fill(0);
  counts.fill(0);
  let occupiedVoxels = 0;
  // The lower bound is exclusive and the upper inclusive: a voxel exactly at the split belongs to
  // the lower floor alone.
  const isThere = smokeCellsAt(
    replay,
    smoke,
    tick,
    tickrate,
    utility,
    (index, density) => {
      if (density < visibleDensity) return;
      // The voxel index has x in its lowest five bits and y in the next five; the column swaps
      // them. Index 67 is x 3, y 2 and becomes column 98.
      const column = (index & 31) * gridSide + ((index >> 5) & 31);
      if (density > densest[column]!) densest[column] = density;
      counts[column]!++;
      occupiedVoxels++;
    },
    { instantBloom, keepZ: (z) => z > zAbove && z <= zUpTo },
  );
  // Below this at least one column exists, without which the largest depth would come out as
  // -Infinity.
  if (!isThere || !occupiedVoxels) return emptyFootprint;
  const columns = Uint16Array.from([...counts.keys()].filter((column) => counts[column]));
  const columnDepths = Uint8Array.from(columns, (column) => counts[column]!);
  // Measured to column centres; half a cell's diagonal is added below to take in the outer corner.
  const farthest = columns.reduce(
    (most, column) => Math.max(most, Math.hypot((column >> 5) - middle, (column & 31) - middle)),
    0,
  );
  return {
    columns,
    columnDepths,
    columnWeights: Float32Array.from(columns, (column) => Math.min(1, (densest[column]! - weightBase) / weightSpan)),
    maxColumnDepth: Math.max(...columnDepths),
    occupiedVoxels,
    radiusWorld: (farthest + Math.SQRT1_2) * voxelSizeUnits,
  };
}

/** A footprint on the radar. */
export type SmokeGeometry = {
  entityId: number;
  footprint: SmokeFootprint;
  centerX: number;
  centerY: number;
  cellSize: number;
  minX: number;
  minY: number;
  maxX: number;
  maxY: number;
};

type Track = Pick<SmokeVoxels, 'entityId' | 'origin'>;

/**
 * Bounds start inside out and widen with each column. An empty footprint leaves them infinite, so
 * check for columns before using them.
 */
export function smokeGeometry(
  { entityId, origin }: Track,
  footprint: SmokeFootprint,
  cal: RadarCalibration,
): SmokeGeometry {
  const { x: centerX, y: centerY } = worldToRadar(cal, origin.x, origin.y);
  const geometry: SmokeGeometry = {
    entityId,
    footprint,
    centerX,
    centerY,
    cellSize: voxelSizeUnits / cal.scale,
    minX: Infinity,
    minY: Infinity,
    maxX: -Infinity,
    maxY: -Infinity,
  };
  // Columns are known by their centres; half a cell more makes the bounds enclose whole cells.
  const half = geometry.cellSize / 2;
  for (const column of footprint.columns) {
    const { x, y } = columnCenter(geometry, column);
    geometry.minX = Math.min(geometry.minX, x - half);
    geometry.maxX = Math.max(geometry.maxX, x + half);
    geometry.minY = Math.min(geometry.minY, y - half);
    geometry.maxY = Math.max(geometry.maxY, y + half);
  }
  return geometry;
}

/** On the radar y points down. */
export const columnCenter = (
  { centerX, centerY, cellSize }: Pick<SmokeGeometry, 'centerX' | 'centerY' | 'cellSize'>,
  column: number,
): RadarPoint => ({
  x: centerX + ((column >> 5) - middle) * cellSize,
  y: centerY - ((column & 31) - middle) * cellSize,
});

/** The round tufts of a smoke, one a column, that swell and shrink as it billows. */
export type SmokePuffs = {
  geometry: SmokeGeometry | null;
  billowAge: number;
  /**
   * Only this many entries are valid; behind them lie leftovers of larger smokes.
   */
  count: number;
  cx: Float32Array;
  cy: Float32Array;
  radius: Float32Array;
  /**
   * Relative to this smoke's own deepest column, which has 1.
   */
  depthRatio: Float32Array;
};

const smallestPuff = 0.5;
/**
 * Sizes are in cells: with spread and wobble they run from 0.58 to 1.16, before thin columns are
 * shrunk.
 */
const basePuff = 0.72;
const puffSpread = 0.3;
const wobbleAmount = 0.14;
/**
 * The share of its size that a column of weight 0 would keep; full weight gives all of it.
 */
const thinPuff = 0.7;

const puffs: SmokePuffs = {
  geometry: null,
  billowAge: 0,
  count: 0,
  cx: new Float32Array(gridSide ** 2),
  cy: new Float32Array(gridSide ** 2),
  radius: new Float32Array(gridSide ** 2),
  depthRatio: new Float32Array(gridSide ** 2),
};

/** One record serves all smokes in turn. */
export function smokePuffs(geometry: SmokeGeometry, billowAge: number): SmokePuffs {
  // Compares the object, not its contents: a changed footprint needs a new geometry. Use the
  // result before asking for another smoke, which overwrites it.
  if (puffs.geometry === geometry && puffs.billowAge === billowAge) return puffs;
  const { entityId, footprint, centerX, centerY, cellSize } = geometry;
  const deepest = Math.max(1, footprint.maxColumnDepth);
  const phase = (entityId % 97) * 0.71;
  for (const [i, code] of footprint.columns.entries()) {
    const x = code >> 5;
    const y = code & 31;
    // Hashing column and entity gives a tuft the same size and offset in every painting; real
    // random numbers would make it flicker.
    let hash = Math.imul(code ^ entityId, 73244475) >>> 0;
    hash = Math.imul(hash ^ (hash >>> 16), 73244475) >>> 0;
    hash ^= hash >>> 16;
    // Two waves across the grid at different speeds, averaged to stay within -1 and 1, so
    // neighbours swell nearly together.
    const wobble =
      (Math.sin(0.82 * x + 0.31 * y + 0.7 * billowAge + phase) +
        Math.sin(0.29 * x - 0.77 * y - 0.55 * billowAge + 1.9 * phase)) *
      0.5;
    const size = Math.max(smallestPuff, basePuff + ((hash & 255) / 255) * puffSpread + wobble * wobbleAmount);
    // At most 0.06 of a cell either way, from a byte of the hash that the size doesn't use.
    const jitterX = (((hash >>> 8) & 255) / 255 - 0.5) * 0.12;
    const jitterY = (((hash >>> 16) & 255) / 255 - 0.5) * 0.12;
    puffs.cx[i] = centerX + (x - middle + jitterX) * cellSize;
    puffs.cy[i] = centerY - (y - middle + jitterY) * cellSize;
    puffs.radius[i] = cellSize * size * (thinPuff + (1 - thinPuff) * footprint.columnWeights[i]!);
    puffs.depthRatio[i] = footprint.columnDepths[i]! / deepest;
  }
  return Object.assign(puffs, { geometry, billowAge, count: footprint.columns.length });
}
