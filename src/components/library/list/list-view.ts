import { useMemo } from 'react';
import { useStore } from 'zustand';
import { createStore } from 'zustand/vanilla';
import { cursorIndex, newTreeView, type TreeView } from '../../kit/tree/tree-view.ts';
import type { TreeRow } from '../../kit/tree/tree-rows.ts';
import { type ListNode, pileId } from '../tree/display-tree.ts';
import { changeList, type ListState, listState } from './list-state.ts';

type OpenFolders = ReadonlySet<string>;

type Session = {
  query: string;
  /** Cursor and selection. */
  place: Omit<TreeView, 'open'>;
  /** While something is searched for; what was open before stays as it is. */
  searchOpen?: OpenFolders;
};

const session = createStore<Session>(() => ({ query: '', place: newTreeView() }));

const openIn = ({ openFolders, pileCollapsed }: ListState): OpenFolders =>
  new Set(pileCollapsed ? openFolders : [pileId, ...openFolders]);

const isSameSet = (a: OpenFolders, b: OpenFolders) => a.size === b.size && [...a].every((id) => b.has(id));

const viewOf = ({ place, searchOpen }: Session, list: ListState): TreeView => ({
  ...place,
  open: searchOpen ?? openIn(list),
});

/** Where the user is in the list: it stays so while other pages are looked at. */
export const listView = {
  get: () => viewOf(session.getState(), listState.get()),

  set({ open, ...place }: TreeView) {
    session.setState({ place });
    if (session.getState().searchOpen) session.setState({ searchOpen: open });
    else if (!isSameSet(open, openIn(listState.get()))) {
      changeList({ openFolders: [...open].filter((id) => id !== pileId), pileCollapsed: !open.has(pileId) });
    }
  },

  /** A search opens every folder, and its end brings back exactly what was open before. */
  search(query: string, folderIds: readonly string[]) {
    const { searchOpen } = session.getState();
    const isSearch = query.trim() !== '';
    const opened = searchOpen ?? new Set([...openIn(listState.get()), ...folderIds]);
    session.setState({ query, searchOpen: isSearch ? opened : undefined });
  },

  use() {
    const now = useStore(session);
    const list = listState.use();
    const { place, searchOpen, query } = now;
    const { openFolders, pileCollapsed } = list;
    const open = useMemo(
      () => searchOpen ?? openIn({ openFolders, pileCollapsed } as ListState),
      [searchOpen, openFolders, pileCollapsed],
    );
    const view = useMemo((): TreeView => ({ ...place, open }), [place, open]);
    return { query, view };
  },
};

/**
 * When the row under the cursor goes away, its neighbour takes over, in the New pile if it can: the next key press is
 * for the next new match. Without this the cursor would follow a kept match into its folder.
 */
export function tidyView(view: TreeView, rows: readonly TreeRow<ListNode>[], nodes: readonly ListNode[]): TreeView {
  let next = view;
  if (view.cursor !== undefined && !rows.some(({ node }) => node.id === view.cursor)) {
    let at = cursorIndex(view, rows);
    if (rows[at]?.node.parent !== pileId && rows[at - 1]?.node.parent === pileId) at--;
    next = { ...next, cursor: rows[at]?.node.id, cursorIndex: Math.max(0, at) };
  }
  if (view.selection.size > 0) {
    const ids = new Set(nodes.map(({ id }) => id));
    const selection = [...view.selection].filter((id) => ids.has(id));
    if (selection.length < view.selection.size) next = { ...next, selection: new Set(selection) };
  }
  return next;
}
