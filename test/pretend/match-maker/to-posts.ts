/*
 * Replays a match's actions into a running state and samples it at fixed steps, giving the
 * payloads a player's game would post. Before each sample the actions up to that tick are applied,
 * in order and once each; health, armour and money come from the tracks at the sampled tick
 * instead. A sample becomes a post if it differs from the last one posted or if the heartbeat is
 * due. The state changes in place, so payloads have to copy what they take from it.
 */
import { bombSeconds, roundSeconds } from '../../../src/shared/game-constants.ts';
import type { Side } from '../../../src/shared/records/basics.ts';
import type { GamePayload, SeenPlayer } from '../game-payload.ts';
import { isGun, type ItemName } from './arms.ts';
import { type MatchAction, type PlayedMatch, tickrate } from './played-match.ts';
import { winnerOf } from './play-round.ts';
import { watchedAt } from './sides-played.ts';

/**
 * `atMs` is wall-clock time. `postsOf` adds the lag to it, `menuPostOf` takes it as given.
 */
export type Post = { atMs: number; payload: GamePayload };

/** When the match happened: the wall clock of its first tick, and how long the game's word takes. */
export type MatchClock = { startMs: number; lagMs?: number };

export const wallMsOf = ({ startMs }: MatchClock, tick: number) => startMs + (tick * 1000) / tickrate;

/**
 * Used when the clock has no `lagMs`; an explicit 0 stays 0. `sidecarOf` falls back to the same
 * 120, and the two must agree for its events to line up with these posts.
 */
const defaultLagMs = 120;
/** The game speaks up now and then without a change. */
const heartbeatTicks = 10 * tickrate;

/**
 * The keys are the reasons a `roundEnd` action can carry; `endRound` looks the words up for
 * `round_wins`.
 */
const winWords = {
  bomb_exploded: 't_win_bomb',
  bomb_defused: 'ct_win_defuse',
  ct_win: 'ct_win_elimination',
  t_win: 't_win_elimination',
  target_saved: 'ct_win_time',
} as const;

/**
 * What the game of one player posts while it plays the match: a change after `everyTicks` at most. `seesAll` adds what
 * only observers are told.
 */
export function postsOf(
  played: PlayedMatch,
  clock: MatchClock,
  you = 0,
  { seesAll = false, everyTicks = tickrate / 4 } = {},
): Post[] {
  const state = new GameState(played, you);
  const posts: Post[] = [];
  // Goes on from sample to sample, so no action is applied twice.
  let next = 0;
  let lastPostTick = -Infinity;
  let lastText = '';
  // `everyTicks` has to be a whole number above 0, because the tracks are indexed by `tick`. An
  // action waits for the next sample: at steps of 16, one at tick 17 shows in the sample of tick
  // 32.
  for (let tick = 0; tick < played.ticks; tick += everyTicks) {
    // Relies on actions sorted by tick: the loop stops at the first one still to come.
    for (; next < played.actions.length && played.actions[next]!.tick <= tick; next++)
      state.apply(played.actions[next]!);
    const payload = state.payload(tick, seesAll);
    // The countdown differs in nearly every sample and would make each one a post, so it is kept
    // out of the comparison; `JSON.stringify` skips undefined keys. The provider is left out for
    // its timestamp and joins further down.
    const text = JSON.stringify({ ...payload, phase_countdowns: undefined });
    // The first sample always passes, as no payload's text is empty.
    if (text === lastText && tick < lastPostTick + heartbeatTicks) continue;
    lastText = text;
    lastPostTick = tick;
    const atMs = wallMsOf(clock, tick) + (clock.lagMs ?? defaultLagMs);
    posts.push({ atMs, payload: { provider: providerOf(played.players[you]!.steamId, atMs), ...payload } });
  }
  return posts;
}

/** Back in the menu, where the game tells no more than who plays. */
export function menuPostOf({ players }: PlayedMatch, atMs: number, you = 0): Post {
  const { name, steamId: steamid } = players[you]!;
  return { atMs, payload: { provider: providerOf(steamid, atMs), player: { steamid, name, activity: 'menu' } } };
}

/**
 * The timestamp is in whole seconds, rounded down: 1999 ms gives 1.
 */
const providerOf = (steamid: string, atMs: number): GamePayload['provider'] => ({
  name: 'Counter-Strike: Global Offensive',
  appid: 730,
  version: 14090,
  steamid,
  timestamp: Math.floor(atMs / 1000),
});

/**
 * A function rather than a constant, so that every player gets counters of their own to be raised
 * in place.
 */
