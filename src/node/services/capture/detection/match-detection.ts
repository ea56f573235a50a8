import type { GameMode } from '../../../../shared/records/basics.ts';
import type { GameState, SessionIgnoreStatus } from '../../../../shared/records/game-state.ts';
import type { MatchEvent } from '../../../../shared/records/match-event.ts';
import type { AppLog } from '../../logging/app-log.ts';
import type { EventsFile } from '../live-events/events-file.ts';
import type { LiveEvents } from '../live-events/live-events.ts';
import { pointsOf } from '../live-events/round-events.ts';
import { scoreOf } from '../live-events/round-state.ts';
import type { EndedMatch } from '../save/match-saver.ts';
import type { ServerSight, TimeWindow } from '../session-ignore.ts';
import {
  closedGameWaitMs,
  longestRoundMs,
  mostMatchMoney,
  mostTrialPoints,
  resumeWithinMs,
  shortestMatchMs,
  unseenEndMs,
} from '../tuning.ts';
import type { GamePost } from './game-post.ts';

type Needs = {
  gameState: { getState(): GameState; setState(changes: Partial<GameState>): void; clearState(): void };
  sessionIgnore: { allowsMatch(sight: ServerSight, atMs: number): boolean; status(): SessionIgnoreStatus };
  liveEvents: Pick<LiveEvents, 'see' | 'reset' | 'resume'>;
  eventsFile: Pick<EventsFile, 'load' | 'begin' | 'takeSnapshot' | 'discard'>;
  /** A match has begun: is Steam recording it? */
  matchStarted(gameStartTime: number): void;
  save(match: EndedMatch, eventsPath: string): Promise<unknown>;
  /** Keeps the recovery of missed matches away from this time. */
  skipWindow(window: TimeWindow): Promise<void>;
  capture(event: string, properties: Record<string, unknown>): void;
  now(): number;
  log: AppLog;
};

const modes: Partial<Record<string, GameMode>> = { competitive: 'competitive', scrimcomp2v2: 'wingman' };

/** Decides when a match begins and ends, and hands it to the save. */
export class MatchDetection {
  private lastShown = '';
  private lastMapPhase: string | undefined;
  /** A match of an earlier run was last seen then; whether it still goes on, the game has to show. */
  private resumedFromMs: number | undefined;
  private practiceSinceMs = 0;
  /** When the last run of the app saw its match, until this one does. */
  private lastSeenMs: number | undefined;
  private closingTimer: NodeJS.Timeout | undefined;
  private readonly needs: Needs;

  constructor(needs: Needs) {
    this.needs = needs;
  }

  /** Takes up the match during which the last run of the app ended. */
  async start() {
    const { eventsFile, liveEvents, gameState } = this.needs;
    const record = await eventsFile.load();
    const { metadata, videoStartTime: gameStartTime, matchContext, events: gameEvents } = record;
    if (!metadata || !gameStartTime) return;
    const { mapName, gameMode = null, ctScore, tScore, playerTeam = null, timestamp } = metadata;
    const playerSteamId = matchContext?.povPlayerSteamId ?? null;
    liveEvents.resume(record);
    const standing = { ctScore, tScore, playerTeam, playerSteamId, gameEvents };
    gameState.setState({ map: mapName || null, gameMode, gameStartTime, ...standing });
    this.resumedFromMs = this.lastSeenMs = timestamp;
  }

  /** A match that waits for its end is saved now, or at least noted for the next launch. */
  async stop() {
    if (this.closingTimer) await this.finish();
  }

  see(post: GamePost, atMs: number) {
    const { gameState, sessionIgnore, liveEvents } = this.needs;
    const { map, round, player } = post;
    this.checkResumed(atMs, post);
    const money = player?.state?.money;
    const showsPractice = money !== undefined && money > mostMatchMoney;
    // Whoever hasn't joined a team yet has no money to show.
    const practice = showsPractice || (money === undefined && gameState.getState().onPracticeServer);
    const isRound = round?.phase === 'freezetime' || round?.phase === 'live';
    const gameMode = modes[map?.mode ?? ''];
    const startsMatch = isRound && gameMode !== undefined && map?.phase !== 'warmup' && !practice && !isWatching(post);
    const allowed = sessionIgnore.allowsMatch({ map: map?.name, practice, startsMatch }, atMs);
    this.logChange(post, practice);

    const isPracticeRound = showsPractice && map?.phase !== 'warmup';
    if (this.isRunning() && (isPracticeRound || this.isOtherMatch(post))) this.end(atMs);
    const { gameStartTime } = gameState.getState();
    if (startsMatch) {
      if (gameStartTime === null && allowed) this.begin(post, gameMode, atMs);
    } else if (player?.activity === 'menu' && !map?.mode && round?.phase !== 'live' && this.isRunning()) {
      this.end(atMs);
    }
    this.noteServer(map?.name !== undefined, practice, atMs);
    // While the next map loads, the game tells nothing.
    this.lastMapPhase = map?.phase ?? this.lastMapPhase;
    if (!this.isRunning()) return;
    if (map) this.lastSeenMs = undefined;
    liveEvents.see(post, atMs);
  }

