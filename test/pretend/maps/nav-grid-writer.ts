/*
 * Serialises a nav grid to bytes: a fixed 56-byte header with the version, checksum, geometry and
 * three counts, then the arrays back to back. Nothing marks where an array begins, so the order
 * and the element sizes are part of the format.
 */
import type { NavGrid } from '../../../src/shared/maps/nav-grid.ts';

/** What a NAV1 file stores; the rest of a grid is derived when it is read. */
export type NavGridData = Omit<NavGrid, 'cellCount' | 'slotCount' | 'edgeCount' | 'cellFirstSlot' | 'cellByGrid'>;

export function encodeNavGrid(grid: NavGridData): Uint8Array {
  const header = new DataView(new ArrayBuffer(56));
  // Big-endian, unlike the fields after it, so the bytes appear in the order written here.
  header.setUint32(0, 0x4e415631);
  header.setUint16(4, grid.formatVersion, true);
  header.setUint32(8, grid.fhfChecksum, true);
  header.setFloat32(12, grid.gridWorld, true);
  header.setUint32(16, grid.gridWidth, true);
  header.setUint32(20, grid.gridHeight, true);
  header.setFloat32(24, grid.originX, true);
  header.setFloat32(28, grid.originY, true);
  header.setUint32(32, grid.cellIx.length, true);
  header.setUint32(36, grid.slotCell.length, true);
  header.setUint32(40, grid.adjTarget.length, true);
  const arrays = [
    grid.slotCell,
    grid.slotZ,
    grid.slotFlags,
    grid.slotArea,
    grid.slotSite,
    grid.cellIx,
    grid.cellIy,
    grid.adjOffset,
    grid.adjTarget,
    grid.adjCost,
    grid.adjType,
    ...(grid.formatVersion >= 4 ? [grid.adjGate] : []),
  ];
  // A typed array may cover just a part of its buffer, so offset and length go along.
  return Buffer.concat(
    [header, ...arrays].map(({ buffer, byteOffset, byteLength }) => new Uint8Array(buffer, byteOffset, byteLength)),
  );
}
