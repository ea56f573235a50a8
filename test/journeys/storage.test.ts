/*
 * Fills a library with small real recordings, sets a storage limit as a multiple of one
 * recording's size, and checks which files the app shrinks, deletes or leaves alone.
 * `createLibrary` makes a fresh folder for each test and hands back a `start` that writes the
 * settings, launches the headless app and gathers each disk status in `seen`. Tests wait on the
 * last status and then look at the files themselves. Ages matter throughout: the first name is the
 * oldest recording, the last the newest.
 */
import { mkdirSync, readdirSync, readFileSync, renameSync, statSync, utimesSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import type { DemoJob } from '../../src/shared/records/demo-job.ts';
import type { DiskStatus } from '../../src/shared/records/disk-status.ts';
import type { Settings } from '../../src/shared/records/settings.ts';
import type { Sidecar } from '../../src/shared/records/sidecar.ts';
import { HeadlessApp } from '../pretend/headless-app.ts';
import { createPretendPc } from '../pretend/pretend-pc.ts';
import { runFfmpeg } from '../pretend/recording.ts';

const dayMs = 24 * 3_600_000;
/**
 * Months count from zero: this is 5 January 2026, 18:00 UTC.
 */
const firstDayMs = Date.UTC(2026, 0, 5, 18);

/** A library with one small recording a day, `one` the oldest. */
async function createLibrary(names: string[]) {
  const pc = await createPretendPc();
  onTestFinished(() => pc.remove());
  const library = join(pc.folder, 'My matches');
  mkdirSync(library);
  const template = join(pc.folder, 'recording.mkv');
  // A moving test picture and a plain tone. At the bitrate below the picture makes up nearly all
  // of the file, so losing it shows clearly in the size.
  const inputs = ['-f', 'lavfi', '-i', 'testsrc2=s=640x360:r=30', '-f', 'lavfi', '-i', 'sine'];
  await runFfmpeg(['-y', ...inputs, '-t', '4', '-preset', 'ultrafast', '-b:v', '4M', template]);
  const video = readFileSync(template);
  for (const [day, name] of names.entries()) {
    // The sidecar's time gives the true order. 'three' is day 2 and so played on 7 January, while
    // its file time is set four days earlier, to 3 January.
    const playedMs = firstDayMs + day * dayMs;
    const sidecar: Sidecar = {
      schemaVersion: 2,
      metadata: { id: name, mapName: 'de_nuke', ctScore: 13, tScore: 4, timestamp: playedMs },
      events: [],
      notes: [
        {
          id: `note of ${name}`,
          v: 2,
          videoSrc: '',
          createdAt: playedMs,
          updatedAt: playedMs,
          timestamp: 1,
          content: 'Peek',
        },
      ],
    };
    writeFileSync(join(library, `${name}.json`), JSON.stringify(sidecar));
    writeFileSync(join(library, `${name}.mkv`), video);
    // The files' own times tell the opposite: copying a library changes them.
    utimesSync(join(library, `${name}.mkv`), (playedMs - 2 * day * dayMs) / 1000, (playedMs - 2 * day * dayMs) / 1000);
  }
  // The given settings are spread last and win over the defaults. Every status is kept, so a test
  // can read the latest with `seen.at(-1)`.
  const start = async (settings: Settings) => {
    pc.writeSettings({ onboardingComplete: true, outputPath: library, ...settings });
    const app = new HeadlessApp(pc);
    onTestFinished(() => app.process.end());
    await app.start();
    const seen: DiskStatus[] = [];
    app.rpc.disk.monitor.subscribe(undefined, { onData: (status) => void seen.push(status) });
    return { app, seen };
  };
  const pathOf = (name: string) => join(library, `${name}.mkv`);
  const sidecarOf = (name: string) => JSON.parse(readFileSync(join(library, `${name}.json`), 'utf8')) as Sidecar;
  // The size is in units of 1024 ** 3 bytes, so a limit of `videoGB * 3.5` has room for three and
  // a half recordings.
  return { library, pathOf, sidecarOf, start, videoGB: video.length / 1024 ** 3 };
}

const days = ['one', 'two', 'three', 'four', 'five'];

test('over the limit, the oldest unprotected recordings lose their picture, and nothing else is lost', async () => {
  const { library, pathOf, sidecarOf, start, videoGB } = await createLibrary(days);
  // Taken before the app starts, to show later that no file went missing; files that the app adds
  // are allowed.
  const files = readdirSync(library);
  // Protected before the user moved the library here.
  const { app, seen } = await start({ storageLimitGB: videoGB * 3.5, protectedVideos: ['/smaller drive/one.mkv'] });
  // Five recordings against room for 3.5: shrinking one still leaves more than four, shrinking two
  // leaves three and two small rests. 'one' is protected, so the turn falls to 'two' and 'three'.
  await vi.waitFor(() => expect(seen.at(-1)?.lastCleanupCount).toBe(2), { timeout: 20_000 });
  expect(seen.at(-1)).toMatchObject({ lastCleanupKeptAudio: true, isRecordingBlocked: false });
  expect(seen.at(-1)?.cleanupBlockedReason).toBeUndefined();
  expect(seen.at(-1)?.totalSizeGB).toBeLessThan(videoGB * 3.5);

  // Less than a tenth of the first size means that the picture is gone.
  const isSmall = (name: string) => statSync(pathOf(name)).size < (videoGB * 1024 ** 3) / 10;
  expect(days.filter(isSmall)).toEqual(['two', 'three']);
  expect(days.filter((name) => sidecarOf(name).audioOnly)).toEqual(['two', 'three']);
  expect(days.map((name) => sidecarOf(name).notes?.[0]?.id)).toEqual(days.map((name) => `note of ${name}`));
  expect(readdirSync(library)).toEqual(expect.arrayContaining(files));

  // The window shows the next one, paused for long.
  const window = app.rpc.video.showing.subscribe({ videoPath: pathOf('four') }, { onError() {} });
  // 'one', 'four' and 'five' still have their picture, about three times the new limit, so 'four'
  // would be next if no window showed it.
  await app.rpc.settings.save.mutate({ storageLimitGB: videoGB });
  // A status with the new limit proves that the app has looked again; without this wait the
  // unchanged files would prove nothing.
  await vi.waitFor(() => expect(seen.at(-1)?.limitGB).toBe(videoGB), { timeout: 20_000 });
  expect(seen.at(-1)?.cleanupBlockedReason).toBeUndefined();
  expect(days.filter(isSmall)).toEqual(['two', 'three']);

  // Only the protected, the newest and those without a picture are left.
  await app.rpc.library.setProtected.mutate({ videoPaths: [pathOf('four')], on: true });
  // Only after the protection is stored: let go earlier, 'four' could be shrunk in between.
  window.unsubscribe();
  await vi.waitFor(() => expect(seen.at(-1)?.cleanupBlockedReason).toBe('PROTECTED'), { timeout: 20_000 });
  expect(days.filter(isSmall)).toEqual(['two', 'three']);
  expect(seen.at(-1)).toMatchObject({ isRecordingBlocked: false, lastCleanupCount: 2 });

  // Renamed outside the app.
  for (const ending of ['json', 'mkv']) renameSync(join(library, `four.${ending}`), join(library, `ace.${ending}`));
  // Holds the newest settings that the subscription sent, for the poll below to read.
  let settings: Settings = {};
  app.rpc.settings.get.subscribe(undefined, { onData: (now) => void (settings = now) });
  // Both paths have followed their files: 'one' from its old drive to this library, 'four' to its
  // new name.
  await vi.waitFor(() => expect(settings.protectedVideos).toEqual([pathOf('one'), pathOf('ace')]), { timeout: 20_000 });
  expect(app.process.errors).toEqual([]);
});

test('a broken video, which can not be shrunk, keeps no demos from making room', async () => {
  const { library, pathOf, start, videoGB } = await createLibrary(days.slice(0, 2));
  // Zeros in the exact size of the recording: the library stays as full as before, but this file
  // is no video.
  writeFileSync(pathOf('one'), Buffer.alloc(videoGB * 1024 ** 3));
  // Writing made the file new, so its time is set back to the first day. `utimesSync` counts in
  // seconds, hence the division.
  utimesSync(pathOf('one'), firstDayMs / 1000, firstDayMs / 1000);
  const demos = join(library, 'Tolvanex Data', 'demos');
  mkdirSync(demos, { recursive: true });
  writeFileSync(join(demos, 'kept.dem'), 'demo');
  utimesSync(join(demos, 'kept.dem'), firstDayMs / 1000, firstDayMs / 1000);
  // Room for one recording while the folder holds two and a demo, so something has to go.
  await start({ storageLimitGB: videoGB, keepRawDemos: true, demoPipeline: { enabled: false } });
  await vi.waitFor(() => expect(readdirSync(demos)).toEqual([]), { timeout: 20_000 });
  // The broken file is still there in its full size, neither shrunk nor deleted.
  expect(statSync(pathOf('one')).size).toBe(videoGB * 1024 ** 3);
});

test('who wants no 2D matches has the oldest deleted, then kept demos, never the newest', async () => {
  const { library, start, videoGB } = await createLibrary(days.slice(0, 3));
  const demos = join(library, 'Tolvanex Data', 'demos');
  mkdirSync(demos, { recursive: true });
  // Two demos of the same age, so only the queued job can tell them apart.
  for (const name of ['kept.dem', 'queued.dem.bz2']) {
    writeFileSync(join(demos, name), 'demo');
    utimesSync(join(demos, name), firstDayMs / 1000, firstDayMs / 1000);
  }
  const job = { videoPath: 'x.mkv', source: 'manual', sourceMatchId: 'local-x', stage: 'parse' };
  // The job names `queued.dem`, while the file on disk ends in `.dem.bz2`. It has to be kept all
  // the same.
  const queued = { ...job, demoFilePath: join(demos, 'queued.dem') } as DemoJob;
  // Even the newest recording alone is over half its own size, so cleaning runs until nothing is
  // left that may go and then reports PROTECTED.
  const limits = { storageLimitGB: videoGB / 2, convertTo2DWhenFull: false };
  const { seen } = await start({ ...limits, keepRawDemos: true, demoPipeline: { enabled: false }, demoJobs: [queued] });
  await vi.waitFor(() => expect(seen.at(-1)?.lastCleanupCount).toBe(2), { timeout: 20_000 });
  expect(seen.at(-1)).toMatchObject({ lastCleanupKeptAudio: false, cleanupBlockedReason: 'PROTECTED' });
  // 'one' and 'two' are gone together with their sidecars, not just their pictures.
  expect(readdirSync(library).filter((name) => /\.(mkv|json)$/.test(name))).toEqual(['three.json', 'three.mkv']);
  expect(readdirSync(demos)).toEqual(['queued.dem.bz2']);
});
