import { foldersAbove } from '../../../shared/library/tree-order.ts';
import { isNewNode, type ListNode, type MatchNode, pileId } from './display-tree.ts';

/** Whether a row may be dropped into a folder, the New pile or the top level. */
export function canDropOn(dragged: ListNode, target: string, nodes: readonly ListNode[]): boolean {
  if (dragged.id === pileId || dragged.id === target) return false;
  if (target === pileId) return !dragged.droppable && !isNewNode(dragged);
  if (target === '') return true;
  const folder = nodes.find((node) => node.droppable && node.id === target);
  if (!folder) return false;
  return !dragged.droppable || !foldersAbove(nodes, folder).some(({ id }) => id === dragged.id);
}

export type SplitDrop = {
  /** Change their place in the library. */
  moves: ListNode[];
  /** New matches: kept into the folder. */
  keeps: MatchNode[];
  /** Kept matches: back into the pile. */
  returns: MatchNode[];
};

/** A dragged selection may hold new and kept matches at once. */
export function splitDrop(dropped: readonly ListNode[], target: string): SplitDrop {
  const { true: news = [], false: others = [] } = Object.groupBy(dropped, (node) => `${isNewNode(node)}`);
  if (target !== pileId) return { moves: others, keeps: news as MatchNode[], returns: [] };
  return { moves: [], keeps: [], returns: others.filter((node) => !node.droppable) as MatchNode[] };
}
