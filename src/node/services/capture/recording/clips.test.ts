/*
 * Tests how clip folders are put on the wall clock, listed, cut down to the chunks of a match and
 * chosen among several roots. `makeClip` writes real folders of empty chunk files into a temporary
 * root, and the files' write times play the part of the recorder. Most expectations follow from
 * one rule: chunk n covers the seconds from (n − 1) × 3 to n × 3 after `startMs`.
 */
import { mkdirSync, mkdtempSync, rmSync, utimesSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createAppLog } from '../../logging/app-log.ts';
import { clipClock } from './clip-clock.ts';
import { pickCoveringClip, type RecordingRoot } from './locate-recording.ts';
import { listMatchChunks } from './match-chunks.ts';
import { listRecordingClips } from './recording-clips.ts';

const log = createAppLog({ now: Date.now, lowest: 'error', sinks: [] });
const startMs = Date.UTC(2026, 0, 31, 18);

let root: string;
beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), 'tolvanex-clips-'));
  // Five hours behind UTC in January, so a folder's name gives two clearly different moments when
  // read as UTC and as local time, wherever the tests run.
  vi.stubEnv('TZ', 'America/New_York');
});
afterEach(() => {
  vi.unstubAllEnvs();
  rmSync(root, { recursive: true });
});

type Clip = { name?: string; numbers?: readonly number[]; writtenMs?(number: number): number };

/**
 * A chunk is written when it ends, so chunk 4, which begins at 9 s, carries the time of 12 s.
 */
const inTime = (number: number) => startMs + number * 3000;

function makeClip({ name = 'bg_730_20260131_180000', numbers = [4, 5, 6, 7, 8], writtenMs = inTime }: Clip = {}) {
  const folder = join(root, 'video', name);
  mkdirSync(folder, { recursive: true });
  for (const number of numbers) {
    for (const stream of [0, 1]) {
      const path = join(folder, `chunk-stream${stream}-${String(number).padStart(5, '0')}.m4s`);
      writeFileSync(path, '');
      // `utimesSync` takes seconds, not milliseconds.
      utimesSync(path, writtenMs(number) / 1000, writtenMs(number) / 1000);
    }
  }
  // A chunk still being written. Were it counted, chunk 99 would show up in the lists and stretch
  // the covered time.
  writeFileSync(join(folder, 'chunk-stream0-00099.m4s.tmp'), '');
  return folder;
}

// The clock trusts write times only if they agree. One late write leaves the middle and both
// quarters at 0, so it does no harm. Copied files, all written at 90 s, put chunk 1 anywhere from
// 66 to 78 s; the quarters, 69 and 75, lie more than a second apart, so the folder's name decides.
// A clock 1e9 ms off is over eleven days away and fails the 15-hour limit.
test.each<{ name: string; clip: Clip; startsMs: number; addedS: number }>([
  { name: 'UTC', clip: {}, startsMs: startMs, addedS: 0 },
  { name: 'local time', clip: { name: 'bg_730_20260131_130000' }, startsMs: startMs, addedS: 0 },
  {
    name: 'a recorder that began later than its folder',
    clip: { writtenMs: (number) => inTime(number) + 700 },
    startsMs: startMs + 700,
    addedS: 0.7,
  },
  {
    name: 'one late write',
    clip: { writtenMs: (number) => inTime(number) + (number === 6 ? 9000 : 0) },
    startsMs: startMs,
    addedS: 0,
  },
  {
    name: 'a PC whose clock was wrong',
    clip: { writtenMs: (number) => inTime(number) - 1e9 },
    startsMs: startMs,
    addedS: 0,
  },
  { name: 'copied files', clip: { writtenMs: () => startMs + 90_000 }, startsMs: startMs, addedS: 0 },
])('a clip’s clock: $name', async ({ clip, startsMs, addedS }) => {
  const clock = await clipClock(makeClip(clip));
  expect(clock).toMatchObject({
    startEpochMs: startsMs,
    chunkMs: 3000,
    folderEpochMs: startMs,
    phase: { appliedS: addedS },
  });
});

