/*
 * Carries out a drop in the match list. splitDrop parts the dragged rows by the folder they land
 * in: keeps and returns go to triage, and the remaining moves are placed together in one placeRows
 * call.
 */
import { moveNodes } from '../../../shared/library/tree-order.ts';
import { placementOf } from '../../../shared/library/tree-edits.ts';
import { placeNode } from '../../kit/tree/tree-drop.ts';
import type { TreeDrop } from '../../kit/tree/use-tree-drag.ts';
import { type ListNode, type MatchNode, pileId } from '../tree/display-tree.ts';
import { splitDrop } from '../tree/drop-rules.ts';
import { triage } from '../triage/match-triage.ts';
import { placeRows } from './tree-actions.ts';

const videosOf = (nodes: readonly MatchNode[]) => nodes.map(({ data }) => data);

/**
 * What a drop means for each of its rows: another place, kept into a folder, or back to New. In a sorted list only the
 * folder counts.
 */
export function dropRows({ dragged, ids, place }: TreeDrop, nodes: readonly ListNode[], isSorted: boolean) {
  const library = nodes.filter((node) => node.id !== pileId);
  const { moves, keeps, returns } = splitDrop(
    library.filter(({ id }) => ids.includes(id)),
    place.parent,
  );
  if (keeps.length > 0) void triage.keepInto(videosOf(keeps), place.parent, 'drag');
  if (returns.length > 0) void triage.sendBack(videosOf(returns), 'drag');
  // The row that was grabbed leads, unless it went to triage; then the first of the moves does.
  const leader = moves.find(({ id }) => id === dragged) ?? moves[0];
  if (!leader) return;
  const moving = moves.map(({ id }) => id);
  const others = moving.filter((id) => id !== leader.id);
  // Sorted rows only change their parent. Otherwise the leader takes the place of the drop, and
  // the other moving rows are handed on with it.
  const moved = isSorted
    ? moves.map((node) => ({ ...node, parent: place.parent }))
    : moveNodes(library, placeNode(library, leader.id, place), leader.id, others);
  void placeRows(placementOf(moved, place.parent, moving));
}
