/*
 * Turns a view, the rows in sight and one key press or click into the next view, without changing
 * its inputs: sets are copied before they change. Row indexes only make sense for the rows handed
 * in, so these must be built from the same `open` set as the view. A step that opens or closes a
 * folder therefore needs new rows before the next press. Rows are remembered by id, and the cursor
 * also by index in case its row disappears.
 */
import type { TreeNode, TreeRow } from './tree-rows.ts';

/** What the user did to a tree: where the cursor stands, what is open, what is selected. */
export type TreeView = {
  cursor?: string;
  /** Where the cursor stood, for when its row goes away. */
  cursorIndex: number;
  open: ReadonlySet<string>;
  selection: ReadonlySet<string>;
  /** The fixed end of a selected range. */
  anchor?: string;
};

export const newTreeView = (open: Iterable<string> = []): TreeView => ({
  cursorIndex: 0,
  open: new Set(open),
  selection: new Set(),
});

/** The next view, and the row to open, if the press asks for it. */
export type TreeStep = { view: TreeView; activated?: string };

export type TreePress = { key: string; shift: boolean; ctrl: boolean };

type Rows = readonly TreeRow<TreeNode>[];

/**
 * Gives -1 without a cursor. When the cursor's row is gone, the remembered index takes over, held
 * to the last row: index 5 among 3 rows gives 2, and among no rows -1.
 */
export function cursorIndex(view: TreeView, rows: Rows) {
  const index = rows.findIndex(({ node }) => node.id === view.cursor);
  return index >= 0 || view.cursor === undefined ? index : Math.min(view.cursorIndex, rows.length - 1);
}

/**
 * An index outside the rows leaves no cursor, and -1 is remembered as 0.
 */
const cursorAt = (view: TreeView, rows: Rows, index: number): TreeView => ({
  ...view,
  cursor: rows[index]?.node.id,
  cursorIndex: Math.max(0, index),
});

const toggled = (set: ReadonlySet<string>, id: string) => {
  const next = new Set(set);
  // `delete` tells whether the id was there, so one call decides between taking out and adding. An
  // added id goes to the end of the set's order.
  if (!next.delete(id)) next.add(id);
  return next;
};

const unselected = (view: TreeView): TreeView =>
  view.selection.size > 0 ? { ...view, selection: new Set(), anchor: undefined } : view;

/** Selects every leaf between the anchor and the row. */
function selectRange(view: TreeView, rows: Rows, index: number): TreeView {
  // An anchor that is unset or no longer in sight gives way to the row itself, which then becomes
  // the new anchor.
  const anchorIndex = rows.findIndex(({ node }) => node.id === view.anchor);
  const from = anchorIndex < 0 ? index : anchorIndex;
  const range = rows.slice(Math.min(from, index), Math.max(from, index) + 1).filter(({ node }) => !node.droppable);
  return { ...view, anchor: rows[from]?.node.id, selection: new Set(range.map(({ node }) => node.id)) };
}

function move(view: TreeView, rows: Rows, to: number, extend: boolean): TreeView {
  const index = Math.min(rows.length - 1, Math.max(0, to));
  const next = cursorAt(view, rows, index);
  if (!extend) return next;
  const from = rows[cursorIndex(view, rows)];
  // The first extended move selects the leaf the cursor is leaving: from d up to c, the anchor
  // becomes d and the selection c and d. An older anchor doesn't count while nothing is selected.
  const started =
    view.selection.size === 0 && from && !from.node.droppable
      ? { ...next, anchor: from.node.id, selection: new Set([from.node.id]) }
      : next;
  // Landing on a folder moves only the cursor; the range catches up at the next leaf.
  return rows[index]?.node.droppable ? started : selectRange(started, rows, index);
}

/** What a key does in the tree; nothing for keys that aren't the tree's. */
export function treeKey(view: TreeView, rows: Rows, { key, shift, ctrl }: TreePress): TreeStep | undefined {
  const at = cursorIndex(view, rows);
  const row = rows[at];
  if (ctrl) {
    if (key.toLowerCase() !== 'a') return undefined;
    // Leaves inside closed folders have no row here, so they stay out of the selection.
    const leaves = rows.filter(({ node }) => !node.droppable).map(({ node }) => node.id);
    return { view: { ...view, selection: new Set(leaves) } };
  }
  const toggleFolder = (id: string) => ({ view: { ...cursorAt(view, rows, at), open: toggled(view.open, id) } });
  switch (key) {
    case 'ArrowDown':
      return { view: move(view, rows, at + 1, shift) };
    case 'ArrowUp':
      // Without a cursor, Up starts at the last row, while Down gets from -1 to the first by
      // itself.
      return { view: move(view, rows, at < 0 ? rows.length - 1 : at - 1, shift) };
    case 'Home':
      return { view: move(view, rows, 0, shift) };
    case 'End':
      return { view: move(view, rows, rows.length - 1, shift) };
    case 'ArrowRight':
      // Returning the unchanged view still claims the key; returning undefined would leave it to
      // others.
      if (!row?.node.droppable) return { view };
      if (!row.open) return toggleFolder(row.node.id);
      // An open folder without children keeps the cursor, since the row after it belongs to
      // another parent.
      return { view: rows[at + 1]?.node.parent === row.node.id ? cursorAt(view, rows, at + 1) : view };
    case 'ArrowLeft': {
      if (row?.open) return toggleFolder(row.node.id);
      // A top-level row has no parent row, so the search gives -1 and the cursor stays.
      const parent = rows.findIndex(({ node }) => node.id === row?.node.parent);
      return { view: parent >= 0 ? cursorAt(view, rows, parent) : view };
    }
    case 'Enter':
      if (!row) return { view };
      return row.node.droppable ? toggleFolder(row.node.id) : { view, activated: row.node.id };
    case ' ':
      if (!row) return { view };
      if (row.node.droppable) return toggleFolder(row.node.id);
      return { view: { ...view, anchor: row.node.id, selection: toggled(view.selection, row.node.id) } };
    case 'Escape':
      return view.selection.size > 0 ? { view: unselected(view) } : undefined;
    default:
      return undefined;
  }
}

export function treeClick(view: TreeView, rows: Rows, index: number, held: Omit<TreePress, 'key'>): TreeStep {
  const row = rows[index];
  if (!row) return { view };
  const { id, droppable } = row.node;
  const here = cursorAt(view, rows, index);
  if (droppable) return { view: { ...here, open: toggled(view.open, id) } };
  if (held.ctrl) return { view: { ...here, anchor: id, selection: toggled(view.selection, id) } };
  // Without an anchor the range starts at the old cursor. It has to come from `view`, as `here`
  // already stands on the clicked row.
  if (held.shift) return { view: selectRange(view.anchor ? here : { ...here, anchor: view.cursor }, rows, index) };
  return { view: { ...unselected(here), anchor: id }, activated: id };
}
