import type { GameConnection } from '../../../../shared/records/app-health.ts';
import { silenceMs } from '../tuning.ts';

/** How the game reaches the app. */
export type GameLinkStatus = {
  /** `disconnected` when the game runs but sends nothing, or couldn't; `waiting` while it may still come. */
  status: 'connected' | 'waiting' | 'disconnected';
  /** The map being played. */
  details: string | null;
  /** Where the app really listens. */
  port: number | null;
  cs2Found: boolean;
  configOk: boolean;
  configError: string | null;
  connection: GameConnection;
};

type Needs = {
  /** Counts on whatever happens to the wall clock. */
  uptimeMs(): number;
};

/** Everything that stands between the game and the app. */
export class GameLink {
  cs2Found = false;
  /** Null without a listener. */
  port: number | null = null;
  postsTotal = 0;
  private configError: string | null = 'Not installed yet';
  /** The game reads its config only when it starts: one that was open before it stays silent. */
  private isConfigUnread = false;
  private runsSinceMs: number | null = null;
  private heardMs: number | null = null;
  private map: string | null = null;
  private readonly needs: Needs;

  constructor(needs: Needs) {
    this.needs = needs;
  }

  setConfig(error: string | null, isChanged = false) {
    this.configError = error;
    this.isConfigUnread ||= isChanged;
  }

  gameRuns(justLaunched: boolean) {
    this.runsSinceMs = this.needs.uptimeMs();
    if (justLaunched) this.isConfigUnread = false;
  }

  gameClosed() {
    this.runsSinceMs = null;
    this.heardMs = null;
  }

  sawPost(map: string | undefined) {
    this.postsTotal++;
    this.heardMs = this.needs.uptimeMs();
    this.map = map ?? null;
    this.isConfigUnread = false;
  }

  /** How long a running game has sent nothing; null when it hasn't sent anything yet. */
  silentForMs(): number | null {
    return this.heardMs === null ? null : this.needs.uptimeMs() - this.heardMs;
  }

  connection(): GameConnection {
    if (this.silentForMs() !== null && !this.isSilent()) return 'live';
    if (this.port === null || !this.cs2Found || this.configError !== null || this.runsSinceMs === null) {
      return 'unavailable';
    }
    return this.isConfigUnread || this.isSilent() ? 'restart-cs2' : 'connecting';
  }

  /** A game that has just been opened gets its time. */
  isSilent(): boolean {
    const sinceMs = this.heardMs ?? this.runsSinceMs;
    return sinceMs !== null && this.needs.uptimeMs() - sinceMs > silenceMs;
  }

  status(): GameLinkStatus {
    const connection = this.connection();
    const { port, cs2Found, configError } = this;
    const couldConnect = port !== null && cs2Found && configError === null;
    const isWaiting = couldConnect && (connection === 'connecting' || this.runsSinceMs === null);
    return {
      status: connection === 'live' ? 'connected' : isWaiting ? 'waiting' : 'disconnected',
      details: connection === 'live' ? this.map : null,
      port,
      cs2Found,
      configOk: configError === null,
      configError,
      connection,
    };
  }
}
