import { readdir, stat } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { usualChunkMs } from '../tuning.ts';
import { chunkName, chunksAmong, parseClipName, pictureStream } from './clip-name.ts';
import { readChunkStart, readTimescale } from './media-time.ts';

/** Puts the chunks of one clip folder on the wall clock. */
export type ClipClock = {
  /** Wall-clock ms at which chunk 1 begins. */
  startEpochMs: number;
  chunkMs: number;
  /** The start in the folder's name. */
  folderEpochMs: number;
  /** What was added to the folder's start. */
  phase: { appliedS: number };
};

export const chunkStartMs = ({ startEpochMs, chunkMs }: ClipClock, number: number) =>
  startEpochMs + (number - 1) * chunkMs;

/** Null for a folder that isn't a clip, or has no picture. */
export async function clipClock(folder: string): Promise<ClipClock | null> {
  const files = await readdir(folder).catch(() => []);
  return readClipClock(folder, pictureNumbers(files));
}

export const pictureNumbers = (files: readonly string[]) =>
  chunksAmong(files)
    .filter(({ stream }) => stream === pictureStream)
    .map(({ number }) => number);

/**
 * The same for a caller that has listed the folder: `numbers` are its picture chunks, rising. `atMs` is the
 * moment that matters, should the PC have set its clock during the recording.
 */
export async function readClipClock(
  folder: string,
  numbers: readonly number[],
  atMs?: number,
): Promise<ClipClock | null> {
  const name = parseClipName(basename(folder));
  const [first, last] = [numbers[0], numbers.at(-1)];
  if (!name || first === undefined || last === undefined) return null;
  const chunkMs = await measureChunkLength(folder, first, last);
  let starts = await startsByWriteTime(folder, numbers, chunkMs);
  const middleOf = () => starts[starts.length >> 1] ?? name.localMs;
  if (atMs !== undefined) {
    const last = Math.floor((atMs - middleOf()) / chunkMs);
    const before = numbers.filter((number) => number <= last && number > last - chunksOfOneClock);
    if (before.length >= sampleCount) starts = await startsByWriteTime(folder, before, chunkMs);
  }
  const middle = middleOf();
  // Steam has been seen to name its folders in UTC and in local time.
  const isUtc = Math.abs(name.utcMs - middle) < Math.abs(name.localMs - middle);
  const folderEpochMs = isUtc ? name.utcMs : name.localMs;
  // A name holds whole seconds, and recording begins a little later. The times at which the chunks were
  // finished tell it better, unless somebody copied the files.
  const isOfThatDay = Math.abs(middle - folderEpochMs) < 15 * 3_600_000;
  const startEpochMs = isOfThatDay && agree(starts) ? middle : folderEpochMs;
  return { startEpochMs, chunkMs, folderEpochMs, phase: { appliedS: (startEpochMs - folderEpochMs) / 1000 } };
}

async function measureChunkLength(folder: string, first: number, last: number): Promise<number> {
  if (last === first) return usualChunkMs;
  try {
    const [timescale, start, end] = await Promise.all([
      readTimescale(folder, pictureStream),
      readChunkStart(folder, pictureStream, first),
      readChunkStart(folder, pictureStream, last),
    ]);
    const lengthMs = (((end ?? Number.NaN) - (start ?? Number.NaN)) / (last - first) / (timescale ?? 0)) * 1000;
    return lengthMs > 0 && lengthMs < 60_000 ? lengthMs : usualChunkMs;
  } catch {
    return usualChunkMs;
  }
}

const sampleCount = 9;
/** So few are hardly parted by a change of the PC's clock. */
const chunksOfOneClock = 50;

/** When chunk 1 began, by the write times of some chunks, sorted. */
async function startsByWriteTime(folder: string, numbers: readonly number[], chunkMs: number): Promise<number[]> {
  const step = Math.max(1, (numbers.length - 1) / (sampleCount - 1));
  const samples = numbers.filter((_, i) => Math.floor(i / step) !== Math.floor((i - 1) / step));
  const starts = await Promise.all(
    samples.map(async (number) => {
      const file = await stat(join(folder, chunkName(pictureStream, number))).catch(() => undefined);
      return file ? [file.mtimeMs - number * chunkMs] : [];
    }),
  );
  return starts.flat().toSorted((a, b) => a - b);
}

/** A slow disk may delay some writes, so the outer quarters don't count. */
function agree(starts: readonly number[]): boolean {
  const at = (share: number) => starts[Math.floor(starts.length * share)] ?? Number.NaN;
  return starts.length >= 3 && at(0.75) - at(0.25) <= 1000;
}
