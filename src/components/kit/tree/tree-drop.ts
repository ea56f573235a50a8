import type { TreeNode, TreeRow } from './tree-rows.ts';
import type { TreeView } from './tree-view.ts';

/** Where dragged rows would land: in which folder, and before which sibling. Without one they go to the end. */
export type TreePlace = { parent: string; before?: string };

/** The row that shows it: lit as a whole, or with a line at one edge. */
export type DropMark = { id: string; at: 'into' | 'above' | 'below'; depth: number };

export type TreeTarget = { place: TreePlace; mark?: DropMark };

/** A selected row takes the whole selection along. */
export const draggedIds = ({ selection }: TreeView, id: string) =>
  selection.has(id) && selection.size > 1 ? [...selection] : [id];

type DropRules = {
  canDrop(parent: string): boolean;
  /** Whether siblings have an order of their own; in a sorted tree only the folder counts. */
  ordered: boolean;
};

/** `part` runs from 0 at the row's upper edge to 1 at the lower one. */
export function dropTarget(
  rows: readonly TreeRow<TreeNode>[],
  index: number,
  part: number,
  { canDrop, ordered }: DropRules,
): TreeTarget | undefined {
  const row = rows[index];
  if (!row) return canDrop('') ? { place: { parent: '' } } : undefined;
  const { node, depth, open } = row;
  const into = (parent: string): TreeTarget | undefined => {
    const folder = rows.find((other) => other.node.id === parent);
    const mark: DropMark | undefined = folder && { id: parent, at: 'into', depth: folder.depth };
    return canDrop(parent) ? { place: { parent }, mark } : undefined;
  };
  if (!ordered) return into(node.droppable ? node.id : node.parent);

  const edge = node.droppable ? 0.25 : 0.5;
  if (part >= edge && part <= 1 - edge && node.droppable) return into(node.id);
  if (part < edge) {
    if (!canDrop(node.parent)) return node.droppable ? into(node.id) : undefined;
    return { place: { parent: node.parent, before: node.id }, mark: { id: node.id, at: 'above', depth } };
  }
  // Under an open folder's name lies its first child, not its next sibling.
  const next = rows[index + 1];
  if (open && next?.node.parent === node.id) {
    if (!canDrop(node.id)) return undefined;
    return { place: { parent: node.id, before: next.node.id }, mark: { id: node.id, at: 'below', depth: depth + 1 } };
  }
  if (!canDrop(node.parent)) return node.droppable ? into(node.id) : undefined;
  const sibling = rows.slice(index + 1).find((other) => other.depth <= depth);
  const before = sibling?.node.parent === node.parent ? sibling.node.id : undefined;
  return { place: { parent: node.parent, before }, mark: { id: node.id, at: 'below', depth } };
}

/** The list with one node at its new place. */
export function placeNode<Node extends TreeNode>(nodes: readonly Node[], id: string, { parent, before }: TreePlace) {
  const moving = nodes.find((node) => node.id === id);
  if (!moving || before === id) return [...nodes];
  const rest = nodes.filter((node) => node !== moving);
  const at = before === undefined ? -1 : rest.findIndex((node) => node.id === before);
  return rest.toSpliced(at < 0 ? rest.length : at, 0, { ...moving, parent });
}
