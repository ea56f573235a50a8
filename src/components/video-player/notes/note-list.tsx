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

/** The list follows the match once that stays at a note. */
const followMs = 300;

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
  const reveal = useEffectEvent((noteId: string) => {
    const index = notes.findIndex(({ id }) => id === noteId);
    if (index >= 0) list.scrollToIndex(index, { align: 'auto' });
    return index >= 0;
  });
  // Another choice of notes is read from its beginning.
  useEffect(() => {
    scroller.current!.scrollTop = 0;
  }, [card.tag]);
  const revealed = useRef<string>(undefined);
  useEffect(() => {
    // Notes that come and go around it don't bring it back.
    if (shownId !== undefined && shownId !== revealed.current && reveal(shownId)) revealed.current = shownId;
  }, [notes, shownId]);
  useEffect(() => {
    if (currentId === undefined) return undefined;
    const timer = setTimeout(() => {
      // Whoever reads or writes in the list isn't taken elsewhere.
      if (!scroller.current?.matches(':hover, :focus-within')) reveal(currentId);
    }, followMs);
    return () => clearTimeout(timer);
  }, [currentId]);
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
