import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { runFfmpeg } from '../recording.ts';
import { writeAccount } from './account.ts';
import { type PlayedMatch, tickrate } from './played-match.ts';

export type VideoOptions = {
  fromTick?: number;
  toTick?: number;
  width?: number;
  height?: number;
  framesPerSecond?: number;
};

/** Bits of the tick, between a white block and a black one. */
const bitCount = 20;
const blockCount = bitCount + 2;
/** Where in the height of the picture the row can be read. */
export const writtenTickRow = 1 / 20;

/**
 * The recording of a match: each frame tells its tick, as a row of blocks for tests and in figures for people,
 * with a line for what happens. A short tone sounds at every kill.
 */
export async function writeVideo(played: PlayedMatch, path: string, options: VideoOptions = {}) {
  const { fromTick = 0, toTick = played.ticks, width = 640, height = 360, framesPerSecond = 30 } = options;
  const seconds = (toTick - fromTick) / tickrate;
  // A frame shows the last tick that has begun; the small part beats the rounding of its time.
  const tick = `floor(t*${tickrate}+${fromTick}+0.001)`;
  const block = width / blockCount;
  const blocks = Array.from({ length: blockCount - 1 }, (_, i) => {
    const isOn = i === 0 ? '1' : `eq(mod(floor(${tick}/${2 ** (i - 1)}),2),1)`;
    const x = Math.round(i * block);
    return `drawbox=x=${x}:y=0:w=${Math.round((i + 1) * block) - x}:h=${height / 10}:color=white:t=fill:enable='${isOn}'`;
  });
  const folder = mkdtempSync(join(tmpdir(), 'tolvanex-match-video-'));
  try {
    const captions = join(folder, 'captions.srt');
    writeFileSync(captions, captionsOf(played, fromTick));
    const filters = [
      ...blocks,
      `drawtext=text='%{eif\\:${tick.replaceAll(',', '\\,')}\\:d}':x=(w-tw)/2:y=h*0.3:fontsize=h/4:fontcolor=white`,
      `subtitles=${captions}`,
      'format=yuv420p',
    ];
    const picture = `color=0x1a222c:size=${width}x${height}:rate=${framesPerSecond}`;
    const input = ['-f', 'lavfi', '-i', picture, '-f', 'lavfi', '-i', soundOf(played, fromTick, seconds)];
    const video = ['-vf', filters.join(','), '-c:v', 'libx264', '-preset', 'ultrafast', '-g', `${framesPerSecond * 2}`];
    // The encoder puts 1024 samples in front: with as many cut off, the picture starts at 0 too.
    const audio = ['-af', 'atrim=start_sample=1024', '-c:a', 'aac', '-b:a', '48k'];
    await runFfmpeg(['-y', ...input, '-t', `${seconds}`, ...video, ...audio, path]);
  } finally {
    rmSync(folder, { recursive: true, force: true });
  }
}

/** A short tone at every kill, as a source of the video tool. */
export function soundOf(played: PlayedMatch, fromTick: number, seconds: number): string {
  const kills = played.actions.filter((action) => action.kind === 'hurt' && action.healthAfter === 0);
  const tones = kills
    .map((kill) => (kill.tick - fromTick) / tickrate)
    .filter((second) => second >= 0 && second < seconds)
    .map((second) => `between(t,${second.toFixed(3)},${(second + 0.1).toFixed(3)})`);
  return `aevalsrc='0.4*sin(2*PI*880*t)*(${tones.join('+') || '0'})':sample_rate=48000`;
}

const stamp = (seconds: number) => new Date(Math.max(0, seconds) * 1000).toISOString().slice(11, 23).replace('.', ',');

function captionsOf(played: PlayedMatch, fromTick: number): string {
  const lines = writeAccount(played).matchAll(/^ {2}\S+ \((\d+)\) (.*(?:kills|bomb).*)$/gm);
  return Array.from(lines, ([, tick, text], i) => {
    const second = (Number(tick) - fromTick) / tickrate;
    return second < 0 ? '' : `${i + 1}\n${stamp(second)} --> ${stamp(second + 3)}\n${text}\n`;
  }).join('\n');
}

/** Whether each block of the row is white. */
export const tickBlocks = (tick: number): boolean[] =>
  Array.from({ length: blockCount }, (_, i) => i === 0 || (i <= bitCount && Math.floor(tick / 2 ** (i - 1)) % 2 === 1));

type Pixels = { width: number; height: number; data: ArrayLike<number> };

/** The tick that a frame of such a video shows, from its pixels (four bytes each); undefined when there is none. */
export function readBurnedTick({ width, height, data }: Pixels): number | undefined {
  const y = Math.floor(height / 20);
  const isWhite = (block: number) => {
    const x = Math.floor(((block + 0.5) * width) / blockCount);
    return data[(y * width + x) * 4]! > 128;
  };
  if (!isWhite(0) || isWhite(blockCount - 1)) return undefined;
  let tick = 0;
  for (let bit = 0; bit < bitCount; bit++) if (isWhite(bit + 1)) tick += 2 ** bit;
  return tick;
}
