/*
 * Follows demos on three ways into the library: out of a ZIP, dropped beside a recorded match, and
 * from a queued download. A played match is the source of both the demo and the values expected
 * from it, so the app's results are held against the match itself. The app runs headless and works
 * on after it has answered, so the tests wait for files and sidecars in the library folder. Each
 * ends by checking that the app reported no errors.
 */
import { createWriteStream, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { expect, onTestFinished, test, vi } from 'vitest';
import { ZipFile } from 'yazl';
import type { DemoJob } from '../../src/shared/records/demo-job.ts';
import type { Settings } from '../../src/shared/records/settings.ts';
import type { Sidecar } from '../../src/shared/records/sidecar.ts';
import { videoTimeForTick } from '../../src/shared/replay/demo-clock.ts';
import { probeMedia } from '../../src/node/services/media/probe-media.ts';
import { findFlashes } from '../pretend/flashes.ts';
import { HeadlessApp } from '../pretend/headless-app.ts';
import { playMatch } from '../pretend/match-maker/play-match.ts';
import type { PlayedMatch } from '../pretend/match-maker/played-match.ts';
import { menuPostOf, postsOf } from '../pretend/match-maker/to-posts.ts';
import { writeRecordingOf } from '../pretend/match-maker/to-recording.ts';
import { sidecarOf } from '../pretend/match-maker/to-sidecar.ts';
import { createPretendPc } from '../pretend/pretend-pc.ts';
import { ffmpegProgram, runFfmpeg, writeRecording } from '../pretend/recording.ts';

/**
 * Their different lengths tell which demo became which video.
 */
const short = playMatch({ rounds: 1 });
const long = playMatch({ rounds: 4, seed: 3 });
/**
 * The wall clock at tick 0. Posts, sidecar and the expected ticks all count from here.
 */
const clock = { startMs: Date.UTC(2026, 0, 5, 18) };

/**
 * Leaves the app unstarted, so that a test can first write settings, files or a recording.
 */
async function startPc() {
  const pc = await createPretendPc();
  const app = new HeadlessApp(pc);
  // The app ends before its folder is removed, as it could still be writing there.
  onTestFinished(async () => {
    await app.process.end();
    await pc.remove();
  });
  const library = join(pc.folder, 'My matches');
  mkdirSync(library);
  const settings: Settings = { onboardingComplete: true, outputPath: library, steam64Id: long.players[0]!.steamId };
  pc.writeSettings(settings);
  // Lies beside the library and not in it, so `files` never lists it.
  const demoOf = (played: PlayedMatch, name: string) => {
    const path = join(pc.folder, name);
    writeRecordingOf(played, path);
    return path;
  };
  return {
    pc,
    app,
    library,
    settings,
    demoOf,
    // Sorted, so that a match's `.demo.json.gz` comes before its `.json`, and that before its
    // `.mkv`.
    files: () =>
      readdirSync(library)
        .filter((name) => name !== 'Tolvanex Data')
        .toSorted(),
    sidecar: (name: string) => JSON.parse(readFileSync(join(library, name), 'utf8')) as Sidecar,
  };
}

/**
 * Counts from the start of the first round to the end of the last: 6400 ticks are 100 seconds.
 */
const secondsOf = ({ rounds }: PlayedMatch) => (rounds.at(-1)!.endTick - rounds[0]!.startTick) / 64;

test('the demos of a ZIP become matches, each with a silent video as long as itself', async () => {
  const { pc, app, library, demoOf, files, sidecar } = await startPc();
  const zip = new ZipFile();
  // The two names differ only in case, which many file systems take for the same file. The second
  // match therefore gets `_2`.
  zip.addFile(demoOf(short, 'one.dem'), 'a/x.dem');
  zip.addFile(demoOf(long, 'two.dem'), 'b/X.dem');
  zip.addBuffer(Buffer.from('gg'), 'read me.txt');
  zip.end();
  const zipPath = join(pc.folder, 'demos.zip');
  await pipeline(zip.outputStream, createWriteStream(zipPath));

  await app.start();
  expect(await app.rpc.demo.importDemoFiles.mutate({ paths: [zipPath] })).toMatchObject({
    started: 2,
    discovered: 2,
    archiveDemoCount: 2,
    archiveErrors: [],
    videoPaths: [join(library, 'x_2d.mkv'), join(library, 'X_2_2d.mkv')],
  });
  const made = ['x_2d', 'X_2_2d'].flatMap((name) => [`${name}.demo.json.gz`, `${name}.json`, `${name}.mkv`]);
  // Compares the whole list, so a leftover file fails here too.
  await vi.waitFor(() => expect(files()).toEqual(made.toSorted()), 60_000);
  for (const [name, played] of [
    ['x_2d', short],
    ['X_2_2d', long],
  ] as const) {
    const { durationSeconds } = await probeMedia(ffmpegProgram, join(library, `${name}.mkv`));
    // With 0 digits this allows a difference of less than half a second.
    expect(durationSeconds).toBeCloseTo(secondsOf(played), 0);
    expect(sidecar(`${name}.json`)).toMatchObject({ demoOnly: true, metadata: { mapName: 'de_mirage' } });
  }
  await vi.waitFor(() => expect(readdirSync(join(library, 'Tolvanex Data/demos/unpacked'))).toEqual([]));
  expect(app.process.errors).toEqual([]);
});

test('the dropped demo of a saved match is tied to its video', async () => {
  const { pc, app, library, demoOf, files, sidecar } = await startPc();
  // The recording starts 30 seconds before the match and, being 60 seconds longer, ends 30 seconds
  // after it.
  const recordingStartMs = clock.startMs - 30_000;
  await writeRecording(pc.recordingRoot, 60 + long.ticks / 64, { startMs: recordingStartMs, size: '64x36' });
  await pc.game.start();
  await app.start();
  const posts = postsOf(long, clock);
  await pc.play({ posts: [...posts, menuPostOf(long, posts.at(-1)!.atMs + 10_000)] }, app);
  // Beside a running game the save would take its time.
  await pc.game.close();
  await vi.waitFor(() => expect(files().filter((name) => /\.(json|mkv)$/.test(name))).toHaveLength(2), 60_000);
  // Relies on the sorting: the sidecar comes before the video.
  const [json = '', video = ''] = files();

  const demoPath = demoOf(long, 'match.dem');
  await app.rpc.demo.importDemoFiles.mutate({ paths: [demoPath] });
  await vi.waitFor(() => expect(sidecar(json).demo).toBeDefined(), 60_000);
  await vi.waitFor(() => expect(files()).toEqual([json.replace('.json', '.demo.json.gz'), json, video]));

  const videoPath = join(library, video);
  const { sync, localDemoPath, povSteamId } = (await app.rpc.demo.getSnapshot.query({ videoPath }))!;
  expect({ localDemoPath, povSteamId }).toEqual({ localDemoPath: demoPath, povSteamId: long.players[0]!.steamId });
  // The picture flashes at every fifth second of the wall clock, and the demo knows which tick that was.
  const { flashesMs } = await findFlashes(videoPath);
  // Without flashes the largest error would be -Infinity, and the check below would pass on
  // nothing.
  expect(flashesMs.length).toBeGreaterThan(50);
  const videoStartTime = sidecar(json).videoStartTime!;
  const errors = flashesMs.map((flashMs) => {
    // The sidecar's start is only roughly right, so the sum is rounded to the nearest flash, which
    // holds while it is less than 2.5 seconds off. If the video starts 20,000 ms into the
    // recording, a flash at 35,120 ms gives 55,120 and so 55,000. That is 25,000 ms into the
    // match, or tick 1600.
    const wallMs = recordingStartMs + Math.round((videoStartTime + flashMs - recordingStartMs) / 5000) * 5000;
    const tick = ((wallMs - clock.startMs) * 64) / 1000;
    return Math.abs(videoTimeForTick(sync!, tick, 'world', { videoStartTime }) - flashMs / 1000);
  });
  // The game's word takes 120 ms here: only the picture itself could tell.
  expect(Math.max(...errors)).toBeLessThan(0.2);
  expect(app.process.errors).toEqual([]);
}, 150_000);

test('a download that is killed goes on with the next start, and gives one replay', async () => {
  const { pc, app, library, settings, demoOf, files, sidecar } = await startPc();
  const videoPath = join(library, 'mirage.mkv');
  await runFfmpeg(['-f', 'lavfi', '-i', 'color=size=64x36:rate=5', '-t', '1', videoPath]);
  writeFileSync(join(library, 'mirage.json'), JSON.stringify(sidecarOf(long, clock)));
  const demo = readFileSync(demoOf(long, 'served.dem'));
  let downloads = 0;
  // Announces the full length each time, so half a demo leaves the first download open. It ignores
  // ranges: the second request gets the demo from its beginning.
  const server = createServer((_, response) => {
    downloads++;
    response.writeHead(200, { 'content-length': demo.length });
    // The first try never comes to its end.
    if (downloads === 1) response.write(demo.subarray(0, demo.length / 2));
    else response.end(demo);
  }).listen(0, '127.0.0.1');
  // The unfinished response would keep `close` waiting, so connections are cut first.
  onTestFinished(() => {
    server.closeAllConnections();
    server.close();
  });
  await vi.waitFor(() => expect(server.address()).not.toBeNull());
  const job: DemoJob = {
    jobId: '1',
    videoPath,
    source: 'valve',
    sourceMatchId: '1',
    demoUrl: `http://127.0.0.1:${(server.address() as AddressInfo).port}/1.dem`,
    stage: 'download',
    enqueuedAt: 0,
  };
  // The job stands in the settings before the first start, as if an earlier session had queued it.
  pc.writeSettings({ ...settings, demoJobs: [job] });

  const demos = join(library, 'Tolvanex Data/demos');
  await app.start();
  // Only the partial file is there, so the kill falls in the middle of the download.
  await vi.waitFor(() => expect(readdirSync(demos)).toEqual(['valve_1.dem.part']), 30_000);
  await app.process.kill();
  await app.start();
  await vi.waitFor(() => expect(sidecar('mirage.json').demo?.sync?.quality.grade).toBe('good'), 60_000);
  await vi.waitFor(() => expect(readdirSync(demos)).toEqual([]));
  expect(files()).toEqual(['mirage.demo.json.gz', 'mirage.json', 'mirage.mkv']);
  // One request before the kill and one after it: the job was neither lost nor doubled.
  expect(downloads).toBe(2);
  expect(app.process.errors).toEqual([]);
});
