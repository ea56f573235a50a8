/** A node of the library's tree, stored or shown. The order of the list is the order of siblings. */
export type TreeNode = {
  id: string;
  /** Id of the containing folder; empty at the top. */
  parent: string;
  data: { type?: string; path?: string };
};

export const isFolder = ({ data }: TreeNode) => data.type === 'folder';

/** Every folder's contents right after it, its folders first. Leaves out what no folder leads to. */
export function orderByParent<Node extends TreeNode>(nodes: readonly Node[]): Node[] {
  const children = Map.groupBy(nodes, ({ parent }) => parent);
  const ordered: Node[] = [];
  const walk = (parent: string) => {
    const group = children.get(parent) ?? [];
    // Each group once: two folders of one id must not double their contents.
    children.delete(parent);
    for (const folder of group.filter(isFolder)) {
      ordered.push(folder);
      walk(folder.id);
    }
    ordered.push(...group.filter((node) => !isFolder(node)));
  };
  walk('');
  return ordered;
}

/**
 * Moves a selection to where one of its nodes was dropped. `dropped` is the tree with that node at its new place;
 * `append` puts them last in the folder, whatever the place.
 */
export function moveNodes<Node extends TreeNode>(
  tree: readonly Node[],
  dropped: readonly TreeNode[],
  draggedId: string,
  otherIds: readonly string[],
  append = false,
): Node[] {
  const movingIds = new Set([...otherIds, draggedId]);
  const place = dropped.findIndex(({ id }) => id === draggedId);
  const parent = dropped[place]?.parent;
  const moving = tree.filter(({ id }) => movingIds.has(id)).map((node) => ({ ...node, parent: parent ?? '' }));
  if (parent === undefined || moving.length === 0) return [...tree];

  const anchor = dropped.slice(0, place).findLast((node) => node.parent === parent && !movingIds.has(node.id));
  const staying = tree.filter(({ id }) => !movingIds.has(id));
  const siblings = staying.filter((node) => node.parent === parent);
  const before = anchor ? siblings.findIndex(({ id }) => id === anchor.id) : -1;
  const isLast = append || (anchor !== undefined && before < 0);
  siblings.splice(isLast ? siblings.length : before + 1, 0, ...moving);
  return orderByParent([...staying.filter((node) => node.parent !== parent), ...siblings]);
}

/** The folders around a node, the innermost first. */
export function foldersAbove<Node extends TreeNode>(nodes: readonly Node[], { parent }: TreeNode): Node[] {
  const above: Node[] = [];
  for (let id = parent; id !== '';) {
    const folder = nodes.find((node) => node.id === id && isFolder(node));
    if (!folder || above.includes(folder)) break;
    above.push(folder);
    id = folder.parent;
  }
  return above;
}
