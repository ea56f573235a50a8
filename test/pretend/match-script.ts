/*
 * Plays a match as a chain of steps and records what the game would post after them. The steps
 * change one shared state of match, round, bomb, players and countdown, and `post` stores a copy
 * of it under the current time. Time moves by `wait`, which posts nothing itself, and by the three
 * seconds inside `death`. Notable steps also leave a moment for the timeline. Order matters: a
 * round can end only once a match has begun, which `freezeTime` or `warmup` does.
 */
import type { GamePayload, PlayerState, SeenPlayer, Side } from './game-payload.ts';
import type { TimelineEntry } from './timeline.ts';

/**
 * `atMs` is wall time in milliseconds; the payload's own timestamp has whole seconds.
 */
export type Post = { atMs: number; payload: GamePayload };

type Options = {
  /** Wall clock of the first post. */
  startMs: number;
  map?: string;
  /** The game's own word: `competitive`, `scrimcomp2v2` (wingman), `casual`… */
  mode?: string;
  you?: { steamId: string; name: string };
  side?: Side;
  /** False leaves out what the game tells only observers: all players, the bomb, the countdown. */
  seesAll?: boolean;
};

const other = (side: Side): Side => (side === 'CT' ? 'T' : 'CT');
/**
 * How long the countdown of each phase runs, in seconds. The keys are also the phase names that
 * are posted.
 */
const secondsOf = { warmup: 60, freezetime: 15, live: 115, bomb: 40, over: 5, timeout_ct: 30, timeout_t: 30 };
type Countdown = keyof typeof secondsOf;

/**
 * A match, told step by step; each step is a post of the game:
 * `new MatchScript({ startMs }).freezeTime().wait(15).live().wait(8).kill('Ana', 'ak47').wait(4).roundEnd('CT')`
 */
export class MatchScript {
  readonly posts: Post[] = [];
  /** What Steam's timeline keeps of the same match. */
  readonly moments: (TimelineEntry & { atMs: number })[] = [];
  readonly map: string;
  readonly mode: string;
  readonly you: { steamId: string; name: string };
  nowMs: number;
  private readonly seesAll: boolean;
  /**
   * Keeps its order: you, your friends, then the enemies. Whoever must fall, or be watched after
   * your death, is the first one alive in it.
   */
  private readonly players = new Map<string, SeenPlayer>();
  /**
   * Undefined outside a match; a post then shows the menu.
   */
  private match: GamePayload['map'];
  private round: GamePayload['round'];
  private bomb: GamePayload['bomb'];
  /**
   * Holds the end and not the time left, so `wait` need not touch it.
   */
  private countdown: { phase: Countdown; endMs: number } | undefined;
  /**
   * Steam id of the player whose eyes the game shows: you, or a team mate after your death.
   */
  private watched: string;

  constructor({ startMs, map = 'de_mirage', mode = 'competitive', you, side = 'CT', seesAll = true }: Options) {
    this.nowMs = startMs;
    this.map = map;
    this.mode = mode;
    this.you = you ?? { steamId: '76561197961265729', name: 'Zoë' };
    this.seesAll = seesAll;
    this.watched = this.you.steamId;
    const teamSize = mode === 'scrimcomp2v2' ? 2 : 5;
    for (let i = 0; i < teamSize * 2; i++) {
      // Such ids are too large for a number to hold exactly, hence the BigInt.
      const steamId = i === 0 ? this.you.steamId : String(76561197961300000n + BigInt(i));
      // With five a side, 1 to 4 become Friend 1 to 4, and 5 to 9 become Enemy 1 to 5.
      const name = i === 0 ? this.you.name : i < teamSize ? `Friend ${i}` : `Enemy ${i - teamSize + 1}`;
      this.players.set(steamId, newPlayer(name, i, i < teamSize ? side : other(side)));
    }
  }

  /** Lets time pass; the countdown runs with it. */
  wait(seconds: number) {
    this.nowMs += seconds * 1000;
    return this;
  }

  menu() {
    // The players stay as they are, with their sides and match stats.
    this.match = this.round = this.bomb = this.countdown = undefined;
    return this.post();
  }

  warmup() {
    this.startMap('warmup');
    this.round = { phase: 'live' };
    return this.count('warmup').post();
  }

