/*
 * Runs the cleanup on a real temporary folder whose files differ in name, age and mention in a
 * sidecar, then compares what is left.
 */
import { mkdirSync, mkdtempSync, readdirSync, rmSync, utimesSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { removeLeftFiles } from './left-files.ts';

test('what a killed app has left beside the matches goes, and nothing else', async () => {
  const library = mkdtempSync(join(tmpdir(), 'tolvanex-left-'));
  onTestFinished(() => rmSync(library, { recursive: true }));
  /** Seconds since 1970; without one, now. */
  const write = (name: string, at?: number, text = '') => {
    // The parent of `a.notes/kept.webp` is `a.notes`; for a plain name it is the library itself.
    mkdirSync(join(library, name, '..'), { recursive: true });
    writeFileSync(join(library, name), text);
    if (at) utimesSync(join(library, name), at, at);
  };
  // Time 20 is the dividing line: unmentioned pictures from 10 are older than the sidecar, the one
  // from 30 is newer.
  write('a.json', 20, '{"notes":[{"snapshot":{"image":"kept.webp"}}]}');
  write('a.json.tmp', 10);
  write('b.json.tmp');
  write('mine.tmp', 10);
  write('a.notes/kept.webp', 10);
  write('a.notes/left.webp', 10);
  write('a.notes/left.thumb.webp.tmp', 10);
  write('a.notes/early.webp', 30);
  write('a.notes/new.webp');
  write('away.notes/whose.webp', 10);
  await removeLeftFiles(library);
  // `mine.tmp` is old but has no ending of the app's own, and `b.json.tmp` differs from the
  // removed `a.json.tmp` only in being new.
  expect(readdirSync(library).toSorted()).toEqual(['a.json', 'a.notes', 'away.notes', 'b.json.tmp', 'mine.tmp']);
  expect(readdirSync(join(library, 'a.notes')).toSorted()).toEqual(['early.webp', 'kept.webp', 'new.webp']);
  // There is no `away.json` to compare with, so the picture stays.
  expect(readdirSync(join(library, 'away.notes'))).toEqual(['whose.webp']);
});
