/*
 * Follows one match through successive game posts and records round, bomb, combat, clutch and
 * timeout events from what differs between them. Each post enters through see(), which settles the
 * round it belongs to, runs the detectors, then puts score, team and events into the app state and
 * the events file. The round state, timing and weapon tracking live on between posts and are
 * handed to the detectors, so posts have to arrive in order. A reset drops that memory for another
 * match, while resume() rebuilds part of it from a saved sidecar.
 */
import type { Side } from '../../../../shared/records/basics.ts';
import type { GameState } from '../../../../shared/records/game-state.ts';
import type { MatchEvent } from '../../../../shared/records/match-event.ts';
import type { MatchContext, Sidecar } from '../../../../shared/records/sidecar.ts';
import type { AppLog } from '../../logging/app-log.ts';
import { type GamePost, ownPlayer } from '../detection/game-post.ts';
import { bombEvents } from './bomb-events.ts';
import { clutchEvents } from './clutch-events.ts';
import { combatEvents } from './combat-events.ts';
import type { EventsFile } from './events-file.ts';
import { KillWeapon } from './kill-weapon.ts';
import { pointsOf, roundEvents } from './round-events.ts';
import type { LastPost, RoundSight } from './round-sight.ts';
import { newRound, ownSight, type RoundState, scoreOf } from './round-state.ts';
import { RoundTiming } from './round-timing.ts';
import { timeoutEvents, timeoutsLeft } from './timeout-events.ts';

type Needs = {
  gameState: { getState(): GameState; setState(changes: Partial<GameState>): void };
  eventsFile: Pick<EventsFile, 'add'>;
  log: AppLog;
};

/** Turns what changes from post to post of a match into its events. */
export class LiveEvents {
  private round: RoundState | undefined;
  private last: LastPost | undefined;
  private context: MatchContext = {};
  private timing = new RoundTiming();
  private killWeapon = new KillWeapon();
  private readonly needs: Needs;

  constructor(needs: Needs) {
    this.needs = needs;
  }

  /** Forgets the match. */
  reset() {
    this.round = undefined;
    this.last = undefined;
    this.context = {};
    this.timing = new RoundTiming();
    this.killWeapon = new KillWeapon();
  }

  /** Goes on with a match that an earlier run of the app has begun to follow. */
  resume({ events, matchContext = {}, roundCalibration }: Sidecar) {
    this.reset();
    this.context = matchContext;
    // Has to follow the reset, which puts a new RoundTiming in place. With no saved calibration
    // Object.assign copies nothing and the new object's own values stand.
    Object.assign(this.timing.calibration, roundCalibration);
    // The latest start counts, because a restarted match can hold the same round number twice. The
    // timestamp test below serves the same end: a death in the first round 3 must not mark the
    // player dead in the second. Without any start the round stays undefined and the next post
    // creates it.
    const started = events.findLast(({ type }) => type === 'roundStart');
    if (!started) return;
    const ofRound = events.filter(({ round, timestamp }) => round === started.round && timestamp >= started.timestamp);
    const live = ofRound.find(({ type }) => type === 'freezetimeEnd');
    this.timing.startRound(started.round, started.timestamp, undefined);
    if (live) this.timing.goLive(live.timestamp);
    // The flags come from events already recorded, so the detectors don't report the same start or
    // end again. The bomb is unknown rather than 'none', as it may have changed hands or been
    // planted in the meantime.
    this.round = {
      ...newRound(started.round),
      isStarted: true,
      isLive: live !== undefined,
      isOver: ofRound.some(({ type }) => type === 'roundEnd'),
      hasDied: ofRound.some(({ type }) => type === 'death'),
      bomb: undefined,
    };
  }

  /** Takes one post of a running match. */
  see(post: GamePost, atMs: number) {
    const { map } = post;
    if (!map) return;
    // Comes before the warmup check, so the player can be identified while no round is followed
    // yet.
    this.noteContext(post);
    if (map.phase === 'warmup') return;
    // A post without a count keeps the last known one. Falling straight to 0 would look like a
    // restart in followRound.
    const finishedRounds = map.round ?? this.last?.finishedRounds ?? 0;
    this.followRound(post, finishedRounds);
    const events = this.detect(post, atMs);
    this.store(post, events, atMs);
    // Replaced only after followRound and the detectors are done, since they compare the post with
    // the one before it.
    this.last = {
      finishedRounds,
      roundPhase: post.round?.phase ?? this.last?.roundPhase,
      mapPhase: map.phase,
      countdown: post.phase_countdowns?.phase,
      timeoutsLeft: timeoutsLeft(post),
    };
  }

  private noteContext(post: GamePost) {
    const { steamid, name } = ownPlayer(post) ?? {};
    // The first post with both id and name decides for the whole match; later posts can't change
    // it until a reset.
    if (this.context.povPlayerSteamId || !steamid || !name) return;
    this.context = { povPlayerSteamId: steamid, povPlayerName: name };
    this.needs.eventsFile.add([], { matchContext: this.context });
    this.needs.log.info(`Match context saved: POV player is ${name} (${steamid})`);
  }

