/*
 * Puts the match list together: search field and menus on top, then the tree or a word on why it
 * is empty, and the status lines below. The query lives in listView, and useShownLibrary turns it
 * into the rows to draw; typing goes through search, which opens folders as well. While a live
 * link is set, its scope limits which folders a search opens and is passed on to the tree. Enter
 * and arrow down lead from the field to a match or into the tree.
 */
import { useCallback, useEffect, useEffectEvent, useMemo, useRef } from 'react';
import { useNavigate } from 'react-router';
import { useStore } from 'zustand';
import { reviewAddress } from '../../app/addresses.ts';
import { AfterPaint } from '../../app/after-paint.tsx';
import { screen } from '../../app/screen.tsx';
import { useChord } from '../../keys/keybinds-store.ts';
import { useShortcut } from '../../keys/use-shortcut.ts';
import { Button } from '../../kit/button.tsx';
import { Bar, Empty, Loading } from '../../kit/page-states.tsx';
import { SearchField } from '../../kit/search-field.tsx';
import { treeRows } from '../../kit/tree/tree-rows.ts';
import { coachingLinkScope } from '../tree/coaching-scope.ts';
import { isMatch } from '../tree/display-tree.ts';
import { AccountLine } from './account-line.tsx';
import { DeleteFolderDialog } from './delete-folder-dialog.tsx';
import { listPlace } from './list-pin.tsx';
import { AddMenu, SortMenu } from './list-tools.tsx';
import { listView } from './list-view.ts';
import { liveLink } from './live-link.ts';
import { MatchTree } from './match-tree.tsx';
import { SavingLine } from './saving-line.tsx';
import { StatusLine } from './status-line.tsx';
import { useShownLibrary } from './use-shown-library.ts';

const TriageDialogs = screen(async () => (await import('../triage/triage-dialogs.tsx')).TriageDialogs);

/**
 * The widths are the keys too, so they must differ from one another.
 */
const LoadingRows = () => (
  <Loading label="Loading your matches">
    {[56, 40, 64, 48].map((width) => (
      <div key={width} className="grid h-10 content-center gap-2 px-3.5">
        <Bar width={width} />
        <Bar width={width + 40} height={6} />
      </div>
    ))}
  </Loading>
);

export function MatchList() {
  const navigate = useNavigate();
  const panel = useRef<HTMLElement>(null);
  const field = useRef<HTMLInputElement>(null);
  const query = listView.useQuery();
  const { isLoading, tree, shown, show } = useShownLibrary(query);
  const { linkId, transferId } = useStore(liveLink);
  const scope = useMemo(
    () => (linkId ? coachingLinkScope(tree, linkId, transferId) : undefined),
    [tree, linkId, transferId],
  );
  // Once a session: the user may close them again.
  const openScope = useEffectEvent(() => {
    // Adds the scope's folders to those already open and closes none.
    const now = listView.get();
    listView.set({ ...now, open: new Set([...now.open, ...(scope?.autoOpenFolderIds ?? [])]) });
  });
  // Depends on the link alone. The scope is built anew whenever the tree changes, and as a
  // dependency it would open folders again that the user has closed.
  useEffect(() => {
    if (linkId) openScope();
  }, [linkId]);

  const search = (text: string) => {
    // Taken from tree and not from shown, so that a folder which the last query left out is opened
    // too.
    const folderIds = tree.filter(({ droppable }) => droppable).map(({ id }) => id);
    listView.search(text, scope ? folderIds.filter((id) => scope.enabledFolderIds.has(id)) : folderIds);
  };
  // Selecting the old text lets the next letter replace it. The function stays the same between
  // renders, as MatchTree gets it as a prop.
  const focusSearch = useCallback(() => {
    field.current?.focus();
    field.current?.select();
  }, []);
  const isHidden = useStore(listPlace, (place) => place.isHidden);
  // Off while the list has slid away: its panel is inert then, and the field could not take the
  // focus.
  useShortcut('general.search', focusSearch, { enabled: !isHidden });

  return (
    <aside ref={panel} aria-label="Matches" className="flex w-73 shrink-0 flex-col border-r border-border bg-card">
      <div className="flex gap-1 py-2 pr-2 pl-3">
        <SearchField
          ref={field}
          label="Search matches"
          chord={useChord('general.search')}
          value={query}
          onChange={search}
          className="flex-1"
          onKeyDown={(event) => {
            if (event.key !== 'ArrowDown' && event.key !== 'Enter') return;
            event.preventDefault();
            // The rows on screen may still be those of the letter before.
            const view = listView.get();
            // Both the query and the open folders are the current ones here, not the deferred ones
            // that the tree is drawn from.
            const rows = treeRows(show(query).nodes, view.open);
            // The cursor skips folders: with two folders above the first match it goes to row 2.
            // If no row is a match, findIndex gives -1 and the cursor goes to row 0.
            const at = Math.max(
              0,
              rows.findIndex((row) => isMatch(row.node)),
            );
            const node = rows[at]?.node;
            if (!node) return;
            // Id and row number are set together: the number tells which neighbour takes over once
            // the id is gone from the rows.
            listView.set({ ...view, cursor: node.id, cursorIndex: at });
            // Arrow down only moves the focus, and the cursor already stands on the row found
            // above. Enter opens a match and does nothing on a folder.
            if (event.key === 'ArrowDown') panel.current?.querySelector<HTMLElement>('[role=tree]')?.focus();
            else if (isMatch(node)) {
              // A focused input counts as typing for ListPanel, which would then keep the list out
              // over the opened match.
              event.currentTarget.blur();
              void navigate(reviewAddress(node.id));
            }
          }}
        />
        <SortMenu />
        <AddMenu />
      </div>
      {shown.nodes.length > 0 ? (
        <MatchTree shown={shown} scope={scope} onSearch={focusSearch} />
      ) : (
        <div className="min-h-0 flex-1 px-3 pt-2">
          {isLoading ? (
            <LoadingRows />
          ) : query.trim() ? (
            <Empty title={`Nothing found for “${query.trim()}”`}>
              <Button size="small" onClick={() => search('')}>
                Show all matches
              </Button>
            </Empty>
          ) : (
            <Empty title="No matches yet">Play one with Tolvanex open, or drop a demo on this window.</Empty>
          )}
        </div>
      )}
      <SavingLine />
      <StatusLine className="min-h-8 border-t border-border py-1 pr-1 pl-3" />
      <AccountLine />
      <DeleteFolderDialog />
      <AfterPaint>
        <TriageDialogs />
      </AfterPaint>
    </aside>
  );
}
