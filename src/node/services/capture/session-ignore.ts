import type { GameState, SessionIgnoreStatus } from '../../../shared/records/game-state.ts';
import { mapDisplayName } from '../../../shared/maps/map-names.ts';
import type { AppEvents } from '../../app-events.ts';
import { type AppLog, withPrefix } from '../logging/app-log.ts';

/** What one post of the game says about the server. */
export type ServerSight = {
  /** Missing in the menu and while a map loads. */
  map: string | undefined;
  /** Shows a practice server. */
  practice: boolean;
  /** A match would start with it. */
  startsMatch: boolean;
};

export type TimeWindow = { startMs: number; endMs: number };

type RefusalReason = NonNullable<SessionIgnoreStatus['unavailable']>;
export type IgnoreOutcome = { ok: true; state: SessionIgnoreStatus['state'] } | { ok: false; reason: RefusalReason };

type EndReason = 'turned-off' | 'left-server' | 'real-match' | 'cs2-closed' | 'app-closed';

type Needs = {
  appEvents: AppEvents;
  gameState: { getState(): GameState; clearState(): void };
  /** Forgets what the running match's events have shown so far. */
  resetLiveEvents(): void;
  /** Keeps the recovery of missed matches away from this time. */
  skipWindow(window: TimeWindow): Promise<void>;
  capture(event: string, properties: Record<string, unknown>): void;
  now(): number;
  log: AppLog;
};

type Session = {
  onSinceMs: number;
  /** The server it covers; none while it waits for one. */
  server?: { map: string; sinceMs: number };
  /** The server has shown itself as a practice server since the player was last seen to arrive. */
  confirmed: boolean;
  /** Since when no map is seen. */
  awaySinceMs?: number;
  /** What may have been another server. */
  boundary?: 'menu' | 'map';
  /** A match would have started. */
  dropped: boolean;
};

/** A practice server that changes its map is away for a while, just like one that was left. */
const mapChangeMs = 45_000;

/**
 * "Ignore this session": nothing on a practice server is taken for a match.
 *
 * - Turned on there, it covers that server until the player leaves. Turned on in the menu, it waits
 *   for the next practice server.
 * - After a map change or a short time away it goes on only if the server shows itself as practice
 *   again. A match that starts before that is real: it ends the switch and is saved.
 * - A fault turns it off for good, so that everything is saved.
 */
export class SessionIgnore {
  private session: Session | undefined;
  private arrival: { map: string; atMs: number } | undefined;
  private broken = false;
  private announced = '';
  private skipping = Promise.resolve();
  private readonly log: AppLog;
  private readonly needs: Needs;
  private readonly onGameState = () => this.guard(() => this.followGame());

  constructor(needs: Needs) {
    this.needs = needs;
    this.log = withPrefix(needs.log, '[ignore-session]');
  }

  start() {
    this.needs.appEvents.on('stateChanged', this.onGameState);
    this.announce();
  }

  async stop() {
    this.needs.appEvents.off('stateChanged', this.onGameState);
    this.guard(() => this.end('app-closed', this.needs.now()));
    await this.skipping;
  }

  status(): SessionIgnoreStatus {
    const { session } = this;
    if (!session) return { state: 'off', unavailable: this.refusal() };
    if (!session.server) return { state: 'waiting' };
    return { state: 'ignoring', mapName: session.server.map, dropped: session.dropped };
  }

  /** The tray's words for the status. */
  label(): string {
    const { state, mapName, unavailable } = this.status();
    if (state === 'ignoring')
      return mapName ? `Ignoring this session on ${mapDisplayName(mapName)}` : 'Ignoring this session';
    if (state === 'waiting') return 'Ignoring the next server you join';
    const reasons: Partial<Record<RefusalReason, string>> = {
      'cs2-not-running': ' (open CS2 first)',
      'match-recording': ' (this match is saving)',
      'real-match-server': ' (practice servers only)',
    };
    return `Ignore this session${(unavailable && reasons[unavailable]) ?? ''}`;
  }

  set(on: boolean, source: 'tray' | 'window'): IgnoreOutcome {
    const outcome = this.guard(() => (on ? this.turnOn(source) : this.turnOff()));
    return outcome ?? { ok: false, reason: 'broken' };
  }