  private followRound(post: GamePost, finishedRounds: number) {
    const { last, round } = this;
    const phase = post.round?.phase;
    const restarted = last !== undefined && finishedRounds < last.finishedRounds;
    if (restarted) {
      // Must happen before store() reads the state. Otherwise a restarted match's post in phase
      // 'over' would seem to lag behind the old, higher score, and the old score would be kept.
      this.needs.gameState.setState(scoreOf(post));
      const change = `(round ${last.finishedRounds} -> ${finishedRounds})`;
      this.needs.log.info(`Match restart detected ${change}; treating the completed rounds as pre-match`);
    }
    // Without a word of the round it is still the same one.
    if (round && !phase && !restarted) return;
    // The count may follow the end of a round only with the next post.
    const isCounted = phase === 'over' && round?.number !== finishedRounds + 1;
    // With 4 rounds finished, freezetime and live give round 5. An 'over' post still counting 4
    // gives 5 as well; one already counting 5 is caught by 5 !== 6 and stays at 5. The next
    // freezetime then gives 6. The floor of 1 covers joining at 'over' while the count is 0.
    const number = isCounted ? Math.max(1, finishedRounds) : finishedRounds + 1;
    // A return to freezetime under an unchanged number means the round is played again, so it
    // needs fresh state or its events would count as already reported.
    const startsAgain = last !== undefined && last.roundPhase !== 'freezetime' && phase === 'freezetime';
    if (!round || round.number !== number || restarted || startsAgain) {
      // The phase matters just for the first post followed, where it marks the stages already
      // passed as done. Later rounds begin with nothing reported.
      this.round = newRound(number, last ? undefined : phase);
    } else if (!last) {
      // Whatever the app has missed since is not happening now.
      round.isLive ||= phase === 'live';
    }
  }

  private detect(post: GamePost, atMs: number): MatchEvent[] {
    const { round, timing, last, killWeapon, context } = this;
    if (!round) return [];
    if (post.allplayers) round.alive = aliveIn(post.allplayers);
    const player = ownPlayer(post);
    const own = player && ownSight(player);
    if (player) killWeapon.see(player, atMs);
    const playerTeam = post.player?.team ?? this.needs.gameState.getState().playerTeam ?? undefined;
    const playerName = context.povPlayerName ?? 'You';
    const sight: RoundSight = { post, atMs, round, timing, last, own, playerName, playerTeam };
    const events = [
      ...this.attempt('Round phase', () => roundEvents(sight)),
      ...this.attempt('Bomb', () => bombEvents(sight)),
      ...this.attempt('Combat', () => combatEvents(sight, killWeapon)),
      ...this.attempt('Clutch', () => clutchEvents(sight)),
      ...this.attempt('Timeout', () => timeoutEvents(sight)),
    ];
    // Updated after the detectors, which can thus compare round.own from before with sight.own
    // from this post. While the picture shows somebody else, own is undefined and the player's
    // last sight is kept.
    if (own) {
      if (round.own?.holdsBomb && !own.holdsBomb) round.bombLeftMs = atMs;
      round.own = own;
    }
    return events;
  }

  /**
   * Keeps one failing detector from costing the post the events of the others. What the detector
   * changed in the round before it threw stays changed.
   */
  private attempt(what: string, detect: () => MatchEvent[]): MatchEvent[] {
    try {
      return detect();
    } catch (error) {
      this.needs.log.error(`${what} event detection failed:`, error);
      return [];
    }
  }

  private store(post: GamePost, events: MatchEvent[], atMs: number) {
    const { gameState, eventsFile } = this.needs;
    const { ctScore, tScore, playerTeam: teamBefore, gameEvents } = gameState.getState();
    const before = { ctScore, tScore };
    const roundEnd = events.find((event) => event.type === 'roundEnd');
    // The score may follow the end of a round only with the next post.
    const posted = scoreOf(post, before);
    // Suppose a round end raised the stored score from 3:2 to 4:2 and the next 'over' post still
    // says 3:2. Then 6 > 5, and the stored score is kept instead of dropping back for a moment.
    const isBehind = post.round?.phase === 'over' && pointsOf(before) > pointsOf(posted);
    const score = roundEnd ? { ctScore: roundEnd.ctScore, tScore: roundEnd.tScore } : isBehind ? before : posted;
    const playerTeam = post.player?.team ?? teamBefore;
    const isNew = score.ctScore !== ctScore || score.tScore !== tScore || playerTeam !== teamBefore;
    // Most of a match's posts could pass without news, so neither the state nor the file is
    // touched unless score, team or events differ.
    if (!isNew && events.length === 0) return;
    gameState.setState({ ...score, playerTeam, gameEvents: [...gameEvents, ...events] });
    eventsFile.add(events, { roundCalibration: this.timing.calibration }, { ...score, playerTeam, atMs });
  }
}

function aliveIn(players: NonNullable<GamePost['allplayers']>): Record<Side, number> {
  const alive = { CT: 0, T: 0 };
  // Somebody without a team, or with health missing or 0, isn't counted as alive.
  for (const { team, state } of Object.values(players)) if (team && state?.health) alive[team]++;
  return alive;
}