test('clips tell what they cover; other apps and strange folders are left out', async () => {
  for (const name of ['fg_730_20260131_180000', 'bg_10_20260131_180000', 'notes']) makeClip({ name });
  makeClip({ name: 'bg_730_20260131_170000', writtenMs: (number) => inTime(number) - 3_600_000 });
  makeClip({ name: 'bg_730_20260131_200000', numbers: [] });
  // Chunks 4 to 8 reach from 3 × 3 = 9 s to 8 × 3 = 24 s.
  const covered = { coverStartS: startMs / 1000 + 9, coverEndS: startMs / 1000 + 24 };
  expect(await listRecordingClips(root)).toMatchObject([
    { name: 'bg_730_20260131_170000' },
    { name: 'fg_730_20260131_180000', chunkNumbers: [4, 5, 6, 7, 8], ...covered },
  ]);
  expect(await listRecordingClips(join(root, 'none'))).toEqual([]);
});

// Chunk 4 ends at 12 s and chunk 8 begins at 21 s, so a match from 12 to 21 s needs neither. An
// end 0.4 s into chunk 8 still leaves it out, while 0.6 s takes it in.
test.each([
  { name: 'both edges open', fromS: 12, toS: 21, expected: [5, 6, 7] },
  { name: 'touched chunks are taken whole', fromS: 14.9, toS: 21.6, expected: [5, 6, 7, 8] },
  { name: 'an end that is reported late', fromS: 12, toS: 21.4, expected: [5, 6, 7] },
  { name: 'a limit counts for each stream', fromS: 12, toS: 21, maxChunks: 2, expected: [5, 6] },
  { name: 'outside of the recording', fromS: 60, toS: 90, expected: [] },
])('chunks of a match: $name', async ({ fromS, toS, maxChunks, expected }) => {
  const session = { gameStartTime: startMs + fromS * 1000, gameEndTime: startMs + toS * 1000 };
  const { chunks, firstChunk, videoStartTime } = await listMatchChunks(makeClip(), { ...session, maxChunks }, log);
  expect(chunks.map(({ stream, number }) => [stream, number])).toEqual(
    [0, 1].flatMap((stream) => expected.map((n) => [stream, n])),
  );
  const [first] = expected;
  // With no chunk in range the result is null and 0, not an error.
  expect([firstChunk, videoStartTime]).toEqual(first ? [first, startMs + (first - 1) * 3000] : [null, 0]);
});

test('a match lies where the clock of its beginning puts it, though the PC has set it before or since', async () => {
  const setAt = [40, 120];
  // The clock is set back 5 s after chunk 40 and again after chunk 120. Samples from the whole
  // folder disagree by up to 10 s; chunks 51 to 100 agree on a start of −5 s, which makes chunk
  // 101 begin just as the match does.
  const writtenMs = (number: number) => inTime(number) - 5000 * setAt.filter((at) => number > at).length;
  const folder = makeClip({ numbers: Array.from({ length: 200 }, (_, i) => i + 1), writtenMs });
  const gameStartTime = writtenMs(100);
  const session = { gameStartTime, gameEndTime: gameStartTime + 150_000 };
  const { firstChunk, videoStartTime } = await listMatchChunks(folder, session, log);
  expect([firstChunk, videoStartTime]).toEqual([101, gameStartTime]);
});

test('without a clip’s name the write times decide', async () => {
  const session = { gameStartTime: startMs + 15_000, gameEndTime: startMs + 18_900 };
  const folder = makeClip({ name: 'renamed' });
  // Chunks 5 and 6 were finished at 15 and 18 s, within the match. The video starts one chunk
  // length before the first of these times, at 12 s.
  expect(await listMatchChunks(folder, session, log)).toMatchObject({
    chunks: [{ number: 5 }, { number: 6 }, { number: 5 }, { number: 6 }],
    videoStartTime: startMs + 12_000,
    clock: null,
  });
});

test('the clip that shows most of a match is taken, each folder searched once', async () => {
  makeClip();
  const listClips = vi.fn(listRecordingClips);
  const roots = ['saved', 'player'].map((source) => ({ root, source, accountId: null }) as RecordingRoot);
  const pick = (fromS: number, toS: number) =>
    pickCoveringClip(roots, startMs + fromS * 1000, startMs + toS * 1000, listClips);
  expect(await pick(0, 12)).toMatchObject({
    folder: { name: 'bg_730_20260131_180000' },
    source: 'saved',
    overlapMs: 3000,
  });
  // Both roots are the same folder, so one listing serves them, and the first root gives the
  // source.
  expect(listClips).toHaveBeenCalledOnce();
  expect(await pick(24, 60)).toMatchObject({ folder: null, roots: [{ folders: 1, newestEndMs: startMs + 24_000 }] });
});
