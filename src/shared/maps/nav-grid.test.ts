/*
 * Checks the reading of stored navigation grids and the look-ups of cells and slots in them.
 * `gridOf` builds a small grid from a list of slots, the writer turns it into bytes and
 * `parseNavGrid` reads it back, so the look-up tests pass through the parser too. The refusal
 * cases compare exact messages, which shows which check stopped each file.
 */
import { describe, expect, test } from 'vitest';
import { encodeNavGrid, type NavGridData } from '../../../test/pretend/maps/nav-grid-writer.ts';
import { parseNavGrid } from './nav-grid-file.ts';
import { cellAt, nearestWalkableSlot, slotAt } from './nav-grid.ts';

/**
 * Without `walkable` a slot can be walked on, and without `site` it belongs to none.
 */
type Slot = { column: number; row: number; z: number; walkable?: boolean; site?: number };

/** A grid of 12 columns and 12 rows of 10 units, its corner at (100, 200); slots come cell by cell. */
function gridOf(slots: Slot[], changes: Partial<NavGridData> = {}): NavGridData {
  // A set keeps the order of first appearance, which numbers the cells. Slots of one cell must
  // therefore be listed together, or their range in `cellFirstSlot` would take in others.
  const cells = [...new Set(slots.map(({ column, row }) => `${column},${row}`))].map((key) =>
    key.split(',').map(Number),
  );
  // The only edge belongs to slot 0, as the offsets run 0, 1, 1 and so on. `changes` is spread
  // last so that a case can replace any field.
  return {
    formatVersion: 4,
    fhfChecksum: 77,
    gridWorld: 10,
    gridWidth: 12,
    gridHeight: 12,
    originX: 100,
    originY: 200,
    slotCell: Uint32Array.from(slots, (slot) => cells.findIndex(([x, y]) => x === slot.column && y === slot.row)),
    slotZ: Float32Array.from(slots, (slot) => slot.z),
    slotFlags: Uint8Array.from(slots, (slot) => (slot.walkable === false ? 2 : 1)),
    slotArea: Uint32Array.from(slots, (_, i) => i + 1000),
    slotSite: Uint8Array.from(slots, (slot) => slot.site ?? 0),
    cellIx: Uint16Array.from(cells, ([x]) => x!),
    cellIy: Uint16Array.from(cells, ([, y]) => y!),
    adjOffset: Uint32Array.from([0, ...slots.map(() => 1)]),
    adjTarget: Uint32Array.of(1),
    adjCost: Uint16Array.of(512),
    adjType: Uint8Array.of(3),
    adjGate: Uint8Array.of(9),
    ...changes,
  };
}

const one: Slot[] = [{ column: 0, row: 0, z: 0 }];
/**
 * Two floors in cell 0 and one slot in cell 1, which lies at column 5, row 2.
 */
const three: Slot[] = [...one, { column: 0, row: 0, z: 80 }, { column: 5, row: 2, z: -30.5, site: 2 }];

describe('reading', () => {
  test.each([
    // Three slots leave every later array at an odd address.
    { name: 'version 4', changes: {}, gates: [9] },
    { name: 'version 3, without gates', changes: { formatVersion: 3 }, gates: [0] },
  ])('$name', ({ changes, gates }) => {
    const data = gridOf(three, changes);
    const file = encodeNavGrid(data);
    // The file starts 5 bytes into a larger buffer and ends 4 before its end, so a parser that
    // ignored the view's offset or length would fail.
    const padded = new Uint8Array(file.length + 9);
    padded.set(file, 5);
    const grid = parseNavGrid(padded.subarray(5, 5 + file.length));
    // The data still holds gate 9 in the version 3 case, where the parser must give 0. Extra
    // fields are allowed here, and the derived tables are checked separately.
    expect(grid).toMatchObject({ ...data, adjGate: Uint8Array.from(gates) });
    expect(grid.cellFirstSlot).toEqual(Uint32Array.of(0, 2, 3));
    expect(grid.cellByGrid[2 * 12 + 5]).toBe(1);
  });

  test('an occupied cell without slots has an empty range', () => {
    const data = gridOf([...one, { column: 1, row: 0, z: 0 }, { column: 2, row: 0, z: 0 }]);
    // Cell 1 stays in the grid but loses its slot, so its range starts and ends at 2.
    const grid = parseNavGrid(encodeNavGrid({ ...data, slotCell: Uint32Array.of(0, 0, 2) }));
    expect(grid.cellFirstSlot).toEqual(Uint32Array.of(0, 2, 2, 3));
  });

  // Three slots, two cells and one version 4 edge: 60 + 54 + 8 + 8 = 130 bytes.
  const file = encodeNavGrid(gridOf(three));
  const size = file.length;
  test.each([
    { name: 'foreign', bytes: Buffer.from('NAV2 and more'), error: 'NAV1: bad magic' },
    { name: 'empty', bytes: new Uint8Array(), error: 'NAV1: bad magic' },
    {
      name: 'newer',
      bytes: encodeNavGrid(gridOf(three, { formatVersion: 5 })),
      error: 'NAV1: unsupported version 5; NAV3/NAV4 required',
    },
    {
      name: 'one byte cut',
      bytes: file.subarray(0, -1),
      error: `NAV1: size mismatch (read ${size}, file ${size - 1})`,
    },
    {
      name: 'one byte more',
      bytes: Buffer.concat([file, Buffer.alloc(1)]),
      error: `NAV1: size mismatch (read ${size}, file ${size + 1})`,
    },
    { name: 'cut in the header', bytes: file.subarray(0, 30), error: 'NAV1: size mismatch (read 60, file 30)' },
    {
      name: 'a third site',
      bytes: encodeNavGrid(gridOf([...one, { column: 1, row: 0, z: 0, site: 3 }])),
      error: 'NAV3: invalid site 3 at slot 1',
    },
    {
      name: 'rows too short for their cells',
      bytes: encodeNavGrid(gridOf(three, { gridWidth: 5 })),
      error: "NAV1: cells don't fit a grid of 5 x 12",
    },
    {
      name: 'a grid of gigabytes',
      bytes: encodeNavGrid(gridOf(three, { gridHeight: 12 + 2 ** 28 })),
      error: "NAV1: cells don't fit a grid of 12 x 268435468",
    },
  ])('refuses a file that is damaged: $name', ({ bytes, error }) => {
    expect(() => parseNavGrid(bytes)).toThrow(error);
  });
});