  /** Sees every post before the match detection does, and answers whether a match may start with it. */
  allowsMatch(sight: ServerSight, atMs: number): boolean {
    return this.guard(() => this.look(sight, atMs)) ?? true;
  }

  private turnOn(source: string): IgnoreOutcome {
    const { capture, now } = this.needs;
    const reason = this.refusal();
    if (reason) {
      this.log.info('refused', { source, reason });
      const practice = this.needs.gameState.getState().onPracticeServer;
      capture('SESSION_IGNORE_REFUSED', { source, reason, practice });
      return { ok: false, reason };
    }
    if (!this.session) {
      const server = this.arrival && { map: this.arrival.map, sinceMs: this.arrival.atMs };
      this.session = { onSinceMs: now(), server, confirmed: server !== undefined, dropped: false };
      const { state } = this.status();
      this.log.info('turned-on', { source, state });
      capture('SESSION_IGNORE_TURNED_ON', { source, state });
    }
    return { ok: true, state: this.status().state };
  }

  private turnOff(): IgnoreOutcome {
    this.end('turned-off', this.needs.now());
    return { ok: true, state: 'off' };
  }

  private refusal(): RefusalReason | undefined {
    if (this.broken) return 'broken';
    const { cs2Running, onGameServer, onPracticeServer, gameStartTime } = this.needs.gameState.getState();
    if (!cs2Running) return 'cs2-not-running';
    if (this.session) return undefined;
    if (gameStartTime !== null) return 'match-recording';
    return onGameServer && !onPracticeServer ? 'real-match-server' : undefined;
  }

  private look({ map, practice, startsMatch }: ServerSight, atMs: number): boolean {
    const { session, arrival } = this;
    if (!map) this.arrival = undefined;
    else if (arrival?.map !== map) this.arrival = { map, atMs };
    if (!session) return true;

    const { server } = session;
    if (server && session.confirmed && server.map !== map) {
      session.confirmed = false;
      session.boundary = map ? 'map' : 'menu';
      session.awaySinceMs = atMs;
    }
    if (map && practice) {
      session.server = { map, sinceMs: session.server?.sinceMs ?? this.arrival?.atMs ?? atMs };
      session.confirmed = true;
      session.awaySinceMs = undefined;
    } else if (startsMatch && !session.confirmed) {
      this.end('real-match', session.awaySinceMs ?? atMs);
    } else if (session.awaySinceMs !== undefined && atMs - session.awaySinceMs >= mapChangeMs) {
      this.end('left-server', session.awaySinceMs);
    }
    session.dropped ||= startsMatch;
    return !session.confirmed;
  }

  private followGame() {
    if (!this.needs.gameState.getState().cs2Running) this.end('cs2-closed', this.needs.now());
  }

  private end(reason: EndReason, atMs: number) {
    const { session } = this;
    if (!session) return;
    this.session = undefined;
    const { gameState, resetLiveEvents, capture, now } = this.needs;
    const { server, dropped, boundary } = session;
    const minutesOn = Math.round((now() - session.onSinceMs) / 60_000);
    this.log.info('ended', { reason, boundary, dropped, map: server?.map, minutesOn });
    capture('SESSION_IGNORE_ENDED', { reason, boundary, dropped, minutes_on: minutesOn });
    if (dropped && gameState.getState().gameStartTime === null) {
      resetLiveEvents();
      gameState.clearState();
    }
    if (server) this.skipping = this.skip({ startMs: server.sinceMs, endMs: atMs });
  }

  private async skip(window: TimeWindow) {
    try {
      await this.needs.skipWindow(window);
      this.log.info('tombstoned', { minutes: Math.round((window.endMs - window.startMs) / 60_000) });
    } catch (error) {
      this.needs.log.error('Could not record the ignored session for catch-up:', error);
    }
  }

  private guard<T>(action: () => T): T | undefined {
    if (this.broken) return undefined;
    try {
      return action();
    } catch (error) {
      this.broken = true;
      this.session = undefined;
      this.log.error('broken, so everything is saved until the next start:', error);
      return undefined;
    } finally {
      this.announce();
    }
  }

  private announce() {
    const status = this.status();
    const text = JSON.stringify(status);
    if (text === this.announced) return;
    this.announced = text;
    this.needs.appEvents.emit('sessionIgnoreChanged', status);
  }
}
