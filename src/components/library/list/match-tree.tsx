/*
 * Draws the library as a tree and ties its keys, drags and row menus to triage, renaming and
 * moving. The nodes arrive finished in `shown`; open folders, cursor and selection live in the
 * shared listView store, and changes from the tree go back there through onView. What concerns a
 * single row, such as the pointed or renamed one, is written to rowSession, which this component
 * doesn't subscribe to, so those changes don't draw the tree again. The coaching scope, when there
 * is one, limits what can be acted on, dragged or given a menu.
 */
import { FilmStripIcon, FolderSimpleIcon } from '@phosphor-icons/react';
import { type KeyboardEvent, memo, useCallback, useEffect, useEffectEvent, useMemo } from 'react';
import { useNavigate } from 'react-router';
import { reviewAddress } from '../../app/addresses.ts';
import { Glyph } from '../../kit/glyph.tsx';
import { ContextMenu } from '../../kit/menu.tsx';
import { Bar } from '../../kit/page-states.tsx';
import { treeRows } from '../../kit/tree/tree-rows.ts';
import type { TreeView } from '../../kit/tree/tree-view.ts';
import { Tree } from '../../kit/tree/tree.tsx';
import { useOpenMatch } from '../open-match.ts';
import { PendingRow } from '../import/pending-row.tsx';
import type { CoachingLinkScope } from '../tree/coaching-scope.ts';
import { isMatch, type ListNode, pileId } from '../tree/display-tree.ts';
import { canDropOn } from '../tree/drop-rules.ts';
import { triage } from '../triage/match-triage.ts';
import { dropRows } from './drop-rows.ts';
import { FolderRow } from './folder-row.tsx';
import { type ListVerb, listVerb, treeAliases } from './list-keys.ts';
import { listState } from './list-state.ts';
import { listView, rowAtCursor, tidyView } from './list-view.ts';
import { MatchRow } from './match-row.tsx';
import { PileRow } from './pile-row.tsx';
import { RowMenu } from './row-menus.tsx';
import { rowSession } from './row-session.ts';
import type { ShownLibrary } from './use-shown-library.ts';

type MatchTreeProps = { shown: ShownLibrary; scope: CoachingLinkScope | undefined; onSearch(): void };

/**
 * A 'video' node that isMatch turns down is drawn as a bar, yet gets the full 40 of a match.
 * Pending imports get 28.
 */
const heightOf = (node: ListNode) => (isMatch(node) || ('type' in node.data && node.data.type === 'video') ? 40 : 28);

const rowIdAt = (target: EventTarget) =>
  target instanceof Element ? target.closest<HTMLElement>('[data-row-id]')?.dataset.rowId : undefined;

/**
 * One timer for the whole module. It starts at 0, which clearTimeout ignores.
 */
let pointing = 0;

/** Not while rows pass under the pointer: each would build its buttons. */
function pointAt(pointed: string | undefined) {
  // Each new row restarts the wait, so only a row that the pointer rests on is stored: crossing
  // three rows 20 ms apart stores just the third.
  clearTimeout(pointing);
  // Leaving the list comes here too, with undefined, and waits the same 50 ms before the last row
  // is let go.
  pointing = window.setTimeout(() => rowSession.setState({ pointed }), 50);
}

