import { readdir, rename, rm } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import type { AppLog } from '../../logging/app-log.ts';
import type { DiskLane } from '../../media/disk-lane.ts';
import { type PaceWatch, runPacedWithRerun } from '../../media/paced-run.ts';
import { probeMedia } from '../../media/probe-media.ts';
import { runFfmpeg } from '../../media/run-ffmpeg.ts';
import { pacedReadRate } from '../../media/tuning.ts';
import { retryWhileBusy } from '../../storage/files/busy-file.ts';
import { pictureStream } from '../recording/clip-name.ts';
import { pacedBytesPerSecond } from '../tuning.ts';
import type { ChunkSnapshot } from './chunk-snapshot.ts';
import type { SaveProgress } from './save-progress.ts';
import { prepareInputs, removeTemporary, type StreamInput } from './stream-inputs.ts';

export type CopyNeeds = {
  ffmpegPath(): string;
  diskLane: DiskLane;
  progress: SaveProgress;
  isGameRunning(): boolean;
  log: AppLog;
};

export type VideoToSave = {
  snapshot: ChunkSnapshot;
  clipFolder: string;
  outputFile: string;
  audioOnly: boolean;
  /** Length of the footage. */
  totalSec: number;
  /** Stops the save for good. */
  signal: AbortSignal;
};

/** Copies the chunks into one video, whose name appears only once it is complete. */
export async function saveMatchVideo(needs: CopyNeeds, video: VideoToSave): Promise<{ laneWaitMs: number }> {
  const { log, diskLane, progress } = needs;
  if (video.snapshot.chunks.length === 0) throw new Error('No chunks to process');
  const { waitedMs } = await diskLane(async () => {
    video.signal.throwIfAborted();
    progress.begin(video.totalSec);
    try {
      await copyChunks(needs, video);
    } finally {
      progress.end();
    }
  });
  if (waitedMs > 0) log.info(`Save waited ${Math.round(waitedMs / 1000)}s for another disk job`);
  return { laneWaitMs: waitedMs };
}

let copyCount = 0;
const unfinished = '.saving';

async function copyChunks(needs: CopyNeeds, video: VideoToSave) {
  const { progress, log } = needs;
  const { outputFile, snapshot, clipFolder, audioOnly } = video;
  // Each run has its own file: the tool of a killed app may still be writing the last one.
  const unfinishedFile = `${outputFile}.${process.pid}-${++copyCount}${unfinished}`;
  const temporary = [unfinishedFile];
  try {
    const pace = {
      get bytesPerSecond() {
        return progress.isSparing() ? pacedBytesPerSecond : null;
      },
    };
    const inputs = await prepareInputs(snapshot, clipFolder, audioOnly, {
      log,
      pace,
      temporary,
      onCopied: (stream, percent) => progress.copied(stream, percent),
    });
    if (inputs.length === 0) throw new Error('No chunks to process');
    await copyStreams(needs, video, inputs, unfinishedFile);
    await retryWhileBusy(() => rename(unfinishedFile, outputFile));
    log.info(`[FFmpeg END] Successfully created: ${outputFile}`);
  } finally {
    await removeTemporary(temporary);
  }
}

async function copyStreams(
  { ffmpegPath, isGameRunning, progress, log }: CopyNeeds,
  { totalSec, signal }: VideoToSave,
  inputs: readonly StreamInput[],
  outputFile: string,
) {
  const run = async (readRate: number | null, watch: PaceWatch | null) => {
    const startOver = new AbortController();
    let reason = '';
    const stop = (why: string) => {
      reason ||= why;
      startOver.abort(new Error(why));
    };
    const pace = readRate === null ? [] : ['-readrate', String(readRate)];
    try {
      await runFfmpeg(ffmpegPath(), {
        args: [...inputArgs(inputs, pace), '-c', 'copy', '-f', 'matroska', outputFile],
        totalSec,
        signal: AbortSignal.any([signal, startOver.signal]),
        onStart(ffmpeg) {
          log.info(`[FFmpeg START] Command: ${ffmpeg.commandLine}`);
          progress.started({ ffmpeg, readRate, stop });
        },
        onProgress(report) {
          log.debug(`[FFmpeg PROGRESS] ${JSON.stringify(report)}`);
          if (watch?.tick(report.doneSec, totalSec)) {
            const leftSec = Math.round(totalSec - report.doneSec);
            log.info(`CS2 closed with ${leftSec}s of the save left at ${readRate}x, starting it over at full speed`);
            stop('Paced save stopped for its full-speed rerun');
          } else progress.advanced(report);
        },
        onErrorLine: (line) => log.debug(`[FFmpeg STDERR] ${line}`),
      });
      // The tool has been seen to call a video finished that the drive had no room for.
      await probeMedia(ffmpegPath(), outputFile);
    } catch (error) {
      log.info(reason ? `[FFmpeg] ${reason}` : `[FFmpeg ERROR] ${(error as Error).message}`);
      throw error;
    } finally {
      progress.ended();
    }
  };
  await runPacedWithRerun(progress.isSparing() ? pacedReadRate : null, run, {
    isGameRunning,
    takeUnpace: () => progress.takeUnpace(),
    takeRestart: () => progress.takeRestart(),
    mayRerun: () => !signal.aborted,
  });
}

/** Each input would begin at its own zero; the second keeps its distance to the first, so the sound stays in step. */
const inputArgs = (inputs: readonly StreamInput[], pace: readonly string[]) =>
  inputs.flatMap(({ args }, i) => [...pace, ...(i > 0 ? ['-isync', '0'] : []), ...args]);

/** Clears away what a killed app left of a video. */
export async function removeUnfinished(outputFile: string) {
  const folder = dirname(outputFile);
  const names = await readdir(folder).catch(() => []);
  const left = names.filter((name) => name.startsWith(`${basename(outputFile)}.`) && name.endsWith(unfinished));
  await Promise.all(left.map((name) => rm(join(folder, name), { force: true }).catch(() => {})));
}

/** Whether the inputs of a save can show a picture at all. */
export const hasPicture = ({ dir, inits, chunks }: ChunkSnapshot) =>
  (!dir || inits.video !== null) && chunks.some((path) => basename(path).startsWith(`chunk-stream${pictureStream}-`));
