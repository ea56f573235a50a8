import { stat } from 'node:fs/promises';
import { basename, dirname } from 'node:path';
import { parseChunkName, pictureStream } from './clip-name.ts';
import { readChunkStart, readTimescale } from './media-time.ts';

/** The PC's clock was set: what would have been `fromMs` became `toMs`. */
export type ClockStep = { fromMs: number; toMs: number };

/** When the chunks of a recording were taken, in wall-clock ms. */
export type PictureTimes = { startMs: number; endMs: number; clockSteps: ClockStep[] };

/** A chunk's end on the time of its stream, and how far the wall clock was ahead of that when it was written. */
type WrittenChunk = { endMs: number; aheadMs: number };
type Stretch = { fromMs: number; chunks: WrittenChunk[] };

/** A smaller step can't be told from a slow drive. */
const leastStepMs = 1000;
/** So many chunks before and after a step have to agree about it. */
const witnesses = 9;
const mostSteps = 3;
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
  const stretches = stretchesOf(startMs, written);
  const ahead = stretches.map(({ chunks }) => quickest(chunks));
  const agreeing = stretches.flatMap(({ chunks }, i) =>
    chunks.filter(({ aheadMs }) => aheadMs < ahead[i]! + leastStepMs),
  );
  if (stretches.length > mostSteps + 1 || agreeing.length <= written.length / 2) return undefined;
  return {
    startMs: Math.round(startMs + ahead[0]!),
    endMs: Math.round(written.at(-1)!.endMs + ahead.at(-1)!),
    clockSteps: stretches.slice(1).map(({ fromMs }, i) => ({
      fromMs: Math.round(fromMs + ahead[i]!),
      toMs: Math.round(fromMs + ahead[i + 1]!),
    })),
  };
}

/** Parts the chunks where the clock was set. */
function stretchesOf(startMs: number, written: readonly WrittenChunk[]): Stretch[] {
  const stretches: Stretch[] = [{ fromMs: startMs, chunks: [] }];
  for (const [i, chunk] of written.entries()) {
    const { chunks } = stretches.at(-1)!;
    const [before, after] = [chunks.slice(-witnesses), written.slice(i, i + witnesses)];
    if (before.length === witnesses && after.length === witnesses) {
      const stepMs = middle(after) - middle(before);
      const isBeyond = Math.abs(chunk.aheadMs - middle(after)) < Math.abs(chunk.aheadMs - middle(before));
      if (Math.abs(stepMs) >= leastStepMs && isBeyond) {
        stretches.push({ fromMs: written[i - 1]!.endMs, chunks: [chunk] });
        continue;
      }
    }
    chunks.push(chunk);
  }
  return stretches;
}

const rising = (chunks: readonly WrittenChunk[]) => chunks.map(({ aheadMs }) => aheadMs).toSorted((a, b) => a - b);
const middle = (chunks: readonly WrittenChunk[]) => rising(chunks)[chunks.length >> 1]!;
/** The very first may be a mistake. */
const quickest = (chunks: readonly WrittenChunk[]) => rising(chunks)[Math.floor(chunks.length / 20)]!;
