/*
 * Checks the tree's pure parts without drawing anything: which rows are in sight, what keys and
 * clicks do to a view, where a drop lands, and how tall a list of whole rows is. Most cases share
 * one small list of nodes and the rows made from it with S open. Tables give the input and the
 * expected outcome, and `press` plays several keys in a row.
 */
import { expect, test } from 'vitest';
import { draggedIds, dropTarget, placeNode } from './tree-drop.ts';
import { type TreeNode, treeRows } from './tree-rows.ts';
import { wholeRowsHeight } from './use-whole-rows.ts';
import { newTreeView, treeClick, treeKey, type TreeView } from './tree-view.ts';

const folder = (id: string, parent = ''): TreeNode => ({ id, parent, droppable: true });
const leaf = (id: string, parent = ''): TreeNode => ({ id, parent, droppable: false });

/** S (open): P (closed: x), a, b. T (closed). Then c, d. */
const nodes = [
  folder('S'),
  folder('P', 'S'),
  leaf('x', 'P'),
  leaf('a', 'S'),
  leaf('b', 'S'),
  folder('T'),
  leaf('c'),
  leaf('d'),
];
const view = (changes: Partial<TreeView> = {}): TreeView => ({ ...newTreeView(['S']), ...changes });
/**
 * In order: S, P, a, b, T, c, d, so indexes 0 to 6. The click and drop cases below count on these
 * positions.
 */
const rows = treeRows(nodes, view().open);

test('shows what lies in open folders, and no loop or orphan', () => {
  // `lost` names a parent that isn't in the list, and L1 and L2 are each other's parent. None can
  // be reached from the top level, so none gets a row even with the folders open.
  const broken = [...nodes, leaf('lost', 'gone'), folder('L1', 'L2'), folder('L2', 'L1')];
  const shown = treeRows(broken, new Set(['S', 'L1', 'L2']));
  expect(shown.map(({ node, depth }) => `${node.id}${depth}`)).toEqual(['S0', 'P1', 'a1', 'b1', 'T0', 'c0', 'd0']);
});

/**
 * Rows are built anew before each key, because an earlier key may have opened or closed a folder.
 * `activated` comes from the last key alone, and a key the tree doesn't take leaves the view as it
 * was.
 */
const press = (start: TreeView, keys: string) =>
  keys.split(' ').reduce<{ view: TreeView; activated?: string }>(
    ({ view: now }, text) => {
      const parts = text.split('+');
      // Keys are separated by spaces, so the space key itself needs a word.
      const key = parts.at(-1) === 'Space' ? ' ' : (parts.at(-1) ?? '');
      const shown = treeRows(nodes, now.open);
      const held = { shift: parts.includes('Shift'), ctrl: parts.includes('Ctrl') };
      return treeKey(now, shown, { key, ...held }) ?? { view: now };
    },
    { view: start },
  );

// Three extended steps up from d go to c, then T, then b. At T the selection stays c and d; at b
// it becomes b, c, d, without the folder between. Ranges follow the order of the rows, while Space
// adds in the order of pressing, hence d before c.
test.each([
  { keys: 'ArrowDown', cursor: 'S' },
  { keys: 'End ArrowDown', cursor: 'd' },
  { keys: 'Home ArrowRight', cursor: 'P' },
  { keys: 'Home ArrowRight ArrowRight ArrowRight', cursor: 'x', open: ['S', 'P'] },
  { keys: 'Home ArrowLeft', cursor: 'S', open: [] },
  { keys: 'Home ArrowDown ArrowDown ArrowLeft', cursor: 'S' },
  { keys: 'End ArrowUp Enter', cursor: 'c', activated: 'c' },
  { keys: 'End Shift+ArrowUp', cursor: 'c', selection: ['c', 'd'] },
  { keys: 'End Shift+ArrowUp Shift+ArrowUp Shift+ArrowUp', cursor: 'b', selection: ['b', 'c', 'd'] },
  { keys: 'End Shift+ArrowUp Shift+ArrowDown', cursor: 'd', selection: ['d'] },
  { keys: 'End Space ArrowUp Space', cursor: 'c', selection: ['d', 'c'] },
  { keys: 'Ctrl+a Escape', selection: [] },
  { keys: 'Ctrl+a', selection: ['a', 'b', 'c', 'd'] },
])('$keys', ({ keys, cursor, open = ['S'], selection = [], activated }) => {
  const end = press(view(), keys);
  expect(end.view.cursor).toBe(cursor);
  expect([...end.view.open]).toEqual(open);
  expect([...end.view.selection]).toEqual(selection);
  expect(end.activated).toBe(activated);
});

