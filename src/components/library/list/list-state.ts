/*
 * Holds the list's order, filter and open folders in one remembered value.
 */
import { remembered } from '../../app/window-memory.ts';
import type { LibraryFilter } from '../tree/library-view.ts';
import type { SortMode } from '../tree/sort-tree.ts';

/** How the user has left the match list. */
export const listState = remembered('tolvanex.match-list.v1', {
  sortMode: 'newest' as SortMode,
  filter: 'all' as LibraryFilter,
  openFolders: [] as readonly string[],
  pileCollapsed: false,
});

export type ListState = ReturnType<typeof listState.get>;

/**
 * The current state is spread in first, so changing one field leaves the others as they were.
 */
export const changeList = (changes: Partial<ListState>) => listState.set({ ...listState.get(), ...changes });
