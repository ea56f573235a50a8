/*
 * Works out what the match list shows from the stored tree, the videos, the search, the filter and
 * the sorting. Matches that are on their way out are removed first, the rest is projected, and
 * pending imports are then slipped in below the pile. While mounted, the hook also follows the
 * pending imports and passes each new list of videos to the triage status.
 */
import { useCallback, useDeferredValue, useEffect, useMemo } from 'react';
import { useStore } from 'zustand';
import type { LibraryVideo } from '../../../shared/records/library.ts';
import { useLibraryVideos } from '../../app/library-lists.ts';
import { useSetting } from '../../settings/settings.ts';
import { followPendingImports, pendingImports } from '../import/pending-imports.ts';
import { isNewMatch } from '../match-facts.ts';
import { buildLibraryTree, isMatch, type ListNode, pileId } from '../tree/display-tree.ts';
import { projectLibraryView } from '../tree/library-view.ts';
import { triageStatus } from '../triage/match-triage.ts';
import type { Settling } from '../triage/triage-status.ts';
import { listState } from './list-state.ts';

/**
 * The parent puts the row in the pile, and the prefix in its id is what the match tree tests to
 * refuse a rename.
 */
const pendingNode = (path: string): ListNode => ({
  id: `pending:${path}`,
  parent: pileId,
  text: path,
  droppable: false,
  data: { type: 'pending', path },
});

/** The row has left for where the match will be in a moment. */
const hasLeft = (video: LibraryVideo, settling: ReadonlyMap<string, Settling>) => {
  const kind = settling.get(video.path);
  // Keeping moves only a new match out of its place. One that is no longer new stays visible while
  // it settles.
  return kind === 'delete' || (kind === 'keep' && isNewMatch(video));
};

/** The library as the list shows it just now. Typing goes first: the rows follow as soon as there is time. */
export function useShownLibrary(query: string) {
  const videos = useLibraryVideos();
  const stored = useSetting('videoTree');
  const { sortMode, filter } = listState.use();
  const settling = useStore(triageStatus.store, (status) => status.settling);
  // An emptied pile stays: it tells what became of its matches.
  const keepEmptyPile = useStore(triageStatus.store, ({ kept, deleted }) => kept + deleted > 0);
  const { rows: pending, landed } = useStore(pendingImports);
  useEffect(followPendingImports, []);
  // The status gets an empty list while the videos are still loading.
  useEffect(() => triageStatus.takeVideos(videos ?? []), [videos]);

  const tree = useMemo(() => buildLibraryTree(stored ?? [], videos), [stored, videos]);
  const show = useCallback(
    (search: string) => {
      // Done before the projection, so that counts and the pile leave these matches out too. With
      // nothing settling the tree is passed on as it is.
      const here = settling.size > 0 ? tree.filter((node) => !isMatch(node) || !hasLeft(node.data, settling)) : tree;
      const library = projectLibraryView(here, {
        query: search,
        filter,
        sortMode,
        pinned: landed,
        pending: pending.length,
        keepEmptyPile,
      });
      const [pile, ...rest] = library.nodes;
      // The pile is taken to be the first node whenever hasPile is set. A search hides pending
      // imports, and spaces alone don't count as one.
      const showsPending = pile && library.hasPile && search.trim() === '';
      // Pile, then imports, then the rest: with 2 pending, the first new match moves from second
      // to fourth place.
      const nodes: readonly ListNode[] = showsPending ? [pile, ...pending.map(pendingNode), ...rest] : library.nodes;
      return { library, nodes, pendingCount: showsPending ? pending.length : 0 };
    },
    [tree, settling, filter, sortMode, landed, pending, keepEmptyPile],
  );
  // While typing, React first draws with the previous query and works out the rows for the new one
  // afterwards.
  const shownQuery = useDeferredValue(query);
  const shown = useMemo(() => show(shownQuery), [show, shownQuery]);
  // Besides the deferred result, show itself is returned, so a caller can work out the list for a
  // query without waiting.
  return { isLoading: videos === null, tree, shown, show };
}

export type ShownLibrary = ReturnType<typeof useShownLibrary>['shown'];
