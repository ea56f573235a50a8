/*
 * Plays scripted matches to the app next to a prepared recording, and checks the video and the
 * sidecar that come out, also after a crash, a quit, a missing library or a port that is taken.
 * setUp copies the recording into a new pretend PC and starts first the game, then the app. Posts
 * go in through pc.play, and waitForMatch returns when the save is complete and cleared up. The
 * numbers hang together: the recording begins 60 seconds before startMs, and the matches run for
 * 90 seconds from there.
 */
import { cpSync, existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import type { Sidecar } from '../../src/shared/records/sidecar.ts';
import { HeadlessApp } from '../pretend/headless-app.ts';
import { MatchScript } from '../pretend/match-script.ts';
import { createPretendPc } from '../pretend/pretend-pc.ts';
import { runFfmpeg, writeRecording } from '../pretend/recording.ts';
import { chunkHashes, streamHashes } from '../pretend/stream-hashes.ts';
import { writeTimeline } from '../pretend/timeline.ts';

const startMs = Date.UTC(2026, 0, 31, 18, 1);

let made: string;
let recording: string;
// Making the recording is the slow part, so it is done once. Each test works on its own copy and
// may change or remove it.
beforeAll(async () => {
  made = mkdtempSync(join(tmpdir(), 'tolvanex-journey-'));
  recording = await writeRecording(made, 180, { startMs: startMs - 60_000 });
});
afterAll(() => rmSync(made, { recursive: true }));

/** A player's PC with CS2 open, Steam's recording and the app. */
async function setUp() {
  const pc = await createPretendPc();
  const clip = join(pc.recordingRoot, 'video', basename(recording));
  cpSync(recording, clip, { recursive: true, preserveTimestamps: true });
  const library = join(pc.folder, "Bob's matches");
  mkdirSync(pc.profile, { recursive: true });
  writeFileSync(join(pc.profile, 'settings.json'), JSON.stringify({ outputPath: library }));
  const app = new HeadlessApp(pc);
  onTestFinished(async () => {
    await app.process.end();
    await pc.remove();
  });
  await pc.game.start();
  await app.start();

  const files = (folder: string) => (existsSync(folder) ? readdirSync(folder) : []);
  // Leaves out the app's own data folder, so that an empty result means no match was saved.
  const saved = () => files(library).filter((name) => name !== 'Tolvanex Data');
  const waitForMatch = async () => {
    await vi.waitFor(() => expect(saved().filter((name) => /\.(?:mkv|json)$/.test(name))).toHaveLength(2), 40_000);
    // The two files alone do not prove that the save is over. The list of pending saves and the
    // staging folder must be empty too, or a test could go on in the middle of the clearing up.
    await vi.waitFor(() => expect(files(join(pc.profile, 'pending-saves'))).toEqual([]));
    await vi.waitFor(() => expect(files(join(pc.recordingRoot, 'tolvanex-staging'))).toEqual([]));
    // Counts on the listing being in order of name, where `.json` comes before `.mkv`. The check
    // below then proves that both share one name and that nothing else was left.
    const [json = '', video = ''] = saved();
    expect(saved()).toEqual([json, `${basename(json, '.json')}.mkv`]);
    const sidecar = JSON.parse(readFileSync(join(library, json), 'utf8')) as Sidecar;
    return { video: join(library, video), sidecar };
  };
  return { pc, app, clip, library, saved, waitForMatch };
}

/** From 18:01:00 to 18:02:30, as the game tells it to a player. */
const matchOf = (finish: (match: MatchScript) => MatchScript) =>
  finish(new MatchScript({ startMs, seesAll: false }).menu().freezeTime().wait(15).live().wait(10).kill('Ana')).menu();
/**
 * 15, 10, 50 and 15 seconds add up to the 90 that the tests expect, with a single round won by CT.
 */
const won = () => matchOf((match) => match.wait(50).roundEnd('CT').wait(15));

/**
 * Counts packets instead of trusting the length in the file's header. framecrc writes one line per
 * packet, beginning with the stream's number, and at 30 frames a second 2700 lines make 90
 * seconds. The check to one digit leaves room for a single frame.
 */
async function durationSeconds(video: string) {
  const packets = await runFfmpeg(['-i', video, '-map', '0:v', '-c', 'copy', '-f', 'framecrc', '-']);
  return (
    packets
      .toString()
      .split('\n')
      .filter((line) => line.startsWith('0,')).length / 30
  );
}

test('a match that was played becomes one video, packet for packet as Steam recorded it', async () => {
  const { pc, app, clip, waitForMatch } = await setUp();
  const { posts } = won();
  // The last post, back in the menu, is held back so that the status can be asked for while the
  // match is still on.
  await pc.play({ posts: posts.slice(0, -1) }, app);
  expect(await app.rpc.gsi.status.query()).toMatchObject({ status: 'connected', details: 'de_mirage' });
  await pc.play({ posts: posts.slice(-1) }, app);
  const { video, sidecar } = await waitForMatch();
  expect(await durationSeconds(video)).toBeCloseTo(90, 1);
  // The match begins 60 seconds into the recording, after 20 chunks of 3 seconds, and its 90
  // seconds fill the next 30. Equal hashes mean that the packets were copied and not encoded
  // again.
  expect(await streamHashes(video)).toEqual(await chunkHashes(clip, 21, 50));
  expect(sidecar).toMatchObject({
    videoStartTime: startMs,
    metadata: { mapName: 'de_mirage', gameMode: 'competitive', ctScore: 1, tScore: 0, playerTeam: 'CT' },
  });
  expect(sidecar.events.map(({ type }) => type)).toEqual(['roundStart', 'freezetimeEnd', 'kill', 'roundEnd']);
  expect(app.process.errors).toEqual([]);
});

test('an app that is opened in mid-match saves it from its beginning', async () => {
  const { pc, app, waitForMatch } = await setUp();
  const match = new MatchScript({ startMs, seesAll: false }).freezeTime().wait(15).live().wait(10).kill('Ana');
  match.wait(5).roundEnd('CT').wait(5);
  // Marks where the app comes in. The first round takes 35 seconds and the rest 55, so a video of
  // just the part it saw would be too short.
  const seenFrom = match.posts.length;
  match.freezeTime().wait(15).live().wait(30).roundEnd('CT').wait(10).menu();
  // The timeline holds the whole match, while the posts below hold its second part. The start and
  // the kill of round 1 can therefore come from the timeline alone.
  writeTimeline(pc.recordingRoot, startMs, [match]);
  await pc.play({ posts: match.posts.slice(seenFrom) }, app);
  const { video, sidecar } = await waitForMatch();
  expect(await durationSeconds(video)).toBeCloseTo(90, 1);
  expect(sidecar).toMatchObject({ videoStartTime: startMs, metadata: { ctScore: 2, tScore: 0 } });
  expect(sidecar.events).toContainEqual(expect.objectContaining({ type: 'kill', round: 1 }));
});

test('a match without a point leaves no file', async () => {
  const { pc, app, saved } = await setUp();
  await pc.play(
    matchOf((match) => match.wait(65)),
    app,
  );
  const verdict = 'Not a match: de_mirage ended 0-0 after 90 s, nothing to save';
  await vi.waitFor(() => expect(app.process.log.join('\n')).toContain(verdict));
  // Quitting waits for a save that is under way, so no file can turn up after this look at the
  // folder.
  await app.process.quit();
  expect(saved()).toEqual([]);
});

test('a save that a crash cuts off is finished by the next launch', async () => {
  const { pc, app, library, waitForMatch } = await setUp();
  await pc.play(won(), app);
  // Beside the running game it takes its time.
  await vi.waitFor(() => expect(readdirSync(library).join()).toContain('.saving'), 10_000);
  // The `.saving` file shows that writing has begun and is not finished, which is the moment this
  // test needs.
  await app.process.kill();
  // Saving is slow beside the running game, so the game is closed before the launch that has to
  // finish the job.
  await pc.game.close();
  await app.start();
  const { video } = await waitForMatch();
  expect(await durationSeconds(video)).toBeCloseTo(90, 1);
});

test('quitting waits for a match that is being saved', async () => {
  const { pc, app, library, saved } = await setUp();
  await pc.play(won(), app);
  await vi.waitFor(() => expect(readdirSync(library).join()).toContain('.saving'), 10_000);
  expect(await app.process.quit()).toBe(0);
  // Read at once, without polling: when the process has ended, everything must be in place.
  const [json = '', video = ''] = saved();
  expect(saved()).toEqual([json, `${basename(json, '.json')}.mkv`]);
  expect(await durationSeconds(join(library, video))).toBeCloseTo(90, 1);
  expect(readdirSync(join(pc.profile, 'pending-saves'))).toEqual([]);
  expect(app.process.errors).toEqual([]);
});

test('a match is saved by the next launch when the app crashes at its end', async () => {
  const { pc, app, waitForMatch } = await setUp();
  await app.process.quit();
  // Written by hand, as the app would leave it: the score and the end are known, but the match was
  // not yet saved. The end lies 90 seconds after the start, which gives the length of the video.
  const metadata = { id: '', mapName: 'de_mirage', ctScore: 1, tScore: 0, timestamp: startMs + 90_000 };
  const record = { events: [], notes: [], metadata, videoStartTime: startMs };
  mkdirSync(join(pc.profile, 'capture'), { recursive: true });
  // A match that is over has its start time in the file name. The one still being played is kept
  // in plain `temp_events.json`, as the next test shows.
  writeFileSync(join(pc.profile, `capture/temp_events_${startMs}.json`), JSON.stringify(record));
  await app.start();
  const { video, sidecar } = await waitForMatch();
  expect(await durationSeconds(video)).toBeCloseTo(90, 1);
  expect(sidecar.metadata).toMatchObject({ ctScore: 1 });
  expect(readdirSync(join(pc.profile, 'capture'))).toEqual([]);
});

test('a match goes on in the next launch when the app crashes during it', async () => {
  const { pc, app, waitForMatch } = await setUp();
  const { posts } = won();
  // The first four posts reach as far as the kill. The rest are kept for the second launch.
  await pc.play({ posts: posts.slice(0, 4) }, app);
  // The kill has to be on the disk before the process is killed, or the next launch could not know
  // of it.
  await vi.waitFor(() => expect(readFileSync(join(pc.profile, 'capture/temp_events.json'), 'utf8')).toContain('kill'));
  await app.process.kill();
  await app.start();
  const states = app.rpc.app.state;
  // Takes the first state that the new launch sends. No post has reached it yet, so these events
  // come from the disk. The handler uses `watch`, so it must not run before subscribe has
  // returned.
  const events = await new Promise<string[]>((resolve) => {
    const watch = states.subscribe(undefined, {
      onData: ({ gameEvents }) => {
        resolve(gameEvents.map(({ type }) => type));
        watch.unsubscribe();
      },
    });
  });
  expect(events).toEqual(['roundStart', 'freezetimeEnd', 'kill']);
  await pc.play({ posts: posts.slice(4) }, app);
  const { video, sidecar } = await waitForMatch();
  expect(await durationSeconds(video)).toBeCloseTo(90, 1);
  expect(sidecar.events.map(({ type }) => type)).toEqual(['roundStart', 'freezetimeEnd', 'kill', 'roundEnd']);
});

test('without its library a match waits, and moves in once the library is back', async () => {
  const { pc, app, library, waitForMatch } = await setUp();
  // Waits until the app has set up its library. Removed any earlier, the folder could simply be
  // made again.
  await vi.waitFor(() => expect(existsSync(join(library, 'Tolvanex Data'))).toBe(true));
  rmSync(library, { recursive: true });
  // A file in the folder's place keeps the app from creating the library anew, so the match has to
  // wait elsewhere.
  writeFileSync(library, 'a drive that is away');
  await pc.play(won(), app);
  const held = join(pc.profile, 'held-matches');
  await vi.waitFor(() => expect(readdirSync(held).filter((name) => name.endsWith('.json'))).toHaveLength(1), 40_000);
  rmSync(library);
  await app.process.quit();
  await app.start();
  await waitForMatch();
  // The folder for waiting matches may be empty or gone altogether. Either will do.
  await vi.waitFor(() => expect(existsSync(held) ? readdirSync(held) : []).toEqual([]));
});

test('when another program holds the port, the game is told a new one', async () => {
  const { pc, app } = await setUp();
  await app.process.quit();
  // Reads the game's config file anew on each call, so the same function gives the port before and
  // after the change.
  const port = () => Number(/127\.0\.0\.1:(\d+)/.exec(readFileSync(pc.game.configFile, 'utf8'))?.[1]);
  const held = port();
  // The app has quit and given the port up, so the test can take it before the next start.
  const holder = createServer().listen(held, '127.0.0.1');
  onTestFinished(() => void holder.close());
  await app.start();
  const status = await app.rpc.gsi.status.query();
  expect(status.port).not.toBe(held);
  // The port that the app reports and the one written for the game have to agree, or the posts
  // would go nowhere.
  expect(port()).toBe(status.port);
  // The game is started again to take up the new config.
  await pc.game.close();
  await pc.game.start();
  await pc.play({ posts: won().posts.slice(0, 2) }, app);
  expect(await app.rpc.gsi.status.query()).toMatchObject({ status: 'connected', details: 'de_mirage' });
});
