import type { VideoTreeNode } from '../records/library.ts';
import { foldersAbove, isFolder } from './tree-order.ts';

/**
 * The stored tree without what would hide matches from the list: folders that are gone or lie in each other, and ids
 * that old versions wrote as numbers. Answers the same list when all is well.
 */
export function tidyTree(tree: VideoTreeNode[]): VideoTreeNode[] {
  let changed = false;
  const change = (node: VideoTreeNode, fields: Partial<Pick<VideoTreeNode, 'id' | 'parent'>>): VideoTreeNode => {
    changed = true;
    return { ...node, ...fields };
  };
  const nodes = tree.map((node) => {
    const [id, parent] = [String(node.id), String(node.parent ?? '')];
    return id === node.id && parent === node.parent ? node : change(node, { id, parent });
  });
  const folderIds = new Set(nodes.filter(isFolder).map(({ id }) => id));
  for (const [i, node] of nodes.entries()) {
    const isLost = node.parent !== '' && !folderIds.has(node.parent);
    const liesInItself = folderIds.has(node.id) && foldersAbove(nodes, node).some(({ id }) => id === node.id);
    if (isLost || liesInItself) nodes[i] = change(node, { parent: '' });
  }
  return changed ? nodes : tree;
}
