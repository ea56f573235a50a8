/*
 * Checks the Matroska reader on real files that FFmpeg makes in a temporary folder. The plain
 * cases compare its times with those FFmpeg lists for the same file. The others change the bytes
 * afterwards, cut a file short or offer files without a picture, and compare with an earlier read
 * or with null.
 */
import { appendFile, mkdtemp, readFile, rm, stat, truncate, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { createFfmpegPath } from '../ffmpeg-path.ts';
import { runFfmpeg } from '../run-ffmpeg.ts';
import { readFrameTimes } from './matroska-frame-times.ts';

const ffmpegPath = createFfmpegPath({ env: process.env, packaged: true, workingFolder: '', scriptFolder: '' });

let folder: string;
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'tolvanex-frames-'));
});
afterAll(() => rm(folder, { recursive: true }));

/**
 * 60 frames a second for 4 s make 240 frames.
 */
const picture = ['-f', 'lavfi', '-i', 'testsrc2=s=64x36:r=60:d=4'];
const sound = ['-f', 'lavfi', '-i', 'sine=d=4'];

async function make(name: string, args: string[]) {
  const path = join(folder, name);
  await runFfmpeg(ffmpegPath(), { args: [...args, path] });
  return path;
}

/** What FFmpeg itself reads. */
async function expectedTimes(path: string) {
  let text = '';
  const args = ['-copyts', '-i', path, '-map', '0:v', '-c', 'copy', '-f', 'framecrc', '-'];
  await runFfmpeg(ffmpegPath(), { args, onOutput: (chunk) => (text += String(chunk)) });
  const rows = text.split('\n').filter((line) => line && !line.startsWith('#'));
  // The third column is the time of showing. Rows come in the order of decoding, and sorting needs
  // the comparison because a plain sort would go by text.
  return rows.map((line) => Number(line.split(',')[2])).toSorted((a, b) => a - b);
}

// B-frames make the stored order differ from the order shown. With sound first, the video isn't
// the first track. The alpha channel makes FFmpeg write block groups.
test.each([
  { name: 'pictures out of order', args: [...picture, '-c:v', 'libx264', '-bf', '3'] },
  { name: 'sound first', args: [...sound, ...picture, '-map', '0', '-map', '1'] },
  { name: 'block groups', args: [...picture, '-c:v', 'libvpx', '-pix_fmt', 'yuva420p', '-auto-alt-ref', '0'] },
])('$name', async ({ name, args }) => {
  const path = await make(`${name}.mkv`, args);
  const times = readFrameTimes(path);
  expect(times).toHaveLength(240);
  expect([...times!]).toEqual(await expectedTimes(path));
});

/** FFmpeg writes neither of these; other programs do. */
async function patch(path: string, element: string, change: (value: Buffer) => void) {
  const bytes = await readFile(path);
  const id = Buffer.from(element, 'hex');
  // The subarray shares its memory with `bytes`, so a change to it ends up in the file.
  for (let at = bytes.indexOf(id); at >= 0; at = bytes.indexOf(id, at + 1)) change(bytes.subarray(at + id.length));
  await writeFile(path, bytes);
}

test('clusters that tell no end, and units of half a millisecond', async () => {
  const path = await make('streamed.mkv', [
    ...sound,
    ...picture,
    '-map',
    '0',
    '-map',
    '1',
    '-cluster_time_limit',
    '500',
  ]);
  const times = readFrameTimes(path)!;
  let clusters = 0;
  await patch(path, '1f43b675', (size) => {
    clusters++;
    // The first byte's leading zeros tell how long the size is. 0x01 means 8 bytes, which become
    // 01 ff ff and so on: all value bits set, so the size is unknown.
    const length = Math.clz32(size[0]!) - 23;
    size.fill(0xff, 0, length);
    size[0] = 0xff >> (length - 1);
  });
  expect(clusters).toBeGreaterThan(5);
  expect(readFrameTimes(path)).toEqual(times);

  // Skips the size byte and writes 500,000 ns a unit, half of the usual millisecond. A time of 17
  // then gives 8.5 ms, rounded to 9.
  await patch(path, '2ad7b1', (scale) => scale.writeUIntBE(500_000, 1, 3));
  expect(readFrameTimes(path)).toEqual(times.map((ms) => Math.round(ms / 2)));
});

test('a video that was cut off gives the frames it has', async () => {
  const path = await make('cut.mkv', picture);
  const whole = readFrameTimes(path)!;
  await truncate(path, Math.floor((await stat(path)).size * 0.6));
  // The reader must stop at these zeros, not take them for elements.
  await appendFile(path, new Uint8Array(100_000));
  const rest = readFrameTimes(path)!;
  expect(rest.length).toBeGreaterThan(60);
  expect(rest.length).toBeLessThan(240);
  // Only the start is compared: near the cut, frames stored late but shown early can be missing.
  expect(whole.subarray(0, 60)).toEqual(rest.subarray(0, 60));
});

test('files without a picture have no frame times', async () => {
  const text = join(folder, 'text.mkv');
  await writeFile(text, 'not a video');
  const paths = [await make('sound.mkv', sound), await make('other.mp4', picture), text, join(folder, 'none.mkv')];
  expect(paths.map(readFrameTimes)).toEqual([null, null, null, null]);
});
