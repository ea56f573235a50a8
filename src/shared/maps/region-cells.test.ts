/*
 * Checks on a tiny hand-made grid how the slots of a cell decide its region, its ground and its
 * list of regions.
 */
import { expect, test } from 'vitest';
import type { NavGrid } from './nav-grid.ts';
import { regionCells } from './region-cells.ts';

test('the region with the most walkable ground has the cell', () => {
  // Four cells in a row, the first slot of the second can't be walked on.
  const slots = [
    { cell: 0, regions: [5, 2, 2, 5, 5] },
    { cell: 1, regions: [7, 3, 1], blocked: 1 },
    { cell: 2, regions: [255, 255] },
    { cell: 3, regions: [] },
  ];
  const grid = {
    gridWidth: 4,
    cellCount: 4,
    cellIx: Uint16Array.of(0, 1, 2, 3),
    cellIy: new Uint16Array(4),
    cellByGrid: Int32Array.of(0, 1, 2, 3),
    cellFirstSlot: Uint32Array.of(0, 5, 8, 10, 10),
    slotFlags: Uint8Array.from(
      slots.flatMap(({ regions, blocked = 0 }) => regions.map((_, i) => (i < blocked ? 0 : 1))),
    ),
  } as unknown as NavGrid;
  const membership = Uint8Array.from(slots.flatMap(({ regions }) => regions));

  // In cell 0 region 5 has three slots against two. In cell 1 the blocked slot drops 7, and 3 and
  // 1 tie, so the lower number wins. Cell 2 is ground without a region; cell 3 has no slots.
  expect(regionCells(grid, membership)).toEqual({
    cellRegion: Int16Array.of(5, 1, -1, -1),
    ground: Uint8Array.of(1, 1, 1, 0),
    start: Uint32Array.of(0, 2, 4, 4, 4),
    regions: Uint8Array.of(2, 5, 1, 3),
  });
  const onFloor = regionCells(grid, membership, (slot) => slot === 1);
  expect(onFloor.cellRegion).toEqual(Int16Array.of(2, -1, -1, -1));
});
