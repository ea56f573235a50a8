/*
 * Checks that folders, names and protection follow matches whose files change their path. The
 * first test moves a whole library and can go by file names only. The table then plays listings
 * one after the other, feeding each result into the next step, and compares what is stored about
 * the files in the last listing.
 */
import { expect, test } from 'vitest';
import { matchNode, type TreeLists } from '../../../../shared/library/tree-edits.ts';
import { followMovedMatches } from './moved-matches.ts';

const listsOf = (lists: Partial<TreeLists>): TreeLists => ({
  videoTree: [],
  protectedVideos: [],
  protectedFolders: [],
  autoFileRules: {},
  filingMemory: { bySource: {} },
  lastFolderNumber: 1,
  ...lists,
});

test('a library that was moved keeps its folders, names and protection', () => {
  // `a` has an id of its own, `b` uses its path as id, and the others are known by their
  // protection alone.
  const lists = listsOf({
    videoTree: [
      matchNode('/old/a.mkv', 'a', 'folder-1', 'The comeback'),
      matchNode('/old/b.mkv', '/old/b.mkv', '', 'B'),
    ],
    protectedVideos: ['/old/b.mkv', '/old/c.mkv', '/old/away.mkv', '/new/d.mkv'],
    protectedFolders: ['folder-1'],
  });
  // The ids are empty, so nothing but the file name can connect an old path with a new one.
  const listed = ['a', 'b', 'c', 'd', 'other'].map((name) => ({ path: `/new/${name}.mkv`, id: '' }));
  const followed = followMovedMatches(lists, listed);
  // `away` has no file of its name in the listing and keeps its old path, `d` is already in place,
  // and the unknown `other` adds nothing.
  expect(followed).toEqual({
    ...lists,
    videoTree: [
      matchNode('/new/a.mkv', 'a', 'folder-1', 'The comeback'),
      matchNode('/new/b.mkv', '/new/b.mkv', '', 'B'),
    ],
    protectedVideos: ['/new/b.mkv', '/new/c.mkv', '/old/away.mkv', '/new/d.mkv'],
  });
  // `toBe` asks for the same object: a listing that brings no news must not make new lists.
  expect(followMovedMatches(followed, listed)).toBe(followed);
  // A match of the same name, beside the one that was meant, is another one.
  expect(followMovedMatches(followed, [...listed, { path: '/held/a.mkv', id: '' }])).toBe(followed);
});

/** `a=1 b=2`: files by name, each with the id of its match. */
const filesOf = (text: string) =>
  text.split(' ').map((file) => {
    // `a=1` gives the path `a` and the id `1`.
    const [path = '', id = ''] = file.split('=');
    return { path, id };
  });

// At first, `a` lies protected in folder A and `b` in folder B; `c` is only protected.
test.each([
  { name: 'renamed', steps: ['x=1 y=2 z=3'], folders: 'x:A y:B', kept: 'x z' },
  {
    name: 'renamed one after the other',
    steps: ['x=1 b=2 c=3', 'x=1 b=2 z=3', 'w=1 b=2 z=3'],
    folders: 'w:A b:B',
    kept: 'w z',
  },
  { name: 'names swapped', steps: ['b=1 a=2 c=3'], folders: 'b:A a:B', kept: 'b c' },
  { name: 'names swapped with a pause', steps: ['a=2 c=3', 'a=2 b=1 c=3'], folders: 'b:A a:B', kept: 'b c' },
  { name: 'a copy is another match', steps: ['a=1 copy=1 b=2 c=3', 'copy=1 b=2 c=3'], folders: 'b:B', kept: 'c' },
  { name: 'a copy that is renamed', steps: ['a=1 copy=1 b=2 c=3', 'a=1 x=1 b=2 c=3'], folders: 'a:A b:B', kept: 'a c' },
  { name: 'renamed and copied: either may be the one', steps: ['x=1 y=1 b=2 c=3'], folders: 'b:B', kept: 'c x y' },
  { name: 'deleted, beside a new match', steps: ['b=2 c=3 new=4'], folders: 'b:B', kept: 'c' },
  { name: 'away for a while', steps: ['new=4', 'a=1 b=2 c=3 new=4'], folders: 'a:A b:B', kept: 'a c' },
])('matches whose files the user changes: $name', ({ steps, folders, kept }) => {
  let lists = listsOf({
    videoTree: [matchNode('a', '1', 'A', ''), matchNode('b', '2', 'B', '')],
    protectedVideos: ['a', 'c'],
  });
  // The first listing shows the files before any change. It is also where `c`, so far only a
  // protected path, gets a node with the id 3, without which its renaming to `z` could not be
  // followed.
  for (const step of ['a=1 b=2 c=3', ...steps]) lists = followMovedMatches(lists, filesOf(step));
  // Entries of missing files stay in the lists, so the comparison is limited to the files of the
  // last step.
  const here = new Set(filesOf(steps.at(-1)!).map(({ path }) => path));
  // Nodes added just to remember an id have the parent `''` and drop out here.
  const filed = lists.videoTree.flatMap(({ parent, data }) =>
    'path' in data && parent && here.has(data.path) ? `${data.path}:${parent}` : [],
  );
  expect(filed.toSorted()).toEqual(folders.split(' ').toSorted());
  // `kept` is compared as written, so the table must name its paths in sorted order.
  expect(lists.protectedVideos.filter((path) => here.has(path)).toSorted()).toEqual(kept.split(' '));
});
