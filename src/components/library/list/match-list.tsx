import { useCallback, useMemo, useState } from 'react';
import { useNavigate } from 'react-router';
import { reviewAddress } from '../../app/addresses.ts';
import { useLibraryVideos } from '../../app/library-lists.ts';
import { Bar } from '../../kit/page-states.tsx';
import { SearchField } from '../../kit/search-field.tsx';
import { newTreeView, type TreeView } from '../../kit/tree/tree-view.ts';
import { Tree } from '../../kit/tree/tree.tsx';
import { useSetting } from '../../settings/settings.ts';
import { useMatchInAddress } from '../../video-player/match-in-address.ts';
import { buildLibraryTree, isMatch, type LibraryTreeNode, pileId } from '../tree/display-tree.ts';
import { projectLibraryView } from '../tree/library-view.ts';
import { changeList, listState } from './list-state.ts';
import { MatchRow } from './match-row.tsx';

export function MatchList() {
  const navigate = useNavigate();
  const videos = useLibraryVideos();
  const stored = useSetting('videoTree');
  const { sortMode, filter, openFolders, pileCollapsed } = listState.use();
  const [query, setQuery] = useState('');
  const [view, setView] = useState(() => newTreeView(pileCollapsed ? openFolders : [pileId, ...openFolders]));
  const { match } = useMatchInAddress();

  const tree = useMemo(() => buildLibraryTree(stored ?? [], videos), [stored, videos]);
  const library = useMemo(() => projectLibraryView(tree, { query, filter, sortMode }), [tree, query, filter, sortMode]);

  const takeView = (next: TreeView) => {
    setView(next);
    if (next.open === view.open) return;
    changeList({
      openFolders: [...next.open].filter((id) => id !== pileId),
      pileCollapsed: !next.open.has(pileId),
    });
  };
  const row = useCallback(
    (node: LibraryTreeNode) =>
      isMatch(node) ? (
        <MatchRow node={node} />
      ) : node.droppable ? (
        <span className="min-w-0 flex-1 truncate">{node.text}</span>
      ) : (
        <Bar width="46%" />
      ),
    [],
  );
  return (
    <aside aria-label="Matches" className="flex w-73 shrink-0 flex-col border-r border-border bg-card">
      <SearchField label="Search matches" value={query} onChange={setQuery} className="p-2 pl-3" />
      <Tree
        label="Matches"
        className="min-h-0 flex-1"
        nodes={library.nodes}
        view={view}
        onView={takeView}
        row={row}
        heightOf={heightOf}
        current={library.nodes.find((node) => isMatch(node) && node.data === match)?.id}
        onOpen={(node) => void navigate(reviewAddress(node.id))}
      />
    </aside>
  );
}

const heightOf = (node: LibraryTreeNode) => (node.droppable ? 28 : 40);
