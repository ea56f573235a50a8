import { mkdir, readdir, rm } from 'node:fs/promises';
import { join } from 'node:path';
import type { AppLog } from '../../logging/app-log.ts';
import { runFfmpeg } from '../../media/run-ffmpeg.ts';

type Needs = { ffmpegPath(): string; folder: string; now(): number; log: AppLog };

const giveUpAfterMs = 15_000;
const kept = 8;

/** Twice as wide as high, as Windows shows it. */
const toastShape = "crop=w='min(iw,ih*2)':h='min(iw,ih*2)/2',scale=728:364";

/** One frame of a video, for a notification. Answers its path, or nothing where there is no picture to be had. */
export async function takeMatchPicture(
  { ffmpegPath, folder, now, log }: Needs,
  videoPath: string,
  second: number,
): Promise<string | undefined> {
  const name = `match-${now()}.jpg`;
  const path = join(folder, name);
  try {
    await mkdir(folder, { recursive: true });
    const args = ['-ss', second.toFixed(2), '-i', videoPath, '-frames:v', '1', '-vf', toastShape, '-q:v', '4', path];
    await runFfmpeg(ffmpegPath(), { args, timeoutMs: giveUpAfterMs });
    // Windows may still show the older ones in its list of notifications.
    const older = (await readdir(folder)).filter((file) => /^match-\d+\.jpg$/.test(file)).toSorted();
    await Promise.all(older.slice(0, -kept).map((file) => rm(join(folder, file), { force: true })));
    return older.includes(name) ? path : undefined;
  } catch (error) {
    log.warn("[match-ready] couldn't start ffmpeg for the picture:", error);
    return undefined;
  }
}
