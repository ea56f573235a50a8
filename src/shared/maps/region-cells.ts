import { noRegion } from './callout-topology.ts';
import { type NavGrid, walkableFlag } from './nav-grid.ts';

/** Which regions lie in which grid cells, on one floor or on all. Arrays by grid position unless said otherwise. */
export type RegionCells = {
  /** The region with the most slots in the cell, the first among equals; -1 for none. */
  cellRegion: Int16Array;
  /** 1 where one can walk. */
  ground: Uint8Array;
  /** By occupied cell: its regions are `regions` from `start[cell]` up to `start[cell + 1]`, rising. */
  start: Uint32Array;
  regions: Uint8Array;
};

export function regionCells(
  grid: NavGrid,
  membership: Uint8Array,
  isOnFloor: (slot: number) => boolean = () => true,
): RegionCells {
  const cellRegion = new Int16Array(grid.cellByGrid.length).fill(-1);
  const ground = new Uint8Array(grid.cellByGrid.length);
  const start = new Uint32Array(grid.cellCount + 1);
  const regions: number[] = [];
  const counts = new Uint16Array(noRegion + 1);
  for (let cell = 0; cell < grid.cellCount; cell++) {
    const at = grid.cellIy[cell]! * grid.gridWidth + grid.cellIx[cell]!;
    const found: number[] = [];
    for (let slot = grid.cellFirstSlot[cell]!; slot < grid.cellFirstSlot[cell + 1]!; slot++) {
      if (!(grid.slotFlags[slot]! & walkableFlag) || !isOnFloor(slot)) continue;
      ground[at] = 1;
      const region = membership[slot]!;
      if (region !== noRegion && counts[region]!++ === 0) found.push(region);
    }
    found.sort((a, b) => a - b);
    let most = 0;
    for (const region of found) {
      if (counts[region]! > most) {
        most = counts[region]!;
        cellRegion[at] = region;
      }
      counts[region] = 0;
    }
    regions.push(...found);
    start[cell + 1] = regions.length;
  }
  return { cellRegion, ground, start, regions: Uint8Array.from(regions) };
}