  /** A new round, everyone alive; the first one starts the match. */
  freezeTime() {
    // Must come before the next check: swapping sets the phase back to `live`, so the score
    // survives half time. From warmup, a finished match or none, a new match starts at 0-0.
    if (this.match?.phase === 'intermission') this.swapSides();
    if (this.match?.phase !== 'live') this.startMap('live');
    this.watched = this.you.steamId;
    for (const { state } of this.players.values()) {
      // Money, weapons and match stats carry over from round to round.
      Object.assign(state, { health: 100, armor: 100, round_kills: 0, round_killhs: 0, round_totaldmg: 0 });
    }
    this.round = { phase: 'freezetime' };
    this.bomb = { state: 'carried' };
    // `round` counts finished rounds, so 0 gives "Start of round 1".
    this.moment({ title: `Start of round ${(this.match?.round ?? 0) + 1}`, icon: 'steam_flag' });
    return this.count('freezetime').post();
  }

  live() {
    // A fresh object, so neither a winner nor a bomb state of the round before is left in it.
    this.round = { phase: 'live' };
    return this.count('live').post();
  }

  kill(victim: string, weapon = 'ak47', { headshot = false } = {}) {
    const you = this.player(this.you.steamId);
    you.match_stats.kills++;
    you.state.round_kills++;
    // A kill counts as a full 100 of damage.
    you.state.round_totaldmg += 100;
    if (headshot) you.state.round_killhs++;
    you.weapons = { weapon_0: { name: `weapon_${weapon}`, paintkit: 'default', type: 'Rifle', state: 'active' } };
    // The victim's name goes to the timeline alone; the enemy who falls is the first one alive,
    // whatever he is called.
    this.fall(other(you.team));
    this.moment({
      title: `You killed ${victim}`,
      description: `with the ${weapon}`,
      icon: headshot ? 'headshot' : 'steam_combat',
    });
    return this.post();
  }

  assist(killer = 'Friend 1') {
    const you = this.player(this.you.steamId);
    you.match_stats.assists++;
    this.fall(other(you.team));
    this.moment({ title: `You assisted ${killer}`, icon: 'steam_combat' });
    return this.post();
  }

  /** You fall. The next post shows the game through the eyes of a team mate who still lives. */
  death(killer: string) {
    const you = this.player(this.you.steamId);
    // Set before the search below, which would otherwise find you as the living mate.
    you.state.health = 0;
    you.match_stats.deaths++;
    this.moment({ title: `You were killed by ${killer}`, icon: 'steam_death' });
    // This post still shows you, with no health left; the one three seconds later shows the mate.
    // If none lives, the view stays with you.
    this.post();
    const mate = Array.from(this.players).find(([, { team, state }]) => team === you.team && state.health > 0);
    if (mate) this.watched = mate[0];
    return this.wait(3).post();
  }

  /** Somebody else falls: a friend or an enemy. */
  loses(who: 'friend' | 'enemy') {
    const { team } = this.player(this.you.steamId);
    // You are left out, so that a friend's fall cannot be yours.
    this.fall(who === 'friend' ? team : other(team), this.you.steamId);
    return this.post();
  }

  dropBomb() {
    this.bomb = { state: 'dropped' };
    return this.post();
  }

  pickUpBomb() {
    this.bomb = { state: 'carried' };
    return this.post();
  }

  plant() {
    this.moment({ title: 'Bomb planted', icon: 'steam_explosion' });
    // The countdown starts first, so the post about the plant already carries its 40 seconds.
    return this.count('bomb').bombIs('planted');
  }

  /** The bomb decides the round: end it with `roundEnd`. */
  defuse() {
    this.moment({ title: 'Bomb defused', icon: 'steam_defuse' });
    return this.bombIs('defused');
  }

  explode() {
    this.moment({ title: 'The bomb exploded', icon: 'steam_explosion' });
    return this.bombIs('exploded');
  }

  timeout(side: Side) {
    // Changes the countdown alone; the round keeps its phase.
    return this.count(side === 'CT' ? 'timeout_ct' : 'timeout_t').post();
  }

  roundEnd(winner: Side) {
    const { match } = this;
    if (!match) throw new Error('A round ends only in a match');
    // Raised before the result is filed, so the first round is stored under 1.
    match.round++;
    match[winner === 'CT' ? 'team_ct' : 'team_t'].score++;
    // A bomb that is merely planted, or none, makes it an elimination. CT winning after a defuse
    // gives `ct_win_defuse`.
    const how = { defused: 'defuse', exploded: 'bomb' }[this.round?.bomb as string] ?? 'elimination';
    match.round_wins = { ...match.round_wins, [match.round]: `${winner.toLowerCase()}_win_${how}` };
    // Spread, so that the bomb's state stays visible after the round.
    this.round = { ...this.round, phase: 'over', win_team: winner };
    return this.count('over').post();
  }

  /** The sides change when the next round begins. */
  halfTime() {
    // `freezeTime` reads this phase and swaps the sides.
    if (this.match) this.match.phase = 'intermission';
    return this.post();
  }

