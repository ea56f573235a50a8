/*
 * The two menus beside the search field: one sets order and filter, the other adds a demo or a
 * folder. SortMenu writes each choice with changeList and gets it back through listState, so it
 * holds no state of its own.
 */
import { FolderPlusIcon, PlusIcon, SortAscendingIcon, UploadSimpleIcon } from '@phosphor-icons/react';
import { memo } from 'react';
import { IconButton } from '../../kit/button.tsx';
import { MenuChoice, MenuItem, MenuRule } from '../../kit/menu-items.tsx';
import { Menu } from '../../kit/menu.tsx';
import { pickDemos } from '../import/pick-demos.ts';
import type { LibraryFilter } from '../tree/library-view.ts';
import type { SortMode } from '../tree/sort-tree.ts';
import { changeList, listState } from './list-state.ts';
import { createFolderIn } from './tree-actions.ts';

/**
 * The button's label takes its words from here too: a mode without an entry could not be chosen
 * and would be missing from that label.
 */
const sortModes: { value: SortMode; label: string }[] = [
  { value: 'newest', label: 'Newest first' },
  { value: 'oldest', label: 'Oldest first' },
  { value: 'name', label: 'By name' },
  { value: 'manual', label: 'My own order' },
];
const filters: { value: LibraryFilter; label: string }[] = [
  { value: 'all', label: 'All matches' },
  { value: 'unfiled', label: 'Not in a folder' },
];

/** Typing in the search field beside them must not draw the menus again. */
export const SortMenu = memo(function SortMenu() {
  const { sortMode, filter } = listState.use();
  const order = sortModes.find(({ value }) => value === sortMode)?.label.toLowerCase();
  // Else its owner would look for matches that it hides.
  const hidden = filter === 'all' ? undefined : filters.find(({ value }) => value === filter)?.label.toLowerCase();
  // Sorting by name with all matches shown gives "Sort and filter, by name". With the other filter
  // ", not in a folder" follows, and the icon turns to the primary colour. Undefined parts are
  // dropped before the join.
  const label = ['Sort and filter', order, hidden].filter(Boolean).join(', ');
  return (
    <Menu
      align="end"
      trigger={<IconButton icon={SortAscendingIcon} label={label} className={hidden && 'text-primary!'} />}
    >
      <MenuChoice
        label="Order"
        options={sortModes}
        value={sortMode}
        onChange={(next) => changeList({ sortMode: next })}
      />
      <MenuRule />
      <MenuChoice label="Show" options={filters} value={filter} onChange={(next) => changeList({ filter: next })} />
    </Menu>
  );
});

export const AddMenu = memo(() => (
  <Menu align="end" trigger={<IconButton icon={PlusIcon} label="Add" />}>
    <MenuItem icon={UploadSimpleIcon} onSelect={() => pickDemos()}>
      Add demo…
    </MenuItem>
    <MenuItem icon={FolderPlusIcon} onSelect={() => void createFolderIn('')}>
      New folder
    </MenuItem>
  </Menu>
));
