/*
 * Turns the bytes of a stored navigation grid into typed arrays and adds two look-up tables. The
 * header's counts give the expected length, which is checked before any array is made. The arrays
 * are then taken one after another through a shared offset, so the order of the `take` calls is
 * the file's layout and must not change. The tables come last, once the cells are known to fit the
 * grid.
 */
import type { NavGrid } from './nav-grid.ts';

const magic = 0x4e415631;
const headerBytes = 56;
const emptyFileBytes = 60;
/** In a row or column: cells are counted in 16 bits. */
const mostCells = 65536;

const sizeMismatch = (read: number, file: number) => new Error(`NAV1: size mismatch (read ${read}, file ${file})`);

/** Reads `<map>.nav12.bin`. Throws when the file is damaged, cut short or from another version. */
export function parseNavGrid(bytes: Uint8Array): NavGrid {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  // Read big-endian, unlike the other header fields. The length test comes first because
  // `getUint32` throws its own error on fewer than 4 bytes.
  if (view.byteLength < 4 || view.getUint32(0) !== magic) throw new Error('NAV1: bad magic');
  if (view.byteLength < emptyFileBytes) throw sizeMismatch(emptyFileBytes, view.byteLength);
  const formatVersion = view.getUint16(4, true);
  if (formatVersion !== 3 && formatVersion !== 4) {
    throw new Error(`NAV1: unsupported version ${formatVersion}; NAV3/NAV4 required`);
  }
  const gridWidth = view.getUint32(16, true);
  const gridHeight = view.getUint32(20, true);
  const cellCount = view.getUint32(32, true);
  const slotCount = view.getUint32(36, true);
  const edgeCount = view.getUint32(40, true);
  const edgeBytes = formatVersion === 4 ? 8 : 7;
  // A slot takes 4 + 4 + 1 + 4 + 1 bytes plus 4 for its edge offset, a cell 2 + 2. The one extra
  // edge offset is already in the 60 bytes, after the header's 56.
  const expectedBytes = emptyFileBytes + 18 * slotCount + 4 * cellCount + edgeBytes * edgeCount;
  // Stops short files only; surplus bytes are noticed after the last array, when `offset` is the
  // full length read.
  if (view.byteLength < expectedBytes) throw sizeMismatch(expectedBytes, view.byteLength);

  let offset = headerBytes;
  // The arrays follow each other without gaps: a copy puts each on an even address.
  const take = (length: number) => {
    // `slice` counts from the start of the underlying buffer, of which `bytes` may be only a part.
    const start = bytes.byteOffset + offset;
    offset += length;
    return bytes.buffer.slice(start, start + length);
  };
  const slotCell = new Uint32Array(take(4 * slotCount));
  const slotZ = new Float32Array(take(4 * slotCount));
  const slotFlags = new Uint8Array(take(slotCount));
  const slotArea = new Uint32Array(take(4 * slotCount));
  const slotSite = new Uint8Array(take(slotCount));
  const badSite = slotSite.findIndex((site) => site > 2);
  if (badSite >= 0) throw new Error(`NAV3: invalid site ${slotSite[badSite]} at slot ${badSite}`);
  const cellIx = new Uint16Array(take(2 * cellCount));
  const cellIy = new Uint16Array(take(2 * cellCount));
  const adjOffset = new Uint32Array(take(4 * (slotCount + 1)));
  const adjTarget = new Uint32Array(take(4 * edgeCount));
  const adjCost = new Uint16Array(take(2 * edgeCount));
  const adjType = new Uint8Array(take(edgeCount));
  // Version 3 stores no gates: zeros keep the array as long as the other edge arrays.
  const adjGate = formatVersion === 4 ? new Uint8Array(take(edgeCount)) : new Uint8Array(edgeCount);
  if (offset !== view.byteLength) throw sizeMismatch(offset, view.byteLength);
  // One wrong bit in the header may ask for gigabytes, or put every place into another row.
  const isInside = (cells: Uint16Array, size: number) => size <= mostCells && cells.every((cell) => cell < size);
  if (!isInside(cellIx, gridWidth) || !isInside(cellIy, gridHeight)) {
    throw new Error(`NAV1: cells don't fit a grid of ${gridWidth} x ${gridHeight}`);
  }

  return {
    formatVersion,
    fhfChecksum: view.getUint32(8, true),
    gridWorld: view.getFloat32(12, true),
    gridWidth,
    gridHeight,
    originX: view.getFloat32(24, true),
    originY: view.getFloat32(28, true),
    cellCount,
    slotCount,
    edgeCount,
    slotCell,
    slotZ,
    slotFlags,
    slotArea,
    slotSite,
    cellIx,
    cellIy,
    adjOffset,
    adjTarget,
    adjCost,
    adjType,
    adjGate,
    cellFirstSlot: firstSlots(slotCell, cellCount),
    cellByGrid: cellsByGrid(cellIx, cellIy, gridWidth, gridHeight),
  };
}

/**
 * Needs slots grouped by ascending cell. Each slot writes its successor's index as the end of its
 * cell, so the last one wins; a cell without slots then takes over the end before it. Slots in
 * cells 0, 0, 2 give 0, 2, 0, 3 and then 0, 2, 2, 3.
 */
function firstSlots(slotCell: Uint32Array, cellCount: number): Uint32Array {
  const first = new Uint32Array(cellCount + 1);
  slotCell.forEach((cell, slot) => (first[cell + 1] = slot + 1));
  for (let cell = 1; cell <= cellCount; cell++) first[cell] ||= first[cell - 1]!;
  return first;
}

function cellsByGrid(cellIx: Uint16Array, cellIy: Uint16Array, width: number, height: number): Int32Array {
  const cells = new Int32Array(width * height).fill(-1);
  cellIx.forEach((ix, cell) => (cells[cellIy[cell]! * width + ix] = cell));
  return cells;
}
