/*
 * Checks where tidyView puts cursor and selection once the rows have changed under them.
 */
import { expect, test } from 'vitest';
import { treeRows } from '../../kit/tree/tree-rows.ts';
import { newTreeView } from '../../kit/tree/tree-view.ts';
import { type ListNode, pileId } from '../tree/display-tree.ts';
import { tidyView } from './list-view.ts';

const folder = (id: string) => ({ id, parent: '', droppable: true, data: { type: 'folder' } }) as ListNode;
const match = (id: string, parent = '') => ({ id, parent, droppable: false, data: {} }) as ListNode;

const pile = [folder(pileId), match('new', pileId)];

// A case without "at" starts at row 1, and one without a selection expects none to be left.
test.each([
  {
    name: 'leave a match that moved into a closed folder',
    nodes: [folder('F'), match('x', 'F'), match('y')],
    cursor: 'y',
  },
  {
    name: 'stay with a match that is in sight',
    nodes: [folder('F'), match('y'), match('x')],
    cursor: 'x',
    selection: ['x'],
  },
  {
    name: 'stay in the pile while there is a new match',
    nodes: [...pile, folder('F'), match('x', 'F')],
    at: 2,
    cursor: 'new',
  },
])('cursor and selection $name', ({ nodes, at = 1, cursor, selection = [] }) => {
  // Only the pile is open, so a match in F has no row. In the third case the rows are pile, new
  // and F: row 2 is F, the row above it lies in the pile, and so the cursor goes to "new".
  const before = { ...newTreeView([pileId]), cursor: 'x', cursorIndex: at, selection: new Set(['x']) };
  const after = tidyView(before, treeRows(nodes, before.open));
  expect([after.cursor, ...after.selection]).toEqual([cursor, ...selection]);
});
