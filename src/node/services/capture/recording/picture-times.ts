import { stat } from 'node:fs/promises';
import { basename, dirname } from 'node:path';
import { parseChunkName, pictureStream } from './clip-name.ts';
import { readChunkStart, readTimescale } from './media-time.ts';

/**
 * When the chunks of a recording were taken: in wall-clock ms, but at a steady pace from the first one on, as the match's
 * own clock keeps it when the PC sets its clock.
 */
export type PictureTimes = { startMs: number; endMs: number };

/** A chunk's end on the time of its stream, and how far the wall clock was ahead of that when it was written. */
type WrittenChunk = { endMs: number; aheadMs: number };

/** A smaller step can't be told from a slow drive. */
const leastStepMs = 1000;
/** So many chunks before and after a step have to agree about it. */
const witnesses = 9;
const readsAtOnce = 8;

/**
 * Reads the times of picture chunks, which all lie in one folder. Their lengths differ when the game stuttered, and a
 * drive writes them late, never early. Undefined when they don't tell, as after somebody has copied them.
 */
export async function readPictureTimes(paths: readonly string[], chunkMs: number): Promise<PictureTimes | undefined> {
  const picture = paths.filter((path) => parseChunkName(basename(path))?.stream === pictureStream);
  const [first] = picture;
  const ticksPerMs = ((first && (await readTimescale(dirname(first), pictureStream).catch(() => 0))) || 0) / 1000;
  if (!ticksPerMs) return undefined;
  const read: { number: number; startMs: number; writtenMs: number }[] = [];
  const unread = picture.values();
  const readNext = async () => {
    for (const path of unread) {
      const number = parseChunkName(basename(path))!.number;
      const [start, file] = await Promise.all([
        readChunkStart(dirname(path), pictureStream, number).catch(() => undefined),
        stat(path).catch(() => undefined),
      ]);
      if (start !== undefined && file) read.push({ number, startMs: start / ticksPerMs, writtenMs: file.mtimeMs });
    }
  };
  await Promise.all(Array.from({ length: readsAtOnce }, readNext));
  read.sort((a, b) => a.number - b.number);
  const written = read.map(({ number, startMs, writtenMs }, i): WrittenChunk => {
    const next = read[i + 1];
    const endMs = next?.number === number + 1 ? next.startMs : startMs + chunkMs;
    return { endMs, aheadMs: writtenMs - endMs };
  });
  return read[0] && timesOf(read[0].startMs, written);
}

function timesOf(startMs: number, written: readonly WrittenChunk[]): PictureTimes | undefined {
  const chunks = beforeStep(written);
  const aheadMs = quickest(chunks);
  const agreeing = chunks.filter((chunk) => chunk.aheadMs < aheadMs + leastStepMs);
  if (agreeing.length <= chunks.length / 2) return undefined;
  return { startMs: Math.round(startMs + aheadMs), endMs: Math.round(written.at(-1)!.endMs + aheadMs) };
}

/** The chunks that were written before the PC set its clock. */
function beforeStep(written: readonly WrittenChunk[]) {
  const step = written.findIndex(({ aheadMs }, i) => {
    if (i < witnesses || i + witnesses > written.length) return false;
    const [before, after] = [middle(written.slice(i - witnesses, i)), middle(written.slice(i, i + witnesses))];
    return Math.abs(after - before) >= leastStepMs && Math.abs(aheadMs - after) < Math.abs(aheadMs - before);
  });
  return step < 0 ? written : written.slice(0, step);
}

const rising = (chunks: readonly WrittenChunk[]) => chunks.map(({ aheadMs }) => aheadMs).toSorted((a, b) => a - b);
const middle = (chunks: readonly WrittenChunk[]) => rising(chunks)[chunks.length >> 1]!;
/** The very first may be a mistake. */
const quickest = (chunks: readonly WrittenChunk[]) => rising(chunks)[Math.floor(chunks.length / 20)]!;
