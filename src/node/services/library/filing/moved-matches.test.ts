import { expect, test } from 'vitest';
import { matchNode, type TreeLists } from '../../../../shared/library/tree-edits.ts';
import { followMovedMatches } from './moved-matches.ts';

test('a library that was moved keeps its folders, names and protection', () => {
  const lists: TreeLists = {
    videoTree: [
      matchNode('/old/a.mkv', 'a', 'folder-1', 'The comeback'),
      matchNode('/old/b.mkv', '/old/b.mkv', '', 'B'),
    ],
    protectedVideos: ['/old/b.mkv', '/old/c.mkv', '/old/away.mkv', '/new/d.mkv'],
    protectedFolders: ['folder-1'],
    autoFileRules: {},
    filingMemory: { bySource: {} },
    lastFolderNumber: 1,
  };
  const listed = ['a', 'b', 'c', 'd', 'other'].map((name) => `/new/${name}.mkv`);
  const followed = followMovedMatches(lists, listed);
  expect(followed).toEqual({
    ...lists,
    videoTree: [
      matchNode('/new/a.mkv', 'a', 'folder-1', 'The comeback'),
      matchNode('/new/b.mkv', '/new/b.mkv', '', 'B'),
    ],
    protectedVideos: ['/new/b.mkv', '/new/c.mkv', '/old/away.mkv', '/new/d.mkv'],
  });
  expect(followMovedMatches(followed, listed)).toBe(followed);
  // A match of the same name, beside the one that was meant, is another one.
  expect(followMovedMatches(followed, [...listed, '/held/a.mkv'])).toBe(followed);
});
