import type { DemoSource } from '../../../../shared/records/demo-snapshot.ts';
import { folderOrTop, type TreeLists, matchNode } from '../../../../shared/library/tree-edits.ts';

export type FiledMatch = {
  path: string;
  /** For a match that was never filed. */
  nodeId: string;
  fallbackText: string;
  /** Folder id, empty for the top; the match stays where it is without one. */
  parent?: string;
  /** The user's own name for it. */
  text?: string;
};

export function fileMatch(lists: TreeLists, match: FiledMatch): TreeLists {
  const { path, nodeId, fallbackText, text } = match;
  const parent = match.parent === undefined ? undefined : folderOrTop(lists.videoTree, match.parent);
  let isKnown = false;
  const videoTree = lists.videoTree.map((node) => {
    if (node.droppable || node.data.path !== path) return node;
    isKnown = true;
    return { ...node, parent: parent ?? node.parent, text: text ?? node.text };
  });
  if (!isKnown) videoTree.push(matchNode(path, nodeId, parent ?? '', text ?? fallbackText));
  return { ...lists, videoTree };
}

/** The next match of this source is likely to go the same way. */
export function rememberFiling(lists: TreeLists, folderId: string, source?: DemoSource): TreeLists {
  if (folderOrTop(lists.videoTree, folderId) === '') return lists;
  const { bySource } = lists.filingMemory;
  return {
    ...lists,
    filingMemory: { bySource: source ? { ...bySource, [source]: folderId } : bySource, lastFolderId: folderId },
  };
}
