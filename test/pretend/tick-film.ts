import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdirSync, readdirSync, utimesSync } from 'node:fs';
import { join } from 'node:path';
import { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { chunkName, chunksAmong } from '../../src/node/services/capture/recording/clip-name.ts';
import { readChunkStart, readTimescale } from '../../src/node/services/capture/recording/media-time.ts';
import { readBurnedTick, tickBlocks } from './match-maker/to-video.ts';
import { ffmpegProgram, runFfmpeg } from './recording.ts';
import { steamStamp } from './timeline.ts';

export type Take = {
  /** By a clock that is never set. */
  fromMs: number;
  toMs: number;
  framesPerSecond?: number;
  /** Frames come up to a third of their time too early or late, and now and then a second of them is missing. */
  isUneven?: boolean;
  /** How late a finished chunk reaches the drive. */
  writeDelayMs(chunk: number): number;
  /** What shows at a moment; before a match it is below 0. */
  tickAt(ms: number): number;
  /** What the PC believes the time to be. */
  pcClock(ms: number): number;
};

const [blockWidth, width, height] = [8, 176, 20];
const chunkSeconds = 3;

/** Writes what Steam makes of some minutes, at once: a picture that shows nothing but the match's tick. */
export async function recordTicks(root: string, take: Take): Promise<string> {
  const { fromMs, toMs, framesPerSecond = 30, isUneven = false, writeDelayMs, tickAt, pcClock } = take;
  const folder = join(root, 'video', `bg_730_${steamStamp(Math.floor(pcClock(fromMs) / 1000) * 1000)}`);
  mkdirSync(folder, { recursive: true });
  const seconds = (toMs - fromMs) / 1000;
  function* frames() {
    for (let frame = 0; frame < seconds * framesPerSecond; frame++) {
      const shift = isUneven ? (Math.sin(frame * 1.7) + 1) / 3 : 0;
      yield pictureOf(Math.floor(tickAt(fromMs + ((frame + shift) * 1000) / framesPerSecond) + 0.001));
    }
  }
  const lost = `between(mod(n,${framesPerSecond * 21}),${framesPerSecond * 10},${framesPerSecond * 11})`;
  const times = `settb=1/90000,setpts='(N+(sin(N*1.7)+1)/3)/${framesPerSecond}/TB',select='not(${lost})',`;
  const picture = ['-f', 'rawvideo', '-pix_fmt', 'gray', '-s', `${width}x${height}`, '-r', `${framesPerSecond}`];
  const inputs = [...picture, '-i', 'pipe:0', '-f', 'lavfi', '-i', 'anullsrc=sample_rate=48000'];
  const filters = ['-vf', `${isUneven ? times : ''}format=yuv420p`, '-fps_mode', 'passthrough'];
  const encoder = ['-c:v', 'libx264', '-preset', 'ultrafast', '-enc_time_base', '1:90000', '-c:a', 'aac'];
  const chunks = ['-force_key_frames', `expr:gte(t,n_forced*${chunkSeconds})`, '-seg_duration', `${chunkSeconds}`];
  const to = ['-t', `${seconds}`, ...filters, ...encoder, ...chunks, '-f', 'dash', join(folder, 'session.mpd')];
  const child = spawn(ffmpegProgram, ['-loglevel', 'error', ...inputs, ...to], {
    stdio: ['pipe', 'ignore', 'inherit'],
  });
  const ended = once(child, 'exit');
  await pipeline(Readable.from(frames()), child.stdin);
  await ended;

  const written = chunksAmong(readdirSync(folder));
  for (const { stream, number } of written) {
    const isLast = !written.some((other) => other.stream === stream && other.number === number + 1);
    const timescale = (await readTimescale(folder, stream))!;
    const end = isLast ? seconds : (await readChunkStart(folder, stream, number + 1))! / timescale;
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
  const from = ['-i', video, '-an', '-fps_mode', 'passthrough', '-enc_time_base', '1:90000'];
  const row = ['-vf', `settb=1/90000,crop=${width}:2:0:4`];
  const rowBytes = width * 2 * 4;
  const [pixels, packets] = await Promise.all([
    runFfmpeg([...from, ...row, '-pix_fmt', 'rgba', '-f', 'rawvideo', '-']),
    runFfmpeg([...from, ...row, '-f', 'framecrc', '-']),
  ]);
  const lines = packets.toString().split('\n');
  return lines
    .filter((line) => line.startsWith('0,'))
    .flatMap((line, i) => {
      const data = pixels.subarray(i * rowBytes, (i + 1) * rowBytes);
      const tick = readBurnedTick({ width, height: 1, data });
      return tick === undefined ? [] : [{ seconds: Number(line.split(',')[2]) / 90_000, tick }];
    });
}
