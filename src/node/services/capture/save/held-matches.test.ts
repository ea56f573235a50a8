/*
 * Runs moveHeldMatches and pacedCopyFile on real files in a temporary folder that is made anew for
 * each test, with held and library side by side. Tests lay out files with write, let move gather
 * the counts, log lines and moved paths, and compare what read finds on disk afterwards.
 * Interrupted moves aren't provoked: their leftovers are written down as files, and the next move
 * has to make sense of them.
 */
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { createAppLog } from '../../logging/app-log.ts';
import { moveHeldMatches } from './move-held-matches.ts';
import { pacedCopyFile } from './paced-copy.ts';

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'tolvanex-held-'));
  for (const name of ['held', 'library']) mkdirSync(join(folder, name));
});
afterEach(() => rmSync(folder, { recursive: true }));

const write = (files: Record<string, string>) => {
  for (const [path, content] of Object.entries(files)) {
    mkdirSync(dirname(join(folder, path)), { recursive: true });
    writeFileSync(join(folder, path), content);
  }
};
/**
 * Maps paths relative to the test's folder to their contents. Folders drop out, so an empty one
 * that is left behind doesn't show here.
 */
const read = () =>
  Object.fromEntries(
    readdirSync(folder, { recursive: true, withFileTypes: true })
      .filter((entry) => entry.isFile())
      .map(({ parentPath, name }) => join(parentPath, name))
      .toSorted()
      .map((path) => [path.slice(folder.length + 1), readFileSync(path, 'utf8')]),
  );

async function move() {
  const lines: string[] = [];
  const moved: string[] = [];
  // The library is among the sources too, and the third folder was never made. Neither may add to
  // the counts or make the move reject.
  const counts = await moveHeldMatches(
    [join(folder, 'held'), join(folder, 'library'), join(folder, 'none')],
    join(folder, 'library'),
    {
      log: createAppLog({ now: Date.now, lowest: 'info', sinks: [({ text }) => lines.push(text)] }),
      pace: { bytesPerSecond: null },
      lane: (step) => step(),
      onMoved: (from, to) => moved.push(from, to),
    },
  );
  return { counts, lines, moved };
}

const none = { moved: 0, busy: 0, conflict: 0, failed: 0 };

test('held matches move into the library with all that belongs to them', async () => {
  // a.b begins like a but is a match of its own, so its files must not be taken for belongings of
  // a.
  write({
    'held/a.mkv': 'video a',
    'held/a.json': 'sidecar a',
    'held/a.notes/1.webp': 'picture',
    'held/a.b.mkv': 'video a.b',
    'held/a.b.json': 'sidecar a.b',
    'library/c.mkv': 'video c',
  });
  const { counts, moved } = await move();
  // Two videos make two moves; sidecars and the notes folder don't count.
  expect(counts).toEqual({ ...none, moved: 2 });
  expect(moved).toContain(join(folder, 'library', 'a.mkv'));
  expect(read()).toEqual({
    'library/a.b.json': 'sidecar a.b',
    'library/a.b.mkv': 'video a.b',
    'library/a.json': 'sidecar a',
    'library/a.mkv': 'video a',
    'library/a.notes/1.webp': 'picture',
    'library/c.mkv': 'video c',
  });
  // read() leaves folders out, so this is what shows that the emptied held folder is gone as well.
  expect(readdirSync(folder)).toEqual(['library']);
});

test('a match that the library has already stays held', async () => {
  const files = { 'held/a.json': 'new', 'held/a.mkv': 'new video', 'library/a.mkv': 'old video' };
  write(files);
  const { counts, lines } = await move();
  expect(counts).toEqual({ ...none, conflict: 1 });
  expect(lines).toEqual(['Held match a stays held: the library already has a.mkv']);
  expect(read()).toEqual(files);
});

test.each<{ name: string; files: Record<string, string>; repaired: string[]; moved: number }>([
  {
    name: 'while the video was copied',
    files: { 'held/a.mkv': 'video', 'held/a.json': 'sidecar', 'library/a.mkv.tolvanex-moving': 'vi' },
    repaired: [],
    moved: 1,
  },
  {
    name: 'before the library had the video',
    files: {
      'held/a.mkv.tolvanex-moving': 'video',
      'held/a.json': 'sidecar',
      'library/a.mkv.tolvanex-moving': 'video',
      'library/a.json': 'sidecar',
    },
    repaired: ['Put back held match a after an interrupted move'],
    moved: 1,
  },
  {
    name: 'before the held files were deleted',
    files: {
      'held/a.mkv.tolvanex-moving': 'video',
      'held/a.json': 'sidecar',
      'library/a.mkv': 'video',
      'library/a.json': 'sidecar',
    },
    repaired: ['Finished an interrupted move of held match a'],
    moved: 0,
  },
])('a move cut off $name is repaired', async ({ files, repaired, moved }) => {
  write(files);
  const { counts, lines } = await move();
  // In the last case the library has the video already: the held leftovers go, and nothing counts
  // as moved.
  expect(counts).toEqual({ ...none, moved });
  // Repairs come first in the log. Where none is expected the slice is empty and compares nothing.
  expect(lines.slice(0, repaired.length)).toEqual(repaired);
  expect(read()).toEqual({ 'library/a.json': 'sidecar', 'library/a.mkv': 'video' });
});

test('a paced copy takes its time, and never replaces a file', async () => {
  write({ from: 'x'.repeat(30_000), there: '' });
  const startedAt = performance.now();
  await pacedCopyFile(join(folder, 'from'), join(folder, 'to'), { bytesPerSecond: 100_000 });
  // 30,000 bytes at 100,000 a second take 300 ms; the 10 ms less allow for imprecise timers.
  expect(performance.now() - startedAt).toBeGreaterThan(290);
  expect(readFileSync(join(folder, 'to'), 'utf8')).toHaveLength(30_000);
  // No pace is set here, so the refusal to replace a file doesn't hang on pacing.
  await expect(pacedCopyFile(join(folder, 'from'), join(folder, 'there'), { bytesPerSecond: null })).rejects.toThrow(
    'EEXIST',
  );
});
