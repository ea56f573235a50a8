import { orderByParent } from '../../../shared/library/tree-order.ts';
import { matchTime } from '../match-facts.ts';
import { isMatch, type LibraryTreeNode } from './display-tree.ts';

export type SortMode = 'manual' | 'newest' | 'oldest' | 'name';

let collator: Intl.Collator | undefined;
const byName = (a: LibraryTreeNode, b: LibraryTreeNode) => {
  // Made when first needed: few starts of the window do, and it takes 10 ms.
  collator ??= new Intl.Collator(undefined, { numeric: true, sensitivity: 'base' });
  return collator.compare(a.text, b.text);
};

/** A folder counts as old as its oldest match, or as new as its newest one. */
function timesOf(nodes: readonly LibraryTreeNode[], mode: SortMode) {
  const children = Map.groupBy(nodes, ({ parent }) => parent);
  const times = new Map<LibraryTreeNode, number | undefined>();
  const pick = mode === 'oldest' ? Math.min : Math.max;
  const timeOf = (node: LibraryTreeNode): number | undefined => {
    if (isMatch(node)) return matchTime(node.data);
    if (!times.has(node)) {
      // Answers nothing for a folder that lies in itself.
      times.set(node, undefined);
      const inside = (children.get(node.id) ?? []).flatMap((child) => timeOf(child) ?? []);
      if (inside.length > 0)
        times.set(
          node,
          inside.reduce((a, b) => pick(a, b)),
        );
    }
    return times.get(node);
  };
  return timeOf;
}

/** Folders stay before matches, whatever the order. */
export function sortLibraryTree(nodes: readonly LibraryTreeNode[], mode: SortMode): readonly LibraryTreeNode[] {
  if (mode === 'manual') return nodes;
  if (mode === 'name') return orderByParent(nodes.toSorted(byName));
  const timeOf = timesOf(nodes, mode);
  const direction = mode === 'oldest' ? 1 : -1;
  // What has no time comes last either way.
  const timed = nodes.map((node) => ({ node, key: (timeOf(node) ?? Infinity * direction) * direction }));
  timed.sort((a, b) => (a.key === b.key ? byName(a.node, b.node) : a.key - b.key));
  return orderByParent(timed.map(({ node }) => node));
}