test('Ctrl keys other than A and an Escape without selection are left to others', () => {
  expect(treeKey(view(), rows, { key: 'f', shift: false, ctrl: true })).toBeUndefined();
  expect(treeKey(view(), rows, { key: 'Escape', shift: false, ctrl: false })).toBeUndefined();
});

test('the cursor stays at its place when its row goes away', () => {
  // Index 2 is where a stands, so one step down reaches b.
  const gone = view({ cursor: 'removed', cursorIndex: 2 });
  expect(press(gone, 'ArrowDown').view.cursor).toBe('b');
});

test.each([
  { held: {}, selection: [], activated: 'd' },
  { held: { ctrl: true }, selection: ['a', 'd'] },
  { held: { shift: true }, selection: ['a', 'b', 'c', 'd'] },
])('a click with $held', ({ held, selection, activated }) => {
  // The click lands on index 6, which is d. Ctrl adds it to a, Shift takes the leaves from a to d
  // and skips T, and a plain click clears the selection and opens d.
  const start = view({ cursor: 'a', anchor: 'a', selection: new Set(['a']) });
  const step = treeClick(start, rows, 6, { shift: false, ctrl: false, ...held });
  expect([...step.view.selection]).toEqual(selection);
  expect(step.activated).toBe(activated);
  expect(step.view.cursor).toBe('d');
});

// A leaf splits at its middle, a folder gives its middle half to dropping inside. b is the last
// child of S, so dropping below it names no sibling. Below the open S comes its first child P, but
// below the closed T comes its sibling c. The middle of T is refused by `canDrop`. In a sorted
// tree c leads to the top level, which has no row to mark.
test.each([
  { over: 'a', part: 0.2, place: { parent: 'S', before: 'a' }, mark: 'above a' },
  { over: 'a', part: 0.8, place: { parent: 'S', before: 'b' }, mark: 'below a' },
  { over: 'b', part: 0.8, place: { parent: 'S' }, mark: 'below b' },
  { over: 'S', part: 0.5, place: { parent: 'S' }, mark: 'into S' },
  { over: 'S', part: 0.9, place: { parent: 'S', before: 'P' }, mark: 'below S' },
  { over: 'T', part: 0.9, place: { parent: '', before: 'c' }, mark: 'below T' },
  { over: 'T', part: 0.5, place: undefined },
  { over: 'a', part: 0.2, ordered: false, place: { parent: 'S' }, mark: 'into S' },
  { over: 'c', part: 0.2, ordered: false, place: { parent: '' }, mark: undefined },
  { over: '', part: 0, place: { parent: '' } },
])('dropping on "$over" at $part', ({ over, part, ordered = true, place, mark }) => {
  const index = rows.findIndex(({ node }) => node.id === over);
  const target = dropTarget(rows, index, part, { ordered, canDrop: (parent) => parent !== 'T' });
  // `toEqual` passes over properties that are undefined, so a place with `before: undefined`
  // matches one without it.
  expect(target?.place).toEqual(place);
  expect(target?.mark && `${target.mark.at} ${target.mark.id}`).toBe(mark);
});

test('dragging a selected row takes the selection along, any other row goes alone', () => {
  const selected = view({ selection: new Set(['a', 'd']) });
  expect(draggedIds(selected, 'd')).toEqual(['a', 'd']);
  expect(draggedIds(selected, 'b')).toEqual(['b']);
});

// Without `before` the node goes to the end of the whole list and so after its new siblings.
// Placed before itself, it stays where it was.
test('places a node among its new siblings', () => {
  const ids = (place: Parameters<typeof placeNode>[2]) =>
    placeNode(nodes, 'd', place)
      .filter((node) => node.parent === place.parent)
      .map((node) => node.id);
  expect(ids({ parent: 'S', before: 'b' })).toEqual(['P', 'a', 'd', 'b']);
  expect(ids({ parent: 'S' })).toEqual(['P', 'a', 'b', 'd']);
  expect(ids({ parent: '', before: 'd' })).toEqual(['S', 'T', 'c', 'd']);
});

// The rows end at 28, 68 and 96. In 95 px the third would be cut, so the height is 68. Undefined
// means no limit: either all rows fit, or not even the first does.
test.each([
  { roomPx: 100, heightPx: undefined },
  { roomPx: 95, heightPx: 68 },
  { roomPx: 67, heightPx: 28 },
  { roomPx: 20, heightPx: undefined },
])('in $roomPx px no row is cut off', ({ roomPx, heightPx }) => {
  expect(wholeRowsHeight([{ end: 28 }, { end: 68 }, { end: 96 }], roomPx)).toBe(heightPx);
});
