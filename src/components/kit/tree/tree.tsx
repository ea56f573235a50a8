/*
 * Draws a tree as a virtual list: the flat nodes and the open folders give the rows, and only
 * those near the visible part, plus the cursor's, reach the page. Keys and clicks are turned into
 * a step by pure functions; `take` then reports the new view and the leaf to open, and the owner
 * hands the view back as a prop. Focus stays on the scrolling element, which names the cursor's
 * row to assistive tools. Dragging adds its handlers to the same element and returns the mark to
 * draw.
 */
import { CaretDownIcon, CaretRightIcon } from '@phosphor-icons/react';
import { defaultRangeExtractor, useVirtualizer } from '@tanstack/react-virtual';
import {
  type KeyboardEvent,
  memo,
  type ReactNode,
  useCallback,
  useEffect,
  useId,
  useMemo,
  useRef,
  useState,
} from 'react';
import { Glyph } from '../glyph.tsx';
import { rowClass } from '../row-look.ts';
import { tipAttribute } from '../tip.ts';
import { type DropMark, draggedIds } from './tree-drop.ts';
import { type TreeNode, type TreeRow, treeRows } from './tree-rows.ts';
import { cursorIndex, treeClick, treeKey, type TreeStep, type TreeView } from './tree-view.ts';
import { type DragRules, useTreeDrag } from './use-tree-drag.ts';
import { useRoom, wholeRowsHeight } from './use-whole-rows.ts';

export type TreeProps<Node extends TreeNode> = {
  label: string;
  nodes: readonly Node[];
  /**
   * Held by the owner: nothing moves, opens or gets selected until the view given to `onView`
   * comes back here.
   */
  view: TreeView;
  onView(view: TreeView): void;
  /** A leaf was clicked, or opened with Enter. */
  onOpen(node: Node): void;
  /** What stands in a row. Keep it the same function between renders: rows are built again only when it changes. */
  row(node: Node): ReactNode;
  /**
   * Height in pixels without the gap, 28 when left out. A new function on each render has all rows
   * measured again each time.
   */
  heightOf?(node: Node): number;
  /** The row that begins another part of the tree, with some room before it. */
  gapBefore?: string;
  /** The leaf that is being played or watched. */
  current?: string;
  /** Why a row takes no clicks. */
  disabledReason?(node: Node): string | undefined;
  drag?: DragRules<Node>;
  /** Hangs at the pointer while rows are dragged. */
  dragPreview?(node: Node, count: number): ReactNode;
  /** Other keys for the tree's own: `{ j: 'ArrowDown' }`. */
  aliases?: Readonly<Record<string, string>>;
  /** Hears every key first; what it handles, by preventing the default, the tree leaves alone. */
  onKeyDown?(event: KeyboardEvent): void;
  className?: string;
};

const indentPx = 16;
const gapPx = 12;

/** The cursor shows while the keyboard is at work; a click says enough by itself. */
const cursorLook = 'group-data-keys/tree:inset-ring group-data-keys/tree:inset-ring-ring';

/**
 * `memo` compares these one by one. Moving the cursor or selecting keeps the `open` set, hence the
 * same row objects, and only rows whose own flags changed are drawn again.
 */
type RowProps<Node extends TreeNode> = {
  id: string;
  row: TreeRow<Node>;
  render(node: Node): ReactNode;
  selected: boolean;
  cursor: boolean;
  current: boolean;
  disabledReason: string | undefined;
  mark: DropMark | undefined;
  draggable: boolean;
};