const noStats = () => ({ kills: 0, assists: 0, deaths: 0, mvps: 0, score: 0 });
const noRoundStats = () => ({ round_kills: 0, round_killhs: 0, round_totaldmg: 0 });

/** What a game knows of the match as it goes on. */
class GameState {
  private readonly played: PlayedMatch;
  private readonly you: number;
  /**
   * Begins with the knife round's sides and changes with `switchSides` actions.
   */
  private readonly sides: Side[];
  private readonly stats;
  private readonly roundStats;
  private readonly weapons: (ItemName | undefined)[];
  /**
   * The tick at which sight returns, per player; -Infinity for those never blinded.
   */
  private readonly flashedUntil: number[];
  private readonly score: Record<Side, number> = { CT: 0, T: 0 };
  private readonly losses: Record<Side, number> = { CT: 0, T: 0 };
  /**
   * The key is the number of rounds played once that round was won, the knife round included until
   * a restart clears it.
   */
  private wins: Record<string, string> = {};
  private round: GamePayload['round'] & object = { phase: 'live' };
  private phase: 'warmup' | 'live' = 'warmup';
  private bomb: GamePayload['bomb'];
  /**
   * Keeps the end as a tick, from which `payload` works out the seconds left.
   */
  private countdown = { phase: 'warmup', endTick: 0 };

  constructor(played: PlayedMatch, you: number) {
    this.played = played;
    this.you = you;
    this.sides = played.players.map(({ knifeSide }) => knifeSide);
    this.stats = played.players.map(noStats);
    this.roundStats = played.players.map(noRoundStats);
    this.weapons = played.players.map(() => undefined);
    this.flashedUntil = played.players.map(() => -Infinity);
  }

  /**
   * Has to be called in order of tick, since later actions build on what earlier ones left. Kinds
   * without a branch change nothing here.
   */
  apply(action: MatchAction) {
    const { tick } = action;
    if (action.kind === 'roundStart') {
      this.phase = 'live';
      this.round = { phase: 'freezetime' };
      this.bomb = { state: 'carried' };
      // The action's tick must equal a round's `startTick` exactly, or there is no freeze time to
      // count down.
      const round = this.played.rounds.find(({ startTick }) => startTick === tick);
      this.countdown = { phase: 'freezetime', endTick: round!.freezeEndTick };
      // Zeroes the existing objects in place. Match stats, score and losses go on into the new
      // round.
      for (const stats of this.roundStats) Object.assign(stats, noRoundStats());
    } else if (action.kind === 'live') {
      this.round = { phase: 'live' };
      this.countdown = { phase: 'live', endTick: tick + roundSeconds * tickrate };
    } else if (action.kind === 'roundEnd') this.endRound(action.reason, tick);
    else if (action.kind === 'restart') {
      Object.assign(this.score, { CT: 0, T: 0 });
      this.wins = {};
      for (const stats of this.stats) Object.assign(stats, noStats());
    } else if (action.kind === 'restore') {
      Object.assign(this.score, action.score);
      // The restored score tells how many rounds count: going back to 3:2 keeps the wins 1 to 5
      // and drops later ones.
      const played = action.score.CT + action.score.T;
      this.wins = Object.fromEntries(Object.entries(this.wins).filter(([round]) => Number(round) <= played));
    } else if (action.kind === 'switchSides') this.switchSides();
    else if (action.kind === 'hold') this.weapons[action.player] = action.item.name;
    else if (action.kind === 'hurt') this.hurt(action);
    else if (action.kind === 'blind') this.flashedUntil[action.victim] = tick + action.seconds * tickrate;
    else if (action.kind === 'planted') {
      this.bombIs('planted');
      // The bomb's time takes the place of the round's, which no longer decides the end.
      this.countdown = { phase: 'bomb', endTick: tick + bombSeconds * tickrate };
    } else if (action.kind === 'defused' || action.kind === 'exploded') this.bombIs(action.kind);
    else if ((action.kind === 'drop' || action.kind === 'pickUp') && action.item.name === 'c4') {
      this.bomb = { state: action.kind === 'drop' ? 'dropped' : 'carried' };
    }
  }

