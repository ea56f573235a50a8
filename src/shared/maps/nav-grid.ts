/**
 * A map's walkable ground: square cells, each with one slot per floor height, joined by directed edges.
 * Everything that happens at a place is counted in these slots.
 */
export type NavGrid = {
  formatVersion: number;
  /** Tells which build of the map the grid was made from. */
  fhfChecksum: number;
  /** Edge of a cell in world units. */
  gridWorld: number;
  gridWidth: number;
  gridHeight: number;
  /** World position of the grid's corner: columns run towards larger x, rows towards smaller y. */
  originX: number;
  originY: number;
  cellCount: number;
  slotCount: number;
  edgeCount: number;
  slotCell: Uint32Array;
  slotZ: Float32Array;
  /** Bit 0: walkable. */
  slotFlags: Uint8Array;
  slotArea: Uint32Array;
  /** Bombsite: 0 none, 1 A, 2 B. */
  slotSite: Uint8Array;
  cellIx: Uint16Array;
  cellIy: Uint16Array;
  /** The edges of slot s are the entries from `adjOffset[s]` up to `adjOffset[s + 1]`. */
  adjOffset: Uint32Array;
  adjTarget: Uint32Array;
  adjCost: Uint16Array;
  adjType: Uint8Array;
  adjGate: Uint8Array;
  /** The slots of cell c run from `cellFirstSlot[c]` up to `cellFirstSlot[c + 1]`. */
  cellFirstSlot: Uint32Array;
  /** The cell at row · `gridWidth` + column, or -1. */
  cellByGrid: Int32Array;
};

export const walkableFlag = 1;
const defaultTolerance = 128;
const defaultRingLimit = 4;

export function cellAt(grid: NavGrid, x: number, y: number): number {
  const column = Math.floor((x - grid.originX) / grid.gridWorld);
  const row = Math.floor((grid.originY - y) / grid.gridWorld);
  if (!(column >= 0 && row >= 0 && column < grid.gridWidth && row < grid.gridHeight)) return -1;
  return grid.cellByGrid[row * grid.gridWidth + column]!;
}

/** The walkable slot nearest in height; of two equally near ones the later. */
function bestSlotInCell(grid: NavGrid, cell: number, z: number, tolerance: number): number {
  let best = -1;
  let bestGap = tolerance;
  const end = grid.cellFirstSlot[cell + 1]!;
  for (let slot = grid.cellFirstSlot[cell]!; slot < end; slot++) {
    if (!(grid.slotFlags[slot]! & walkableFlag)) continue;
    const gap = Math.abs(grid.slotZ[slot]! - z);
    if (gap > bestGap) continue;
    best = slot;
    bestGap = gap;
  }
  return best;
}

export function slotAt(grid: NavGrid, x: number, y: number, z: number, tolerance = defaultTolerance): number {
  const cell = cellAt(grid, x, y);
  return cell < 0 ? -1 : bestSlotInCell(grid, cell, z, tolerance);
}

/** For points that miss their own cell: a grenade bursting in the air, a player on a ledge. */
export function nearestWalkableSlot(
  grid: NavGrid,
  x: number,
  y: number,
  z: number,
  ringLimit = defaultRingLimit,
  tolerance = defaultTolerance,
): number {
  const { gridWidth, gridHeight } = grid;
  const column = Math.floor((x - grid.originX) / grid.gridWorld);
  const row = Math.floor((grid.originY - y) / grid.gridWorld);
  for (let ring = 0; ring <= ringLimit; ring++) {
    let best = -1;
    let bestGap = tolerance;
    for (let dy = -ring; dy <= ring; dy++) {
      const iy = row + dy;
      if (!(iy >= 0 && iy < gridHeight)) continue;
      // Between the ring's first and last row only its two sides belong to it.
      const step = Math.abs(dy) === ring ? 1 : 2 * ring;
      for (let dx = -ring; dx <= ring; dx += step) {
        const ix = column + dx;
        if (!(ix >= 0 && ix < gridWidth)) continue;
        const cell = grid.cellByGrid[iy * gridWidth + ix]!;
        const slot = cell < 0 ? -1 : bestSlotInCell(grid, cell, z, tolerance);
        if (slot < 0) continue;
        const gap = Math.abs(grid.slotZ[slot]! - z);
        if (gap >= bestGap) continue;
        best = slot;
        bestGap = gap;
      }
    }
    if (best >= 0) return best;
  }
  return -1;
}