function Row<Node extends TreeNode>(props: RowProps<Node>) {
  const { id, row, render, selected, cursor, current, disabledReason, mark, draggable } = props;
  const { node, depth, open, position, siblings } = row;
  // Only a drop into the row lights it up. The other marks are a line that begins at the mark's
  // depth, not the row's: below an open folder at depth 0 the mark has depth 1, so the line starts
  // at 12 + 16 = 28 px.
  const look = rowClass({ selected, current, drop: mark?.at === 'into', off: Boolean(disabledReason) });
  return (
    <div
      id={id}
      role="treeitem"
      data-row-id={node.id}
      data-cursor={cursor || undefined}
      aria-level={depth + 1}
      aria-posinset={position}
      aria-setsize={siblings}
      aria-expanded={node.droppable ? open : undefined}
      aria-selected={node.droppable ? undefined : selected}
      aria-current={current || undefined}
      aria-disabled={disabledReason ? true : undefined}
      {...tipAttribute(undefined, disabledReason)}
      draggable={draggable}
      className={`${look} ${cursor ? cursorLook : ''} h-full ${disabledReason ? 'cursor-not-allowed' : ''}`}
      style={{ paddingLeft: (node.droppable ? 12 : 14) + depth * indentPx }}
    >
      {node.droppable && (
        <Glyph icon={open ? CaretDownIcon : CaretRightIcon} size={12} className="-mr-0.5 text-muted-foreground" />
      )}
      {render(node)}
      {mark && mark.at !== 'into' && (
        <span
          className={`pointer-events-none absolute right-0 z-1 h-0.5 bg-primary ${mark.at === 'above' ? '-top-px' : '-bottom-px'}`}
          style={{ left: 12 + mark.depth * indentPx }}
        />
      )}
    </div>
  );
}
// Scrolling and moving the cursor must not build every row again.
const TreeRowView = memo(Row) as typeof Row;

