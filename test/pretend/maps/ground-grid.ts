/*
 * Turns laid ground into the arrays of a nav grid. A first pass gives a slot to each storey's own
 * ground in a cell, and a second joins slots to those in the eight cells around them by walking,
 * jumping or dropping. The second needs the finished slot numbers of the first, because edges also
 * point to slots further on. Slot arrays and `membership` follow the order of `slots`, and the
 * edge arrays run parallel to each other.
 */
import { walkableFlag } from '../../../src/shared/maps/nav-grid.ts';
import { type Ground, groundCell } from './ground.ts';
import type { NavGridData } from './nav-grid-writer.ts';

export const edgeTypes = { walk: 0, jump: 1, drop: 2 } as const;

/**
 * A rise from -18 to 18 is walked, one above that up to 64 is jumped, and a fall of more than 18
 * down to 220 is a drop. Beyond these there is no edge, so a ledge of 100 can be left but not
 * climbed.
 */
const stepHeight = 18;
const jumpHeight = 64;
const dropHeight = 220;

const neighbours = [
  [-1, -1],
  [0, -1],
  [1, -1],
  [-1, 0],
  [1, 0],
  [-1, 1],
  [0, 1],
  [1, 1],
] as const;

/** The nav grid of a plan, and the region of each of its slots. */
export function gridOfGround(ground: Ground, checksum: number): { grid: NavGridData; membership: Uint8Array } {
  const { plan, columns, rows, perPlanCell, storeys } = ground;
  const cells: number[] = [];
  const slotCell: number[] = [];
  const slots: { storey: number; at: number }[] = [];
  // From storey and cell to slot number, with -1 where the storey has no slot.
  const slotByStorey = storeys.map(() => new Int32Array(columns * rows).fill(-1));
  for (let at = 0; at < columns * rows; at++) {
    // Ground seen through a hole belongs to the storey below; counting it here too would put two
    // slots in one place.
    const open = storeys.flatMap(({ z, below }, storey) => (Number.isNaN(z[at]) || below[at] ? [] : [storey]));
    if (!open.length) continue;
    for (const storey of open) {
      slotByStorey[storey]![at] = slots.length;
      // The cell is pushed after its slots, so the present length is already its index. Slots of
      // one cell follow each other from the lowest storey up.
      slotCell.push(cells.length);
      slots.push({ storey, at });
    }
    cells.push(at);
  }

  // The edges of slot i run from `adjOffset[i]` up to but not including `adjOffset[i + 1]`, hence
  // the leading 0.
  const adjOffset = [0];
  const adjTarget: number[] = [];
  const adjCost: number[] = [];
  const adjType: number[] = [];
  const adjGate: number[] = [];
  const isOpen = (at: number) => storeys.some(({ z }) => !Number.isNaN(z[at]));
  for (const { storey, at } of slots) {
    const z = storeys[storey]!.z[at]!;
    const x = at % columns;
    for (const [dx, dy] of neighbours) {
      const next = at + dy * columns + dx;
      // Nobody slips diagonally between two walls, or around the corner of one.
      if (x + dx < 0 || x + dx >= columns || !isOpen(at + dx) || !isOpen(at + dy * columns)) continue;
      for (const [other, { z: heights, gate }] of storeys.entries()) {
        // A row outside the grid yields undefined and so -1. The rise then becomes Infinity, which
        // the jump limit rejects.
        const target = slotByStorey[other]![next] ?? -1;
        const rise = target < 0 ? Infinity : heights[next]! - z;
        if (rise > jumpHeight || rise < -dropHeight) continue;
        // A level step costs 4 * 12 = 48, a diagonal one 4 * 16.97, rounded to 68.
        adjTarget.push(target);
        // Quarters of a unit, so that the small slant of a ramp counts.
        adjCost.push(Math.round(4 * Math.hypot(dx * groundCell, dy * groundCell, rise)));
        adjType.push(rise > stepHeight ? edgeTypes.jump : rise < -stepHeight ? edgeTypes.drop : edgeTypes.walk);
        // Edges into a door's cell and out of it both carry its number.
        adjGate.push(gate[next]! || storeys[storey]!.gate[at]!);
      }
    }
    adjOffset.push(adjTarget.length);
  }

  const planColumns = columns / perPlanCell;
  // With 12 columns and 6 cells to a plan cell, cell 80 is in row 6 and column 8, which is plan
  // cell 1 * 2 + 1 = 3.
  const planCellOf = (at: number) =>
    Math.floor(at / columns / perPlanCell) * planColumns + Math.floor((at % columns) / perPlanCell);
  return {
    membership: Uint8Array.from(slots, ({ storey, at }) => storeys[storey]!.region[at]!),
    grid: {
      formatVersion: 4,
      fhfChecksum: checksum,
      gridWorld: groundCell,
      gridWidth: columns,
      gridHeight: rows,
      originX: plan.left,
      originY: plan.top,
      slotCell: Uint32Array.from(slotCell),
      slotZ: Float32Array.from(slots, ({ storey, at }) => storeys[storey]!.z[at]!),
      slotFlags: new Uint8Array(slots.length).fill(walkableFlag),
      slotArea: Uint32Array.from(slots, ({ at }) => planCellOf(at) + 1),
      slotSite: Uint8Array.from(slots, ({ storey, at }) => storeys[storey]!.site[at]!),
      cellIx: Uint16Array.from(cells, (at) => at % columns),
      cellIy: Uint16Array.from(cells, (at) => Math.floor(at / columns)),
      adjOffset: Uint32Array.from(adjOffset),
      adjTarget: Uint32Array.from(adjTarget),
      adjCost: Uint16Array.from(adjCost),
      adjType: Uint8Array.from(adjType),
      adjGate: Uint8Array.from(adjGate),
    },
  };
}
