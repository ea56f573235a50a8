/*
 * Checks around a match whether Steam is recording it, and looks up the clip folders when the
 * match is to be saved. A match start triggers a settings check at once and a delayed probe for
 * real footage; each may schedule a further run of itself through its own timer. Both report
 * through the one issue in the needs, so a success in one can withdraw what the other raised,
 * within the limits each method sets. The lookup for a save leaves issue and timers alone and
 * reports absence by throwing.
 */
import type { SetupIssue } from '../../../../shared/records/app-health.ts';
import type { GameState } from '../../../../shared/records/game-state.ts';
import type { ShowNotification } from '../../notifications/show-notification.ts';
import { probeAfterMs, probeLookBackMs, probeRetryMs, settingAgainMs } from '../tuning.ts';
import { clipsCovering } from './covering-clips.ts';
import { diagnoseMissingRecording, type RecordingDiagnosis } from './diagnose-recording.ts';
import { type ExplainNeeds, explainMissing, isRecording } from './explain-missing.ts';
import { type LocateNeeds, locateRecording, pickCoveringClip } from './locate-recording.ts';
import { listRecordingClips } from './recording-clips.ts';
import { RecordingMissingError } from './save-failure.ts';

/** The one issue about Steam's recording in the setup's health. */
export type RecordingIssue = {
  /** Null while there is none. */
  kind(): SetupIssue['kind'] | null;
  raise(issue: SetupIssue): void;
  clear(): void;
};

type Needs = LocateNeeds &
  ExplainNeeds & {
    gameState(): Pick<GameState, 'gameStartTime' | 'gameEndTime' | 'playerSteamId'>;
    issue: RecordingIssue;
    showNotification: ShowNotification;
    openExternal(url: string): unknown;
    now(): number;
  };

export type SettingTrigger = 'cs2-launch' | 'match-start' | 'setup';

/**
 * Unlike the game state, where the end may be null, a lookup needs a match that has ended.
 */
type MatchTime = { gameStartTime: number; gameEndTime: number; playerSteamId: string | null };

/** Steam opens the page of its settings by this address. */
const recordingSettingsUrl = 'steam://settings/gamerecording';

/** Finds Steam's recordings, and tells the player in time when there are none. */
export class RecordingWatch {
  private probeTimer: NodeJS.Timeout | undefined;
  private settingTimer: NodeJS.Timeout | undefined;
  /**
   * Accounts already notified. It lives in memory with this instance, so a new instance may notify
   * again.
   */
  private readonly toldAccounts = new Set<string>();
  private readonly needs: Needs;

  constructor(needs: Needs) {
    this.needs = needs;
  }

  /**
   * Cancels what is scheduled; clearTimeout accepts undefined, so this also works before any match
   * has started.
   */
  stop() {
    clearTimeout(this.probeTimer);
    clearTimeout(this.settingTimer);
  }

  /** The clip folders of a match, by start; rejects with the reason when there are none. */
  async findRecording({ gameStartTime, gameEndTime, playerSteamId }: MatchTime): Promise<string[]> {
    const { located, playerAccount } = await locateRecording(this.needs, playerSteamId, gameStartTime, gameEndTime);
    // A root is set when the locator settled on one; its clips are then narrowed to those that
    // cover the match.
    if (located.root) {
      const clips = await listRecordingClips(located.root);
      return clipsCovering(clips, gameStartTime, gameEndTime).map(({ dir }) => dir);
    }
    // saveFailureMessage compares against this exact text to pick its advice, so the two must
    // change together.
    if (located.roots.length === 0) throw new Error('No recording path set');
    const window = { startMs: gameStartTime, endMs: gameEndTime };
    const missing = { located, playerAccount, during: 'setup', ...window } as const;
    const { diagnosis, stoppedDuringExtraction, accountsOnPc } = await explainMissing(this.needs, missing);
    const { overlayDisabled, cs2RecordingDisabled, recordMode = null } = playerAccount ?? {};
    // Decides whether the diagnosis text is specific enough to show. A reason always is; a
    // disabled overlay or disabled CS2 recording counts unless the setting itself is off, because
    // that kind has its own sentence in save-failure.ts. Without such a cause userMessage stays
    // undefined and the sentence is chosen by kind.
    const hasOwnCause =
      diagnosis.reason ?? (diagnosis.kind !== 'recording-off' && (overlayDisabled || cs2RecordingDisabled));
    throw new RecordingMissingError(`No Steam recording of this match (${diagnosis.kind})`, {
      diagnosis: diagnosis.kind,
      rootsChecked: located.roots,
      playerAccountKnown: playerAccount !== null,
      stoppedDuringExtraction,
      recordMode,
      accountsOnPc,
      reason: diagnosis.reason,
      conflictingAppId: diagnosis.conflictingAppId,
      userMessage: hasOwnCause ? diagnosis.detail : undefined,
      overlayDisabled,
      cs2RecordingDisabled,
    });
  }

  /** A match has begun: looks at the settings now, and at the recording itself once there has to be one. */
  matchStarted(gameStartTime: number) {
    // Neither call is awaited; the check catches its own errors, so a failure there cannot become
    // an unhandled rejection.
    void this.checkRecordingSetting('match-start');
    this.probeLater(gameStartTime, probeAfterMs, false);
  }

