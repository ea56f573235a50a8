import { useEffect, useMemo } from 'react';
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
  return kind === 'delete' || (kind === 'keep' && isNewMatch(video));
};

/** The library as the list shows it just now. */
export function useShownLibrary(query: string) {
  const videos = useLibraryVideos();
  const stored = useSetting('videoTree');
  const { sortMode, filter } = listState.use();
  const settling = useStore(triageStatus.store, (status) => status.settling);
  const { rows: pending, landed } = useStore(pendingImports);
  useEffect(followPendingImports, []);
  useEffect(() => triageStatus.takeVideos(videos ?? []), [videos]);

  const tree = useMemo(() => buildLibraryTree(stored ?? [], videos), [stored, videos]);
  const library = useMemo(() => {
    const here = settling.size > 0 ? tree.filter((node) => !isMatch(node) || !hasLeft(node.data, settling)) : tree;
    return projectLibraryView(here, { query, filter, sortMode, pinned: landed, pending: pending.length });
  }, [tree, settling, query, filter, sortMode, landed, pending.length]);
  const nodes = useMemo((): readonly ListNode[] => {
    if (!library.hasPile || query.trim()) return library.nodes;
    const [pile, ...rest] = library.nodes as readonly [ListNode, ...ListNode[]];
    return [pile, ...pending.map(pendingNode), ...rest];
  }, [library, pending, query]);
  return { isLoading: videos === null, tree, library, nodes, pendingCount: pending.length };
}

export type ShownLibrary = ReturnType<typeof useShownLibrary>;
