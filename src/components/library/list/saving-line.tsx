/*
 * Shows one line of progress while matches are being saved, and nothing otherwise. Catching up on
 * earlier matches takes the line before the save of the current one when both are running.
 */
import { mapDisplayName } from '../../../shared/maps/map-names.ts';
import type { CatchupProgress } from '../../../shared/records/catchup-progress.ts';
import { useSaveStatus } from '../../app/app-state.ts';
import { procedures } from '../../app/rpc/procedures.ts';
import { useProgress } from '../../app/rpc/use-progress.ts';
import { Working } from '../../kit/progress.tsx';

/** The match that was just played, or those played without the app, on the way out of Steam's recording. */
export function SavingLine() {
  const { value: catchup } = useProgress(
    procedures.gsi.catchupProgress.queryOptions(),
    procedures.gsi.onCatchupProgress.subscriptionOptions(),
  );
  // This progress is divided by 100 before it is drawn, while that of catching up is passed on as
  // it is.
  const save = useSaveStatus();
  if (!catchup && !save?.isProcessing) return null;
  return (
    <div className="border-t border-border px-3 py-2">
      {catchup ? (
        <Working label={catchupLabel(catchup)} part={catchup.progress} />
      ) : (
        <Working label="Saving your match" part={(save?.progress ?? 0) / 100} />
      )}
    </div>
  );
}

function catchupLabel({ total, done, mapName }: CatchupProgress) {
  // Counts the match being worked on, not the finished ones: 1 done of 3 reads "2 of 3". Once 3
  // are done, the minimum holds it at "3 of 3" instead of 4.
  const which = total > 1 ? `, ${Math.min(done + 1, total)} of ${total}` : '';
  return `Saving ${mapName ? mapDisplayName(mapName) : 'a match'} from before${which}`;
}
