/** A flat list with parents: the order of the list is the order of siblings. The top level is the empty text. */
export type TreeNode = { id: string; parent: string; /** A folder. */ droppable: boolean };

export type TreeRow<Node extends TreeNode> = {
  node: Node;
  depth: number;
  /** Counted from 1 among its siblings. */
  position: number;
  siblings: number;
  open: boolean;
};

/** The rows in sight, from the top: what lies in a closed folder has none. */
export function treeRows<Node extends TreeNode>(nodes: readonly Node[], open: ReadonlySet<string>): TreeRow<Node>[] {
  const children = Map.groupBy(nodes, (node) => node.parent);
  const rows: TreeRow<Node>[] = [];
  const seen = new Set<string>();
  const walk = (parent: string, depth: number) => {
    const group = children.get(parent) ?? [];
    for (const [index, node] of group.entries()) {
      if (seen.has(node.id)) continue;
      seen.add(node.id);
      const isOpen = node.droppable && open.has(node.id);
      rows.push({ node, depth, position: index + 1, siblings: group.length, open: isOpen });
      if (isOpen) walk(node.id, depth + 1);
    }
  };
  walk('', 0);
  return rows;
}
