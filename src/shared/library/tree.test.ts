/*
 * Checks the edits of the library tree: dropping a selection, storing a placement, making and
 * removing folders, and tidying a stored tree. Small trees are written as short names, run through
 * an edit, and turned back into one line of text, so that an expectation covers both nesting and
 * order. Where an edit also touches protection, rules or folder numbers, the tree is wrapped in a
 * full set of lists.
 */
import { expect, test } from 'vitest';
import type { VideoTreeNode } from '../records/library.ts';
import { tidyTree } from './tidy-tree.ts';
import {
  addFolder,
  addFolderPath,
  isProtected,
  type TreeLists,
  type Placement,
  placementOf,
  placeNodes,
  removeFolder,
} from './tree-edits.ts';
import { moveNodes } from './tree-order.ts';

/** `x/` is a folder, `m` a match; each line of two texts is a node and its parent. */
const tree = (...nodes: (string | [string, string])[]): VideoTreeNode[] =>
  nodes.map((node) => {
    const [name, parent] = typeof node === 'string' ? [node, ''] : node;
    // The slash stays in a folder's id but not in its text, so parents are written `A/` while a
    // typed path finds `A`.
    return name.endsWith('/')
      ? { id: name, parent, text: name.slice(0, -1), droppable: true, data: { type: 'folder' } }
      : { id: name, parent, text: name, droppable: false, data: { path: `/library/${name}.mkv` } };
  });

/**
 * Only the direct parent is written: `b` in `y/` is `y/b`, however deep `y/` lies.
 */
const shape = (nodes: readonly { id: string; parent: string }[]) =>
  nodes.map(({ id, parent }) => (parent ? `${parent}${id}` : id)).join(' ');

const lists = (videoTree: VideoTreeNode[], rest: Partial<TreeLists> = {}): TreeLists => ({
  videoTree,
  protectedVideos: [],
  protectedFolders: [],
  autoFileRules: {},
  filingMemory: { bySource: {} },
  lastFolderNumber: 0,
  ...rest,
});

const six = tree('x/', ['a', 'x/'], 'b', 'c', 'd', 'e');
// In the first case `b` and `e` both land after `c` in tree order, although `e` was dragged. In
// the second, `b` moves too, so the nearest staying sibling is `x/`.
test.each([
  { name: 'after the nearest sibling that stays', dragged: 'e', with: ['b'], after: 'c', want: 'x/ x/a c b e d' },
  { name: 'first where there is none', dragged: 'e', with: ['b'], after: 'b', want: 'x/ x/a b e c d' },
  { name: 'last when asked', dragged: 'b', with: [], after: 'c', append: true, want: 'x/ x/a c d e b' },
  { name: 'into a folder', dragged: 'd', with: ['b'], after: 'a', want: 'x/ x/a x/b x/d c e' },
])('a dropped selection lands $name', ({ dragged, with: others, after, append, want }) => {
  const dropped = six.filter(({ id }) => id !== dragged);
  const place = dropped.findIndex(({ id }) => id === after);
  // The dragged node takes the parent of the node it follows, which is how `after: 'a'` leads into
  // `x/`.
  dropped.splice(place + 1, 0, { ...six.find(({ id }) => id === dragged)!, parent: dropped[place]!.parent });
  expect(shape(moveNodes(six, dropped, dragged, others, append))).toBe(want);
});

/**
 * A folder gets no path here, so `placeNodes` skips one that isn't stored, where it would make a
 * node for a match.
 */
const shown = (nodes: VideoTreeNode[], parent: string, moved: string[]): Placement =>
  placementOf(
    nodes.map((node) => ({ ...node, data: node.droppable ? {} : node.data })),
    parent,
    moved,
  );

