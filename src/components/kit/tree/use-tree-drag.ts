/*
 * Lets rows of the tree be dragged to another place in it. The start of a drag records the moving
 * nodes, each move over the tree works out a target, and the drop reports the last target found.
 * Both live in refs, so handlers read the latest value without a new drawing; only the mark is
 * state. Each way a drag ends goes through `end`, which clears all of it and stops the timer that
 * opens folders.
 */
import { type DragEvent, useRef, useState } from 'react';
import { type DropMark, draggedIds, dropTarget, type TreePlace, type TreeTarget } from './tree-drop.ts';
import type { TreeNode, TreeRow } from './tree-rows.ts';
import type { TreeView } from './tree-view.ts';

/** A closed folder opens under rows that are held over it for this long. */
const springMs = 700;

export type TreeDrop = {
  /** The row under the pointer when the drag began, among `ids`. */
  dragged: string;
  ids: readonly string[];
  place: TreePlace;
};

export type DragRules<Node extends TreeNode> = {
  canDrag?(node: Node): boolean;
  /** Asked for every dragged node. */
  canDrop(node: Node, parent: string): boolean;
  onDrop(drop: TreeDrop): void;
  /**
   * True when left out.
   */
  ordered?: boolean;
};

type Needs<Node extends TreeNode> = {
  rows: readonly TreeRow<Node>[];
  nodes: readonly Node[];
  view: TreeView;
  rules: DragRules<Node> | undefined;
  openFolder(id: string): void;
  /** The picture that hangs at the pointer. */
  preview(): Element | null;
};

const rowUnder = (event: DragEvent) =>
  event.target instanceof Element ? event.target.closest<HTMLElement>('[data-row-id]') : null;

export function useTreeDrag<Node extends TreeNode>({ rows, nodes, view, rules, openFolder, preview }: Needs<Node>) {
  const drag = useRef<{ dragged: string; moving: Node[] }>(undefined);
  const target = useRef<TreeTarget>(undefined);
  // An empty id means that no folder is waiting to open.
  const spring = useRef({ id: '', timer: 0 });
  const [mark, setMark] = useState<DropMark | 'list'>();

  const show = (next: TreeTarget | undefined) => {
    target.current = next;
    // A target without a row to show it, such as the top level, marks the whole list.
    const nextMark = next && (next.mark ?? 'list');
    // Moves over one spot arrive many times, each with a new object of the same content. Keeping
    // the old one spares a drawing.
    setMark((shown) => (JSON.stringify(shown) === JSON.stringify(nextMark) ? shown : nextMark));
    const folder = next?.mark?.at === 'into' && !view.open.has(next.mark.id) ? next.mark.id : '';
    // Returning here lets the timer run on while the pointer stays over the same folder;
    // restarting it on each event would keep the folder shut. Another folder, or none, clears it.
    if (folder === spring.current.id) return;
    clearTimeout(spring.current.timer);
    spring.current = { id: folder, timer: folder ? window.setTimeout(openFolder, springMs, folder) : 0 };
  };
  const end = () => {
    drag.current = undefined;
    show(undefined);
  };

  const handlers = {
    onDragStart(event: DragEvent) {
      const id = rowUnder(event)?.dataset.rowId;
      // The selection may hold ids that are no longer among the nodes; these drop out.
      const moving = id ? draggedIds(view, id).flatMap((one) => nodes.find((node) => node.id === one) ?? []) : [];
      // One node that may not be dragged stops the drag for the whole selection.
      if (!id || !rules || !moving.every((node) => rules.canDrag?.(node) ?? true)) return event.preventDefault();
      drag.current = { dragged: id, moving };
      event.dataTransfer.effectAllowed = 'move';
      event.dataTransfer.setData('text/plain', '');
      const picture = preview();
      // The negative offset puts the picture 12 px to the right of the pointer.
      if (picture) event.dataTransfer.setDragImage(picture, -12, 8);
    },
    onDragOver(event: DragEvent) {
      // Files from outside belong to the window's drop zone.
      if (!drag.current || !rules) return;
      const { moving } = drag.current;
      const row = rowUnder(event);
      const box = row?.getBoundingClientRect();
      const index = rows.findIndex(({ node }) => node.id === row?.dataset.rowId);
      // With the pointer 10 px down a row of 28 px the part is about 0.36: above a leaf, but into
      // a folder. Beside the rows the index is -1, which stands for the top level.
      const next = dropTarget(rows, index, box ? (event.clientY - box.top) / box.height : 0, {
        ordered: rules.ordered ?? true,
        canDrop: (parent) => moving.every((node) => rules.canDrop(node, parent)),
      });
      if (next) {
        // The browser allows a drop only where this event's default is prevented; elsewhere no
        // drop event comes.
        event.preventDefault();
        event.dataTransfer.dropEffect = 'move';
      }
      show(next);
    },
    onDragLeave(event: DragEvent) {
      const into = event.relatedTarget;
      // This event also fires when the pointer passes from one row to the next. The mark goes only
      // when the pointer leaves the tree or its destination is unknown.
      if (!(into instanceof Node) || !event.currentTarget.contains(into)) show(undefined);
    },
    onDrop(event: DragEvent) {
      if (!drag.current || !target.current) return;
      event.preventDefault();
      // Read before `end` empties both refs.
      const { dragged, moving } = drag.current;
      const { place } = target.current;
      end();
      rules?.onDrop({ dragged, ids: moving.map(({ id }) => id), place });
    },
    onDragEnd: end,
  };
  return { mark, handlers };
}
