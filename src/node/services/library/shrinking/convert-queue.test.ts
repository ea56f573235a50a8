/*
 * Puts ConvertQueue to work on short videos that ffmpeg makes in a temporary folder, and checks
 * the promises, the files and the sidecars afterwards. Each test calls setUp for a queue of its
 * own, with a list of the statuses seen and one of the paths held. Probing and stripping are real,
 * while the silent timeline and the check for sound are simple fakes; a test can override these
 * needs through setUp.
 */
import { mkdtemp, readdir, readFile, rm, stat, utimes, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { ConvertTo2DStatus } from '../../../../shared/records/video-jobs.ts';
import { createAppEvents } from '../../../app-events.ts';
import { createDiskLane } from '../../media/disk-lane.ts';
import { createFfmpegPath } from '../../media/ffmpeg-path.ts';
import { probeMedia } from '../../media/probe-media.ts';
import { runFfmpeg } from '../../media/run-ffmpeg.ts';
import { createStripToAudio } from '../../media/strip-to-audio.ts';
import { HeldFiles } from '../file-holds.ts';
import { ConvertQueue } from './convert-queue.ts';
import type { ConvertNeeds } from './convert-to-2d.ts';

const ffmpegPath = createFfmpegPath({ env: process.env, packaged: true, workingFolder: '', scriptFolder: '' });

const log = { debug() {}, info() {}, warn() {}, error() {} };

let library: string;
beforeEach(async () => (library = await mkdtemp(join(tmpdir(), 'tolvanex-shrinking-'))));
afterEach(() => rm(library, { recursive: true }));

/**
 * Both lavfi sources run without end, so -t is what ends the file. The sidecar goes beside the
 * video under the same base name, where the conversion looks for it.
 */
async function addMatch(name: string, sidecar: object, seconds = 2) {
  const path = join(library, `${name}.mkv`);
  const inputs = ['-f', 'lavfi', '-i', 'testsrc2=s=320x180', '-f', 'lavfi', '-i', 'sine'];
  await runFfmpeg(ffmpegPath(), { args: [...inputs, '-t', String(seconds), '-preset', 'ultrafast', path] });
  await writeFile(join(library, `${name}.json`), JSON.stringify(sidecar));
  return path;
}

function setUp(changes: Partial<ConvertNeeds> = {}) {
  const appEvents = createAppEvents();
  const held: string[][] = [];
  // Notes the held paths at each call from HeldFiles. push returns the new length, which is at
  // least 1, so the callback answers false each time.
  const holds: HeldFiles = new HeldFiles(() => held.push(holds.current.videoPaths) === 0);
  const queue: ConvertQueue = new ConvertQueue({
    isOurs: (path) => path.startsWith(library),
    stripToAudio: createStripToAudio({ ffmpegPath, diskLane: createDiskLane(), isGameRunning: () => false, log }),
    makeSilentTimeline: (path, seconds) => writeFile(path, `silence of ${seconds} s`),
    hasSound: async (path) => !path.includes('mute'),
    hasPicture: async (path) => (await probeMedia(ffmpegPath(), path)).videoCodec !== 'unknown',
    durationOf: async (path) => (await probeMedia(ffmpegPath(), path)).durationSeconds,
    isRendering: () => false,
    holds,
    appEvents,
    log,
    ...changes,
  });
  // The status getter builds new objects on each read, so these snapshots keep their values while
  // the jobs go on changing.
  const seen: ConvertTo2DStatus[] = [];
  appEvents.on('convertTo2DChanged', () => seen.push(queue.status));
  return { queue, seen, held };
}

const readSidecar = async (name: string) => JSON.parse(await readFile(join(library, `${name}.json`), 'utf8')) as object;

test('matches lose their picture one after another and keep the rest', async () => {
  const notes = [{ id: 'n1' }];
  const [first, second, third] = await Promise.all([
    addMatch('first', { events: [], notes }),
    addMatch('second', { events: [] }),
    addMatch('third', { events: [] }),
  ]);
  const { size } = await stat(first);
  const { queue, seen, held } = setUp();

  // The queue is empty, so the first match starts at once and stands at the head of the list.
  // That's why drop refuses it but takes out the third, which still waits.
  const asked = queue.convert(first);
  expect(queue.convert(first)).toBe(asked);
  const later = queue.convert(second);
  const dropped = queue.convert(third);
  expect([queue.drop(first), queue.drop(third)]).toEqual([false, true]);
  await expect(dropped).rejects.toThrow('taken out');

  expect(await asked).toEqual({ outcome: 'converted', freedBytes: size - (await stat(first)).size, keptAudio: true });
  expect(await readSidecar('first')).toEqual({ events: [], notes, audioOnly: true });
  const { videoCodec, durationSeconds } = await probeMedia(ffmpegPath(), first);
  expect([videoCodec, Math.round(durationSeconds)]).toEqual(['unknown', 2]);
  await later;
  expect(seen.every(({ jobs }) => jobs.filter(({ phase }) => phase === 'converting').length <= 1)).toBe(true);
  // The dropped match isn't counted. A job is settled and shifted off the list without an await in
  // between, so the list is already empty here.
  expect(queue.status).toEqual({ jobs: [], done: 2 });
  // A match is held only around its replacement, and let go before the next one is held.
  expect(held).toEqual([[first], [], [second], []]);
  expect(await queue.convert(first)).toEqual({ outcome: 'already-2d' });
});

// A demoOnly match with a povRender isn't 2D yet. Converting it removes povRender, and demoOnly
// alone then tells that it's 2D, so audioOnly isn't added. The other match counts as soundless
// because its path contains mute.
test.each([
  { name: 'render', before: { demoOnly: true, povRender: { steamId: '1' } }, after: { demoOnly: true } },
  { name: 'mute', before: {}, after: { audioOnly: true } },
])('a match without a sound of its own gets a silent timeline: $name', async ({ name, before, after }) => {
  const path = await addMatch(name, before);
  expect(await setUp().queue.convert(path)).toMatchObject({ outcome: 'converted', keptAudio: false });
  expect(await readFile(path, 'utf8')).toMatch(/^silence of 2(\.\d+)? s$/);
  expect(await readSidecar(name)).toEqual(after);
});

test('a match that is deleted, or wanted as it is, by the end of the work is left so', async () => {
  const [deleted, spared] = await Promise.all([addMatch('deleted', { events: [] }), addMatch('spared', {})]);
  const { size } = await stat(spared);
  const strip = createStripToAudio({ ffmpegPath, diskLane: createDiskLane(), isGameRunning: () => false, log });
  const { queue } = setUp({
    // Deletes the first video just when it would be replaced, so the strip fails and the missing
    // file turns the error into the deletion message. The second keeps the queue's own callback,
    // which throws before it writes a mark.
    stripToAudio: (path, callbacks, options) =>
      strip(
        path,
        { ...callbacks, onReplacing: () => (path === deleted ? rm(path) : callbacks?.onReplacing?.()) },
        options,
      ),
  });
  await expect(queue.convert(deleted)).rejects.toThrow('The match was deleted first.');
  await expect(queue.convert(spared, () => false)).rejects.toThrow('stay as it is');
  expect((await readdir(library)).toSorted()).toEqual(['deleted.json', 'spared.json', 'spared.mkv']);
  expect((await stat(spared)).size).toBe(size);
});

test('a match that the user asks for is shrunk, though whoever asked first wants it no more', async () => {
  const path = await addMatch('asked', {});
  const { queue } = setUp();
  // Alone, this request would reject at the replacement. The second one joins its isWanted with an
  // or, so false || true lets the work go on.
  const first = queue.convert(path, () => false);
  expect(queue.convert(path)).toBe(first);
  expect(await first).toMatchObject({ outcome: 'converted' });
});

test('a start finishes what a killed app had left between a video and its record', async () => {
  const paths = await Promise.all(['replaced', 'untouched', 'gone'].map((name) => addMatch(name, { events: [] })));
  const [replaced = '', , gone = ''] = paths;
  const { queue } = setUp();
  await queue.convert(replaced);
  // Takes audioOnly back out, as if the app had been killed after the replacement but before the
  // record was written.
  await writeFile(join(library, 'replaced.json'), '{"events":[]}');
  await rm(gone);
  for (const path of paths) {
    await writeFile(`${path}.shrinking`, '');
    await utimes(`${path}.shrinking`, 1, 1);
  }
  await queue.finishCutOff(library);
  // Three cases meet here: a video without a picture gets audioOnly, one that still has its
  // picture keeps its record, and a missing one only loses its mark.
  expect(await readSidecar('replaced')).toEqual({ events: [], audioOnly: true });
  expect(await readSidecar('untouched')).toEqual({ events: [] });
  expect((await readdir(library)).filter((name) => !name.endsWith('.json'))).toEqual(['replaced.mkv', 'untouched.mkv']);
});

const failing = (code?: string) => ({
  stripToAudio: () => Promise.reject(Object.assign(new Error('no'), { code })),
});

test.each([
  { name: 'deleted', changes: {}, error: 'The match was deleted first.' },
  { name: 'being rendered', changes: { isRendering: () => true }, error: "It's rendering right now." },
  { name: 'open elsewhere', changes: failing('EBUSY'), error: 'Another app has it open.' },
  { name: 'on a full drive', changes: failing('ENOSPC'), error: 'The original is untouched.' },
])('a match that is $name stays as it was', async ({ name, changes, error }) => {
  // The text written here is never probed: hasSound judges by the path, and the strip is either
  // replaced by a rejection or never reached.
  const path = join(library, 'match.mkv');
  if (name !== 'deleted') {
    await writeFile(path, 'video');
    await writeFile(join(library, 'match.json'), '{"events":[]}');
  }
  const before = await readdir(library);
  const { queue, held } = setUp(changes);
  await expect(queue.convert(path)).rejects.toThrow(error);
  expect(await readdir(library)).toEqual(before);
  if (name !== 'deleted') expect(await readSidecar('match')).toEqual({ events: [] });
  expect(held.at(-1) ?? []).toEqual([]);
  await vi.waitFor(() => expect(queue.status.jobs).toEqual([]));
});