test.each([
  {
    name: 'keeps a match whose file is missing just now in its place',
    stored: tree('a', 'gone', 'b', 'c'),
    placement: shown(tree('c', 'a', 'b'), '', ['c']),
    want: 'c a gone b',
  },
  {
    name: 'gives matches that were never filed a place of their own',
    stored: tree('x/', 'filed'),
    placement: shown(tree('new1', 'filed', 'new2'), '', ['filed']),
    want: 'x/ new1 filed new2',
  },
  {
    name: 'leaves alone what the other process has moved or deleted meanwhile',
    stored: tree('x/', ['a', 'x/'], 'b'),
    placement: shown(tree('b', 'deleted/', 'a'), '', ['b']),
    want: 'x/ x/a b',
  },
  {
    name: 'puts nothing into a folder that is gone',
    stored: tree('a'),
    placement: shown(tree(['a', 'deleted/']), 'deleted/', ['a']),
    want: 'a',
  },
  {
    name: 'puts no folder into itself',
    stored: tree('x/', ['y/', 'x/']),
    placement: shown(tree(['x/', 'y/']), 'y/', ['x/']),
    want: 'x/ x/y/',
  },
])('placing nodes $name', ({ stored, placement, want }) => {
  // In the first case `gone` followed `a` in the stored list, so it is put back after `a` wherever
  // that now lies.
  expect(shape(placeNodes(stored, placement))).toBe(want);
});

test('a typed path reuses folders by name and makes the rest', () => {
  const before = lists(tree('A/', 'match'));
  // The blank name between the slashes is dropped, `a` finds `A/` whatever its case, and just `B`
  // is made.
  const { lists: after, found } = addFolderPath(before, { parent: '', path: ' a / / B ' });
  expect(found).toEqual({ folderId: 'folder-1', createdCount: 1, openIds: ['A/'] });
  expect(shape(after.videoTree)).toBe('A/ A/folder-1 match');
  expect(addFolderPath(after, { parent: '', path: 'A/b' }).found).toMatchObject({ createdCount: 0 });
  expect(addFolderPath(after, { parent: '', path: ' / ' }).found).toBeNull();
});

test('the id of a deleted folder is never used again', () => {
  const first = addFolder(lists([]), { parent: '', text: 'First' });
  // After the removal no list mentions `folder-1`; the kept `lastFolderNumber` of 1 is what makes
  // this one `folder-2`.
  const second = addFolder(removeFolder(first.lists, first.folderId), { parent: first.folderId, text: 'Second' });
  expect(second.folderId).not.toBe(first.folderId);
  // Made inside the folder that is gone.
  expect(shape(second.lists.videoTree)).toBe(second.folderId);
});

test('a deleted folder gives its contents up, still protected', () => {
  const filled = tree('x/', ['y/', 'x/'], ['b', 'y/'], ['a', 'x/'], 'c');
  const before = lists(filled, { protectedFolders: ['x/'], autoFileRules: { faceit: 'x/', valve: 'y/' } });
  const after = removeFolder(before, 'x/');
  expect(shape(after.videoTree)).toBe('y/ y/b a c');
  expect(after.autoFileRules).toEqual({ valve: 'y/' });
  // `a` is now protected by its own path and `b` through `y/`, which took over the protection of
  // `x/`. `c` never lay in it.
  const kept = ['a', 'b', 'c'].filter((name) => isProtected(after, `/library/${name}.mkv`));
  expect(kept).toEqual(['a', 'b']);
});

// In the circle, `x/` comes first and goes to the top; `y/` then no longer lies in itself and
// keeps its parent.
test.each([
  { name: 'leaves a sound tree as it is', stored: tree('x/', ['a', 'x/']), want: 'x/ x/a' },
  { name: 'brings up what lies in a folder that is gone', stored: tree(['a', 'gone/'], 'b'), want: 'a b' },
  { name: 'opens a circle of folders', stored: tree(['x/', 'y/'], ['y/', 'x/'], ['a', 'y/']), want: 'x/ x/y/ y/a' },
  {
    name: 'reads numbers of old versions',
    stored: [{ ...tree('x/')[0]!, id: 7, parent: 0 }, ...tree(['a', '7'])] as VideoTreeNode[],
    want: '7 7a',
  },
])('tidying $name', ({ stored, want }) => {
  const tidied = tidyTree(stored);
  expect(shape(tidied)).toBe(want);
  // `toBe` asks for the very same list, so a second pass must find nothing to change.
  expect(tidyTree(tidied)).toBe(tidied);
});
