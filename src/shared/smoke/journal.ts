/*
 * Decodes a smoke's journal from base64 into frames, pairing its records with the given ticks by
 * position. Each record is a header with a sequence number and a body length, then a body whose
 * flags tell which lists follow. Text that isn't base64 throws, but a damaged record only ends the
 * reading. Numbers of more than one byte are little-endian.
 */
import { gridSide, mortonIndex } from './voxel-grid.ts';

/** A cell from which the grenade emits smoke; `index` is its Morton code. */
export type SmokeSeed = { index: number; age: number };

export type SmokeJournalFrame = {
  seq: number;
  tick: number;
  stopSeeding: boolean;
  /** The seeds from this step on, null when they stay as they are. */
  seeds: SmokeSeed[] | null;
  /** Triples: a cube of 64 voxels, then its walled voxels as two 32-bit words. */
  blocked: number[];
};

const headerBytes = 4;
const seedBytes = 8;
const blockBytes = 10;
const extraBytes = 20;
const hasSeeds = 1;
const hasBlocks = 2;
/**
 * 512 cubes of 64 voxels make 32,768 voxels, a grid of 32 on each side.
 */
const cubeCount = 512;

const alphabet = 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/';
/**
 * Unknown characters need -1, since 0 is the value of A.
 */
const sextets = new Int8Array(128).fill(-1);
for (let i = 0; i < alphabet.length; i++) sextets[alphabet.charCodeAt(i)] = i;

export function decodeJournalBase64(text: string): Uint8Array {
  let length = text.length;
  while (length > 0 && text[length - 1] === '=') length--;
  // Bits that don't fill a byte are dropped: AQI holds 18 bits and gives 2 bytes.
  const bytes = new Uint8Array(Math.floor((length * 3) / 4));
  let bits = 0;
  let held = 0;
  let at = 0;
  for (let i = 0; i < length; i++) {
    // Codes from 128 up lie outside the table and read as undefined, so they are turned into -1 as
    // well.
    const value = sextets[text.charCodeAt(i)] ?? -1;
    if (value < 0) throw new Error('smoke journal is not base64');
    held = ((held << 6) | value) & 0xffffff;
    bits += 6;
    if (bits >= 8) {
      bits -= 8;
      // The array stores only the low 8 bits, so bits already written may stay in `held`.
      bytes[at++] = held >> bits;
    }
  }
  return bytes;
}

export function readSmokeJournal(data: string, ticks: readonly number[]): SmokeJournalFrame[] {
  return readJournalRecords(decodeJournalBase64(data), ticks);
}

/** Stops quietly at the first damaged record and keeps what came before it. */
export function readJournalRecords(bytes: Uint8Array, ticks: readonly number[]): SmokeJournalFrame[] {
  // The bytes may be a window into a larger buffer, so the view has to start at their offset.
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  const frames: SmokeJournalFrame[] = [];
  let at = 0;
  // Records beyond the last tick are not read, and ticks beyond the last record give no frame.
  for (const tick of ticks) {
    if (at + headerBytes > bytes.length) break;
    const end = at + headerBytes + view.getUint16(at + 2, true);
    if (end > bytes.length) break;
    const frame = readRecord(view, at, end, tick);
    if (!frame) break;
    frames.push(frame);
    at = end;
  }
  return frames;
}

function readRecord(view: DataView, start: number, end: number, tick: number): SmokeJournalFrame | undefined {
  let at = start + headerBytes;
  if (end - at < 3) return undefined;
  const stopSeeding = view.getUint8(at++) !== 0;
  const flags = view.getUint8(at++);
  // An unknown flag may bring data of unknown length, so nothing after it could be placed.
  if (flags & ~(hasSeeds | hasBlocks)) return undefined;

  let seeds: SmokeSeed[] | null = null;
  if (flags & hasSeeds) {
    const count = view.getUint8(at++);
    if (at + count * seedBytes > end) return undefined;
    seeds = [];
    for (let i = 0; i < count; i++, at += seedBytes) {
      const x = view.getUint8(at);
      const y = view.getUint8(at + 1);
      const z = view.getUint8(at + 2);
      // One seed outside the grid spoils the whole record, whereas a cube out of range is only
      // left out.
      if (Math.max(x, y, z) >= gridSide) return undefined;
      seeds.push({ index: mortonIndex(x, y, z), age: view.getFloat32(at + 4, true) });
    }
  }

  const blocked: number[] = [];
  if (flags & hasBlocks) {
    if (at + 2 > end) return undefined;
    const count = view.getUint16(at, true);
    at += 2;
    if (at + count * blockBytes > end) return undefined;
    for (let i = 0; i < count; i++, at += blockBytes) {
      const cube = view.getUint16(at, true);
      if (cube < cubeCount) blocked.push(cube, view.getUint32(at + 2, true), view.getUint32(at + 6, true));
    }
  }

  // The rest must be exactly a count and its entries, which are skipped: a count of 1 needs 21
  // more bytes. This also catches a list whose length was wrong.
  if (at >= end || at + 1 + view.getUint8(at) * extraBytes !== end) return undefined;
  return { seq: view.getUint16(start, true), tick, stopSeeding, seeds, blocked };
}
