/*
 * Shows how far that saving has come, from a query for the current state and a subscription to its
 * changes.
 */
import { mapDisplayName } from '../../../shared/maps/map-names.ts';
import { procedures } from '../../app/rpc/procedures.ts';
import { useProgress } from '../../app/rpc/use-progress.ts';
import { Working } from '../../kit/progress.tsx';

/** Matches that were played without the app are still on their way out of Steam's recording. */
export function CatchupLine() {
  const { value: progress } = useProgress(
    procedures.gsi.catchupProgress.queryOptions(),
    procedures.gsi.onCatchupProgress.subscriptionOptions(),
  );
  if (!progress) return null;
  const { total, done, mapName, progress: part } = progress;
  // The match under way is done + 1: with 1 of 3 done it reads ", 2 of 3". The cap keeps 3 done
  // from reading "4 of 3".
  const which = total > 1 ? `, ${Math.min(done + 1, total)} of ${total}` : '';
  return (
    <div className="border-t border-border px-3 py-2">
      <Working label={`Saving ${mapName ? mapDisplayName(mapName) : 'a match'} from before${which}`} part={part} />
    </div>
  );
}
