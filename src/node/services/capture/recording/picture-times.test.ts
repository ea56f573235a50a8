/*
 * Checks the wall-clock times derived from picture chunks against clip folders built on disk. Each
 * case writes 40 small files that hold just the boxes the reader looks for, then sets their
 * modification times to mimic a slow drive, a changed clock or a copy. Except for the copy, the
 * disturbances must not move the expected start and end.
 */
import { mkdtempSync, rmSync, utimesSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { chunkName, initName, pictureStream } from './clip-name.ts';
import { readPictureTimes } from './picture-times.ts';

const startMs = Date.UTC(2026, 0, 31, 18);
const ticksPerSecond = 90_000;

/**
 * The size field counts its own 8 bytes of head: 12 bytes of content give 20.
 */
const box = (type: string, content: Buffer): Buffer => {
  const head = Buffer.alloc(8);
  head.writeUInt32BE(content.length + 8);
  head.write(type, 4, 'latin1');
  return Buffer.concat([head, content]);
};
/**
 * Wraps from the last type outwards, so the first one named becomes the outermost box.
 */
const nested = (types: readonly string[], content: Buffer) =>
  types.reduceRight((inner, type) => box(type, inner), content);

type Case = {
  name: string;
  /** When a chunk begins, in seconds of the stream. */
  secondOf?(index: number): number;
  writtenMs?(endMs: number, index: number): number;
  expected: Awaited<ReturnType<typeof readPictureTimes>>;
};

/**
 * Chunk 0 begins at 30 s, and the last of 40 chunks of 3 s ends at 30 + 40 * 3 = 150 s.
 */
const inTime = { startMs: startMs + 30_000, endMs: startMs + 150_000 };

test.each<Case>([
  { name: 'chunks written at once', expected: inTime },
  { name: 'chunks written late, each by another time', writtenMs: (ms, i) => ms + (i % 4) * 300, expected: inTime },
  {
    name: 'a drive that was busy for a while',
    // Chunks 21 to 23 are late: three can't shift the median of nine, so this doesn't pass for a
    // clock step.
    writtenMs: (ms, i) => ms + (i > 20 && i < 24 ? 9000 : 0),
    expected: inTime,
  },
  {
    name: 'chunks of different lengths',
    // The first and last chunks keep their regular start, which leaves the expected times
    // unchanged.
    secondOf: (i) => 30 + i * 3 + (i > 0 && i < 39 ? Math.sin(i) : 0),
    expected: inTime,
  },
  {
    name: 'a clock that was put forward',
    // The chunks before the step set the pace, so the 2.5 s must not show in the end time.
    writtenMs: (ms, i) => ms + (i >= 20 ? 2500 : 0),
    expected: inTime,
  },
  {
    name: 'a clock that was put back',
    writtenMs: (ms, i) => ms - (i >= 20 ? 4000 : 0),
    expected: inTime,
  },
  { name: 'copied files', writtenMs: () => startMs + 900_000, expected: undefined },
])('the times of $name', async ({ secondOf = (i) => 30 + i * 3, writtenMs = (ms) => ms, expected }) => {
  const folder = mkdtempSync(join(tmpdir(), 'tolvanex-times-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const header = Buffer.alloc(24);
  header.writeUInt32BE(ticksPerSecond, 12);
  writeFileSync(join(folder, initName(pictureStream)), nested(['moov', 'trak', 'mdia', 'mdhd'], header));
  const paths = Array.from({ length: 40 }, (_, i) => {
    const path = join(folder, chunkName(pictureStream, 11 + i));
    const time = Buffer.alloc(12);
    // Version 1 of the box, which holds a 64-bit time from byte 4 on.
    time[0] = 1;
    time.writeBigUInt64BE(BigInt(Math.round(secondOf(i) * ticksPerSecond)), 4);
    writeFileSync(path, nested(['moof', 'traf', 'tfdt'], time));
    // A chunk is written when it ends, which is when the next one begins; utimes takes seconds.
    const written = writtenMs(startMs + secondOf(i + 1) * 1000, i) / 1000;
    utimesSync(path, written, written);
    return path;
  });
  expect(await readPictureTimes(paths, 3000)).toEqual(expected);
});