export function Tree<Node extends TreeNode>(props: TreeProps<Node>) {
  const { label, nodes, view, onView, onOpen, row, heightOf, gapBefore, current, disabledReason, drag, dragPreview } =
    props;
  const { aliases, onKeyDown, className = '' } = props;
  const treeId = useId();
  const scroller = useRef<HTMLDivElement>(null);
  const preview = useRef<HTMLDivElement>(null);
  // Set when the pointer goes down, so that the preview is already in the page when the drag
  // starts and asks for its picture.
  const [pressed, setPressed] = useState<Node>();
  const rows = useMemo(() => treeRows(nodes, view.open), [nodes, view.open]);
  const at = cursorIndex(view, rows);

  // The gap is part of the row's own item, as padding above it: a row of 28 px takes 40 px in the
  // list.
  const gapOf = (index: number) => (rows[index]?.node.id === gapBefore ? gapPx : 0);

  // The list measures all rows again whenever this changes.
  const keyOf = useCallback((index: number) => rows[index]?.node.id ?? index, [rows]);
  const list = useVirtualizer({
    count: rows.length,
    getScrollElement: () => scroller.current,
    getItemKey: keyOf,
    // No drawn row is measured, so this is the final height and the content has to fit into it.
    estimateSize: (index) => gapOf(index) + (heightOf?.((rows[index] as TreeRow<Node>).node) ?? 28),
    overscan: 5,
    // The cursor's row is what assistive tools read: it exists even out of sight.
    rangeExtractor: (range) => {
      const indexes = defaultRangeExtractor(range);
      // The added index is sorted in so the rows keep their order in the page. The keyboard's
      // context menu also looks this element up.
      return at < 0 || indexes.includes(at) ? indexes : [...indexes, at].toSorted((a, b) => a - b);
    },
  });

  // The list keeps its measurements when only the size function changes, so they have to be
  // dropped by hand.
  useEffect(() => list.measure(), [list, heightOf, gapBefore]);

  const roomPx = useRoom(scroller);
  // Measures the rows: until then `measurementsCache` has those of the last drawing.
  const totalPx = list.getTotalSize();

  const { mark, handlers } = useTreeDrag({
    rows,
    nodes,
    view,
    rules: drag,
    // Needs a new set, because the rows are built again only when the set's identity changes.
    openFolder: (id) => onView({ ...view, open: new Set([...view.open, id]) }),
    preview: () => preview.current,
  });

  // A step without effect returns the very same view, and the owner hears nothing. A disabled leaf
  // can hold the cursor but isn't opened.
  const take = ({ view: next, activated }: TreeStep) => {
    if (next !== view) onView(next);
    const node = rows.find((shown) => shown.node.id === activated)?.node;
    if (node && !disabledReason?.(node)) onOpen(node);
  };

  // Sets the attribute straight on the element, so switching between keyboard and pointer draws
  // nothing again.
  const markKeys = (atWork: boolean) => scroller.current?.toggleAttribute('data-keys', atWork);

  const onKey = (event: KeyboardEvent) => {
    markKeys(true);
    onKeyDown?.(event);
    // Keys typed in a field or on a button inside a row bubble up to here as well; only those
    // pressed on the tree itself count.
    if (event.defaultPrevented || event.altKey || event.target !== scroller.current) return;
    // Focus is on the tree, so a menu opened by key would not belong to a row. The cursor's row
    // gets a `contextmenu` event of its own instead, placed at its lower edge. Without a row for
    // the cursor the key takes its usual course.
    if (event.key === 'ContextMenu' || (event.key === 'F10' && event.shiftKey)) {
      const box = document.getElementById(`${treeId}-${view.cursor}`)?.getBoundingClientRect();
      if (!box) return;
      event.preventDefault();
      const place = { clientX: box.left + 24, clientY: box.bottom, bubbles: true, cancelable: true };
      document.getElementById(`${treeId}-${view.cursor}`)?.dispatchEvent(new MouseEvent('contextmenu', place));
      return;
    }
    const ctrl = event.ctrlKey || event.metaKey;
    // Aliases are skipped with Ctrl or Cmd held, so an alias for `a` can't take over selecting
    // everything.
    const key = (!ctrl && aliases?.[event.key]) || event.key;
    const step = treeKey(view, rows, { key, shift: event.shiftKey, ctrl });
    // Undefined means the key isn't the tree's, so it travels on with its default action.
    if (!step) return;
    event.preventDefault();
    event.stopPropagation();
    take(step);
    // The new view hasn't come back as a prop yet, so after opening or closing a folder the rows
    // are worked out here to find the cursor's index.
    const shown = step.view.open === view.open ? rows : treeRows(nodes, step.view.open);
    const next = shown.findIndex(({ node }) => node.id === step.view.cursor);
    if (next >= 0) list.scrollToIndex(next);
  };

  // Gives -1 beside the rows, and the lookups that use it then find no node.
  const rowOf = (target: EventTarget) => {
    const id = target instanceof Element && target.closest<HTMLElement>('[data-row-id]')?.dataset.rowId;
    return rows.findIndex(({ node }) => node.id === id);
  };

  return (
    <div
      ref={scroller}
      role="tree"
      aria-label={label}
      aria-multiselectable
      aria-activedescendant={at >= 0 ? `${treeId}-${rows[at]?.node.id}` : undefined}
      tabIndex={0}
      className={`group/tree overflow-auto outline-none ${mark === 'list' ? 'inset-ring inset-ring-primary' : ''} ${className}`}
      style={{ maxHeight: wholeRowsHeight(list.measurementsCache, roomPx) }}
      {...handlers}
      onKeyDown={onKey}
      onFocus={({ target }) => target.matches(':focus-visible') && markKeys(true)}
      onBlur={() => markKeys(false)}
      onPointerDown={({ target }) => {
        markKeys(false);
        setPressed(rows[rowOf(target)]?.node);
      }}
      onClick={(event) => {
        // A row's own buttons and fields keep their clicks.
        if (event.defaultPrevented || (event.target as Element).closest('button, input, a')) return;
        const index = rowOf(event.target);
        const node = rows[index]?.node;
        // A click on a disabled row doesn't even move the cursor, though the keyboard can go
        // there.
        if (!node || disabledReason?.(node)) return;
        take(treeClick(view, rows, index, { shift: event.shiftKey, ctrl: event.ctrlKey || event.metaKey }));
      }}
    >
      <div className="relative" style={{ height: totalPx }}>
        {list.getVirtualItems().map(({ key, index, start, size }) => {
          // The list counts `rows`, so each index it gives has a row. The mark goes only to the
          // row it names; the others get undefined and aren't drawn again while it wanders.
          const shown = rows[index] as TreeRow<Node>;
          const { id } = shown.node;
          return (
            <div
              key={key}
              className="absolute inset-x-0 top-0"
              style={{ height: size, paddingTop: gapOf(index), transform: `translateY(${start}px)` }}
            >
              <TreeRowView
                id={`${treeId}-${id}`}
                row={shown}
                render={row}
                selected={view.selection.has(id)}
                cursor={index === at}
                current={id === current}
                disabledReason={disabledReason?.(shown.node)}
                mark={mark !== 'list' && mark?.id === id ? mark : undefined}
                draggable={Boolean(drag)}
              />
            </div>
          );
        })}
      </div>
      {dragPreview && pressed && (
        <div ref={preview} aria-hidden className="fixed top-0 -left-[999px]">
          {dragPreview(pressed, draggedIds(view, pressed.id).length)}
        </div>
      )}
    </div>
  );
}
