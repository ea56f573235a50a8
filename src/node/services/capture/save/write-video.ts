import { readdir, rm } from 'node:fs/promises';
import { join } from 'node:path';
import type { AppLog } from '../../logging/app-log.ts';
import type { DiskLane } from '../../media/disk-lane.ts';
import { type PaceWatch, runPacedWithRerun } from '../../media/paced-run.ts';
import { probeMedia } from '../../media/probe-media.ts';
import { runFfmpeg } from '../../media/run-ffmpeg.ts';
import { pacedReadRate } from '../../media/tuning.ts';
import { replaceFile } from '../../storage/files/write-file.ts';
import type { SaveProgress, Step } from './save-progress.ts';

export type WriteNeeds = {
  ffmpegPath(): string;
  diskLane: DiskLane;
  progress: SaveProgress;
  isGameRunning(): boolean;
  log: AppLog;
};

export type VideoRun = {
  outputFile: string;
  /** Length of the footage. */
  totalSec: number;
  /** A shorter video is a failure. */
  leastSec?: number;
  /** Of a save that takes several such runs. */
  step?: Step;
  /** Stops the run for good. */
  signal: AbortSignal;
};

/** Arguments for one input of the video tool. */
export type VideoInput = readonly string[];

let runCount = 0;
const unfinished = '.saving';

/**
 * Copies the streams of the inputs into one video, whose name appears only once it is complete.
 * `prepare` answers the inputs and notes the files that are to be deleted afterwards.
 */
export async function writeVideo(
  needs: WriteNeeds,
  run: VideoRun,
  prepare: (temporary: string[]) => Promise<VideoInput[]>,
): Promise<{ laneWaitMs: number }> {
  const { log, diskLane, progress } = needs;
  const { outputFile, totalSec, step, signal } = run;
  const { waitedMs } = await diskLane(async () => {
    signal.throwIfAborted();
    // Each run has its own file: the tool of a killed app may still be writing the last one.
    const unfinishedFile = `${outputFile}.${process.pid}-${++runCount}${unfinished}`;
    const temporary = [unfinishedFile];
    progress.begin(totalSec, step);
    let failed = true;
    try {
      const inputs = await prepare(temporary);
      if (inputs.length === 0) throw new Error('No chunks to process');
      await copyStreams(needs, run, inputs, unfinishedFile);
      await replaceFile(unfinishedFile, outputFile);
      failed = false;
      log.info(`[FFmpeg END] Successfully created: ${outputFile}`);
    } finally {
      await Promise.all(temporary.map((path) => rm(path, { force: true }).catch(() => {})));
      progress.end({ failed });
    }
  });
  if (waitedMs > 0) log.info(`Save waited ${Math.round(waitedMs / 1000)}s for another disk job`);
  return { laneWaitMs: waitedMs };
}

async function copyStreams(
  { ffmpegPath, isGameRunning, progress, log }: WriteNeeds,
  { totalSec, leastSec = 0, signal }: VideoRun,
  inputs: readonly VideoInput[],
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
        // Sound from before the first frame would put that frame later than at 0, where everyone expects it.
        args: [...inputArgs(inputs, pace), '-c', 'copy', '-copypriorss', '0', '-f', 'matroska', outputFile],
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
      const { durationSeconds } = await probeMedia(ffmpegPath(), outputFile);
      if (durationSeconds < leastSec) throw new Error(`Only ${durationSeconds} s of ${leastSec} s were written`);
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
const inputArgs = (inputs: readonly VideoInput[], pace: readonly string[]) =>
  inputs.flatMap((args, i) => [...pace, ...(i > 0 ? ['-isync', '0'] : []), ...args]);

/** Clears away what killed apps left in a folder. Only before any save of this one. */
export async function removeUnfinishedVideos(folder: string) {
  const names = await readdir(folder).catch(() => []);
  const left = names.filter((name) => name.endsWith(unfinished));
  await Promise.all(left.map((name) => rm(join(folder, name), { force: true }).catch(() => {})));
}
