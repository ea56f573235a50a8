/*
 * Runs the media services against a real FFmpeg and real files in one temporary folder. A single
 * 20 s video is made before all tests and shared by them, so no test may change it; the strip that
 * succeeds works on a copy. The tests go from finding the program and probing a file, through
 * running, pausing and limiting FFmpeg, to the disk lane and the strip that builds on these.
 * Several depend on real time, so their rates and waits are chosen to fit each other.
 */
import { mkdir, mkdtemp, readdir, readFile, rm, stat, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { createDiskLane } from './disk-lane.ts';
import { createFfmpegPath } from './ffmpeg-path.ts';
import type { FfmpegProgress } from './ffmpeg-progress.ts';
import { audioStreamTitles, probeMedia } from './probe-media.ts';
import { type RunningFfmpeg, runFfmpeg } from './run-ffmpeg.ts';
import { createStripToAudio } from './strip-to-audio.ts';

const { env } = process;
const ffmpegPath = createFfmpegPath({ env, packaged: true, workingFolder: '', scriptFolder: '' });

let folder: string;
let video: string;
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'tolvanex media -'));
  video = join(folder, 'match.mkv');
  // 60 frames a second for 20 s make the 1200 frames that the progress test counts.
  const picture = ['-f', 'lavfi', '-i', 'testsrc2=s=320x180:r=60:d=20'];
  const sound = ['-f', 'lavfi', '-i', 'sine=d=20'];
  // Names the second audio stream only. The outer spaces must be trimmed, while the colon inside
  // must survive the parsing.
  const titles = ['-metadata:s:a:1', 'title= Mic: one '];
  // Input 1 is mapped twice, which gives the video two audio streams.
  const maps = ['-map', '0', '-map', '1', '-map', '1'];
  await runFfmpeg(ffmpegPath(), { args: [...picture, ...sound, ...maps, '-preset', 'ultrafast', ...titles, video] });
});
afterAll(() => rm(folder, { recursive: true }));

test('FFmpeg is looked for in safe places only', async () => {
  const name = process.platform === 'win32' ? 'ffmpeg.exe' : 'ffmpeg';
  const places = { env: { TOLVANEX_FFMPEG_PATH: '' }, packaged: true, workingFolder: '', scriptFolder: '' };
  const program = async (at: string) => {
    await mkdir(join(folder, at));
    await writeFile(join(folder, at, name), '');
    return join(folder, at, name);
  };
  const [chosen, shipped, planted, installed] = await Promise.all(['c', 's', 'w', 'i'].map(program));
  const resourcesFolder = join(folder, 's');
  const workingFolder = join(folder, 'w');
  // The two entries before the real folder are relative or empty and must not get in the way of
  // finding the program in `i`.
  const PATH = ['.', '', join(folder, 'i')].join(delimiter);

  const find = (more: Partial<Parameters<typeof createFfmpegPath>[0]>) => createFfmpegPath({ ...places, ...more })();
  expect(find({ env: { TOLVANEX_FFMPEG_PATH: chosen }, resourcesFolder })).toBe(chosen);
  // A chosen path where no file exists is passed over for the shipped program.
  expect(find({ env: { TOLVANEX_FFMPEG_PATH: join(folder, 'gone'), PATH }, resourcesFolder })).toBe(shipped);
  // The working folder counts only when the app isn't packaged. The next call differs in nothing
  // else and finds the installed program.
  expect(find({ env: { PATH }, workingFolder, packaged: false })).toBe(planted);
  expect(find({ env: { PATH }, workingFolder })).toBe(installed);
  expect(() => find({ workingFolder })).toThrow('FFmpeg is missing');

  const ffmpeg = createFfmpegPath({ ...places, env: { PATH }, resourcesFolder });
  expect(ffmpeg()).toBe(shipped);
  // The same finder is asked again after its first answer was deleted, so it may not go on
  // returning a path that no longer exists.
  await rm(shipped!);
  expect(ffmpeg()).toBe(installed);
});

test('a probe tells length, codec, size and the titles of the sound', async () => {
  const { durationSeconds, ...picture } = await probeMedia(ffmpegPath(), video);
  expect(durationSeconds).toBeCloseTo(20, 1);
  expect(picture).toEqual({ videoCodec: 'h264', resolution: '320x180' });
  // The first audio stream has no title but still takes its place as null, so an index in the list
  // is the index of the stream.
  expect(await audioStreamTitles(ffmpegPath(), video)).toEqual([null, 'Mic: one']);
  const missing = join(folder, 'none.mkv');
  await expect(probeMedia(ffmpegPath(), missing)).rejects.toThrow(`Could not probe duration of ${missing}`);
  // To be taken for silent would cost a match its sound.
  await expect(audioStreamTitles(ffmpegPath(), missing)).rejects.toThrow('Could not probe the sound');
});

