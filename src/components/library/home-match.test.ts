/*
 * Walks one `HomeMatch` through several visits in a row, so each expectation builds on the one
 * before.
 */
import { expect, test } from 'vitest';
import type { LibraryVideo } from '../../shared/records/library.ts';
import { HomeMatch } from './home-match.ts';

test('a match that is watched stays until it is deleted, or until the next visit once it is kept', () => {
  const home = new HomeMatch();
  const [a, b, c] = ['a', 'b', 'c'].map((path) => ({ path }) as LibraryVideo) as [
    LibraryVideo,
    LibraryVideo,
    LibraryVideo,
  ];
  const shown = (waiting: LibraryVideo[], visit: string, deleted?: LibraryVideo) =>
    home.choose({ videos: [a, b, c], waiting, isBeingDeleted: (path) => path === deleted?.path }, visit)?.path;
  expect(shown([b, a], '1')).toBe('b');
  expect(shown([c, b, a], '1')).toBe('b');
  expect(shown([c, b, a], '2')).toBe('b');
  // Within a visit the match is looked up among all videos, so `b` stays after leaving the pile.
  expect(shown([c, a], '2')).toBe('b');
  // A new visit looks in the pile alone.
  expect(shown([c, a], '3')).toBe('c');
  expect(shown([a], '3', c)).toBe('a');
});