  /** Whether Steam records in the background for the player's account. */
  async checkRecordingSetting(trigger: SettingTrigger) {
    const { needs } = this;
    // Drops the pending recheck first, so a trigger arriving in between replaces it instead of
    // adding a second timer.
    clearTimeout(this.settingTimer);
    const { issue, diagnostics, log } = needs;
    try {
      const account = await needs.playerAccount(needs.gameState().playerSteamId);
      // Without an account there is nothing to judge: an existing issue stays, and no recheck is
      // scheduled.
      if (!account) return;
      const { id, name, path, recordMode } = account;
      const root = { root: path, source: 'player', accountId: id } as const;
      // The folder is searched for a clip only when the setting reads as off; isRecording can then
      // still overrule the setting.
      if (account.recordingEnabled || isRecording(account, await pickCoveringClip([root], 0, 0))) {
        // Withdraws nothing but its own kind of issue. A missing recording found by the probe is
        // not disproved by a setting that is on.
        if (issue.kind() !== 'recording-off') return;
        diagnostics('recording.setting', 'ok', { trigger, account: id });
        issue.clear();
        return;
      }
      const accounts = await needs.accountsOnPc();
      // Logged on the change to off and not on every recheck, which would otherwise repeat the
      // same entry for as long as the setting stays off.
      if (issue.kind() !== 'recording-off') {
        diagnostics('recording.setting', 'warn', {
          trigger,
          account: id,
          record_mode: recordMode ?? 'unset',
          accounts,
        });
      }
      // Raised again on each failed check, so the wording follows the latest trigger: a match
      // start speaks of the match, a timed recheck of the setup.
      this.raise(
        diagnoseMissingRecording([], {
          during: trigger === 'match-start' ? 'match' : 'setup',
          playerRecordingEnabled: false,
          playerAccountName: name,
          multipleAccounts: accounts > 1,
        }),
      );
      // A null mode means the setting was never touched, while '0' was switched off by choice and
      // brings no notification. Rechecks run as 'setup' and stay silent too.
      if (trigger !== 'setup' && recordMode === null) this.tellNeverSetUp(id, name, accounts);
      // Whoever has followed the advice wants to see that it helped.
      this.settingTimer = setTimeout(() => void this.checkRecordingSetting('setup'), settingAgainMs).unref();
    } catch (error) {
      log.warn('Steam recording setting check failed:', error);
    }
  }

  /** Whether the running match is being recorded. The first miss is kept quiet: Steam may only be late. */
  async probeRecordingDuringMatch(gameStartTime: number, hasMissed: boolean) {
    const { needs } = this;
    const { diagnostics, log } = needs;
    try {
      const match = needs.gameState();
      // The timer may fire after its match has ended or another has begun; the result would then
      // be pinned on the wrong match.
      if (match.gameStartTime !== gameStartTime || match.gameEndTime) return;
      const endMs = needs.now();
      // Takes the earlier of match start and look-back limit, so the window is at least
      // probeLookBackMs long. Sixty seconds into a match it covers those 60,000 ms, or more if the
      // look-back is longer.
      const startMs = Math.min(gameStartTime, endMs - probeLookBackMs);
      const { located, playerAccount } = await locateRecording(needs, match.playerSteamId, startMs, endMs);
      if (located.source) {
        diagnostics('recording.probe', 'ok', { during: 'match', source: located.source });
        // Footage on disk settles the matter, so an issue of whatever kind is withdrawn, including
        // a setting reported as off.
        needs.issue.clear();
        return;
      }
      const missing = { located, playerAccount, during: 'match', startMs, endMs } as const;
      const { diagnosis } = await explainMissing(needs, missing);
      diagnostics('recording.probe', 'warn', { during: 'match', diagnosis: diagnosis.reason ?? diagnosis.kind });
      // A setting that is off or a recording that stopped will not mend by waiting, so these are
      // raised at the first miss. Other diagnoses get one retry, which passes true and therefore
      // raises if it misses again.
      if (hasMissed || diagnosis.kind === 'recording-off' || diagnosis.kind === 'stopped') this.raise(diagnosis);
      else this.probeLater(gameStartTime, probeRetryMs, true);
    } catch (error) {
      log.warn('Recording probe failed:', error);
    }
  }

  private probeLater(gameStartTime: number, delayMs: number, hasMissed: boolean) {
    // One probe is pending at a time: a new match or a retry takes the place of the earlier one.
    clearTimeout(this.probeTimer);
    this.probeTimer = setTimeout(() => void this.probeRecordingDuringMatch(gameStartTime, hasMissed), delayMs);
    this.probeTimer.unref();
  }

  private raise({ kind, reason, title, detail }: RecordingDiagnosis) {
    // The more specific reason, when there is one, becomes the issue's kind. The settings check
    // compares against 'recording-off', so an issue raised with a reason is not taken for its own.
    this.needs.issue.raise({ kind: reason ?? kind, severity: 'blocked', title, detail });
  }

  private tellNeverSetUp(accountId: string, name: string, accounts: number) {
    if (this.toldAccounts.has(accountId)) return;
    // Marked before the notification is shown, so a further check cannot announce the same account
    // twice.
    this.toldAccounts.add(accountId);
    const perAccount = accounts > 1 ? ' Steam keeps this setting for each account separately.' : '';
    this.needs.showNotification({
      kind: 'recording_never_set_up',
      title: `Steam isn't recording${name ? ` on ${name}` : ''}`,
      body: `Record in Background was never turned on for this account, so Tolvanex can't save its matches.${perAccount} Click to open Steam's recording settings.`,
      props: { accounts_on_pc: accounts },
      onClick: () => this.needs.openExternal(recordingSettingsUrl),
    });
  }
}
