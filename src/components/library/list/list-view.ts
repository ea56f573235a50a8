import { useDeferredValue, useMemo } from 'react';
import { useStore } from 'zustand';
import { createStore } from 'zustand/vanilla';
import { cursorIndex, newTreeView, type TreeView } from '../../kit/tree/tree-view.ts';
import type { TreeRow } from '../../kit/tree/tree-rows.ts';
import { isMatch, type ListNode, pileId } from '../tree/display-tree.ts';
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

const openIn = ({ openFolders, pileCollapsed }: Pick<ListState, 'openFolders' | 'pileCollapsed'>): OpenFolders =>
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

  /** A folder made during a search holds what was found: it must not close over it. */
  openInSearch(folderIds: readonly string[]) {
    const { searchOpen } = session.getState();
    if (searchOpen) session.setState({ searchOpen: new Set([...searchOpen, ...folderIds]) });
  },

  /** Answers whether there was one. */
  endSearch() {
    const wasSearch = session.getState().query !== '';
    if (wasSearch) listView.search('', []);
    return wasSearch;
  },

  useIsCursor: (id: string) => useStore(session, ({ place }) => place.cursor === id),

  useQuery: () => useStore(session, ({ query }) => query),

  use(): TreeView {
    const place = useStore(session, (now) => now.place);
    // Comes with the rows of the search, which are deferred too.
    const searchOpen = useDeferredValue(useStore(session, (now) => now.searchOpen));
    const { openFolders, pileCollapsed } = listState.use();
    return useMemo(
      () => ({ ...place, open: searchOpen ?? openIn({ openFolders, pileCollapsed }) }),
      [place, searchOpen, openFolders, pileCollapsed],
    );
  },
};

type Rows = readonly TreeRow<ListNode>[];

/** The row that the keyboard acts on: what lies in a closed folder has none. */
export const rowAtCursor = (view: TreeView, rows: Rows): ListNode | undefined => {
  const at = cursorIndex(view, rows);
  const node = rows[at]?.node;
  if (node?.id === view.cursor) return node;
  // The next key press is for the next new match, not for the folder under the pile.
  const isBelowPile = node?.parent !== pileId && rows[at - 1]?.node.parent === pileId;
  return isBelowPile ? rows[at - 1]?.node : node;
};

/**
 * Cursor and selection without rows that are gone: a neighbour takes over. Otherwise the keys would act on a match that
 * has just moved into a closed folder. Only matches stay selected: an import under way can't be dragged along.
 */
export function tidyView(view: TreeView, rows: Rows): TreeView {
  let next = view;
  const cursor = rowAtCursor(view, rows)?.id;
  if (cursor !== view.cursor) next = { ...next, cursor };
  if (view.selection.size > 0) {
    const ids = new Set(rows.filter(({ node }) => isMatch(node)).map(({ node }) => node.id));
    const selection = [...view.selection].filter((id) => ids.has(id));
    if (selection.length < view.selection.size) next = { ...next, selection: new Set(selection) };
  }
  return next;
}
