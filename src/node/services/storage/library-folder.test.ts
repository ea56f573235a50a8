/*
 * Checks how trouble with a library is worded, where a path's drive begins, and what a
 * LibraryFolder tells as its folder fails and comes back. The folder tests work on the real file
 * system and call ensureOutputDirectory themselves; without start() no timer runs, so each call is
 * exactly one look. setUp hands in small substitutes that record issues and log lines in arrays,
 * and the tests compare these as a whole, order included.
 */
import { mkdtemp, readdir, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import type { SetupIssue } from '../../../shared/records/app-health.ts';
import { createAppEvents } from '../../app-events.ts';
import { LibraryFolder } from './library-folder.ts';
import { driveRootOf, libraryIssue } from './library-issue.ts';

test.each([
  {
    library: 'D:\\Matches',
    isDriveMissing: true,
    heldMatches: null,
    severity: 'blocked',
    title: "Drive D: isn't connected",
  },
  {
    library: '\\\\nas\\cs\\Matches',
    isDriveMissing: true,
    heldMatches: 'C:\\held',
    severity: 'degraded',
    title: "Your library's drive isn't connected",
  },
  {
    library: 'D:\\Matches',
    isDriveMissing: false,
    heldMatches: 'C:\\held',
    severity: 'degraded',
    title: "Your library folder isn't available",
  },
])('$library: $title', ({ severity, title, ...trouble }) => {
  const issue = libraryIssue(trouble);
  expect(issue).toMatchObject({ kind: 'library', severity, title });
  // With a place for held matches the detail must name it; without one it must name the missing
  // drive instead.
  expect(issue.detail).toContain(trouble.heldMatches ?? "but drive D: isn't connected");
});

// Below `media` the root takes two more names, below `Volumes` one. A path in a home folder has no
// root, so its drive is never reported as missing.
test.each([
  ['D:/Matches/Old', 'D:/'],
  ['\\\\nas\\cs\\Matches', '\\\\nas\\cs'],
  ['/run/media/zoe/Stick/Matches', '/run/media/zoe/Stick'],
  ['/Volumes/Stick', '/Volumes/Stick'],
  ['/home/zoe/Videos', undefined],
])('the drive of %s is %s', (path, root) => expect(driveRootOf(path)).toBe(root));

async function setUp(pathIn: (profile: string) => string) {
  const profile = await mkdtemp(join(tmpdir(), 'tolvanex-library-'));
  onTestFinished(() => rm(profile, { recursive: true }));
  const outputPath = pathIn(profile);
  // A kind for each raise, null for each clear.
  const issues: (SetupIssue['kind'] | null)[] = [];
  const lines: string[] = [];
  // Takes the first argument alone, so the error that is logged with a message doesn't show up in
  // `lines`.
  const write = (line: string) => void lines.push(line);
  const folder = new LibraryFolder({
    paths: { profile, heldMatches: join(profile, 'held-matches') },
    settings: { getSettings: () => ({ outputPath }) },
    issue: { raise: ({ kind }) => issues.push(kind), clear: () => issues.push(null) },
    appEvents: createAppEvents(),
    log: { debug: write, info: write, warn: write, error: write },
  });
  return { profile, outputPath, folder, issues, lines };
}

test('a library that is there but takes no file is told', async () => {
  // Even who may write everywhere can't here.
  const { folder, issues } = await setUp(() => '/proc');
  // The first look at a library also tries a write, which catches a folder that passes the
  // permission check but takes no files.
  await expect(folder.ensureOutputDirectory()).rejects.toThrow();
  expect(issues).toEqual(['library']);
});

test('a library that is gone is told, and told to be back', async () => {
  const { profile, outputPath, folder, issues, lines } = await setUp((path) => join(path, 'drive', 'Matches'));
  // A file in the way stands for a drive that fails.
  await writeFile(join(profile, 'drive'), '');
  const back: string[] = [];
  // Registered first on purpose: its rejection must not keep the next listener from being called.
  folder.onAvailable(() => Promise.reject(new Error('no')));
  folder.onAvailable((library) => back.push(library));
  await expect(folder.ensureOutputDirectory()).rejects.toThrow();
  // The second failure raises the issue again but logs nothing, because `missing` already holds
  // this library.
  await expect(folder.ensureOutputDirectory()).rejects.toThrow();
  await rm(join(profile, 'drive'));
  await folder.ensureOutputDirectory();
  // Nothing is missing any more, so this call returns before the clearing and the listeners: one
  // null and one path in all.
  await folder.ensureOutputDirectory();
  expect(await readdir(join(profile, 'drive'))).toEqual(['Matches']);
  expect(issues).toEqual(['library', 'library', null]);
  expect(back).toEqual([outputPath]);
  // The good news is logged before the listeners run, so the failed listener comes last.
  expect(lines).toEqual([
    'Failed to create output directory:',
    `Output directory available again: ${outputPath}`,
    'Library-available listener failed:',
  ]);
});
