import type { GameState } from '../../../../shared/records/game-state.ts';
import type { Settings } from '../../../../shared/records/settings.ts';
import type { Sidecar } from '../../../../shared/records/sidecar.ts';
import type { AppEvents, SavedMatch } from '../../../app-events.ts';
import type { AppLog } from '../../logging/app-log.ts';
import type { ShowNotification } from '../show-notification.ts';
import { toastXml } from '../toast-xml.ts';
import { bestOf, matchReadyText, matchSummary, type MatchTarget } from './match-summary.ts';

type Needs = {
  appEvents: AppEvents;
  settings: { getSettings(): Settings };
  gameState: { isInLiveMatch(): boolean; getState(): Pick<GameState, 'cs2Running'> };
  /** Saves that aren't finished yet. */
  saveCount(): number;
  /** With its events repaired; null when the match is gone. */
  readMatch(videoPath: string): Promise<Sidecar | null>;
  /** All matches of the library. */
  matchCount(): Promise<number>;
  takePicture(videoPath: string, second: number): Promise<string | undefined>;
  /** `isInFront`: the user looks at the app and sees the match arrive. */
  window: { isInFront(): boolean; openMatch(target: MatchTarget, recap: boolean): void };
  /** A hidden instance opens nothing by itself. */
  mayOpen: boolean;
  showNotification: ShowNotification;
  now(): number;
  log: AppLog;
};

/** Saves of one session come close together. */
const pauseMs = 2000;
const lookAgainMs = 5000;
/** Who has closed the game this lately has just ended a session. */
const sessionEndMs = 10 * 60_000;
/** Matches that ended longer ago were found in Steam's recordings. */
const liveWithinMs = 30 * 60_000;

/** Tells the player, once a session, that its matches are in the library. */
export class MatchAnnouncer {
  private pending: SavedMatch[] = [];
  private timer: NodeJS.Timeout | undefined;
  private wasRunning = false;
  private closedAtMs = -Infinity;
  private readonly needs: Needs;

  constructor(needs: Needs) {
    this.needs = needs;
  }

  start() {
    const { appEvents } = this.needs;
    appEvents.on('matchSaved', this.onSaved);
    appEvents.on('stateChanged', this.onState);
  }

  stop() {
    const { appEvents } = this.needs;
    appEvents.off('matchSaved', this.onSaved);
    appEvents.off('stateChanged', this.onState);
    clearTimeout(this.timer);
  }

  private readonly onSaved = (match: SavedMatch) => {
    // One that went on after a lost connection comes twice.
    this.pending = [...this.pending.filter(({ videoPath }) => videoPath !== match.videoPath), match];
    this.tryIn(pauseMs);
  };

  private readonly onState = ({ cs2Running }: GameState) => {
    if (this.wasRunning && !cs2Running) this.closedAtMs = performance.now();
    this.wasRunning = cs2Running;
    if (this.pending.length > 0 && !this.needs.gameState.isInLiveMatch()) this.tryIn(pauseMs);
  };

  private tryIn(ms: number) {
    clearTimeout(this.timer);
    this.timer = setTimeout(() => void this.tryNow(), ms);
    this.timer.unref();
  }

  private async tryNow() {
    const { saveCount, gameState, log } = this.needs;
    // Its end is a change of the game's state.
    if (gameState.isInLiveMatch()) return;
    if (saveCount() > 0) return this.tryIn(lookAgainMs);
    const matches = this.pending;
    this.pending = [];
    try {
      await this.announce(matches);
    } catch (error) {
      log.error('[match-ready] announcing saved matches failed:', error);
    }
  }

  private async announce(matches: readonly SavedMatch[]) {
    const { readMatch, matchCount, takePicture, window, showNotification, now, log } = this.needs;
    if (window.isInFront()) {
      log.info(`[match-ready] ${matches.length} match(es) saved, app is in front, no notification`);
      return;
    }
    const read = await Promise.all(
      matches.map(async ({ videoPath }) => {
        const sidecar = await readMatch(videoPath);
        return sidecar ? [{ summary: matchSummary(videoPath, sidecar), hasPicture: !sidecar.audioOnly }] : [];
      }),
    );
    const found = read.flat();
    if (found.length === 0) return;
    const summaries = found.map(({ summary }) => summary);
    const isFirstEver = (await matchCount()) <= summaries.length;
    const { title, lines, target } = matchReadyText(summaries, isFirstEver);
    if (this.opensByItself()) {
      log.info(`[match-ready] opened at ${title}`);
      window.openMatch(target, true);
      return;
    }
    const best = bestOf(summaries);
    const { highlight, videoPath } = best;
    const hasPicture = found.some((one) => one.summary === best && one.hasPicture);
    const imagePath = highlight && hasPicture ? await takePicture(videoPath, highlight.frame) : undefined;
    const isLive = ({ gameEndTime }: SavedMatch) => now() - gameEndTime < liveWithinMs;
    showNotification({
      kind: 'match_ready',
      title,
      body: lines.join('\n'),
      toastXml: toastXml({ title, lines, imagePath }),
      props: {
        trigger: this.needs.gameState.getState().cs2Running ? 'match_saved' : 'session_ended',
        matches: summaries.length,
        has_image: imagePath !== undefined,
        highlight: highlight?.kind ?? null,
        first_ever: isFirstEver,
        sources: [...new Set(matches.map((match) => (isLive(match) ? 'live' : 'recovered')))],
      },
      onClick: () => window.openMatch(target, false),
    });
  }

  /** Only right after the game was closed: the user is at the PC and has nothing else before them. */
  private opensByItself() {
    const { settings, gameState, mayOpen } = this.needs;
    const isSessionOver = !gameState.getState().cs2Running && performance.now() - this.closedAtMs < sessionEndMs;
    return mayOpen && isSessionOver && settings.getSettings().openAfterSession !== false;
  }
}
