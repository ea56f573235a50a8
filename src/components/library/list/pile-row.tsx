/*
 * Draws the heading of the new matches, with a count from the caller and a tally of kept and
 * deleted ones from the triage status.
 */
import { useStore } from 'zustand';
import { Count } from '../../kit/marks.tsx';
import { triageStatus } from '../triage/match-triage.ts';

/** "New 3", and what has been done with the others. */
export function PileRow({ shown, total }: { shown: number; total: number }) {
  const kept = useStore(triageStatus.store, (status) => status.kept);
  const deleted = useStore(triageStatus.store, (status) => status.deleted);
  // Zeros become false and drop out: 2 kept and 0 deleted reads "2 kept", and two zeros leave an
  // empty string.
  const done = [kept > 0 && `${kept} kept`, deleted > 0 && `${deleted} deleted`].filter(Boolean).join(', ');
  return (
    <>
      <span className="flex-1 font-semibold">
        New <Count>{shown === total ? total : `${shown} of ${total}`}</Count>
      </span>
      <span className="text-micro text-muted-foreground">{done}</span>
    </>
  );
}
