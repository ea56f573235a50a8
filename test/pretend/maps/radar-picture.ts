import { type NavGrid, walkableFlag } from '../../../src/shared/maps/nav-grid.ts';
import { levelOfHeight, type RadarCalibration, radarSizePx } from '../../../src/shared/maps/radar-calibration.ts';
import { distanceField } from './distance-field.ts';
import type { Picture } from './png.ts';

/** Samples along the edge of a pixel. */
const fine = 2;
const size = radarSizePx * fine;
/** Ground that rises more than this between two cells is a ledge. */
const stepHeight = 18;

type Color = readonly [red: number, green: number, blue: number];
const lowGround: Color = [50, 56, 68];
const highGround: Color = [138, 149, 163];
const siteTint: Color = [186, 120, 78];
const wallLine: Color = [222, 228, 236];
const ledgeLine: Color = [26, 30, 38];

const mix = (a: number, b: number, share: number) => a + (b - a) * share;
const clamp = (value: number) => Math.min(1, Math.max(0, value));

/** What shows from above in each grid cell of one floor; `height` is NaN where there is no ground. */
type View = { grid: NavGrid; height: Float32Array; site: Uint8Array };

function viewFromAbove(grid: NavGrid, calibration: RadarCalibration, level: number): View {
  const { gridWidth: width, gridHeight } = grid;
  const height = new Float32Array(width * gridHeight).fill(Number.NaN);
  const site = new Uint8Array(width * gridHeight);
  for (let slot = 0; slot < grid.slotCount; slot++) {
    const z = grid.slotZ[slot]!;
    if (!(grid.slotFlags[slot]! & walkableFlag) || levelOfHeight(calibration, z) !== level) continue;
    const cell = grid.slotCell[slot]!;
    const at = grid.cellIy[cell]! * width + grid.cellIx[cell]!;
    if (height[at]! >= z) continue;
    height[at] = z;
    site[at] = grid.slotSite[slot]!;
  }
  closeGaps(height, site, width);
  return { grid, height, site };
}

/** Grids leave a gap between a crate and the ground around it: only wider ones are walls. */
function closeGaps(height: Float32Array, site: Uint8Array, width: number) {
  for (const step of [1, width]) {
    for (let at = 0; at + 3 * step < height.length; at++) {
      if (Number.isNaN(height[at]) || !Number.isNaN(height[at + step])) continue;
      const end = Number.isNaN(height[at + 2 * step]) ? at + 3 * step : at + 2 * step;
      if (Number.isNaN(height[end])) continue;
      const lower = height[end]! < height[at]! ? end : at;
      for (let gap = at + step; gap < end; gap += step) {
        height[gap] = height[lower]!;
        site[gap] = site[lower]!;
      }
    }
  }
}

/** The share of ground in and around each cell: its blur straightens walls that run across the grid. */
function coverOf({ grid, height }: View): Float32Array {
  const { gridWidth: width, gridHeight } = grid;
  const cover = new Float32Array(height.length);
  for (let y = 1; y < gridHeight - 1; y++) {
    for (let x = 1; x < width - 1; x++) {
      let sum = 0;
      for (let dy = -1; dy <= 1; dy++) {
        for (let dx = -1; dx <= 1; dx++) {
          if (!Number.isNaN(height[(y + dy) * width + x + dx])) sum += (dx ? 1 : 2) * (dy ? 1 : 2);
        }
      }
      cover[y * width + x] = sum / 16;
    }
  }
  return cover;
}

/** The ground under each fine sample of the picture: its height, NaN for none, and whether it is a site. */
function sampleView(view: View, { posX, posY, scale }: RadarCalibration) {
  const { grid, height, site } = view;
  const { gridWidth: width, gridHeight } = grid;
  const cover = coverOf(view);
  const z = new Float32Array(size * size).fill(Number.NaN);
  const isSite = new Uint8Array(size * size);
  const worldStep = scale / fine;
  for (let py = 0; py < size; py++) {
    const v = (grid.originY - posY + (py + 0.5) * worldStep) / grid.gridWorld - 0.5;
    const y = Math.floor(v);
    if (y < 0 || y + 1 >= gridHeight) continue;
    const down = v - y;
    for (let px = 0; px < size; px++) {
      const u = (posX + (px + 0.5) * worldStep - grid.originX) / grid.gridWorld - 0.5;
      const x = Math.floor(u);
      if (x < 0 || x + 1 >= width) continue;
      const right = u - x;
      const at = y * width + x;
      const upperCover = mix(cover[at]!, cover[at + 1]!, right);
      if (mix(upperCover, mix(cover[at + width]!, cover[at + width + 1]!, right), down) < 0.5) continue;
      const nearest = nearestGround(height, at, width, right, down);
      if (nearest < 0) continue;
      // Ground blends smoothly, but not over a ledge.
      let sum = 0;
      let weight = 0;
      for (let corner = 0; corner < 4; corner++) {
        const there = at + (corner & 1) + (corner >> 1) * width;
        if (!(Math.abs(height[there]! - height[nearest]!) <= stepHeight)) continue;
        const share = (corner & 1 ? right : 1 - right) * (corner >> 1 ? down : 1 - down) + 1e-6;
        sum += height[there]! * share;
        weight += share;
      }
      z[py * size + px] = sum / weight;
      isSite[py * size + px] = site[nearest] ? 1 : 0;
    }
  }
  return { z, isSite };
}

