/*
 * Renders a long list in a scroller by building just the rows near the visible part, plus eight
 * beyond each edge. The inner box is as tall as all rows together, so the scrollbar fits the whole
 * list, and each built row is shifted to its own start inside it. Keys and heights come from the
 * caller's functions.
 */
import { useVirtualizer } from '@tanstack/react-virtual';
import { type ReactNode, type Ref, useCallback, useImperativeHandle, useRef } from 'react';

export type VirtualListHandle = { scrollToIndex(index: number): void };

type VirtualListProps<Item> = {
  label: string;
  items: readonly Item[];
  /**
   * Pass the same function on each render: a new one makes a new `getItemKey`.
   */
  keyOf(item: Item): string;
  heightOf(item: Item): number;
  row(item: Item, index: number): ReactNode;
  ref?: Ref<VirtualListHandle>;
  className?: string;
};

/** A scrolling list that builds only the rows in sight. */
export function VirtualList<Item>(props: VirtualListProps<Item>) {
  const { label, items, keyOf, heightOf, row, ref, className = '' } = props;
  const scroller = useRef<HTMLDivElement>(null);
  // The list measures all rows again whenever this changes.
  const getItemKey = useCallback((index: number) => keyOf(items[index] as Item), [items, keyOf]);
  const list = useVirtualizer({
    count: items.length,
    getScrollElement: () => scroller.current,
    getItemKey,
    // No row is measured on screen, so this is the final height and taller content would run into
    // the next row.
    estimateSize: (index) => heightOf(items[index] as Item),
    overscan: 8,
  });
  useImperativeHandle(ref, () => ({ scrollToIndex: (index) => list.scrollToIndex(index) }), [list]);
  return (
    <div ref={scroller} tabIndex={0} className={`overflow-auto focus-visible:-outline-offset-2 ${className}`}>
      <div role="list" aria-label={label} className="relative" style={{ height: list.getTotalSize() }}>
        {list.getVirtualItems().map(({ key, index, start, size }) => (
          <div
            key={key}
            role="listitem"
            aria-posinset={index + 1}
            aria-setsize={items.length}
            className="absolute inset-x-0 top-0"
            style={{ height: size, transform: `translateY(${start}px)` }}
          >
            {row(items[index] as Item, index)}
          </div>
        ))}
      </div>
    </div>
  );
}