/** Typing in the search field must not draw the rows again. */
export const MatchTree = memo(function MatchTree({
  shown: { library, nodes, pendingCount },
  scope,
  onSearch,
}: MatchTreeProps) {
  const navigate = useNavigate();
  const { match } = useOpenMatch();
  const view = listView.use();
  const { sortMode } = listState.use();
  const { folderCounts, newNodes, newTotal, libraryHeadId, hasPile } = library;
  // Cursor, selection and verbs are resolved against these rows. Moving the cursor leaves the
  // array as it is, since only new nodes or another set of open folders rebuild it.
  const rows = useMemo(() => treeRows(nodes, view.open), [nodes, view.open]);
  /** The rows of a search that has just ended may still stand there: its open folders must not stay. */
  const onView = (next: TreeView) =>
    listView.set(next.open === view.open ? { ...next, open: listView.get().open } : next);
  // An effect event sees the latest view, rows and onView without making the effect depend on
  // onView, which is a new function on each render.
  const tidy = useEffectEvent(() => {
    const tidied = tidyView(view, rows);
    // Writes only when tidyView hands back another object. Storing an equal copy would change the
    // view, run the effect again and never settle.
    if (tidied !== view) onView(tidied);
  });
  useEffect(() => tidy(), [view, rows]);

  // Gives the reason a row is off limits, or undefined when it can be used. Matches are looked up
  // by path, other rows by id, and the pile is open in any session.
  const disabledReason = useCallback(
    (node: ListNode) => {
      // A match whose path isn't in enabledVideoPaths ends as false and gets the reason. Without a
      // scope this value is undefined, which is why the return tests the scope first.
      const isUsable = isMatch(node)
        ? scope?.enabledVideoPaths.has(node.data.path)
        : node.id === pileId || scope?.enabledFolderIds.has(node.id);
      return !scope || isUsable ? undefined : 'Not part of this coaching session';
    },
    [scope],
  );
  const isUsable = (node: ListNode) => !disabledReason(node);

  // The order of the tests matters: a droppable pile would be drawn as a plain folder if droppable
  // were asked first. What is left at the end is a pending import or a placeholder bar.
  const row = useCallback(
    (node: ListNode) => {
      if (isMatch(node)) return <MatchRow node={node} />;
      // Pending imports count on both sides: 3 of 5 new matches shown with 2 pending gives "5 of
      // 7".
      if (node.id === pileId) return <PileRow shown={newNodes.length + pendingCount} total={newTotal + pendingCount} />;
      if (node.droppable) return <FolderRow node={node} count={folderCounts.get(node.id) ?? 0} />;
      return node.data.type === 'pending' ? <PendingRow path={node.data.path} /> : <Bar width="46%" />;
    },
    [folderCounts, newNodes.length, newTotal, pendingCount],
  );

  /** The selection, else the match under the cursor. */
  const targets = () => {
    // Filtering the rows gives the targets in list order, not in the order of selecting, and drops
    // selected ids that have no row.
    const selected = rows.map(({ node }) => node).filter(({ id }) => view.selection.has(id));
    const atCursor = rowAtCursor(view, rows);
    // One selected row is enough to set the cursor aside. With only a folder selected the result
    // is empty, even if the cursor is on a match.
    const chosen = selected.length > 0 ? selected : atCursor ? [atCursor] : [];
    return chosen.filter(isMatch).filter(isUsable);
  };

  const verbs: Record<ListVerb, () => void> = {
    keep: () =>
      void triage.keep(
        targets().map(({ data }) => data),
        'new-pile',
      ),
    file: () => triage.ask({ kind: 'file', videos: targets().map(({ data }) => data), source: 'list' }),
    delete: () => triage.ask({ kind: 'delete', videos: targets().map(({ data }) => data), source: 'list' }),
    rename() {
      const node = rowAtCursor(view, rows);
      // The pile and pending imports can't be renamed. The prefix is the one that pendingNode puts
      // into its ids.
      if (node && node.id !== pileId && !node.id.startsWith('pending:')) rowSession.setState({ renaming: node.id });
    },
    search: onSearch,
    leave() {
      // Focus leaves the list only if endSearch reports nothing ended, so leaving a search takes
      // one press and leaving the list another.
      if (!listView.endSearch() && document.activeElement instanceof HTMLElement) document.activeElement.blur();
    },
  };
  const onKeyDown = (event: KeyboardEvent) => {
    // Only keys pressed on the tree itself are verbs. Those from a field or button inside a row
    // have another target and pass by.
    const verb = event.target === event.currentTarget ? listVerb(event) : undefined;
    // With rows selected, leaving is handed on with its default and its propagation intact,
    // instead of ending the search or the focus.
    if (!verb || (verb === 'leave' && view.selection.size > 0)) return;
    event.preventDefault();
    event.stopPropagation();
    // A held key acts once: the next row is already under the cursor.
    if (!event.repeat) verbs[verb]();
  };

  return (
    <div
      className="min-h-0 flex-1"
      onPointerOver={({ target }) => pointAt(rowIdAt(target))}
      onPointerLeave={() => pointAt(undefined)}
      onContextMenuCapture={({ target }) => {
        // Runs in the capture phase, before handlers further in, so the cursor is already on the
        // pressed row when the menu is built. A press on empty space finds index -1 and changes
        // nothing.
        const cursor = rowIdAt(target);
        const cursorIndex = rows.findIndex(({ node }) => node.id === cursor);
        if (cursorIndex >= 0) onView({ ...view, cursor, cursorIndex });
      }}
    >
      <ContextMenu
        className="h-full"
        menu={(target) => {
          // A press outside the rows finds no node, and an unusable row fails the next test, so
          // neither gets menu content.
          const node = nodes.find(({ id }) => id === rowIdAt(target));
          return node && isUsable(node) && <RowMenu node={node} nodes={nodes} library={library} isUsable={isUsable} />;
        }}
      >
        <Tree
          label="Matches"
          className="h-full"
          nodes={nodes}
          view={view}
          onView={onView}
          row={row}
          heightOf={heightOf}
          gapBefore={hasPile ? (libraryHeadId ?? undefined) : undefined}
          current={match ? nodes.find((node) => isMatch(node) && node.data.path === match.path)?.id : undefined}
          disabledReason={disabledReason}
          onOpen={(node) => isMatch(node) && void navigate(reviewAddress(node.id))}
          aliases={treeAliases}
          onKeyDown={onKeyDown}
          drag={{
            // The pile can be opened and dropped on as canDropOn allows, but never dragged itself.
            canDrag: (node) => (isMatch(node) || (node.droppable && node.id !== pileId)) && isUsable(node),
            canDrop: (node, parent) => canDropOn(node, parent, nodes),
            ordered: sortMode === 'manual',
            onDrop(drop) {
              dropRows(drop, nodes, sortMode !== 'manual');
              const { parent } = drop.place;
              // The receiving folder is opened so that the dropped rows can be seen. An empty
              // parent is the top level, which has nothing to open.
              const open = parent === '' ? view.open : new Set([...view.open, parent]);
              // Moving two or more rows clears the selection; moving a single one leaves it as it
              // was.
              onView({ ...view, open, selection: drop.ids.length > 1 ? new Set() : view.selection });
            },
          }}
          dragPreview={(node, count) => (
            <span className="flex items-center gap-2 rounded-sm bg-accent px-2 py-1 text-accent-foreground">
              <Glyph icon={node.droppable ? FolderSimpleIcon : FilmStripIcon} />
              {node.text}
              {count > 1 && <b className="rounded-pill bg-primary px-1.5 text-primary-foreground">{count}</b>}
            </span>
          )}
        />
      </ContextMenu>
    </div>
  );
});
