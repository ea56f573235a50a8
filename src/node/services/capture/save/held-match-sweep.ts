/*
 * Tries to empty the held folders into the library, and repeats on a timer while anything is left
 * to do. `run` is the way in, both for callers and for the timer; it lets one sweep run at a time
 * and decides from the sweep's answer whether to plan another. A sweep waits for saves in flight
 * and checks that the library is writable before it moves anything.
 */
import type { AppEvents } from '../../../app-events.ts';
import type { AppLog } from '../../logging/app-log.ts';
import type { DiskLane } from '../../media/disk-lane.ts';
import { isFolder } from '../../storage/files/is-there.ts';
import { pacedBytesPerSecond, sweepAgainMs, sweepWaitMs } from '../tuning.ts';
import { type MoveCounts, moveHeldMatches } from './move-held-matches.ts';
import type { SavesInFlight } from './saves-in-flight.ts';
import { canWriteIn } from './target-folder.ts';

type Needs = {
  heldFolders: readonly string[];
  library(): string;
  inFlight: SavesInFlight;
  diskLane: DiskLane;
  isGameRunning(): boolean;
  appEvents: AppEvents;
  capture(event: string, properties: Record<string, unknown>): void;
  log: AppLog;
};

/** Moves held matches into the library as soon as it can be written again. */
export class HeldMatchSweep {
  private timer: NodeJS.Timeout | undefined;
  private running: Promise<void> | undefined;
  private stopped = false;
  private readonly needs: Needs;

  constructor(needs: Needs) {
    this.needs = needs;
  }

  /**
   * A sweep under way isn't interrupted; the flag only keeps it from setting a new timer when it
   * ends.
   */
  stop() {
    this.stopped = true;
    clearTimeout(this.timer);
  }

  /** Looks now, and again later for as long as matches are held. */
  run(): Promise<void> {
    clearTimeout(this.timer);
    // A call during a sweep gets that sweep's promise instead of starting a second one over the
    // same files.
    this.running ??= this.sweep()
      .catch((error) => {
        this.needs.log.error('Moving held matches failed:', error);
        // Counts as unfinished, so an error leads to another try and `run` doesn't reject.
        return false;
      })
      .then((isDone) => {
        this.running = undefined;
        if (isDone || this.stopped) return;
        this.timer = setTimeout(() => void this.run(), sweepAgainMs);
        // A waiting retry alone doesn't keep the process alive.
        this.timer.unref();
      });
    return this.running;
  }

  private async sweep(): Promise<boolean> {
    const { heldFolders, library, inFlight, diskLane, isGameRunning, appEvents, log } = this.needs;
    const folders = (await Promise.all(heldFolders.map(async (path) => ((await isFolder(path)) ? [path] : [])))).flat();
    if (folders.length === 0) return true;
    if (!(await inFlight.settled(sweepWaitMs)) || !(await canWriteIn(library()))) return false;
    // A getter, so that each read sees whether a game is running at that moment, even if it
    // started in the middle of a move.
    const pace = {
      get bytesPerSecond() {
        return isGameRunning() ? pacedBytesPerSecond : null;
      },
    };
    const counts = await moveHeldMatches(folders, library(), {
      log,
      pace,
      lane: (step) => diskLane(step),
      // At once: the next match may take minutes, and this one's folder and protection follow it with the list.
      onMoved: () => appEvents.emit('videoListUpdated'),
    });
    this.report(counts);
    // Conflicts don't ask for another sweep: 3 moved and 1 conflict is done, 3 moved and 1 busy is
    // not.
    return counts.busy === 0 && counts.failed === 0;
  }

  private report({ moved, busy, conflict, failed }: MoveCounts) {
    if (moved + busy + conflict + failed === 0) return;
    const { log, capture } = this.needs;
    log.info(
      `Held matches: ${moved} moved into the library, ${busy} open in the player, ${conflict} already there, ${failed} failed`,
    );
    capture('HELD_MATCHES_MOVED', { moved, busy, conflict, failed });
  }
}
