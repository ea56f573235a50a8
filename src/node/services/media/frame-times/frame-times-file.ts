import { readFile } from 'node:fs/promises';
import { writeFileSafely } from '../../storage/files/write-file.ts';

/** Tells one state of a video file from another. */
export type VideoStamp = { size: number; mtimeMs: number };

const magic = 0x54465854;
const version = 1;
const headerBytes = 28;

/** The times kept for this very state of the video, or null. */
export async function loadFrameTimes(path: string, { size, mtimeMs }: VideoStamp): Promise<Int32Array | null> {
  const bytes = await readFile(path).catch(() => null);
  if (!bytes || bytes.length < headerBytes) return null;
  const isCurrent =
    bytes.readUInt32LE(0) === magic &&
    bytes.readUInt32LE(4) === version &&
    bytes.readDoubleLE(8) === size &&
    bytes.readDoubleLE(16) === mtimeMs &&
    bytes.length === headerBytes + bytes.readUInt32LE(24) * 4;
  // A copy, since numbers must begin at a multiple of their size.
  return isCurrent ? new Int32Array(Uint8Array.from(bytes.subarray(headerBytes)).buffer) : null;
}

export async function saveFrameTimes(path: string, { size, mtimeMs }: VideoStamp, times: Int32Array) {
  const header = Buffer.alloc(headerBytes);
  header.writeUInt32LE(magic, 0);
  header.writeUInt32LE(version, 4);
  header.writeDoubleLE(size, 8);
  header.writeDoubleLE(mtimeMs, 16);
  header.writeUInt32LE(times.length, 24);
  await writeFileSafely(
    path,
    Buffer.concat([header, new Uint8Array(times.buffer, times.byteOffset, times.byteLength)]),
  );
}