/** Reads the video at the given rate, into nothing. */
const readAt = (rate: number) => ['-readrate', String(rate), '-i', video, '-c', 'copy', '-f', 'null', '-'];

test('a run reports its progress up to the end', async () => {
  const reports: FfmpegProgress[] = [];
  const out = join(folder, 'copy.mkv');
  // At 20 times the normal speed the 20 s take about one second, long enough for more than one
  // report.
  const args = ['-readrate', '20', '-i', video, '-c', 'copy', out];
  await runFfmpeg(ffmpegPath(), { args, totalSec: 20, onProgress: (report) => reports.push(report) });
  expect(reports.length).toBeGreaterThan(1);
  const last = reports.at(-1)!;
  expect(last.doneSec).toBeCloseTo(20, 1);
  expect(last.timemark).toMatch(/^00:00:(19|20)\.\d\d$/);
  expect(last.percent).toBeGreaterThan(99);
  expect(last.frames).toBe(1200);
  // The size can be compared right away, because a run settles only after its process has closed
  // its files.
  expect(last.writtenBytes).toBe((await stat(out)).size);
  expect(reports[0]!.percent).toBeLessThan(last.percent!);
});

test('a run can be paused, resumed and stopped', async () => {
  const stop = new AbortController();
  let ffmpeg: RunningFfmpeg | undefined;
  let doneSec = 0;
  // At twice the normal speed the video lasts about 10 s, which leaves enough to read after the
  // pause.
  const run = runFfmpeg(ffmpegPath(), {
    args: readAt(2),
    signal: stop.signal,
    // The pause below is longer: it must not count.
    stallMs: 6000,
    onStart: (started) => (ffmpeg = started),
    onProgress: (progress) => (doneSec = progress.doneSec),
  });
  // Attached before the abort, so that the rejection has a handler when it comes.
  const ended = expect(run).rejects.toThrow('Enough');
  await vi.waitFor(() => expect(doneSec).toBeGreaterThan(0));
  expect(await ffmpeg!.pause()).toBe(true);
  // Reports written just before the pause may still arrive. The position is taken after them.
  await wait(200);
  const pausedAtSec = doneSec;
  // With the 200 ms above, the pause lasts 6.5 s, longer than the 6 s allowed without progress. If
  // the limit kept counting, the run would fail here with another error than `Enough`.
  await wait(6300);
  expect(doneSec).toBe(pausedAtSec);
  expect(await ffmpeg!.resume()).toBe(true);
  await vi.waitFor(() => expect(doneSec).toBeGreaterThan(pausedAtSec));
  stop.abort(new Error('Enough'));
  await ended;
  // The ended process is no longer among the running ones, so the answer is false and no process
  // is touched.
  expect(await ffmpeg!.pause()).toBe(false);
});

test.each([
  { name: 'a missing file', run: { args: ['-i', '/none.mkv', '-f', 'null', '-'] }, error: /^ffmpeg exited 1: .*none/ },
  { name: 'too long a run', run: { args: 'slow', timeoutMs: 300 }, error: /^ffmpeg took longer than 0.3 s$/ },
  { name: 'a run that stands still', run: { args: 'stuck', stallMs: 700 }, error: /made no progress for 0.7 s$/ },
])('$name fails with what FFmpeg last said', async ({ run: { args, ...limits }, error }) => {
  // One frame a second, slowed to a tenth, leaves about 10 s between frames, far more than the 0.7
  // s allowed.
  const stuck = ['-f', 'lavfi', '-i', 'nullsrc=r=1:d=9', '-vf', 'realtime=speed=0.1', '-f', 'null', '-'];
  // The table holds words for these runs because it is built before `beforeAll` has set `video`.
  // Only here, inside the test, does `readAt` get the real path.
  const list = args === 'slow' ? readAt(1) : args === 'stuck' ? stuck : (args as string[]);
  await expect(runFfmpeg(ffmpegPath(), { args: list, ...limits })).rejects.toThrow(error);
});