/** Of the four cells around a point the nearest with ground. */
function nearestGround(height: Float32Array, at: number, width: number, right: number, down: number): number {
  const nearX = right < 0.5 ? 0 : 1;
  const nearY = down < 0.5 ? 0 : 1;
  const xFirst = Math.abs(right - 0.5) < Math.abs(down - 0.5);
  const cells = [
    at + nearX + nearY * width,
    xFirst ? at + 1 - nearX + nearY * width : at + nearX + (1 - nearY) * width,
    xFirst ? at + nearX + (1 - nearY) * width : at + 1 - nearX + nearY * width,
    at + 1 - nearX + (1 - nearY) * width,
  ];
  return cells.find((cell) => !Number.isNaN(height[cell])) ?? -1;
}

/** Heights between which the ground's shade runs; a few outliers don't count. */
function heightRange({ height }: View) {
  const heights = height.filter((z) => !Number.isNaN(z)).toSorted();
  const low = heights[Math.floor(heights.length * 0.02)] ?? 0;
  const high = heights[Math.floor(heights.length * 0.98)] ?? 0;
  // On nearly flat ground small steps should not look like cliffs.
  const margin = Math.max(0, 160 - (high - low)) / 2;
  return { low: low - margin, high: high + margin };
}

/** A radar picture of one floor, drawn from the nav grid alone; clear where nobody can walk. */
export function drawRadar(grid: NavGrid, calibration: RadarCalibration, level = 0): Picture {
  const view = viewFromAbove(grid, calibration, level);
  const { low, high } = heightRange(view);
  const { z, isSite } = sampleView(view, calibration);
  const isLedge = (height: number, other: number) => Math.abs(height - other) > stepHeight;
  const fromGround = distanceField(size, (i) => !Number.isNaN(z[i]));
  const fromWall = distanceField(size, (i) => Number.isNaN(z[i]));
  const fromLedge = distanceField(size, (i) => isLedge(z[i]!, z[i + 1]!) || isLedge(z[i]!, z[i + size]!));

  const rgba = new Uint8Array(radarSizePx * radarSizePx * 4);
  const sum = new Float64Array(4);
  for (let y = 0; y < radarSizePx; y++) {
    for (let x = 0; x < radarSizePx; x++) {
      sum.fill(0);
      for (let part = 0; part < fine * fine; part++) {
        const i = (y * fine + (part >> 1)) * size + x * fine + (part & 1);
        const outside = fromGround[i]! / fine;
        const line = clamp(2.2 - outside);
        const shadow = 0.45 * clamp(1 - (outside - 2) / 5) ** 2;
        const open = !Number.isNaN(z[i]);
        const alpha = open ? 1 : line + (1 - line) * shadow;
        if (!alpha) continue;
        const inside = fromWall[i]! / fine;
        const shade = clamp((z[i]! - low) / (high - low)) - 0.1 * clamp(1 - inside / 9);
        const drawnLedge = 0.75 * clamp(1.1 - fromLedge[i]! / fine);
        for (let c = 0; c < 3; c++) {
          let color = 0;
          if (open) {
            color = mix(lowGround[c]!, highGround[c]!, shade);
            if (isSite[i]) color = mix(color, siteTint[c]!, 0.42);
            color = mix(color, ledgeLine[c]!, drawnLedge);
          } else color = (wallLine[c]! * line) / alpha;
          sum[c]! += color * alpha;
        }
        sum[3]! += alpha;
      }
      const at = (y * radarSizePx + x) * 4;
      for (let c = 0; c < 3; c++) rgba[at + c] = sum[3] ? sum[c]! / sum[3] : 0;
      rgba[at + 3] = (255 * sum[3]!) / (fine * fine);
    }
  }
  return { width: radarSizePx, height: radarSizePx, rgba };
}
