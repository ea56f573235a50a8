/** Something in the set-up that keeps matches from being saved, or from being saved well. */
export type SetupIssue = {
  /** Such as `library` or `recording-off`. */
  kind: string;
  severity: 'blocked' | 'degraded';
  title: string;
  detail: string;
};

/** How the game reaches the app; `restart-cs2` when it was open before its config came. */
export type GameConnection = 'unavailable' | 'restart-cs2' | 'connecting' | 'live';

export type SetupHealth = {
  issues: SetupIssue[];
  /** Null without issues. */
  severity: SetupIssue['severity'] | null;
  connection: GameConnection;
  /** Wall-clock ms. */
  checkedAt: number;
};

export type UpdateState = {
  status: 'idle' | 'checking' | 'up-to-date' | 'downloading' | 'ready' | 'error';
  /** The one being downloaded, or ready. */
  version?: string;
  /** Whole percent. */
  progress?: number;
  error?: string;
  /** This install can't update itself. */
  initFailed?: boolean;
  isManualCheck?: boolean;
  /** Wall-clock ms. */
  lastChecked?: number;
  /** Ready, but a match video is still being saved. */
  waitingForCapture?: boolean;
};