const read = (slots: Slot[]) => parseNavGrid(encodeNavGrid(gridOf(slots)));

// The corner itself belongs to the grid. (155, 175) is 55 right and 25 down, so column 5, row 2.
// (115, 195) lies inside the grid where no cell is, and NaN fails every comparison in the bounds
// check.
test.each([
  { at: [100, 200], cell: 0 },
  { at: [155, 175], cell: 1 },
  { at: [99.9, 195], cell: -1 },
  { at: [105, 200.1], cell: -1 },
  { at: [221, 195], cell: -1 },
  { at: [105, 79], cell: -1 },
  { at: [115, 195], cell: -1 },
  { at: [Number.NaN, 195], cell: -1 },
])('the cell at $at is $cell', ({ at: [x, y], cell }) => {
  expect(cellAt(read(three), x!, y!)).toBe(cell);
});

// At height 40 both slots are 40 away and the later wins; at 39 the gaps are 39 and 41. A gap of
// exactly 128 still counts.
test.each([
  { name: 'the later of two equally near slots', heights: [0, 80], z: 40, expected: 1 },
  { name: 'the nearer slot', heights: [0, 80], z: 39, expected: 0 },
  { name: 'a slot just within the tolerance', heights: [0], z: 128, expected: 0 },
  { name: 'nothing beyond it', heights: [0], z: 128.5, expected: -1 },
])('a point finds $name', ({ heights, z, expected }) => {
  expect(slotAt(read(heights.map((height) => ({ column: 0, row: 0, z: height }))), 105, 195, z)).toBe(expected);
});

// Slot 1 lies at the very height of the point but lacks the walkable bit, so slot 0 is taken, 40
// units above.
test('a point passes over what cannot be walked on', () => {
  expect(
    slotAt(
      read([
        { column: 0, row: 0, z: 50 },
        { column: 0, row: 0, z: 10, walkable: false },
      ]),
      105,
      195,
      10,
    ),
  ).toBe(0);
});

/** Searches from the middle of column 5, row 5. */
test.each([
  { name: 'four cells away', slots: [{ column: 9, row: 5, z: 0 }], expected: 0 },
  { name: 'not five cells away', slots: [{ column: 10, row: 5, z: 0 }], expected: -1 },
  { name: 'not at the very tolerance', slots: [{ column: 5, row: 5, z: 128 }], expected: -1 },
  {
    name: 'the upper row first among equals',
    slots: [
      { column: 4, row: 6, z: 5 },
      { column: 6, row: 4, z: -5 },
    ],
    expected: 1,
  },
  {
    name: 'the left column first within a row',
    slots: [
      { column: 6, row: 5, z: 5 },
      { column: 4, row: 5, z: 5 },
    ],
    expected: 1,
  },
  {
    name: 'a nearer ring before a better height',
    slots: [
      { column: 3, row: 5, z: 0 },
      { column: 6, row: 5, z: 100 },
    ],
    expected: 1,
  },
])('the search around a point finds a slot $name', ({ slots, expected }) => {
  // Between cells the first of equals stays and a gap equal to the tolerance is refused, both
  // unlike `slotAt`. The first ring with a result ends the search: a slot one cell away with a gap
  // of 100 beats one two cells away with none.
  expect(nearestWalkableSlot(read(slots), 155, 145, 0)).toBe(expected);
});
