import type { Vector } from '../../../src/shared/records/basics.ts';
import { groundCell } from '../maps/ground.ts';
import type { MadeMap } from '../maps/map-maker.ts';

export const stepHeight = 18;
export const eyeHeight = 64;
export const crouchedEyeHeight = 46;

/** Half the width of a body, with a little room to the wall. */
const halfBody = 15;

/** The space of a made map: where one stands, passes and sees. */
export class Arena {
  readonly map: MadeMap;
  readonly openDoors = new Set<number>();
  private readonly columns: number;
  private readonly rows: number;

  constructor(map: MadeMap) {
    this.map = map;
    this.columns = map.ground.columns;
    this.rows = map.ground.rows;
  }

  cellAt(x: number, y: number): number {
    const { left, top } = this.map.ground.plan;
    const column = Math.floor((x - left) / groundCell);
    const row = Math.floor((top - y) / groundCell);
    return column < 0 || row < 0 || column >= this.columns || row >= this.rows ? -1 : row * this.columns + column;
  }

  /** The ground under a point, or up to a step above it; NaN in a wall. */
  groundAt(x: number, y: number, z: number): number {
    const cell = this.cellAt(x, y);
    let ground = Number.NaN;
    if (cell < 0) return ground;
    for (const storey of this.map.ground.storeys) {
      const height = storey.z[cell]!;
      if (height <= z + stepHeight) ground = height;
    }
    return ground;
  }

  /** How high one would have to climb there; NaN in a wall. */
  ledgeAt(x: number, y: number, z: number): number {
    const cell = this.cellAt(x, y);
    const heights = this.map.ground.storeys.map((storey) => storey.z[cell] ?? Number.NaN);
    return heights.find((height) => height > z + stepHeight && height < z + 128) ?? Number.NaN;
  }

  /** The number of the door that stands in a cell, 0 for none. */
  doorAt(x: number, y: number, z: number): number {
    const cell = this.cellAt(x, y);
    return (
      this.map.ground.storeys.find((storey) => storey.gate[cell] && Math.abs(storey.z[cell]! - z) < 64)?.gate[cell] ?? 0
    );
  }

  /** Whether a point lies in the air, where a grenade flies and a look passes. */
  isOpen(x: number, y: number, z: number): boolean {
    return this.isCellOpen(this.cellAt(x, y), z);
  }

  private isCellOpen(cell: number, z: number): boolean {
    if (cell < 0) return false;
    const { storeys } = this.map.ground;
    const top = storeys.length - 1;
    for (let i = top; i >= 0; i--) {
      const { z: heights, topZ, gate } = storeys[i]!;
      const ground = heights[cell]!;
      if (!(z >= ground)) continue;
      // Only the highest storey lies under the sky.
      if (i < top && z >= topZ) return false;
      return gate[cell] === 0 || this.openDoors.has(gate[cell]!) || z > ground + 110;
    }
    // Above the outermost walls one can throw.
    return Number.isNaN(storeys[top]!.z[cell]) && z > storeys[top]!.topZ;
  }

  /** Follows the look from cell to cell, so that no corner is cut. */
  sees(from: Vector, to: Vector): boolean {
    const { left, top } = this.map.ground.plan;
    const startX = (from.x - left) / groundCell;
    const startY = (top - from.y) / groundCell;
    const columns = (to.x - from.x) / groundCell;
    const rows = (from.y - to.y) / groundCell;
    const stepX = columns > 0 ? 1 : -1;
    const stepY = rows > 0 ? 1 : -1;
    let column = Math.floor(startX);
    let row = Math.floor(startY);
    // Shares of the way at which the look leaves the present column and row.
    let leavesX = columns === 0 ? Infinity : (columns > 0 ? column + 1 - startX : startX - column) / Math.abs(columns);
    let leavesY = rows === 0 ? Infinity : (rows > 0 ? row + 1 - startY : startY - row) / Math.abs(rows);
    const rise = to.z - from.z;
    for (let passed = 0; ;) {
      if (column < 0 || row < 0 || column >= this.columns || row >= this.rows) return false;
      const cell = row * this.columns + column;
      const leaves = Math.min(leavesX, leavesY, 1);
      if (!this.isCellOpen(cell, from.z + rise * passed) || !this.isCellOpen(cell, from.z + rise * leaves))
        return false;
      if (leaves === 1) return true;
      passed = leaves;
      if (leavesX < leavesY) {
        column += stepX;
        leavesX += 1 / Math.abs(columns);
      } else {
        row += stepY;
        leavesY += 1 / Math.abs(rows);
      }
    }
  }

  /** Whether one can walk there in a straight line, without climbing. */
  canWalk(from: Vector, to: { x: number; y: number }): boolean {
    const dx = to.x - from.x;
    const dy = to.y - from.y;
    const length = Math.hypot(dx, dy);
    const steps = Math.ceil(length / (groundCell / 2));
    const sideX = (-dy / length) * halfBody;
    const sideY = (dx / length) * halfBody;
    for (const side of [-1, 1]) {
      let z = from.z;
      for (let i = 1; i <= steps; i++) {
        const x = from.x + (dx * i) / steps + side * sideX;
        const y = from.y + (dy * i) / steps + side * sideY;
        const ground = this.groundAt(x, y, z);
        if (!(ground > z - stepHeight)) return false;
        z = ground;
      }
    }
    return true;
  }
}
