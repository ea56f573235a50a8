import { useVirtualizer } from '@tanstack/react-virtual';
import { memo, useCallback, useEffect, useEffectEvent, useRef } from 'react';
import { NoteCard, type NoteCardProps } from './note-card.tsx';
import type { NoteRow } from './note-rows.ts';
import type { ClockLabel } from './use-note-clock.ts';

export type NoteListProps = Omit<NoteCardProps, 'note' | 'isCurrent' | 'round' | 'time'> & {
  labelAt(seconds: number): ClockLabel;
  notes: readonly NoteRow[];
  currentId: string | undefined;
  /** Comes into view whenever it changes. */
  shownId: string | undefined;
};

/** Good enough until a row is measured. */
function estimateHeight({ content, snapshot, replies }: NoteRow) {
  const lines = Math.ceil(content.length / 40) + (replies?.length ?? 0) * 2;
  return 42 + lines * 18 + (snapshot?.image ? 154 : 0);
}

/** Tells where another note than before is, and not again when notes come and go around it. */
function useOnceListed(notes: readonly NoteRow[], id: string | undefined, tell: (index: number) => void) {
  const told = useRef<string>(undefined);
  const onListed = useEffectEvent(tell);
  useEffect(() => {
    if (id === told.current) return;
    const index = id === undefined ? -1 : notes.findIndex((note) => note.id === id);
    if (id !== undefined && index < 0) return;
    told.current = id;
    if (index >= 0) onListed(index);
  }, [notes, id]);
}

/** All notes of a match in the order of its video; only those in sight are built. */
export const NoteList = memo(function NoteList({ notes, currentId, shownId, labelAt, ...card }: NoteListProps) {
  const scroller = useRef<HTMLDivElement>(null);
  const keyOf = useCallback((index: number) => notes[index]!.id, [notes]);
  const list = useVirtualizer({
    count: notes.length,
    getScrollElement: () => scroller.current,
    getItemKey: keyOf,
    estimateSize: (index) => estimateHeight(notes[index]!),
    overscan: 3,
    useFlushSync: false,
  });
  const reveal = (index: number) => list.scrollToIndex(index, { align: 'auto' });
  useOnceListed(notes, shownId, reveal);
  // Whoever reads or writes in the list isn't taken elsewhere.
  useOnceListed(notes, currentId, (index) => !scroller.current?.matches(':hover, :focus-within') && reveal(index));
  return (
    <div ref={scroller} tabIndex={0} className="min-h-0 flex-1 overflow-y-auto focus-visible:-outline-offset-2">
      <div role="list" aria-label="Notes" className="relative" style={{ height: list.getTotalSize() }}>
        {list.getVirtualItems().map(({ key, index, start }) => {
          const note = notes[index]!;
          const { round, time } = labelAt(note.timestamp);
          return (
            <div
              key={key}
              ref={list.measureElement}
              data-index={index}
              role="listitem"
              aria-posinset={index + 1}
              aria-setsize={notes.length}
              className="absolute inset-x-0 top-0"
              style={{ transform: `translateY(${start}px)` }}
            >
              <NoteCard {...card} note={note} round={round} time={time} isCurrent={note.id === currentId} />
            </div>
          );
        })}
      </div>
    </div>
  );
});