  /** The game isn't open at the app's start: the match of the last run is over. */
  gameIsClosed() {
    if (this.resumedFromMs !== undefined) this.gameClosed();
  }

  gameClosed() {
    const { gameState, now, log } = this.needs;
    this.checkResumed(now());
    this.noteServer(false, false, now());
    if (!this.isRunning()) return;
    gameState.setState({ gameEndTime: now() });
    log.info('Game ended (CS2 closed), triggering extraction after delay');
    this.closingTimer = setTimeout(() => void this.finish(), closedGameWaitMs);
  }

  private isRunning() {
    const { gameStartTime, gameEndTime } = this.needs.gameState.getState();
    return gameStartTime !== null && gameEndTime === null;
  }

  /** The server went on to the next match without a way through the menu. */
  private isOtherMatch({ map }: GamePost) {
    if (!map?.name) return false;
    const known = this.needs.gameState.getState();
    const isNext = this.lastMapPhase === 'gameover' && (map.phase === 'warmup' || map.phase === 'live');
    // Teams play the same map again after a restart: what was more than a knife round is a match of its own.
    const startsOver = map.round === 0 && map.team_ct?.score === 0 && map.team_t?.score === 0;
    const isElsewhere = map.name !== known.map || isOtherMode(map.mode, known.gameMode);
    return isNext || (startsOver && pointsOf(known) > mostTrialPoints) || isElsewhere;
  }

  private begin({ map, round, provider }: GamePost, gameMode: GameMode, atMs: number) {
    const { gameState, liveEvents, eventsFile, sessionIgnore, matchStarted, capture, log } = this.needs;
    liveEvents.reset();
    const match = { map: map?.name ?? null, gameMode, gameStartTime: atMs };
    gameState.setState({ ...match, playerSteamId: provider?.steamid ?? null });
    eventsFile.begin(match);
    log.info(`Game started (${gameMode}, ${round?.phase}), recording timestamp`);
    const { state } = sessionIgnore.status();
    capture('MATCH_STARTED', { map: match.map, game_mode: gameMode, session_ignore: state });
    matchStarted(atMs);
  }

  private end(atMs: number) {
    this.needs.gameState.setState({ gameEndTime: atMs });
    this.needs.log.info('Game ended, recording timestamp');
    void this.finish();
  }

  /** Saves the match whose end is known, if it was one. */
  private async finish() {
    const { gameState, liveEvents, eventsFile, save, capture, log } = this.needs;
    clearTimeout(this.closingTimer);
    this.closingTimer = undefined;
    liveEvents.reset();
    const { gameStartTime, gameEndTime, map, gameMode, ctScore, tScore, playerTeam, playerSteamId } =
      gameState.getState();
    if (gameStartTime === null || gameEndTime === null) return;
    const durationMs = gameEndTime - gameStartTime;
    const isTooShort = durationMs < shortestMatchMs;
    if (isTooShort || ctScore + tScore === 0) {
      const place = map ?? 'the server';
      const what = isTooShort
        ? `${place} read as live for ${durationMs} ms`
        : `${place} ended 0-0 after ${Math.round(durationMs / 1000)} s`;
      log.info(`Not a match: ${what}, nothing to save`);
      gameState.clearState();
      await eventsFile.discard();
      if (!isTooShort) await this.skip({ startMs: gameStartTime, endMs: gameEndTime });
      return;
    }
    capture('MATCH_ENDED', { map, game_mode: gameMode, duration_ms: durationMs });
    const snapshot = eventsFile.takeSnapshot(gameEndTime);
    gameState.clearState();
    const { lastSeenMs } = this;
    const match = { gameStartTime, gameEndTime, lastSeenMs, map, gameMode, ctScore, tScore, playerTeam, playerSteamId };
    try {
      await save(match, await snapshot);
    } catch (error) {
      log.error('Auto-extraction failed unexpectedly:', error);
    }
  }

