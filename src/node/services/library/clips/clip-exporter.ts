/*
 * Cuts a stretch out of a match, or encodes a recording of its board, into an MP4 in the clips
 * folder. `exportClip` holds the one place for an export and turns errors into outcomes, while
 * `make` checks the request, runs ffmpeg and puts the file in place. Everything is written under
 * an unfinished name first, and only a complete clip gets its final one. `cancel` reaches the
 * running export through the shared abort controller.
 */
import { mkdir, readdir, rm, writeFile } from 'node:fs/promises';
import { basename, extname, join } from 'node:path';
import { messageOf } from '../../../../shared/error-message.ts';
import { clipFileName } from '../../../../shared/library/clip-names.ts';
import type { AppLog } from '../../logging/app-log.ts';
import { probeMedia } from '../../media/probe-media.ts';
import { runFfmpeg } from '../../media/run-ffmpeg.ts';
import { isThere } from '../../storage/files/is-there.ts';
import { replaceFile } from '../../storage/files/write-file.ts';

type Needs = {
  /**
   * Asked before anything is read, so a path that isn't ours gets the same answer as a missing
   * file.
   */
  isOurs(videoPath: string): boolean;
  isGameRunning(): boolean;
  ffmpegPath(): string;
  folder(): string;
  onExported(clipPath: string, name?: string): Promise<unknown>;
  now(): number;
  log: AppLog;
};

export type ClipRequest = {
  sourcePath: string;
  /** Seconds into the video, like the next. */
  startTime: number;
  endTime: number;
  /** The user's own name for it. */
  name?: string;
  /** What the window has recorded of the match's board, for a match without a picture. */
  recording?: Uint8Array;
};

export type ClipOutcome = { success: true; clipPath: string } | { success: false; cancelled?: boolean; error: string };

/**
 * Ends the name of the half-made clip and of the stored recording alike, so one sweep finds both.
 */
const unfinished = '.making';
/** Without a new frame for so long, the drive or the encoder hangs. */
const stallMs = 60_000;
/** Beside the game: by itself the encoder takes every core, which low priority alone doesn't make up for. */
const fewThreads = ['-threads', '2'];

/** Cuts clips out of matches, one at a time. */
export class ClipExporter {
  /**
   * Both the lock and the way to cancel: set for as long as an export runs.
   */
  private stopRun: AbortController | undefined;
  private readonly needs: Needs;

  constructor(needs: Needs) {
    this.needs = needs;
  }

  async exportClip(request: ClipRequest): Promise<ClipOutcome> {
    // Nothing is awaited between this check and the next line, so two calls can't both get past
    // it.
    if (this.stopRun) return failed('A clip export is already in progress');
    this.stopRun = new AbortController();
    const { signal } = this.stopRun;
    try {
      // The `await` matters: without it `finally` would free the place at once, and `catch` would
      // miss a failure.
      return await this.make(request, signal);
    } catch (error) {
      // Asks the signal and not the error, so whatever error the abort has led to counts as
      // cancelled.
      if (signal.aborted) return { success: false, cancelled: true, error: 'The clip was cancelled' };
      this.needs.log.error(`Could not make a clip of ${request.sourcePath}:`, error);
      return failed(messageOf(error));
    } finally {
      this.stopRun = undefined;
    }
  }

  /** Ends the export under way. */
  cancel() {
    this.stopRun?.abort();
  }

  private async make(request: ClipRequest, signal: AbortSignal): Promise<ClipOutcome> {
    const { isOurs, isGameRunning, ffmpegPath, folder, onExported, now, log } = this.needs;
    const { sourcePath, startTime, endTime, name, recording } = request;
    if (!isOurs(sourcePath) || !(await isThere(sourcePath))) return failed('Source video file not found');
    const duration = endTime - startTime;
    if (duration < 1) return failed('A clip has to be at least 1 second long');
    // A recording is a picture already, so the source is probed only without one.
    const hasPicture = recording || (await probeMedia(ffmpegPath(), sourcePath)).videoCodec !== 'unknown';
    if (!hasPicture) return failed('The match has no video track');
    const clips = folder();
    try {
      await mkdir(clips, { recursive: true });
      // Only one export runs at a time, so whatever carries the ending here is a leftover.
      await removeUnfinished(clips);
    } catch (error) {
      return failed(`Could not make the output directory: ${(error as Error).message}`);
    }

    const cut = { videoName: basename(sourcePath, extname(sourcePath)), startSec: startTime, endSec: endTime };
    const clipPath = join(clips, clipFileName(cut, now()));
    const recordingPath = `${clipPath}.recording${unfinished}`;
    let frames = 0;
    try {
      if (recording) await writeFile(recordingPath, recording);
      const threads = isGameRunning() ? fewThreads : [];
      // A recording is encoded whole; the times then serve only its name and the check of its
      // length. Otherwise, 12.5 to 42 gives `-ss 12.500 -t 29.500`, placed before `-i` so that
      // ffmpeg seeks in the source instead of decoding all that comes before.
      const source = recording
        ? ['-i', recordingPath]
        : ['-ss', startTime.toFixed(3), '-t', duration.toFixed(3), '-i', sourcePath];
      // The first video track, and the first audio track if there is one: the question mark keeps
      // a silent match from failing.
      const streams = ['-map', '0:v:0', '-map', '0:a:0?'];
      // The encoder takes no other, and a board may have any.
      const evenSize = ['-vf', 'crop=trunc(iw/2)*2:trunc(ih/2)*2'];
      // yuv420p stores colour at half the width and height, which is why the size has to be even:
      // 321x181 is cropped to 320x180.
      const picture = ['-c:v', 'libx264', '-preset', 'superfast', '-crf', '20', '-pix_fmt', 'yuv420p'];
      const sound = ['-c:a', 'aac', '-b:a', '192k'];
      // The format is named because ffmpeg can't tell it from the unfinished ending. `faststart`
      // puts the index first, so playing can begin before the whole file is read.
      const output = ['-movflags', '+faststart', '-f', 'mp4', `${clipPath}${unfinished}`];
      // `threads` stands twice in the arguments: before the input it limits the decoder, after it
      // the encoder.
      await runFfmpeg(ffmpegPath(), {
        args: [...threads, ...source, ...streams, ...evenSize, ...picture, ...threads, ...sound, ...output],
        signal,
        stallMs,
        onProgress: (progress) => (frames = progress.frames),
      });
      // ffmpeg can end well without having written a frame, such as when the start lies past the
      // end of the video.
      if (frames === 0) return failed('The clip came back empty');
      await replaceFile(`${clipPath}${unfinished}`, clipPath);
    } finally {
      // Runs after success, failure and cancelling alike; its own failure is dropped so as not to
      // replace the real outcome.
      await removeUnfinished(clips).catch(() => {});
    }
    log.info(`Made the clip ${clipPath}`);
    await onExported(clipPath, name);
    return { success: true, clipPath };
  }
}

const failed = (error: string) => ({ success: false as const, error });

/** What a killed app left half-made. */
async function removeUnfinished(folder: string) {
  const left = (await readdir(folder)).filter((name) => name.endsWith(unfinished));
  await Promise.all(left.map((name) => rm(join(folder, name), { force: true })));
}
