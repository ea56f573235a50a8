/*
 * Turns what is known about Steam's settings and the newest recording into one explanation for the
 * player. A background recording that is switched off ends the search at once. Otherwise the age
 * of the newest footage sets the `kind`, and the first known cause supplies the words; without
 * one, the `kind` itself is explained.
 */
import { staleAfterMs } from '../tuning.ts';
import type { RootSummary } from './locate-recording.ts';

type Kind = 'recording-off' | 'stopped' | 'no-recordings' | 'stale' | 'gap';

/** Why there is no usable recording, in words for the player. */
export type RecordingDiagnosis = {
  /**
   * Apart from 'recording-off' this tells only how the newest footage lies in time. The cause
   * named in `detail` may be another, such as a competing app with the kind 'gap'.
   */
  kind: Kind;
  title: string;
  detail: string;
  /**
   * Set together with `conflictingAppId`, and only when another app is blamed.
   */
  reason?: 'competing-app';
  conflictingAppId?: string;
  conflictingAppName?: string;
};

export type DiagnosisContext = {
  /** While the match is played, or at any other time. */
  during: 'match' | 'setup';
  /** Undefined when the account isn't known. */
  playerRecordingEnabled?: boolean;
  /**
   * Without it the texts name no account, and the hint about several accounts is dropped.
   */
  playerAccountName?: string;
  /** The PC has several Steam accounts. */
  multipleAccounts?: boolean;
  /** Wall-clock ms, like the next. */
  cs2RunStartedMs?: number | null;
  /**
   * Counts as 0 when left out, and then old footage is called a 'gap', never 'stale'.
   */
  windowStartMs?: number;
  cs2RecordingDisabled?: boolean;
  /** Steam records this one instead. */
  conflictingApp?: { id: string; name?: string } | null;
  overlayDisabled?: boolean;
  /** Steam's recorder hasn't written a word about CS2. */
  steamRecorderSilent?: boolean;
};

const titles = { match: "This match isn't being recorded", setup: "Steam isn't recording your matches" };

/** The first cause that holds, in order of what the player can do about it. */
export function diagnoseMissingRecording(
  roots: readonly Pick<RootSummary, 'newestEndMs'>[],
  context: DiagnosisContext,
): RecordingDiagnosis {
  const { during, playerAccountName: name, conflictingApp, cs2RunStartedMs, windowStartMs = 0 } = context;
  const title = titles[during];
  const forAccount = name ? ` for ${name}` : '';
  // Only a plain false counts. Undefined means that the setting couldn't be told, and the search
  // goes on.
  if (context.playerRecordingEnabled === false) {
    const moreAccounts =
      context.multipleAccounts && name
        ? ` Steam keeps this setting separately for each account, so turn it on while signed in as ${name}.`
        : '';
    const detail = `Steam's background recording is off${forAccount}. In Steam, open Settings, then Game Recording, and choose Record in Background.${moreAccounts} Tolvanex saves every match from that recording.`;
    return { kind: 'recording-off', title, detail };
  }

  // Zero stands for no footage: it is the result for an empty list of roots and for roots whose
  // newest end is null.
  const newest = Math.max(0, ...roots.map(({ newestEndMs }) => newestEndMs ?? 0));
  const kind = windowKind(newest, cs2RunStartedMs, windowStartMs);
  const because = (detail: string) => ({ kind, title, detail });
  if (context.cs2RecordingDisabled) {
    return because(
      "Steam is set not to record CS2. In Steam's Game Recording settings, find Counter-Strike 2 among the games and let Steam record it in the background.",
    );
  }
  if (conflictingApp) {
    // A blank name is treated like a missing one: the text falls back to the app's id, and
    // `conflictingAppName` is left out of the result.
    const appName = conflictingApp.name?.trim();
    const app = appName || `Steam app ${conflictingApp.id}`;
    const missed = during === 'match' ? "this match isn't being captured" : "this match wasn't saved";
    return {
      ...because(
        `Steam tried to record ${app} instead of CS2, so ${missed}. Open Steam's Game Recording settings and set ${app} to Do Not Record.`,
      ),
      reason: 'competing-app',
      conflictingAppId: conflictingApp.id,
      ...(appName && { conflictingAppName: appName }),
    };
  }
  // Footage from this run of CS2 shows that Steam could record it, so the overlay can't be why it
  // stopped.
  if (context.overlayDisabled && kind !== 'stopped') {
    return because(
      'Steam only records games that show its overlay, and the overlay is off. In Steam, open Settings, then In Game, and turn on the Steam Overlay, also in the properties of Counter-Strike 2.',
    );
  }
  // Recent footage speaks against a recorder that never started, so a 'gap' or a stop gets its own
  // text instead.
  if (context.steamRecorderSilent && (kind === 'no-recordings' || kind === 'stale')) {
    return because(
      "Your Steam settings are fine, but Steam's recorder never started with CS2. Restart Steam, then CS2, and Steam records again.",
    );
  }
  return because(kindDetail(kind, during, forAccount, newest));
}

function windowKind(newest: number, cs2RunStartedMs: number | null | undefined, windowStartMs: number): Kind {
  // Has to come first, since a newest end of 0 would otherwise count as very old footage and be
  // called 'stale'.
  if (newest === 0) return 'no-recordings';
  // With CS2 started three hours before the match and footage ending two hours before it, Steam
  // recorded in this run and then ceased. Null, for a game that isn't running, skips the check.
  if (cs2RunStartedMs && newest > cs2RunStartedMs) return 'stopped';
  return windowStartMs - newest > staleAfterMs ? 'stale' : 'gap';
}

function kindDetail(kind: Kind, during: DiagnosisContext['during'], forAccount: string, newest: number): string {
  if (kind === 'stopped') {
    return during === 'match'
      ? "Your Steam settings are fine, but Steam's recording stopped earlier in this CS2 session and hasn't started again, so this match isn't being captured. Restart CS2 after this match and Steam records again."
      : "Your Steam settings are fine, but Steam's recording stopped partway through your CS2 session and didn't start again, so there was no footage of this match. Restarting CS2 gets Steam recording again.";
  }
  if (kind === 'no-recordings') {
    return `Tolvanex can't find any Steam recordings of CS2${forAccount}. Check that Steam's Game Recording is set to Record in Background. If you moved Steam's recordings folder, choose the new one in Settings.`;
  }
  if (kind === 'stale') {
    // The day is given in the PC's time zone.
    const date = new Date(newest).toLocaleDateString('en-US', { month: 'short', day: 'numeric' });
    return `The newest Steam recording Tolvanex can find is from ${date}. Check that Steam's Game Recording is still set to Record in Background, and that the recordings folder in Settings matches Steam's.`;
  }
  return "Steam has recordings from around this time, but not of the match itself. If you record manually, switch Steam's Game Recording to Record in Background so every match is captured.";
}
