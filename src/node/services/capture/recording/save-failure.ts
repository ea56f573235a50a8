/*
 * Turns the error of a failed save into one sentence for the player. A missing recording travels
 * as RecordingMissingError with its facts, and the sentence is picked from those; other errors are
 * recognised by their message text. What matches nothing gets a general sentence, so technical
 * messages do not reach the player.
 */
import { messageOf } from '../../../../shared/error-message.ts';
import type { RecordingDiagnosis } from './diagnose-recording.ts';
import type { RootSummary } from './locate-recording.ts';

type MissingRecording = {
  diagnosis: RecordingDiagnosis['kind'];
  rootsChecked: RootSummary[];
  playerAccountKnown: boolean;
  /** Steam's recording ended while the save was reading it. */
  stoppedDuringExtraction: boolean;
  recordMode: string | null;
  accountsOnPc: number;
  reason?: RecordingDiagnosis['reason'];
  conflictingAppId?: string;
  /**
   * Set when the diagnosis has a cause of its own to explain; it then wins over the sentences
   * chosen by kind.
   */
  userMessage?: string;
  overlayDisabled?: boolean;
  cs2RecordingDisabled?: boolean;
};

/** Steam has no footage of the match. */
export class RecordingMissingError extends Error {
  /**
   * Without this the name would read 'Error', as subclasses inherit it.
   */
  override name = 'RecordingMissingError';
  readonly facts: MissingRecording;

  constructor(message: string, facts: MissingRecording) {
    super(message);
    this.facts = facts;
  }
}

const sentenceOf = ({ userMessage, diagnosis }: MissingRecording): string => {
  // An undefined or empty text falls through to the sentences by kind.
  if (userMessage) return userMessage;
  if (diagnosis === 'recording-off') {
    return "Steam's background recording is off, so there was no footage to save. In Steam, open Settings, then Game Recording, and choose Record in Background.";
  }
  if (diagnosis === 'stopped') {
    return "Steam's recording stopped partway through your CS2 session, so there was no footage to save. Restarting CS2 gets it recording again.";
  }
  // Covers the remaining kinds, such as 'no-recordings'.
  return "Steam didn't record this match, so there was no footage to save.";
};

/** What the player is told when a match could not be saved. */
export function saveFailureMessage(error: unknown): string {
  if (error instanceof RecordingMissingError) return sentenceOf(error.facts);
  const message = messageOf(error);
  // Compared whole, not by pattern: it is the plain Error that findRecording throws when there are
  // no roots to search.
  if (message === 'No recording path set') {
    return "Tolvanex doesn't know where Steam saves your recordings yet. Set it in Recording settings.";
  }
  // Matches Node's error code as well as the wording of other tools, in either case.
  if (/ENOSPC|no space left/i.test(message)) return 'The drive ran out of space while saving the video.';
  if (/EACCES|EPERM|permission denied|access is denied|operation not permitted/i.test(message)) {
    return "Windows won't let Tolvanex save files in your library folder. Choose another folder in Storage settings.";
  }
  return 'Something went wrong while saving the video.';
}
