/*
 * Runs SilentTimelines with a real ffmpeg and judges it by the files it leaves and the log calls
 * it makes. Every test gets a new folder and instance, so no template passes from one to the next,
 * while the shared log mocks are cleared because the tests count their calls.
 */
import { mkdtemp, readdir, readFile, rm, stat, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createFfmpegPath } from '../../media/ffmpeg-path.ts';
import { probeMedia } from '../../media/probe-media.ts';
import { SilentTimelines } from './silent-timelines.ts';

const ffmpegPath = createFfmpegPath({ env: process.env, packaged: false, workingFolder: '', scriptFolder: '' });
const log = { debug: vi.fn(), info: vi.fn(), warn: vi.fn(), error: vi.fn() };
let folder: string;
let timelines: SilentTimelines;
const path = (name: string) => join(folder, name);

beforeEach(async () => {
  vi.clearAllMocks();
  folder = await mkdtemp(join(tmpdir(), 'tolvanex-silent-'));
  timelines = new SilentTimelines({ templatePath: path('data/silence.mkv'), ffmpegPath, log });
});
afterEach(() => rm(folder, { recursive: true }));

const secondsOf = async (name: string) => (await probeMedia(ffmpegPath(), path(name))).durationSeconds;

test('matches of any length share one template, last exactly as long and take little room', async () => {
  // Both ask before a template exists and must wait for the same encoding, which is why its info
  // line may come just once.
  await Promise.all([timelines.make(path('short.mkv'), 7.5), timelines.make(path('long.mkv'), 2712.4)]);
  expect(await secondsOf('short.mkv')).toBeCloseTo(7.5, 1);
  expect(await secondsOf('long.mkv')).toBeCloseTo(2712.4, 1);
  expect((await stat(path('long.mkv'))).size).toBeLessThan(2 * 1024 * 1024);
  expect(log.info).toHaveBeenCalledTimes(1);
  expect((await readdir(folder)).toSorted()).toEqual(['data', 'long.mkv', 'short.mkv']);
});

// An empty file fails the size check and is replaced without a warning. A damaged one passes it,
// so ffmpeg fails on it, and the warning and the removal follow.
test.each([
  { name: 'an empty template is encoded again', content: '', warnings: 0 },
  { name: 'a damaged one goes, and the match is encoded directly', content: 'damaged', warnings: 1 },
])('$name', async ({ content, warnings }) => {
  await timelines.make(path('first.mkv'), 1);
  const template = await readFile(path('data/silence.mkv'));
  await writeFile(path('data/silence.mkv'), content);
  await timelines.make(path('second.mkv'), 12);
  expect(await secondsOf('second.mkv')).toBeCloseTo(12, 1);
  expect(log.warn).toHaveBeenCalledTimes(warnings);
  // After the damaged case the template is gone, and this call has to bring it back at its old
  // size.
  await timelines.make(path('third.mkv'), 1);
  expect((await stat(path('data/silence.mkv'))).size).toBe(template.length);
});

test('a cancelled one leaves nothing', async () => {
  const cancel = new AbortController();
  // Long enough to be still at work when the cancel comes after 100 ms.
  const made = timelines.make(path('match.mkv'), 30_000, cancel.signal);
  setTimeout(() => cancel.abort(new Error('Replay job cancelled')), 100);
  await expect(made).rejects.toThrow('Replay job cancelled');
  // A cancel is thrown on before the fallback, so it neither warns nor starts a direct encoding.
  expect(log.warn).not.toHaveBeenCalled();
  expect(await readdir(folder)).toEqual(['data']);
});
