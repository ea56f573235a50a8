/*
 * Turns the full tree into the list that the library shows: the pile of new matches, then folders
 * and kept matches. projectLibraryView parts new from kept, applies search and filter, sorts,
 * moves pinned matches to the front and counts what is left. New matches are copied with the pile
 * as their parent, so the nodes passed in keep their own.
 */
import { foldersAbove } from '../../../shared/library/tree-order.ts';
import { matchTime } from '../match-facts.ts';
import { type FolderNode, isMatch, isNewNode, type LibraryTreeNode, type MatchNode, pileId } from './display-tree.ts';
import { matchesSearch, searchWords } from './match-search.ts';
import { sortLibraryTree, type SortMode } from './sort-tree.ts';

export type LibraryFilter = 'all' | 'unfiled';

export type LibraryViewOptions = {
  query: string;
  filter: LibraryFilter;
  sortMode: SortMode;
  /** Paths of kept matches that come first, in this order. */
  pinnedKept?: readonly string[];
  /** Paths of new matches that come first in the pile. */
  pinned?: readonly string[];
  /** Imports under way. */
  pending?: number;
  /**
   * Shows the pile even without new matches or imports, though not in a search or under the
   * unfiled filter.
   */
  keepEmptyPile?: boolean;
};

export type LibraryView = {
  /** The pile with its matches, then folders and kept matches. */
  nodes: readonly LibraryTreeNode[];
  newNodes: readonly MatchNode[];
  /** Also those that the search hides. */
  newTotal: number;
  /** Matches in a folder and all below it. */
  folderCounts: ReadonlyMap<string, number>;
  /**
   * Kept matches that are left after search and filter, without the folders.
   */
  keptShown: number;
  hasPile: boolean;
  /** Where the library begins under the pile. */
  libraryHeadId: string | null;
};

const pileNode: FolderNode = { id: pileId, parent: '', text: 'New', droppable: true, data: { type: 'folder' } };

const pinnedFirst = <Node extends LibraryTreeNode>(nodes: readonly Node[], paths: readonly string[] = []) => {
  if (paths.length === 0) return nodes;
  // Two pinned paths get the places 0 and 1, and other nodes get Infinity. The sort is stable, so
  // those keep their order behind the pinned ones. Folders are never pinned.
  const places = new Map(paths.map((path, i) => [path, i]));
  const placeOf = (node: LibraryTreeNode) => (isMatch(node) ? places.get(node.data.path) : undefined) ?? Infinity;
  // Infinity minus itself is no number.
  return nodes.toSorted((a, b) => placeOf(a) - placeOf(b) || 0);
};

function countMatches(nodes: readonly LibraryTreeNode[]) {
  const parents = new Map(nodes.flatMap((node) => (node.droppable ? [[node.id, node.parent] as const] : [])));
  const counts = new Map(Array.from(parents.keys(), (id) => [id, 0]));
  for (const node of nodes) {
    if (node.droppable) continue;
    // Climbs from the match to the top and adds one at each folder, so a match in B inside A
    // counts for both. It ends at a parent that isn't among these folders, such as the empty one
    // of the top level, and needs folders that don't form a circle.
    for (let id = node.parent; parents.has(id); id = parents.get(id)!) counts.set(id, counts.get(id)! + 1);
  }
  return counts;
}

/** What the list shows of the library. */
export function projectLibraryView(all: readonly LibraryTreeNode[], options: LibraryViewOptions): LibraryView {
  const { filter, sortMode, pinned, pinnedKept, pending = 0, keepEmptyPile = false } = options;
  const words = searchWords(options.query);
  const isSearch = words.length > 0;
  // Without words everything passes. In a search folders never match by themselves, and neither do
  // the stand-by nodes, which isMatch turns down.
  const isFound = (node: LibraryTreeNode) => !isSearch || (isMatch(node) && matchesSearch(node.data, node.text, words));

  const newMatches: MatchNode[] = [];
  let library: LibraryTreeNode[] = [];
  for (const node of all) {
    if (isNewNode(node)) newMatches.push(node);
    else library.push(node);
  }
  const newFound = newMatches
    .filter(isFound)
    .toSorted((a, b) => matchTime(b.data) - matchTime(a.data))
    .map((node) => ({ ...node, parent: pileId }));
  // Pinning comes after the sort by time, so a pinned match stays first even when newer ones
  // arrive.
  const newNodes = pinnedFirst(newFound, pinned);

  if (filter === 'unfiled') library = library.filter((node) => !node.droppable && node.parent === '' && isFound(node));
  else if (isSearch) {
    const found = library.filter((node) => !node.droppable && isFound(node));
    const folders = library.filter((node) => node.droppable);
    // Holds only the direct parents of what was found; foldersAbove adds the folders over them.
    const parents = new Set(found.map(({ parent }) => parent));
    const onTheWay = folders
      .filter(({ id }) => parents.has(id))
      .flatMap((folder) => [folder, ...foldersAbove(folders, folder)]);
    // The set takes in a folder once, however many finds lie under it. Filtering the library by it
    // keeps the order, but compares by object, so foldersAbove has to return the very nodes it was
    // given.
    const shown = new Set<LibraryTreeNode>([...found, ...onTheWay]);
    library = library.filter((node) => shown.has(node));
  }
  const sorted = pinnedFirst(sortLibraryTree(library, sortMode), pinnedKept);

  // With new matches the pile shows only if the search finds one: with three and none found there
  // is no pile, yet newTotal stays 3. Without new matches an import under way or keepEmptyPile can
  // still bring it up.
  const hasPile =
    newMatches.length > 0 ? newNodes.length > 0 : !isSearch && filter === 'all' && (keepEmptyPile || pending > 0);
  // Folder counts and the head are taken from sorted, which holds neither the pile nor its
  // matches, so a search can lower the counts.
  return {
    nodes: hasPile ? [pileNode, ...newNodes, ...sorted] : sorted,
    newNodes,
    newTotal: newMatches.length,
    folderCounts: countMatches(sorted),
    keptShown: sorted.filter((node) => !node.droppable).length,
    hasPile,
    libraryHeadId: sorted.find(({ parent }) => parent === '')?.id ?? null,
  };
}