test.skipIf(process.platform === 'win32')('a full drive is a failure, whatever FFmpeg makes of it', async () => {
  const limited = join(folder, 'limited-ffmpeg');
  // The shell limits the size of files to 100 blocks and then becomes FFmpeg. With the XFSZ signal
  // ignored, a write past the limit fails with an error, as on a full drive, and doesn't kill the
  // process.
  await writeFile(limited, `#!/bin/sh\ntrap '' XFSZ\nulimit -f 100\nexec ${ffmpegPath()} "$@"\n`, { mode: 0o755 });
  const args = ['-i', video, '-c', 'copy', join(folder, 'torn.mkv')];
  await expect(runFfmpeg(limited, { args })).rejects.toThrow('File too large');
});

test('a run can hand over what it decodes', async () => {
  let bytes = 0;
  const args = ['-i', video, '-map', '0:a:0', '-ac', '1', '-ar', '2000', '-f', 'f32le', '-'];
  await runFfmpeg(ffmpegPath(), { args, onOutput: (chunk) => (bytes += chunk.length) });
  // A sample takes 4 bytes and there are 2000 a second, so 20 s of mono sound come to about
  // 160,000 bytes.
  expect(bytes / 4 / 2000).toBeCloseTo(20, 0);
});

test('the disk lane lets one job in at a time, past failures too', async () => {
  const diskLane = createDiskLane();
  const order: string[] = [];
  const job = (name: string) => async () => {
    order.push(`${name} in`);
    await wait(20);
    order.push(`${name} out`);
    return name;
  };
  const onWaiting = vi.fn();
  const first = diskLane(job('save'), onWaiting);
  // Checked before anything is awaited: a job that finds the lane free isn't told to wait, and the
  // two behind it are told at once.
  expect(onWaiting).not.toHaveBeenCalled();
  const failing = diskLane(() => Promise.reject(new Error('full')), onWaiting);
  const last = diskLane(job('strip'), onWaiting);
  expect(onWaiting).toHaveBeenCalledTimes(2);
  expect(await first).toEqual({ result: 'save', waitedMs: 0 });
  await expect(failing).rejects.toThrow('full');
  const { result, waitedMs } = await last;
  expect(result).toBe('strip');
  // The first job holds the lane for about 20 ms. The lower bound leaves room for inexact timers.
  expect(waitedMs).toBeGreaterThan(10);
  expect(order).toEqual(['save in', 'save out', 'strip in', 'strip out']);
});

test('a paced strip starts over at full speed when CS2 closes', async () => {
  const copy = join(folder, 'played.mkv');
  // The strip replaces the file it is given, so it gets a copy of the shared video.
  await writeFile(copy, await readFile(video));
  let isGameRunning = true;
  const events: string[] = [];
  const fractions: number[] = [];
  const stripToAudio = createStripToAudio({
    ffmpegPath,
    diskLane: createDiskLane(),
    // Asked anew during the run, so the change made in `onProgress` below takes effect while the
    // strip is going on.
    isGameRunning: () => isGameRunning,
    log: { info: (message) => events.push(message) },
  });
  const { newSizeGB } = await stripToAudio(copy, {
    onStarted: (paced) => events.push(paced ? 'paced' : 'full speed'),
    onUnpaced: () => events.push('unpaced'),
    onProgress(fraction) {
      fractions.push(fraction);
      if (fraction > 0.2) isGameRunning = false;
    },
  });
  expect(events).toEqual([
    'paced',
    expect.stringMatching(/^CS2 closed with \d\d% of the strip of played.mkv left, starting it over at full speed$/),
    'unpaced',
  ]);
  // The second run begins again at the start of the video, yet the reported fraction must never
  // fall.
  expect(fractions).toEqual(fractions.toSorted((a, b) => a - b));
  expect(newSizeGB).toBe((await stat(copy)).size / 2 ** 30);
  const { durationSeconds, videoCodec } = await probeMedia(ffmpegPath(), copy);
  expect(durationSeconds).toBeCloseTo(20, 1);
  // The probe answers `unknown` when FFmpeg lists no video stream, so this shows that the picture
  // is gone.
  expect(videoCodec).toBe('unknown');
  // Nothing else may be left beside the result, neither from the run given up nor from the one
  // that finished.
  expect((await readdir(folder)).filter((name) => name.startsWith('played'))).toEqual(['played.mkv']);
});

test('a strip of a chosen stream that is missing leaves the video as it was', async () => {
  const before = await stat(video);
  const needs = { ffmpegPath, diskLane: createDiskLane(), isGameRunning: () => false, log: console };
  // The video has only two audio streams, so FFmpeg fails. The unchanged modification time shows
  // that the file wasn't replaced.
  await expect(createStripToAudio(needs)(video, {}, { audioStream: 7 })).rejects.toThrow('ffmpeg exited');
  expect((await stat(video)).mtimeMs).toBe(before.mtimeMs);
});
