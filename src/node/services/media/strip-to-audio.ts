import { basename } from 'node:path';
import { rewriteFileInPlace } from '../storage/files/rewrite-file.ts';
import { bytesPerGB } from '../storage/files/size-of.ts';
import type { DiskLane } from './disk-lane.ts';
import { type PaceWatch, runPacedWithRerun } from './paced-run.ts';
import { probeMedia } from './probe-media.ts';
import { runFfmpeg } from './run-ffmpeg.ts';
import { pacedReadRate } from './tuning.ts';

type Needs = {
  ffmpegPath(): string;
  diskLane: DiskLane;
  isGameRunning(): boolean;
  log: { info(message: string): void };
};

type Callbacks = {
  /** Once; `paced` while CS2 runs. */
  onStarted?(paced: boolean): void;
  /** CS2 was closed and the work starts over at full speed. */
  onUnpaced?(): void;
  /** 0 to 1, never falling. */
  onProgress?(fraction: number): void;
  onWaiting?(): void;
  /** The copy is written; whoever has the video open must let go of it now. */
  onReplacing?(): unknown;
};

type Options = {
  /** Which audio stream to keep, from 0; else the file's default. */
  audioStream?: number;
  signal?: AbortSignal;
};

/** Gives the function that drops the picture of a match video. When it fails, the video is untouched. */
export const createStripToAudio = ({ ffmpegPath, diskLane, isGameRunning, log }: Needs) =>
  async function stripToAudio(
    videoPath: string,
    { onStarted, onUnpaced, onProgress, onWaiting, onReplacing }: Callbacks = {},
    { audioStream, signal }: Options = {},
  ): Promise<{ newSizeGB: number }> {
    const strip = async (outputPath: string) => {
      const { durationSeconds } = await probeMedia(ffmpegPath(), videoPath);
      let runs = 0;
      let bestFraction = 0;
      const run = async (readRate: number | null, watch: PaceWatch | null) => {
        if (runs++ === 0) onStarted?.(readRate !== null);
        else onUnpaced?.();
        const startOver = new AbortController();
        const pace = readRate === null ? [] : ['-readrate', String(readRate)];
        const stream = audioStream === undefined ? [] : ['-map', `0:a:${audioStream}`];
        await runFfmpeg(ffmpegPath(), {
          args: [...pace, '-i', videoPath, '-vn', ...stream, '-c:a', 'copy', '-f', 'matroska', outputPath],
          totalSec: durationSeconds,
          signal: signal ? AbortSignal.any([signal, startOver.signal]) : startOver.signal,
          onProgress({ doneSec, percent = 0 }) {
            const fraction = percent / 100;
            if (fraction >= 0.01 && watch?.tick(doneSec, durationSeconds)) {
              const left = Math.round((1 - fraction) * 100);
              const name = basename(videoPath);
              log.info(`CS2 closed with ${left}% of the strip of ${name} left, starting it over at full speed`);
              startOver.abort();
              return;
            }
            bestFraction = Math.max(bestFraction, fraction);
            onProgress?.(bestFraction);
          },
        });
      };
      await runPacedWithRerun(isGameRunning() ? pacedReadRate : null, run, { isGameRunning });
      await onReplacing?.();
    };

    const { result } = await diskLane(() => rewriteFileInPlace(videoPath, '.striptmp', strip), onWaiting);
    return { newSizeGB: result.size / bytesPerGB };
  };