  gameOver() {
    if (this.match) this.match.phase = 'gameover';
    return this.post();
  }

  /** Back to the first round and 0-0, as after a knife round. */
  restart() {
    // With no match, `freezeTime` starts a new one. Sides and the players' match stats are kept.
    this.match = undefined;
    return this.freezeTime();
  }

  /** Your own state, such as `{ money: 60000 }` on a practice server. */
  your(state: Partial<PlayerState>) {
    // Lasts until something overwrites it: the next `freezeTime` resets health, armor and the
    // round's counters, but not money.
    Object.assign(this.player(this.you.steamId).state, state);
    return this.post();
  }

  private player(steamId: string) {
    // The cast holds because callers pass your id or the watched one, both keys of the map.
    return this.players.get(steamId) as SeenPlayer;
  }

  private startMap(phase: 'warmup' | 'live') {
    const team = { score: 0, consecutive_round_losses: 0, timeouts_remaining: 3, matches_won_this_series: 0 };
    // Two copies, because the scores are raised in place: a shared object would count for both
    // teams.
    const teams = { team_ct: { ...team }, team_t: { ...team } };
    this.match = { mode: this.mode, name: this.map, phase, round: 0, ...teams, num_matches_to_win_series: 0 };
  }

  private swapSides() {
    const { match } = this;
    if (!match) return;
    match.phase = 'live';
    // The scores move with the players: 8-4 for CT becomes 4-8.
    [match.team_ct, match.team_t] = [match.team_t, match.team_ct];
    for (const player of this.players.values()) player.team = other(player.team);
  }

  private fall(side: Side, except?: string) {
    const fallen = Array.from(this.players).find(
      ([id, { team, state }]) => id !== except && team === side && state.health > 0,
    );
    // With nobody left on that side nothing happens, and the step is still posted.
    if (fallen) fallen[1].state.health = 0;
  }

  private bombIs(state: 'planted' | 'defused' | 'exploded') {
    this.bomb = { state };
    // Also noted in the round, where `roundEnd` looks up how it was decided.
    if (this.round) this.round.bomb = state;
    return this.post();
  }

  private count(phase: Countdown) {
    // Seconds to milliseconds: `live` begun at 1000 ends at 116000.
    this.countdown = { phase, endMs: this.nowMs + secondsOf[phase] * 1000 };
    return this;
  }

  private moment(entry: Omit<TimelineEntry, 'type' | 'time'>) {
    // Bears the time of the step, so it has to be called before any waiting.
    this.moments.push({ type: 'event', time: '', ...entry, atMs: this.nowMs });
  }

  private post() {
    const { nowMs, match, round, bomb, countdown, you } = this;
    const payload: GamePayload = {
      provider: {
        name: 'Counter-Strike: Global Offensive',
        appid: 730,
        version: 14090,
        steamid: you.steamId,
        timestamp: Math.floor(nowMs / 1000),
      },
      player: { steamid: you.steamId, name: you.name, activity: 'menu' },
    };
    // Without a match, the post is the menu with your id and name.
    if (match) {
      Object.assign(payload, { map: match, round });
      // Name, team, state and weapons are those of the watched player, while `provider` keeps your
      // id.
      payload.player = { steamid: this.watched, activity: 'playing', ...this.player(this.watched) };
      if (this.seesAll) {
        payload.allplayers = Object.fromEntries(this.players);
        payload.bomb = bomb;
        // Stops at zero when the script waits past the end. Eight seconds into `live`, "107.0" is
        // left.
        const left = Math.max(0, ((countdown?.endMs ?? 0) - nowMs) / 1000);
        if (countdown) payload.phase_countdowns = { phase: countdown.phase, phase_ends_in: left.toFixed(1) };
      }
    }
    // Each post keeps the state as it was.
    this.posts.push({ atMs: nowMs, payload: structuredClone(payload) });
    return this;
  }
}

/**
 * Everyone starts with the same state, a knife and 800 in money; the slot follows the order of
 * joining.
 */
const newPlayer = (name: string, slot: number, team: Side): SeenPlayer => ({
  name,
  observer_slot: slot,
  team,
  state: {
    health: 100,
    armor: 100,
    helmet: true,
    flashed: 0,
    smoked: 0,
    burning: 0,
    money: 800,
    round_kills: 0,
    round_killhs: 0,
    round_totaldmg: 0,
    equip_value: 200,
  },
  match_stats: { kills: 0, assists: 0, deaths: 0, mvps: 0, score: 0 },
  weapons: { weapon_0: { name: 'weapon_knife', paintkit: 'default', type: 'Knife', state: 'active' } },
});
