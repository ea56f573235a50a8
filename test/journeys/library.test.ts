/*
 * Runs the app without a window on a library folder made for the test, and checks both what its
 * lists show and what lies on the disk. startWithLibrary writes the first files and starts the
 * app; followList then folds the updates of a subscription into one current list. Lists and files
 * change some time after the call that causes it, so those checks poll with vi.waitFor, while the
 * answers of the calls themselves are checked directly.
 */
import { mkdirSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { probeMedia } from '../../src/node/services/media/probe-media.ts';
import {
  applyUpdate,
  latestMatchFirst,
  type ListRules,
  type ListUpdate,
  newestFirst,
} from '../../src/shared/library/list-updates.ts';
import type { LibraryClip, LibraryNotes, LibraryVideo } from '../../src/shared/records/library.ts';
import type { Sidecar } from '../../src/shared/records/sidecar.ts';
import { HeadlessApp } from '../pretend/headless-app.ts';
import { createPretendPc } from '../pretend/pretend-pc.ts';
import { ffmpegProgram, runFfmpeg } from '../pretend/recording.ts';

const endedAt = Date.UTC(2026, 0, 31, 18);

/**
 * A complete sidecar in the current schema. Every match made from it ends at the same moment, so
 * two of them cannot be told apart by time.
 */
const sidecar = (id: string): Sidecar => ({
  schemaVersion: 2,
  metadata: { id, mapName: 'de_nuke', gameMode: 'competitive', ctScore: 13, tScore: 4, timestamp: endedAt },
  events: [
    {
      type: 'kill',
      timestamp: endedAt,
      round: 1,
      playerName: 'Zoë',
      weapon: 'awp',
      isHeadshot: true,
      roundKillCount: 1,
    },
  ],
  notes: [],
});

/**
 * The files are on the disk before the app starts, so its first look at the library meets them.
 * Strings are written as they are and anything else as JSON. The returned `write` adds files while
 * the app runs.
 */
async function startWithLibrary(files: Record<string, unknown>) {
  const pc = await createPretendPc();
  onTestFinished(() => pc.remove());
  const library = join(pc.folder, 'My matches');
  pc.writeSettings({ onboardingComplete: true, outputPath: library });
  mkdirSync(library);
  const write = (name: string, content: unknown) =>
    writeFileSync(join(library, name), typeof content === 'string' ? content : JSON.stringify(content));
  for (const [name, content] of Object.entries(files)) write(name, content);
  const app = new HeadlessApp(pc);
  // Vitest runs these hooks in reverse order, so the app has ended before the folder it works in
  // is removed.
  onTestFinished(() => app.process.end());
  await app.start();
  return { app, library, write };
}

/** A list as a window sees it. */
function followList<Entry>(
  procedure: { subscribe(input: undefined, observer: { onData(update: ListUpdate<Entry>): void }): unknown },
  rules: ListRules<NoInfer<Entry>>,
) {
  // The object is handed back at once and its list is swapped with each update. Read `seen.list`
  // anew each time: a copy taken early stays undefined or goes stale. Undefined means that no
  // update has come yet, which is different from an empty list.
  const seen: { list?: readonly Entry[] } = {};
  procedure.subscribe(undefined, {
    onData: (update) => void (seen.list = applyUpdate(seen.list ?? [], update, rules)),
  });
  return seen;
}

test('the library lists matches with both their files, and rewrites an old sidecar once', async () => {
  // The old form has no schemaVersion, no weapon, and `kills` where the new one has
  // `roundKillCount`. The rewrite has to carry the 2 over and fill in 'unknown' for the weapon.
  const old = { metadata: sidecar('old').metadata, events: [{ type: 'kill', timestamp: endedAt, round: 1, kills: 2 }] };
  const { app, library, write } = await startWithLibrary({
    'good.mkv': 'video',
    'good.json': sidecar('good'),
    'old.mkv': 'video',
    'old.json': old,
    'video without sidecar.mkv': 'video',
    'sidecar without video.json': sidecar('alone'),
    'temp_events.json': { events: [] },
  });
  const matches = followList<LibraryVideo>(app.rpc.video.list, newestFirst);
  // Sorted by name, so the check does not depend on how newestFirst places matches with equal
  // times.
  const names = () => matches.list?.map(({ name }) => name).toSorted();
  await vi.waitFor(() => expect(names()).toEqual(['good.mkv', 'old.mkv']));
  const oldSidecar = join(library, 'old.json');
  const readOld = () => JSON.parse(readFileSync(oldSidecar, 'utf8')) as Sidecar;
  await vi.waitFor(() =>
    expect(readOld()).toMatchObject({
      schemaVersion: 2,
      events: [{ type: 'kill', weapon: 'unknown', roundKillCount: 2 }],
    }),
  );
  // Both are needed to notice a second rewrite: writing in place changes the time, and putting a
  // new file in its place changes the inode.
  const { mtimeMs, ino } = statSync(oldSidecar);

  await app.process.quit();
  await app.start();
  write('new.mkv', 'video');
  write('new.json', sidecar('new'));
  // The video stays, but without its sidecar it is no longer a match and has to leave the list.
  rmSync(join(library, 'good.json'));
  await vi.waitFor(() => expect(names()).toEqual(['new.mkv', 'old.mkv']));
  expect(statSync(oldSidecar)).toMatchObject({ mtimeMs, ino });
  expect(app.process.errors).toEqual([]);
});

test('a note is stored with its picture, or not at all', async () => {
  const { app, library } = await startWithLibrary({ 'match.mkv': 'video', 'match.json': sidecar('match') });
  const videoSrc = `file://${join(library, 'match.mkv')}`;
  const picture = Buffer.from('a picture').toString('base64');
  // Two timing entries go with each stroke, so 65 strokes come with 130 entries, from 0 to 1290.
  // The number of strokes is what decides between a note that is taken (64) and one that is
  // refused (65).
  const save = (strokeCount: number) =>
    app.rpc.notes.save.mutate({
      videoSrc,
      timestamp: 12.5,
      content: ' Late rotate ',
      snapshot: { v: 1, kind: 'frame', map: 'de_nuke', round: 3, tick: 9000 },
      image: picture,
      thumb: picture,
      pin: {
        x: 0.5,
        y: 0.25,
        tick: 9000,
        strokes: Array.from({ length: strokeCount }, () => ({ color: '#ff8800', points: [0, 0, 1, 1] })),
        timing: Array.from({ length: strokeCount * 2 }, (_, i) => i * 10),
      },
    });
  // The text of the sidecar shows a note that was added, and the names of all files show a picture
  // that was left behind.
  const readFiles = () => [
    readFileSync(join(library, 'match.json'), 'utf8'),
    ...readdirSync(library, { recursive: true }),
  ];

  const saved = await save(64);
  expect(saved).toEqual({ success: true, createdAt: expect.any(Number) });
  const [note] = await app.rpc.notes.getOnce.query({ videoSrc });
  // The spaces around the content are gone, and all 64 strokes are still there.
  expect(note).toMatchObject({ v: 2, content: 'Late rotate', timestamp: 12.5, pin: { strokes: { length: 64 } } });
  expect(readFileSync(note?.snapshotImagePath ?? '', 'utf8')).toBe('a picture');
  expect(readFileSync(note?.snapshotThumbPath ?? '', 'utf8')).toBe('a picture');

  const listed = followList<LibraryNotes>(app.rpc.notes.list, latestMatchFirst);
  await vi.waitFor(() =>
    expect(listed.list).toMatchObject([{ videoExists: true, notes: [{ content: 'Late rotate' }] }]),
  );

  const before = readFiles();
  expect(await save(65)).toMatchObject({ success: false });
  expect(readFiles()).toEqual(before);
});

test('a clip is cut out of a match, outlives it, and both can be deleted', async () => {
  // Only the sidecar is there at first. The match can be listed once ffmpeg has written the video
  // next to it.
  const { app, library, write } = await startWithLibrary({ 'match.json': sidecar('match') });
  const videoPath = join(library, 'match.mkv');
  await runFfmpeg(['-f', 'lavfi', '-i', 'testsrc2=s=320x180:r=30:d=8', '-f', 'lavfi', '-i', 'sine=d=8', videoPath]);
  // Two seconds of sound without a picture or a sidecar, so it never counts as a match, yet it can
  // be named as the source of a clip.
  await runFfmpeg(['-f', 'lavfi', '-i', 'sine=d=2', join(library, 'sound.mkv')]);
  write('match.demo.json.gz', 'a replay');
  write('match.txt', 'of the user');
  const matches = followList<LibraryVideo>(app.rpc.video.list, newestFirst);
  const clips = followList<LibraryClip>(app.rpc.video.clips, newestFirst);
  await vi.waitFor(() => expect(matches.list).toHaveLength(1));

  const cut = { sourcePath: videoPath, startTime: 2.5, endTime: 5.5 };
  // Not awaited on purpose: the second export has to arrive while this one is still running, to be
  // turned down.
  const running = app.rpc.video.exportClip.mutate({ ...cut, name: 'The ace' });
  expect(await app.rpc.video.exportClip.mutate(cut)).toMatchObject({
    error: expect.stringMatching('already in progress'),
  });
  const made = await running;
  const clipPath = made.success ? made.clipPath : '';
  await vi.waitFor(() =>
    expect(clips.list).toMatchObject([
      { path: clipPath, sourceVideoName: 'match', duration: 3, size: expect.any(Number) },
    ]),
  );
  await vi.waitFor(() => expect(clips.list).toMatchObject([{ customName: 'The ace' }]));
  // An empty name takes the custom name away instead of storing an empty one.
  await app.rpc.video.renameClip.mutate({ clipPath, name: '' });
  await vi.waitFor(() => expect(clips.list?.[0]?.customName).toBeUndefined());
  // With 0 digits the length may be off by less than half a second.
  expect((await probeMedia(ffmpegProgram, clipPath)).durationSeconds).toBeCloseTo(3, 0);
  // Each case changes one thing in `cut`: 2.5 to 3 is half a second, 20 to 22 lies behind the end
  // of the 8 second video, one file does not exist, and one has no picture.
  for (const [change, words] of [
    [{ endTime: 3 }, 'at least 1 second'],
    [{ startTime: 20, endTime: 22 }, 'came back empty'],
    [{ sourcePath: join(library, 'gone.mkv') }, 'Source video file not found'],
    [{ sourcePath: join(library, 'sound.mkv'), startTime: 0 }, 'no video track'],
  ] as const) {
    expect(await app.rpc.video.exportClip.mutate({ ...cut, ...change })).toMatchObject({
      error: expect.stringMatching(words),
    });
  }

  // The window records the board of a match without a picture, in a size and format of its own.
  const board = await runFfmpeg(['-f', 'lavfi', '-i', 'testsrc2=s=321x181:d=2', '-f', 'webm', '-']);
  const recording = board.toString('base64');
  // The same source was refused above for having no video track. With a recording sent along, it
  // is accepted.
  const ofBoard = await app.rpc.video.exportClip.mutate({ ...cut, sourcePath: join(library, 'sound.mkv'), recording });
  expect(ofBoard).toMatchObject({ success: true });
  await vi.waitFor(() => expect(clips.list?.map(({ sourceVideoName }) => sourceVideoName)).toEqual(['sound', 'match']));

  await app.rpc.video.delete.mutate({ videoPath });
  await vi.waitFor(() => expect(matches.list).toEqual([]));
  // The replay file went with the match, though the test never named it. The user's own text file
  // and the clips stay.
  expect(readdirSync(library).toSorted()).toEqual(['Clips', 'Tolvanex Data', 'match.txt', 'sound.mkv']);
  const gone = join(library, '..', 'outside.mkv');
  // The path in the middle names no file and lies outside the library. It is reported, and the
  // clips before and after it are deleted all the same.
  expect(await app.rpc.video.deleteMany.mutate({ videoPaths: [clipPath, gone, clips.list?.[0]?.path ?? ''] })).toEqual({
    errors: [gone],
  });
  await vi.waitFor(() => expect(clips.list).toEqual([]));
  expect(app.process.errors).toEqual([]);
});
