/*
 * Picks the chunk files of a clip folder that belong to a match and works out when the first
 * picture chunk began. Both rest on the clip's clock if it can be read, and otherwise on the
 * files' modification times. A separate wait polls the folder until the chunk at the match's end
 * is finished; listing before that could miss the last chunks. A failed listing is logged and
 * gives an empty result, so callers can't tell it from a match without chunks.
 */
import { readdir, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { AppLog } from '../../logging/app-log.ts';
import { endDelayMs, lastChunkPauseMs, lastChunkWaitMs, usualChunkMs } from '../tuning.ts';
import { chunkStartMs, type ClipClock, pictureNumbers, readClipClock } from './clip-clock.ts';
import { type ChunkName, chunksAmong, pictureStream } from './clip-name.ts';

type MatchChunk = ChunkName & { path: string };

export type MatchChunks = {
  /** By stream, then by number. */
  chunks: MatchChunk[];
  /** Wall-clock ms of the first frame; 0 when it isn't known. */
  videoStartTime: number;
  clock: ClipClock | null;
  firstChunk: number | null;
};

type Choice = {
  /** At most so many chunks of each stream; 0 for all. */
  maxChunks?: number;
  /** Wall-clock ms; without both, all of the recording. */
  gameStartTime?: number | null;
  gameEndTime?: number | null;
};

/** The finished chunks of a clip folder that show a match. */
export async function listMatchChunks(folder: string, choice: Choice, log: AppLog): Promise<MatchChunks> {
  try {
    const files = await readdir(folder);
    const clock = await readClipClock(folder, pictureNumbers(files), choice.gameStartTime ?? undefined);
    let chunks: MatchChunk[] = chunksAmong(files).map(({ name, ...chunk }) => ({ ...chunk, path: join(folder, name) }));
    const { maxChunks = 0, gameStartTime, gameEndTime } = choice;
    // Null or 0 on either side switches the filter off.
    if (gameStartTime && gameEndTime) {
      const window = `${new Date(gameStartTime).toISOString()} and ${new Date(gameEndTime).toISOString()}`;
      log.info(`Filtering chunks between ${window}`);
      chunks = clock
        ? chunks.filter(({ number }) => {
            const startMs = chunkStartMs(clock, number);
            // Keeps chunks that overlap the window even partly. With chunks of 3000 ms and a game
            // start at 10000, one that begins at 7001 stays and one at 7000 goes.
            return startMs + clock.chunkMs > gameStartTime && startMs < gameEndTime - endDelayMs;
          })
        : await writtenWithin(chunks, gameStartTime, gameEndTime);
      log.info(`Filtered ${chunks.length} chunks based on game timestamps`);
    }
    if (maxChunks > 0) {
      // Counted by stream number after the time filter, so the limit starts at the match's first
      // chunk. It keeps the first ones in list order, which is why that order matters.
      const counts = [0, 0];
      chunks = chunks.filter(({ stream }) => ++counts[stream]! <= maxChunks);
    }
    const first = chunks.find(({ stream }) => stream === pictureStream);
    const videoStartTime = first ? await startOf(first, clock, log) : 0;
    return { chunks, videoStartTime, clock, firstChunk: first?.number ?? null };
  } catch (error) {
    log.error('Error getting video chunks:', error);
    return { chunks: [], videoStartTime: 0, clock: null, firstChunk: null };
  }
}

async function startOf(first: MatchChunk, clock: ClipClock | null, log: AppLog): Promise<number> {
  if (clock) return Math.round(chunkStartMs(clock, first.number));
  try {
    // A file's modification time marks the end of writing, so a usual chunk length is taken off to
    // get near its start.
    return Math.round((await stat(first.path)).mtimeMs - usualChunkMs);
  } catch {
    log.warn('First chunk vanished before stat; videoStartTime unknown');
    return 0;
  }
}

/** In whole seconds, as some drives keep no finer times. */
async function writtenWithin(chunks: MatchChunk[], startMs: number, endMs: number): Promise<MatchChunk[]> {
  // Promise.all keeps the order of its input, so the result stays sorted by stream and number.
  const found = await Promise.all(
    chunks.map(async (chunk) => {
      const file = await stat(chunk.path).catch(() => undefined);
      // A file that has vanished becomes NaN, which fails both comparisons and drops the chunk.
      const writtenS = Math.floor((file?.mtimeMs ?? Number.NaN) / 1000);
      return writtenS >= Math.floor(startMs / 1000) && writtenS <= Math.floor(endMs / 1000) ? [chunk] : [];
    }),
  );
  return found.flat();
}

/** Waits while Steam still writes the chunk that holds the given moment, but not for long. */
export async function waitForMatchEnd(folder: string, endMs: number) {
  // performance.now() doesn't jump when the PC sets its clock, so the limit holds.
  const giveUpAt = performance.now() + lastChunkWaitMs;
  while (performance.now() < giveUpAt) {
    const files: string[] = await readdir(folder).catch(() => []);
    const clock = await readClipClock(folder, pictureNumbers(files));
    // With no temporary file left nothing is being written, and waiting won't help. A folder that
    // can't be listed ends up here too.
    if (!clock || !files.some((name) => name.includes('.m4s.tmp'))) return;
    // If the end, less the delay, lies 10000 ms after the clock's start and chunks last 3000 ms,
    // this gives 4.
    const lastNumber = Math.ceil((endMs - endDelayMs - clock.startEpochMs) / clock.chunkMs);
    const streams = new Set(chunksAmong(files).flatMap(({ stream, number }) => (number >= lastNumber ? [stream] : [])));
    // Picture and sound finish separately, so both streams must have reached that number.
    if (streams.size === 2) return;
    await wait(lastChunkPauseMs);
  }
}