  private async skip(window: TimeWindow) {
    try {
      await this.needs.skipWindow(window);
    } catch (error) {
      this.needs.log.error("Couldn't note a time without a match:", error);
    }
  }

  /** After a long absence only the match itself can tell that it still goes on. */
  private checkResumed(atMs: number, post?: GamePost) {
    const { gameState, liveEvents, eventsFile, log } = this.needs;
    if (this.resumedFromMs === undefined) return;
    const lastSeenMs = this.resumedFromMs;
    const awayMs = Math.abs(atMs - lastSeenMs);
    this.resumedFromMs = undefined;
    const known = gameState.getState();
    const { map } = known;
    const points = pointsOf(known);
    const pointsNow = post ? pointsOf(scoreOf(post, known)) : points;
    const isSamePlace = post?.map?.name === map && !isOtherMode(post?.map?.mode, known.gameMode);
    const newRoundsMs = isSamePlace ? Math.max(0, pointsNow - points) * longestRoundMs : 0;
    // The next one on the same map has begun meanwhile, or somebody watches a demo.
    const startedOver = pointsNow < points && points > mostTrialPoints;
    const isOther = post !== undefined && (startedOver || isWatching(post) || hasOtherRounds(post, known.gameEvents));
    if (awayMs <= resumeWithinMs || (!isOther && awayMs <= resumeWithinMs + newRoundsMs)) {
      if (isOther) return this.end(atMs);
      log.info(`Going on with the match on ${map} after ${Math.round(awayMs / 1000)} s without the app`);
      return;
    }
    log.info(`The match on ${map} ended without the app`);
    liveEvents.reset();
    gameState.clearState();
    // When it ended, the recovery of missed matches finds out.
    void eventsFile.takeSnapshot(lastSeenMs + unseenEndMs);
  }

  private noteServer(onGameServer: boolean, practice: boolean, atMs: number) {
    const { gameState, log } = this.needs;
    const before = gameState.getState();
    // The warm-up before a match may be as rich as practice.
    const onPracticeServer = onGameServer && !this.isRunning() && (practice || before.onPracticeServer);
    if (onGameServer === before.onGameServer && onPracticeServer === before.onPracticeServer) return;
    gameState.setState({ onGameServer, onPracticeServer });
    if (onPracticeServer === before.onPracticeServer) return;
    if (onPracticeServer) {
      log.info('Practice server detected: heavy background work stays enabled');
      this.practiceSinceMs = atMs;
    } else void this.skip({ startMs: this.practiceSinceMs, endMs: atMs });
  }

  private logChange({ map, round, player }: GamePost, practiceMoney: boolean) {
    const { gameState, sessionIgnore, log } = this.needs;
    const { gameStartTime, gameEndTime } = gameState.getState();
    const { state } = sessionIgnore.status();
    const shown = JSON.stringify({
      map: map?.name,
      playerActivity: player?.activity,
      mapMode: map?.mode,
      mapPhase: map?.phase,
      roundPhase: round?.phase,
      practiceMoney,
      hasStartTime: gameStartTime !== null,
      hasEndTime: gameEndTime !== null,
      ignore: state === 'off' ? undefined : state,
    });
    if (shown === this.lastShown) return;
    this.lastShown = shown;
    log.info('Match detection state changed:', shown);
  }
}

const isOtherMode = (mode: string | undefined, known: GameMode | null) =>
  mode !== undefined && known !== null && modes[mode] !== known;

/** The game keeps who won each round of a match, and how. */
function hasOtherRounds({ map }: GamePost, events: readonly MatchEvent[]) {
  const known = new Map(events.flatMap((event) => (event.type === 'roundEnd' ? [[event.round, event.winReason]] : [])));
  return Object.entries(map?.round_wins ?? {}).some(
    ([round, reason]) => reason !== undefined && (known.get(Number(round)) ?? reason) !== reason,
  );
}

/** A spectator, or somebody who watches a demo: the game shows them all players, and a view that isn't theirs. */
const isWatching = ({ allplayers, player, provider }: GamePost) =>
  allplayers !== undefined && player?.steamid !== provider?.steamid;