  payload(tick: number, seesAll: boolean): Omit<GamePayload, 'provider'> {
    const { played, score, losses, wins, round, countdown } = this;
    const team = (side: Side) => ({
      score: score[side],
      consecutive_round_losses: losses[side],
      timeouts_remaining: 3,
      matches_won_this_series: 0,
    });
    // The watched player can be another than `you`. The provider goes on naming `you`, while the
    // player block describes the one watched.
    const watched = watchedAt(played, tick, this.you);
    // `map.round` is the sum of the scores, so it goes up when a round ends and not when the next
    // begins.
    return {
      map: {
        mode: 'competitive',
        name: played.map.name,
        phase: this.phase,
        round: score.CT + score.T,
        team_ct: team('CT'),
        team_t: team('T'),
        num_matches_to_win_series: 0,
        ...(Object.keys(wins).length > 0 && { round_wins: { ...wins } }),
      },
      round: { ...round },
      player: { steamid: played.players[watched]!.steamId, activity: 'playing', ...this.seen(watched, tick) },
      ...(seesAll && {
        allplayers: Object.fromEntries(played.players.map(({ steamId }, i) => [steamId, this.seen(i, tick)])),
        bomb: this.bomb,
        phase_countdowns: {
          phase: countdown.phase,
          phase_ends_in: Math.max(0, (countdown.endTick - tick) / tickrate).toFixed(1),
        },
      }),
    };
  }

  /**
   * Serves both the watched player and the observers' list. The stats are spread into new objects
   * because `hurt` raises them in place and would otherwise alter earlier posts.
   */
  private seen(player: number, tick: number): SeenPlayer {
    const { tracks, players } = this.played;
    const track = tracks[player]!;
    // Before the first `hold` a player has the knife out. Later the last item held stays until
    // another `hold`.
    const weapon = this.weapons[player] ?? 'knife';
    return {
      name: players[player]!.name,
      observer_slot: player,
      team: this.sides[player]!,
      state: {
        health: track.health[tick]!,
        armor: track.armor[tick]!,
        helmet: track.helmet[tick] === 1,
        flashed: tick < this.flashedUntil[player]! ? 255 : 0,
        smoked: 0,
        burning: 0,
        money: track.money[tick]!,
        ...this.roundStats[player]!,
        equip_value: 0,
      },
      match_stats: { ...this.stats[player]! },
      weapons: {
        weapon_0: {
          name: `weapon_${weapon}`,
          paintkit: 'default',
          type: isGun(weapon) ? 'Rifle' : 'Knife',
          state: 'active',
        },
      },
    };
  }

  /**
   * The score has to go up first, because its sum is the key of the win: a CT win at 3:2 makes it
   * 4:2 and is stored under 6.
   */
  private endRound(reason: keyof typeof winWords, tick: number) {
    const winner = winnerOf(reason);
    const loser = winner === 'CT' ? 'T' : 'CT';
    this.score[winner]++;
    this.losses[winner] = 0;
    this.losses[loser]++;
    this.wins = { ...this.wins, [this.score.CT + this.score.T]: winWords[reason] };
    // Spreading the old round keeps its `bomb` entry, so a round won by the bomb still says so
    // when it is over.
    this.round = { ...this.round, phase: 'over', win_team: winner };
    this.countdown = { phase: 'over', endTick: tick + 7 * tickrate };
  }

  private switchSides() {
    for (const [i, side] of this.sides.entries()) this.sides[i] = side === 'CT' ? 'T' : 'CT';
    // The new object is complete before anything is assigned, so no score is lost in the swap: 8:4
    // becomes 4:8.
    Object.assign(this.score, { CT: this.score.T, T: this.score.CT });
    Object.assign(this.losses, { CT: 0, T: 0 });
  }

  /**
   * Damage counts even without a death. Death and assist are booked before the side check, so
   * falling to a teammate, to oneself or to nobody costs a death but brings no kill.
   */
  private hurt({ attacker, victim, damage, healthAfter, hitgroup, assister }: MatchAction & { kind: 'hurt' }) {
    if (attacker !== null) this.roundStats[attacker]!.round_totaldmg += damage;
    if (healthAfter > 0) return;
    this.stats[victim]!.deaths++;
    if (assister !== null) this.stats[assister]!.assists++;
    if (attacker === null || this.sides[attacker] === this.sides[victim]) return;
    this.stats[attacker]!.kills++;
    this.stats[attacker]!.score += 2;
    this.roundStats[attacker]!.round_kills++;
    if (hitgroup === 1) this.roundStats[attacker]!.round_killhs++;
  }

  /**
   * Observers read the state from `bomb`, players from the round. Carrying and dropping change
   * just the former, as players aren't told of them.
   */
  private bombIs(state: 'planted' | 'defused' | 'exploded') {
    this.bomb = { state };
    this.round = { ...this.round, bomb: state };
  }
}
