import { appendFile, mkdir, mkdtemp, readdir, rm, truncate, utimes, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createFfmpegPath } from '../ffmpeg-path.ts';
import { runFfmpeg } from '../run-ffmpeg.ts';
import { FrameTimesStore } from './frame-times-store.ts';

let folder: string;
let video: string;
let cache: string;
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'tolvanex-frames-'));
  // In capitals, so that the ending has to be recognized in either case.
  video = join(folder, 'match.MKV');
  cache = join(folder, 'frame-times');
  await writeFile(video, 'video');
});
afterEach(() => rm(folder, { recursive: true }));

const times = Int32Array.of(0, 17, 33);
const reader = () => vi.fn(() => Promise.resolve(times));

/** As after a new start: only the files are still there. */
const fresh = (readFrameTimes = reader()) => ({
  readFrameTimes,
  store: new FrameTimesStore({ folder: cache, readFrameTimes }),
});

test('a video is read once, until it changes by a byte', async () => {
  const first = fresh();
  // Asked twice before the first answer is there: both must share one reading.
  const answers = await Promise.all([first.store.frameTimes(video), first.store.frameTimes(video)]);
  expect(answers).toEqual([times, times]);
  expect(first.readFrameTimes).toHaveBeenCalledTimes(1);

  const second = fresh();
  expect(await second.store.frameTimes(video)).toEqual(times);
  expect(second.readFrameTimes).not.toHaveBeenCalled();

  await appendFile(video, '!');
  // The order matters. The second store knows the old state and has to read again, which renews
  // the cache file; the fresh store after it finds that file and reads nothing.
  for (const { store, readFrameTimes } of [second, fresh()]) {
    expect(await store.frameTimes(video)).toEqual(times);
    expect(readFrameTimes).toHaveBeenCalledTimes(store === second.store ? 1 : 0);
  }
});

test('a damaged cache file is built anew', async () => {
  await fresh().store.frameTimes(video);
  const [name] = await readdir(cache);
  // Three times take 28 + 3 * 4 = 40 bytes. At 33 the header is whole and still promises three, so
  // only the comparison of lengths can tell the damage.
  await truncate(join(cache, name!), 33);
  const { store, readFrameTimes } = fresh();
  expect(await store.frameTimes(video)).toEqual(times);
  expect(readFrameTimes).toHaveBeenCalledTimes(1);
});

test('other and missing files have no frame times; a failed read is tried again', async () => {
  const { store, readFrameTimes } = fresh();
  await writeFile(join(folder, 'clip.mp4'), 'video');
  expect(await store.frameTimes(join(folder, 'clip.mp4'))).toBeNull();
  expect(await store.frameTimes(join(folder, 'gone.mkv'))).toBeNull();
  expect(readFrameTimes).not.toHaveBeenCalled();

  // Fails once only. The null must not be remembered, or the second call would give it again.
  readFrameTimes.mockRejectedValueOnce(new Error('worker ended'));
  expect(await store.frameTimes(video)).toBeNull();
  expect(await store.frameTimes(video)).toEqual(times);
});

test('the oldest cache files go', async () => {
  await mkdir(cache);
  const old = Array.from({ length: 200 }, (_, i) => join(cache, `${i}.frames`));
  await Promise.all(
    old.map(async (path, i) => {
      await writeFile(path, '');
      // One second apart, with 0.frames the oldest. The new file makes 201, so exactly that one
      // has to go.
      await utimes(path, 1000 + i, 1000 + i);
    }),
  );
  await fresh().store.frameTimes(video);
  const left = await readdir(cache);
  expect(left).toHaveLength(200);
  expect(left).not.toContain('0.frames');
});

test('a worker reads the real video', async () => {
  const ffmpegPath = createFfmpegPath({ env: process.env, packaged: true, workingFolder: '', scriptFolder: '' });
  await runFfmpeg(ffmpegPath(), { args: ['-f', 'lavfi', '-i', 'testsrc2=s=64x36:r=50:d=1', '-f', 'matroska', video] });
  // Without a reader of its own the store uses its default one.
  const store = new FrameTimesStore({ folder: cache });
  // Fifty pictures a second for one second stand 20 ms apart, from 0 to 980.
  expect(await store.frameTimes(video)).toEqual(Int32Array.from({ length: 50 }, (_, i) => i * 20));
});
