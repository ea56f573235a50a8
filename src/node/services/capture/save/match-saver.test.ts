/*
 * Saves matches from a generated recording with the real ffmpeg and real files, and checks the
 * videos and sidecars that come out. One recording is made for the whole run, and each test gets a
 * copy of it in a folder that stands for a PC. createSaver builds a saver on that folder; calling
 * it again in the same test plays the next launch, which knows of earlier saves through the files
 * on disk alone. Tests damage, delete or cut off something between these steps, and expectSaved
 * then compares the result with the untouched recording.
 */
import { execFileSync } from 'node:child_process';
import {
  cpSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmdirSync,
  rmSync,
  statSync,
  truncateSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { findFlashes } from '../../../../../test/pretend/flashes.ts';
import { createMatchSaver } from '../../../../../test/pretend/match-saver.ts';
import { writeRecording } from '../../../../../test/pretend/recording.ts';
import type { Sidecar } from '../../../../shared/records/sidecar.ts';
import { createAppEvents } from '../../../app-events.ts';
import { createAppLog } from '../../logging/app-log.ts';
import { createFfmpegPath } from '../../media/ffmpeg-path.ts';
import { probeMedia } from '../../media/probe-media.ts';
import { stagingRootOf } from './chunk-snapshot.ts';
import type { EndedMatch } from './match-saver.ts';
import { SaveProgress } from './save-progress.ts';

const ffmpegPath = createFfmpegPath({ env: process.env, packaged: true, workingFolder: '', scriptFolder: '' });
/**
 * Months count from 0, so this is 31 January, 18:00 UTC. Times in the tests are mostly given as
 * seconds after it.
 */
const recordedFrom = Date.UTC(2026, 0, 31, 18);
/**
 * The match lasts from second 60 to second 150 of the recording, 90 s in all, with footage to
 * spare on both sides.
 */
const match: EndedMatch = {
  gameStartTime: recordedFrom + 60_000,
  gameEndTime: recordedFrom + 150_000,
  map: 'de_mirage',
  gameMode: 'competitive',
  ctScore: 1,
  tScore: 0,
  playerTeam: 'CT',
  playerSteamId: '76561197961265729',
};

let folder: string;
let recorded: string;
beforeAll(async () => {
  folder = mkdtempSync(join(tmpdir(), 'tolvanex-save-'));
  // 180 s long. Tests must leave this one alone and work on their copy, as hashesOfRecording reads
  // it to know what a video should hold.
  recorded = await writeRecording(join(folder, 'made'), 180, { startMs: recordedFrom });
});
afterAll(() => rmSync(folder, { recursive: true }));

let pc: string;
let clip: string;
let clips: string[];
let eventsPath: string;
beforeEach(() => {
  // The apostrophe and the space put every path of a save to the test, also those quoted in the
  // list file that ffmpeg reads to join parts.
  pc = mkdtempSync(join(folder, "Bob's "));
  clip = join(pc, 'rec', 'video', basename(recorded));
  // The times of the files have to survive the copy: the save places events by when chunks were
  // written, as the test with the changed clock shows.
  cpSync(recorded, clip, { recursive: true, preserveTimestamps: true });
  clips = [clip];
  eventsPath = join(pc, 'events-1.json');
  writeFileSync(eventsPath, JSON.stringify({ events: [{ type: 'bombExplode', timestamp: 5, round: 1 }] }));
});

/**
 * Savers made in one test share the PC's folder but not their log lines, failures or progress. The
 * defaults are a library on the same PC, no running game and the real ffmpeg.
 */
function createSaver({ library = join(pc, 'library'), gameRuns = (): boolean => false, program = ffmpegPath() } = {}) {
  const lines: string[] = [];
  const log = createAppLog({ now: Date.now, lowest: 'info', sinks: [({ text }) => lines.push(text)] });
  const appEvents = createAppEvents();
  const progress = new SaveProgress({
    // Passes progress on as an app event, so tests can watch a save or step in at a certain stage.
    onChange: (status) => appEvents.emit('processingStatus', status),
    log,
    isGameRunning: gameRuns,
  });
  const failures: unknown[] = [];
  const saver = createMatchSaver(pc, {
    ffmpegPath: () => program,
    progress,
    isGameRunning: gameRuns,
    log,
    appEvents,
    library: () => library,
    // Reads clips when the save asks for it, so a test can still add recordings after the saver is
    // made.
    findRecording: async () => clips,
    onFailed: (_match, _id, error) => failures.push(error),
  });
  return { saver, progress, appEvents, lines, failures, library };
}

/** What the chunks of the match hold, joined by nothing but their order. */
function hashesOfRecording(streams: readonly number[]) {
  return streams.map((stream) => {
    // Chunks last 3 s: the 20 before second 60 are left out, and the 90 s of the match are the 30
    // from 00021 to 00050.
    const chunks = Array.from({ length: 30 }, (_, i) => `chunk-stream${stream}-000${21 + i}.m4s`);
    // The init segment has to come first, since the chunks can't be read without the stream's
    // setup in it.
    const input = Buffer.concat(
      [`init-stream${stream}.m4s`, ...chunks].map((name) => readFileSync(join(recorded, name))),
    );
    return hashes(['-i', '-'], input);
  });
}

/**
 * One hash per stream over its packets, copied without decoding, so a single changed, lost or
 * doubled packet shows. The stream's index is cut off the front: sound hashed alone is stream 0,
 * but stream 1 in a video.
 */
const hashes = (args: string[], input?: Buffer) =>
  execFileSync(ffmpegPath(), ['-v', 'error', ...args, '-c', 'copy', '-f', 'streamhash', '-'], { input })
    .toString()
    .replace(/^\d+,/gm, '')
    .trim();

/**
 * Expects a finished save: one video and its sidecar in the library and nothing else, and no
 * leftovers elsewhere. Stream 0 is the picture and stream 1 the sound.
 */
function expectSaved(library: string, streams: readonly number[] = [0, 1]) {
  const [json = '', video = '', ...others] = readdirSync(library);
  expect([json, video, others]).toEqual([`${basename(video, '.mkv')}.json`, expect.stringMatching(/\.mkv$/), []]);
  expect(hashes(['-i', join(library, video)]).split('\n')).toEqual(hashesOfRecording(streams));
  const sidecar = JSON.parse(readFileSync(join(library, json), 'utf8')) as Sidecar;
  expect(sidecar).toMatchObject({
    metadata: { mapName: 'de_mirage', ctScore: 1, tScore: 0, timestamp: match.gameEndTime },
    videoStartTime: match.gameStartTime,
    events: [{ type: 'bombExplode' }],
  });
  // The job file must go, or the next launch would save the match again.
  expect(readdirSync(join(pc, 'pending'))).toEqual([]);
  const staging = stagingRootOf(join(pc, 'rec'));
  // The test without hard links puts a plain file where the staging folder belongs; that counts as
  // nothing left behind.
  expect(statSync(staging).isFile() ? [] : readdirSync(staging)).toEqual([]);
  // The save has taken over the file of live events, and its content is in the sidecar now.
  expect(existsSync(eventsPath)).toBe(false);
  return { video: join(library, video), sidecar };
}

test('a match becomes one video with its sidecar, packet for packet as recorded', async () => {
  const { saver, library } = createSaver();
  expect(await saver.save(match, eventsPath)).toMatchObject({ ok: true });
  expectSaved(library);
});

test('the sound stays in step with the picture', async () => {
  const { saver, library } = createSaver();
  await saver.save({ ...match, gameEndTime: match.gameStartTime + 12_000 }, eventsPath);
  const video = readdirSync(library).find((name) => name.endsWith('.mkv')) ?? '';
  const { flashesMs, beepsMs } = await findFlashes(join(library, video));
  // The recording flashes every 5 s, so 12 s of it show flashes at 0, 5 and 10 s.
  expect(flashesMs).toHaveLength(3);
  // A missing beep counts as 0 ms, which the flashes at 5 and 10 s can't be near.
  for (const [i, atMs] of flashesMs.entries()) expect(Math.abs(atMs - (beepsMs[i] ?? 0))).toBeLessThan(40);
});

test('a recording that began anew during the match is one video, and events keep their place in it', async () => {
  // The first recording ends at second 180 and the second runs from 200 to 230. The video holds
  // 120 s and then 30 s, 150 in all, without the 20 s between them.
  const restarted = { ...match, gameEndTime: recordedFrom + 230_000 };
  clips.push(await writeRecording(join(pc, 'rec'), 30, { startMs: recordedFrom + 200_000 }));
  // Counted from the match's start at 60, second 100 shows at 40. Second 190 lies in the gap and
  // moves to the cut at 120, and 215 is 15 s into the second part, so at 135.
  const seconds = [100, 190, 215];
  const events = seconds.map((atSec) => ({ type: 'bombExplode', timestamp: recordedFrom + atSec * 1000, round: 1 }));
  writeFileSync(eventsPath, JSON.stringify({ events }));
  const { saver, appEvents, library } = createSaver();
  const seen: number[] = [];
  appEvents.on('processingStatus', ({ progress, isProcessing }) => isProcessing && seen.push(progress));
  await saver.save(restarted, eventsPath);
  // Progress must not fall back when the work passes from one part to the next or to joining them.
  expect(seen).toEqual(seen.toSorted((a, b) => a - b));
  const [json = '', video = '', ...others] = readdirSync(library);
  expect(others).toEqual([]);
  expect((await probeMedia(ffmpegPath(), join(library, video))).durationSeconds).toBeCloseTo(150, 0);
  const sidecar = JSON.parse(readFileSync(join(library, json), 'utf8')) as Sidecar;
  // The sound of the first part lasts a little longer than its picture.
  const shownAt = [40, 120, 135].map((second) => expect.closeTo(second, 1) as number);
  expect(sidecar.events.map(({ timestamp }) => (timestamp - match.gameStartTime) / 1000)).toEqual(shownAt);
});

test.each([7, -7])(
  'events keep their place in the video when the PC sets its clock by %i s meanwhile',
  async (setBySec) => {
    for (const name of readdirSync(clip)) {
      const path = join(clip, name);
      const writtenSec = statSync(path).mtimeMs / 1000;
      // Chunks written after second 105 get times that are 7 s off, as if the clock had been set
      // in the middle of the match.
      if (writtenSec > recordedFrom / 1000 + 105) utimesSync(path, writtenSec + setBySec, writtenSec + setBySec);
    }
    // The match's own clock keeps its pace.
    const seconds = [90, 108, 140];
    // One event before the change of the clock and two after it. All three must come out where
    // they went in.
    const events = seconds.map((atSec) => ({ type: 'bombExplode', timestamp: recordedFrom + atSec * 1000, round: 1 }));
    writeFileSync(eventsPath, JSON.stringify({ events }));
    const { saver, library } = createSaver();
    await saver.save(match, eventsPath);
    const [json = ''] = readdirSync(library);
    const sidecar = JSON.parse(readFileSync(join(library, json), 'utf8')) as Sidecar;
    expect(sidecar.events.map(({ timestamp }) => (timestamp - recordedFrom) / 1000)).toEqual(seconds);
  },
);

test('a part that the video tool leaves out is not lost', async () => {
  const program = join(pc, 'ffmpeg');
  const forget =
    'case "$*" in *"-f concat"*) for list in "$@"; do case "$list" in *.parts.saving) sed -i 2d "$list";; esac; done;; esac';
  // Stands in for ffmpeg: it deletes the second line of the list of parts before joining, then
  // runs the real tool, which ends with success on a video that lacks a part.
  writeFileSync(program, `#!/bin/sh\n${forget}\nexec ${ffmpegPath()} "$@"\n`, { mode: 0o755 });
  clips.push(await writeRecording(join(pc, 'rec'), 12, { startMs: recordedFrom + 200_000 }));
  const restarted = { ...match, gameEndTime: recordedFrom + 212_000 };
  const { saver, library } = createSaver({ program });
  // The parts last 120 s and 12 s. joinVideos asks for their sum less a second per part, 130 s,
  // and the joined video has about 120.
  expect(await saver.save(restarted, eventsPath)).toMatchObject({ ok: false });
  expect(readdirSync(library)).toEqual([]);
  // The failed save has kept its job, so a launch with the real tool can still deliver all 132 s.
  const next = createSaver();
  await next.saver.finishPendingSaves();
  const video = readdirSync(library).find((name) => name.endsWith('.mkv')) ?? '';
  expect((await probeMedia(ffmpegPath(), join(library, video))).durationSeconds).toBeCloseTo(132, 0);
});

test('a recording of which only sound is left costs the others no picture', async () => {
  const emptied = join(pc, 'rec', 'video', 'bg_730_20260131_175900');
  cpSync(clip, emptied, { recursive: true, preserveTimestamps: true });
  for (const name of readdirSync(emptied)) if (name.startsWith('chunk-stream0')) rmSync(join(emptied, name));
  // Goes in front, as recordings come in order of their start. The save must pass over it and not
  // take the sound-only recording as a reason to drop the picture.
  clips.unshift(emptied);
  const { saver, library } = createSaver();
  expect(await saver.save(match, eventsPath)).toMatchObject({ ok: true });
  expect(hashes(['-i', join(library, readdirSync(library)[1] ?? '')]).split('\n')).toEqual(hashesOfRecording([0, 1]));
});

/** What the app knows of a stretch of the match, in seconds of the recording. */
function part(fromSec: number, toSec: number, round: number) {
  const atMs = (sec: number) => recordedFrom + sec * 1000;
  // Each stretch has one event, 10 s after its start, and a round that is calibrated to the start
  // itself.
  const events = [{ type: 'bombExplode', timestamp: atMs(fromSec + 10), round }];
  const roundCalibration = { [round]: { absoluteTimestamp: atMs(fromSec), phaseEndsInAtStart: 15 } };
  // Written anew for each stretch, because the save before has used the file up.
  writeFileSync(eventsPath, JSON.stringify({ events, roundCalibration }));
  // The round doubles as the score, so a sidecar tells which stretch its metadata came from.
  return { ...match, gameStartTime: atMs(fromSec), gameEndTime: atMs(toSec), ctScore: round };
}

test('a match that goes on after a lost connection becomes one video, though its save is cut off', async () => {
  const { saver, library, lines } = createSaver();
  const first = await saver.save(part(30, 75, 1), eventsPath);
  const videoPath = first.ok ? first.videoPath : '';
  const sidecarPath = videoPath.replace('.mkv', '.json');
  const { metadata } = JSON.parse(readFileSync(sidecarPath, 'utf8')) as Sidecar;
  // The video is longer already when its sidecar can't be written.
  mkdirSync(`${sidecarPath}.tmp`);
  // The folder in the place of the sidecar's temporary file makes this save fail after the video
  // has already grown.
  expect(await saver.save(part(90, 150, 2), eventsPath)).toMatchObject({ ok: false });
  expect(lines).toContain(
    `Continuation detected: new footage resumes at round 2, ${basename(videoPath)} ended at round 1`,
  );
  rmdirSync(`${sidecarPath}.tmp`);

  const next = createSaver();
  // The second attempt must see that the footage is in the video already: 45 s and 60 s make 105
  // s, and adding the second stretch twice would make 165.
  await next.saver.finishPendingSaves();
  expect(readdirSync(library).toSorted()).toEqual([basename(sidecarPath), basename(videoPath)]);
  expect((await probeMedia(ffmpegPath(), videoPath)).durationSeconds).toBeCloseTo(105, 0);
  const { flashesMs } = await findFlashes(videoPath);
  // 9 flashes from the 45 s of the first stretch and 12 from the 60 s of the second.
  expect(flashesMs).toHaveLength(21);
  const sidecar = JSON.parse(readFileSync(sidecarPath, 'utf8')) as Sidecar;
  // Seconds into the video, whose first stretch starts at second 30 of the recording.
  const onVideo = (ms = 0) => Math.round((ms - recordedFrom) / 1000) - 30;
  // The second event happened at second 100, 10 s into its stretch. With 45 s of video before it
  // and the gap closed, it shows at 55.
  expect(sidecar.events.map(({ timestamp }) => onVideo(timestamp))).toEqual([10, 55]);
  expect(onVideo(sidecar.roundCalibration?.[2]?.absoluteTimestamp)).toBe(45);
  // The match keeps the id of its first save, while score and end come from the continuation.
  expect(sidecar.metadata).toMatchObject({ id: metadata?.id, ctScore: 2, timestamp: recordedFrom + 150_000 });
});

test('after two lost connections each cut tells of its own gap', async () => {
  const { saver, library } = createSaver();
  await saver.save(part(30, 51, 1), eventsPath);
  await saver.save(part(72, 90, 2), eventsPath);
  await saver.save(part(99, 120, 3), eventsPath);
  const [json = '', ...others] = readdirSync(library);
  // Two files in all: both continuations have gone into the first video.
  expect(others).toHaveLength(1);
  const { videoCuts } = JSON.parse(readFileSync(join(library, json), 'utf8')) as Sidecar;
  // From 51 to 72 are 21 s and from 90 to 99 are 9 s. The second continuation must keep the first
  // cut and add its own.
  expect(videoCuts?.map(({ lostMs }) => Math.round(lostMs / 1000))).toEqual([21, 9]);
});

test('Steam may delete its chunks as soon as they are pinned', async () => {
  const { saver, appEvents, library } = createSaver();
  // The first status is the moment from which the save has to manage without Steam's files.
  appEvents.once('processingStatus', () => rmSync(clip, { recursive: true }));
  expect(await saver.save(match, eventsPath)).toMatchObject({ ok: true });
  expectSaved(library);
});

test.each([
  { name: 'cut short', damage: (path: string) => truncateSync(path, 2000) },
  { name: 'full of zeros', damage: (path: string) => writeFileSync(path, Buffer.alloc(statSync(path).size)) },
])('a chunk $name costs the video nothing of what follows', async ({ damage }) => {
  // Chunk 30 covers seconds 87 to 90 of the recording, which are 27 to 30 of the video.
  damage(join(clip, 'chunk-stream0-00030.m4s'));
  const { saver, library, lines } = createSaver();
  await saver.save({ ...match, gameEndTime: match.gameStartTime + 43_000 }, eventsPath);
  expect(lines).toContain('Leaving out 1 damaged chunk(s): chunk-stream0-00030.m4s');
  const video = readdirSync(library).find((name) => name.endsWith('.mkv')) ?? '';
  const { flashesMs } = await findFlashes(join(library, video));
  // No flash falls within the lost chunk, so all nine must be there, and those from 30 s on must
  // not have moved forward to fill the hole.
  expect(flashesMs.map((ms) => Math.round(ms / 1000))).toEqual([0, 5, 10, 15, 20, 25, 30, 35, 40]);
});

test('on a drive without hard links the chunks are copied first', async () => {
  // With a file in its place the staging folder can't be made, which forces the save to put its
  // chunks elsewhere.
  writeFileSync(stagingRootOf(join(pc, 'rec')), 'no folder can be made here');
  const { saver, library } = createSaver();
  expect(await saver.save(match, eventsPath)).toMatchObject({ ok: true });
  expectSaved(library);
});

test('a match waits in the held folder while the library cannot be written', async () => {
  writeFileSync(join(pc, 'library'), 'no folder can be made here');
  const { saver, lines } = createSaver();
  // Being held counts as saved: the match is complete, just not in the library yet.
  expect(await saver.save(match, eventsPath)).toMatchObject({ ok: true });
  expectSaved(join(pc, 'held'));
  expect(lines).toContainEqual(expect.stringMatching(/^FFmpeg couldn't open its output in .*, saving this match to /));
});

test('on a nearly full drive the sound is saved alone', async () => {
  const program = join(pc, 'ffmpeg');
  const noRoom = 'case "$*" in *stream0*) echo "av_write_frame(): No space left on device" >&2; exit 1;; esac';
  // Fails with ffmpeg's message for a full drive whenever the arguments name the picture's stream,
  // and passes other calls on to the real tool.
  writeFileSync(program, `#!/bin/sh\n${noRoom}\nexec ${ffmpegPath()} "$@"\n`, { mode: 0o755 });
  const { saver, library } = createSaver({ program });
  expect(await saver.save(match, eventsPath)).toMatchObject({ ok: true });
  expect(expectSaved(library, [1]).sidecar.audioOnly).toBe(true);
});

test('a save that was cut off is finished at the next launch, once', async () => {
  // The running game slows the save down, so that it is still at work when it is stopped after
  // half a second.
  const first = createSaver({ gameRuns: () => true });
  first.appEvents.on(
    'processingStatus',
    ({ stage }) => stage === 'processing' && setTimeout(() => first.saver.stop(), 500),
  );
  expect(await first.saver.save(match, eventsPath)).toMatchObject({ ok: false });
  // A save cut off by quitting isn't a failure to tell the user of; its job stays for the next
  // launch.
  expect(first.failures).toEqual([]);
  // What a killed tool leaves behind, and what Steam does meanwhile.
  const [job = ''] = readdirSync(join(pc, 'pending'));
  const { outputFile } = JSON.parse(readFileSync(join(pc, 'pending', job), 'utf8')) as { outputFile: string };
  writeFileSync(`${outputFile}.99-1.saving`, 'half a video');
  // Of a power cut: it may hold notes.
  const sidecarPath = outputFile.replace('.mkv', '.json');
  // A sidecar that breaks off in the middle can't be parsed, yet it must be set aside and not
  // overwritten.
  writeFileSync(sidecarPath, '{"notes": [');
  rmSync(clip, { recursive: true });

  const next = createSaver();
  // Has to come before any save of this launch, as it clears away half videos.
  await next.saver.removeUnfinished();
  await next.saver.finishPendingSaves();
  const [aside = ''] = readdirSync(next.library).filter((name) => name.includes('damaged'));
  expect(readFileSync(join(next.library, aside), 'utf8')).toBe('{"notes": [');
  // expectSaved wants nothing in the library but the video and its sidecar.
  rmSync(join(next.library, aside));
  expectSaved(next.library);
});

test('a save that was cut off goes to the library that the user has chosen since', async () => {
  const first = createSaver();
  // Stopped before it starts, the save still writes its job and then gives up, which leaves a
  // pending save without any waiting.
  first.saver.stop();
  await first.saver.save(match, eventsPath);
  const next = createSaver({ library: join(pc, 'new library') });
  await next.saver.finishPendingSaves();
  expectSaved(next.library);
  // Nothing had been written to the old library, so the whole save can move to the new one.
  expect(readdirSync(first.library)).toEqual([]);
});

test.each([
  {
    name: 'pins the rest',
    happens(stagingDir: string) {
      // Two chunks are no longer pinned but still in the recording, and a third is pinned but gone
      // from the recording. Neither place alone has them all.
      rmSync(join(stagingDir, 'chunk-stream0-00050.m4s'));
      rmSync(join(stagingDir, 'chunk-stream1-00021.m4s'));
      rmSync(join(clip, 'chunk-stream0-00021.m4s'));
    },
  },
  { name: 'has what it pinned when Steam deletes the recording', happens: () => rmSync(clip, { recursive: true }) },
])('a save that was cut off while it pinned its chunks $name', async ({ happens }) => {
  const first = createSaver();
  first.saver.stop();
  await first.saver.save(match, eventsPath);
  const [job = ''] = readdirSync(join(pc, 'pending'));
  const path = join(pc, 'pending', job);
  const { stagingDir, ...rest } = JSON.parse(readFileSync(path, 'utf8')) as { stagingDir: string };
  // Puts the job back to how it is first written, when pinning isn't done and the start of the
  // video isn't known yet.
  writeFileSync(path, JSON.stringify({ ...rest, stagingDir, pinning: true, videoStartTime: 0 }));
  happens(stagingDir);

  const next = createSaver();
  await next.saver.finishPendingSaves();
  expectSaved(next.library);
});

test('beside the game the save keeps its pace, and starts over when the game closes', async () => {
  let running = true;
  const { saver, progress, appEvents, lines, library } = createSaver({ gameRuns: () => running });
  const seen: number[] = [];
  appEvents.on('processingStatus', ({ progress: percent, isProcessing }) => isProcessing && seen.push(percent));
  const saved = saver.save(match, eventsPath);
  await vi.waitFor(() => expect(progress.getStatus().progress).toBeGreaterThan(20));
  expect(progress.getStatus()).toMatchObject({ isPaced: true, stage: 'processing' });
  expect(saver.inFlight.count()).toBe(1);
  // At 8 times normal speed the 90 s of the match take about 11 s, so what is left needs more than
  // one second but far less than sixty.
  expect([saver.inFlight.canFinishWithin(1000), saver.inFlight.canFinishWithin(60_000)]).toEqual([false, true]);
  // From here on the save has no reason to hold back, so it drops the slow run and starts again at
  // full speed.
  running = false;
  expect(await saved).toMatchObject({ ok: true });
  // One paced run: the one after the game closed goes without a limit.
  expect(lines.filter((line) => line.includes('-readrate 8'))).toHaveLength(1);
  // Though the tool starts over, the percentage shown must not drop.
  expect(seen).toEqual(seen.toSorted((a, b) => a - b));
  expectSaved(library);
});

test('the player pauses a save and takes off its pace', async () => {
  const { saver, progress, lines, library } = createSaver({ gameRuns: () => true });
  const saved = saver.save(match, eventsPath);
  await vi.waitFor(() => expect(progress.getStatus().progress).toBeGreaterThan(2));
  await progress.togglePause();
  expect(progress.getStatus().isPaused).toBe(true);
  // A paused save has no end in sight, however much time it is given.
  expect(saver.inFlight.canFinishWithin(60_000)).toBe(false);
  await progress.togglePause();
  // Going on after the pause starts the tool again, and still at the game's pace.
  await vi.waitFor(() => expect(lines.filter((line) => line.includes('-readrate 8'))).toHaveLength(2));
  // The game is still running here, so it is the player's wish alone that lifts the pace.
  progress.unpace();
  expect(await saved).toMatchObject({ ok: true });
  expectSaved(library);
});
