import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { cpSync, mkdirSync, readdirSync, utimesSync } from 'node:fs';
import { join } from 'node:path';
import { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { chunkName, chunksAmong } from '../../src/node/services/capture/recording/clip-name.ts';
import { readChunkStart, readTimescale } from '../../src/node/services/capture/recording/media-time.ts';
import { readBurnedTick, tickBlocks } from './match-maker/to-video.ts';
import { ffmpegProgram, oneThread, runFfmpeg } from './recording.ts';
import { steamStamp } from './timeline.ts';

export type Scene = {
  /** By a clock that is never set. */
  fromMs: number;
  toMs: number;
  framesPerSecond?: number;
  /** Frames come up to a third of their time too early or late, and now and then a second of them is missing. */
  isUneven?: boolean;
  /** What shows at a moment; before a match it is below 0. */
  tickAt(ms: number): number;
};

export type Take = {
  /** How late a finished chunk reaches the drive. */
  writeDelayMs(chunk: number): number;
  /** What the PC believes the time to be. */
  pcClock(ms: number): number;
};

const [blockWidth, width, height] = [8, 176, 16];
const chunkSeconds = 3;

/** Makes the chunks of a film at once: a picture that shows nothing but the match's tick. */
export async function filmTicks(folder: string, scene: Scene) {
  const { fromMs, toMs, framesPerSecond = 30, isUneven = false, tickAt } = scene;
  mkdirSync(folder, { recursive: true });
  const seconds = (toMs - fromMs) / 1000;
  const pictureAt = (frame: number) => {
    const shift = isUneven ? (Math.sin(frame * 1.7) + 1) / 3 : 0;
    return pictureOf(Math.floor(tickAt(fromMs + ((frame + shift) * 1000) / framesPerSecond) + 0.001));
  };
  const frameCount = Math.ceil(seconds * framesPerSecond);
  /** Second by second: one at a time, they take longer to pass on than to encode. */
  function* frames() {
    for (let first = 0; first < frameCount; first += framesPerSecond) {
      const length = Math.min(framesPerSecond, frameCount - first);
      yield Buffer.concat(Array.from({ length }, (_, i) => pictureAt(first + i)));
    }
  }
  const lost = `between(mod(n,${framesPerSecond * 21}),${framesPerSecond * 10},${framesPerSecond * 11})`;
  const times = `settb=1/90000,setpts='(N+(sin(N*1.7)+1)/3)/${framesPerSecond}/TB',select='not(${lost})',`;
  const picture = ['-f', 'rawvideo', '-pix_fmt', 'gray', '-s', `${width}x${height}`, '-r', `${framesPerSecond}`];
  const inputs = [...picture, '-i', 'pipe:0', '-f', 'lavfi', '-i', 'anullsrc=channel_layout=mono:sample_rate=48000'];
  const filters = ['-vf', `${isUneven ? times : ''}format=yuv420p`, '-fps_mode', 'passthrough'];
  const encoder = ['-c:v', 'libx264', ...oneThread, '-preset', 'ultrafast', '-enc_time_base', '1:90000', '-c:a', 'aac'];
  const chunks = ['-force_key_frames', `expr:gte(t,n_forced*${chunkSeconds})`, '-seg_duration', `${chunkSeconds}`];
  const to = ['-t', `${seconds}`, ...filters, ...encoder, ...chunks, '-f', 'dash', join(folder, 'session.mpd')];
  const child = spawn(ffmpegProgram, ['-loglevel', 'error', ...inputs, ...to], {
    stdio: ['pipe', 'ignore', 'inherit'],
  });
  const ended = once(child, 'exit');
  await pipeline(Readable.from(frames()), child.stdin);
  await ended;
}

/** Files a film as Steam would have recorded it on this PC. */
export async function recordFilm(root: string, film: string, scene: Scene, take: Take): Promise<string> {
  const { fromMs, toMs } = scene;
  const { writeDelayMs, pcClock } = take;
  const folder = join(root, 'video', `bg_730_${steamStamp(Math.floor(pcClock(fromMs) / 1000) * 1000)}`);
  cpSync(film, folder, { recursive: true });
  const written = chunksAmong(readdirSync(folder));
  for (const { stream, number } of written) {
    const isLast = !written.some((other) => other.stream === stream && other.number === number + 1);
    const timescale = (await readTimescale(folder, stream))!;
    const end = isLast ? (toMs - fromMs) / 1000 : (await readChunkStart(folder, stream, number + 1))! / timescale;
    const finished = pcClock(fromMs + end * 1000 + writeDelayMs(number)) / 1000;
    utimesSync(join(folder, chunkName(stream, number)), finished, finished);
  }
  return folder;
}

function pictureOf(tick: number): Buffer {
  const picture = Buffer.alloc(width * height);
  if (tick < 0) return picture;
  for (const [block, isWhite] of tickBlocks(tick).entries()) {
    if (isWhite) picture.fill(255, block * blockWidth, (block + 1) * blockWidth);
  }
  for (let row = 1; row < height; row++) picture.copyWithin(row * width, 0, width);
  return picture;
}

/** The frames of such a video that show a tick. */
export async function readTicks(video: string): Promise<{ seconds: number; tick: number }[]> {
  const row = ['-vf', `settb=1/90000,crop=${width}:2:0:4`, '-enc_time_base', '1:90000', '-pix_fmt', 'rgba'];
  const rowBytes = width * 2 * 4;
  const [pixels, packets] = await Promise.all([
    runFfmpeg([...oneThread, '-i', video, '-an', '-fps_mode', 'passthrough', ...row, '-f', 'rawvideo', '-']),
    // Without looking at the pictures: each packet holds one, in their order.
    runFfmpeg(['-i', video, '-an', '-c', 'copy', '-f', 'framecrc', '-']),
  ]);
  const lines = packets.toString().split('\n');
  const perSecond = Number(lines.find((line) => line.startsWith('#tb 0: 1/'))!.slice('#tb 0: 1/'.length));
  const times = lines.filter((line) => line.startsWith('0,')).map((line) => Number(line.split(',')[2]) / perSecond);
  if (pixels.length !== times.length * rowBytes) throw new Error(`${video} has pictures that can't be read`);
  return times.flatMap((seconds, i) => {
    const data = pixels.subarray(i * rowBytes, (i + 1) * rowBytes);
    const tick = readBurnedTick({ width, height: 1, data });
    return tick === undefined ? [] : [{ seconds, tick }];
  });
}
