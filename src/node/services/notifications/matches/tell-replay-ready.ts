/*
 * Announces a finished replay with a desktop notification, unless the window is already in front.
 * The match's record is read first, both to word the notice and to give its click a match to open.
 * If reading or wording throws, a general text goes out instead.
 */
import { basename } from 'node:path';
import type { Sidecar } from '../../../../shared/records/sidecar.ts';
import type { AppLog } from '../../logging/app-log.ts';
import type { ShowNotification } from '../show-notification.ts';
import { type MatchTarget, matchSummary, replayReadyText } from './match-summary.ts';

type Needs = {
  /** With its events repaired; null when the match is gone. */
  readMatch(videoPath: string): Promise<Sidecar | null>;
  window: { isInFront(): boolean; openMatch(target: MatchTarget, recap: boolean): void; show(): void };
  showNotification: ShowNotification;
  log: AppLog;
};

/** Tells who isn't looking that a match can now be watched from above. */
export async function tellReplayReady({ readMatch, window, showNotification, log }: Needs, videoPath: string) {
  if (window.isInFront()) return;
  try {
    const sidecar = await readMatch(videoPath);
    // A match that is gone ends in silence, while a failed read still leads to the general notice
    // below.
    if (!sidecar) return;
    const { title, body, target } = replayReadyText(matchSummary(videoPath, sidecar));
    showNotification({ kind: 'replay_ready', title, body, onClick: () => window.openMatch(target, false) });
  } catch (error) {
    log.warn(`Could not read match metadata for ready notification: ${basename(videoPath)}`, error);
    showNotification({
      kind: 'replay_ready',
      title: 'Your 2D replay is ready',
      body: 'Every round from above, with everyone on the map. Click to open it.',
      // No target could be worked out here, so the click only brings up the window.
      onClick: () => window.show(),
    });
  }
}
