/*
 * Feeds posts to LiveEvents and compares the events that come out, written as short lines. Whole
 * matches come from MatchScript, which keeps its own clock; single odd posts are built by livePost
 * from a default and a few changes. Both go through readGamePost first, as raw payloads. Events
 * land in the game state and in a plain object that takes the place of the events file, and the
 * tests read both.
 */
import { expect, test } from 'vitest';
import type { GamePayload } from '../../../../../test/pretend/game-payload.ts';
import { MatchScript } from '../../../../../test/pretend/match-script.ts';
import type { MatchEvent } from '../../../../shared/records/match-event.ts';
import type { Sidecar } from '../../../../shared/records/sidecar.ts';
import { createAppEvents } from '../../../app-events.ts';
import { GameStateStore } from '../../game/game-state-store.ts';
import { readGamePost } from '../detection/game-post.ts';
import { LiveEvents } from './live-events.ts';

function setUp() {
  const gameState = new GameStateStore({ appEvents: createAppEvents() });
  const stored: Sidecar = { events: [] };
  const lines: string[] = [];
  const live = new LiveEvents({
    gameState,
    eventsFile: {
      // Appends events and merges changes as EventsFile does, but at once and in memory. The
      // standing, its third argument, is left out.
      add(events, changes) {
        stored.events.push(...events);
        Object.assign(stored, changes);
      },
    },
    log: { debug() {}, info: (line) => lines.push(line), warn() {}, error: (line) => lines.push(line) },
  });
  const see = (payload: unknown, atMs: number) => {
    // The copy keeps the payloads of a script as they were, whatever is done to the post; some
    // tests use them a second time.
    const post = readGamePost(structuredClone(payload));
    if (post) live.see(post, atMs);
  };
  // The script carries the time of each post, so a whole match is played without waiting.
  const play = ({ posts }: MatchScript) => posts.forEach(({ payload, atMs }) => see(payload, atMs));
  return { live, gameState, stored, lines, see, play };
}

const startMs = 1_000_000;
/** As a player gets it: nothing about the others, the bomb or the countdown. */
const ownView = (options = {}) => new MatchScript({ startMs, seesAll: false, ...options });

/** Second, round and what happened, such as `10 r1 kill ak47 1`. */
const told = (events: readonly MatchEvent[]) =>
  events.map(({ timestamp, round, type, ...details }) => {
    // The words follow the order in which the event's fields were set: a kill reads weapon,
    // headshot, count. Reordering fields in the code that builds events therefore changes these
    // lines. False and 0 stay as words; undefined and empty text drop out.
    const words = Object.values({ ...details, roundTimeSeconds: undefined, playerName: undefined }).filter(
      (word) => word !== undefined && word !== '',
    );
    return [(timestamp - startMs) / 1000, `r${round}`, type, ...words].join(' ');
  });

/**
 * What a script gives that starts with 15 seconds of freeze time on the CT side.
 */
const firstRound = ['0 r1 roundStart CT 0 0', '15 r1 freezetimeEnd 200'];

// Times are seconds since startMs. A death moves the script's clock on by 3 s, so a death at 20 s
// and a wait of 5 put the round's end at 28 s. In the assist case 60 damage without a kill reaches
// the 41 needed for one damage assist, so the second assist isn't a flash. The repeated steps of
// the observed bomb give one event each, because a state that equals the one before is no news.
test.each<{ name: string; match: MatchScript; expected: string[] }>([
  {
    name: 'a round won',
    match: ownView().freezeTime().wait(15).live().wait(40).roundEnd('CT').wait(7).freezeTime(),
    expected: [...firstRound, '55 r1 roundEnd CT ct_win_elimination 1 0', '62 r2 roundStart CT 1 0'],
  },
  {
    name: 'kills, each beyond the first a multi-kill',
    match: ownView().freezeTime().wait(15).live().wait(5).kill('Ana').wait(1).kill('Bo', 'awp', { headshot: true }),
    expected: [
      ...firstRound,
      '20 r1 kill weapon_ak47 false 1',
      '21 r1 kill weapon_awp true 2',
      '21 r1 multiKill 2 weapon_awp',
    ],
  },
  {
    name: 'a death, and nothing of the team mate watched after it',
    match: ownView().freezeTime().wait(15).live().wait(5).death('Ana').wait(5).roundEnd('T').wait(7).freezeTime(),
    expected: [...firstRound, '20 r1 death', '28 r1 roundEnd T t_win_elimination 0 1', '35 r2 roundStart CT 0 1'],
  },
  {
    name: 'assists: for too little damage only a flash remains',
    match: ownView().freezeTime().wait(15).live().wait(5).assist().your({ round_totaldmg: 60 }).wait(5).assist(),
    expected: [...firstRound, '20 r1 assist true', '25 r1 assist false'],
  },
  {
    name: 'the bomb, as players hear of it',
    match: ownView().freezeTime().wait(15).live().wait(30).plant().wait(20).defuse().roundEnd('CT'),
    expected: [...firstRound, '45 r1 bombPlant', '65 r1 bombDefuse', '65 r1 roundEnd CT ct_win_defuse 1 0'],
  },
  {
    name: 'the bomb, as observers see it',
    match: new MatchScript({ startMs, side: 'T' })
      .freezeTime()
      .wait(15)
      .live()
      .dropBomb()
      .dropBomb()
      .pickUpBomb()
      .plant()
      .plant()
      .explode(),
    expected: [
      '0 r1 roundStart T 0 0',
      '15 r1 freezetimeEnd 200',
      '15 r1 bombDrop',
      '15 r1 bombPickup',
      '15 r1 bombPlant',
      '15 r1 bombExplode',
    ],
  },
  {
    name: 'a clutch won',
    match: lastManStanding().kill('Ana').roundEnd('CT'),
    expected: [
      ...firstRound,
      '15 r1 clutchStart 5 5',
      '15 r1 kill weapon_ak47 false 1',
      '15 r1 roundEnd CT ct_win_elimination 1 0',
      '15 r1 clutchWin 5',
    ],
  },
  {
    name: 'a clutch lost',
    match: lastManStanding().death('Ana').roundEnd('T'),
    expected: [
      ...firstRound,
      '15 r1 clutchStart 5 5',
      '15 r1 death',
      '18 r1 roundEnd T t_win_elimination 0 1',
      '18 r1 clutchLoss 5',
    ],
  },
  {
    name: 'a time-out, as observers see it',
    match: new MatchScript({ startMs }).freezeTime().timeout('T').timeout('T').wait(30).freezeTime(),
    expected: ['0 r1 roundStart CT 0 0', '0 r1 timeout T'],
  },
  {
    name: 'half-time: the sides change, and the score with them',
    match: ownView().freezeTime().wait(15).live().roundEnd('CT').halfTime().wait(15).freezeTime(),
    expected: [...firstRound, '15 r1 roundEnd CT ct_win_elimination 1 0', '30 r2 roundStart T 0 1'],
  },
  {
    name: 'a knife round, then the match',
    match: ownView().warmup().freezeTime().wait(15).live().wait(20).roundEnd('T').wait(5).restart(),
    expected: [...firstRound, '35 r1 roundEnd T t_win_elimination 0 1', '40 r1 roundStart CT 0 0'],
  },
  {
    name: 'a round that is broken off and played again',
    match: ownView().freezeTime().wait(15).live().wait(5).kill('Ana').wait(5).freezeTime().wait(15).live(),
    expected: [...firstRound, '20 r1 kill weapon_ak47 false 1', '25 r1 roundStart CT 0 0', '40 r1 freezetimeEnd 200'],
  },
  {
    name: 'nothing of a warm-up',
    match: ownView().warmup().kill('Ana').death('Bo').menu(),
    expected: [],
  },
])('$name', ({ match, expected }) => {
  const { stored, play, gameState, lines } = setUp();
  play(match);
  expect(told(stored.events)).toEqual(expected);
  // The game state and the file have to hold the same events in the same order.
  expect(gameState.getState().gameEvents).toEqual(stored.events);
  // Right events aren't enough: a kept line that speaks of a failure fails the case as well.
  expect(lines.filter((line) => line.includes('failed'))).toEqual([]);
});

/**
 * A declaration, not a constant, because the table above calls it before this line is reached. The
 * script shows all players, which a clutch needs; four of five friends fall, and the five enemies
 * make the clutch size 5.
 */
function lastManStanding() {
  const match = new MatchScript({ startMs }).freezeTime().wait(15).live();
  for (let i = 0; i < 4; i++) match.loses('friend');
  return match;
}

/** A live post as the game really sends it to a player. */
type Changes = {
  provider?: object;
  round?: object;
  map?: object;
  player?: object;
  /**
   * Merged into the default state. A state given inside player would replace it whole, since
   * player is spread last.
   */
  state?: object;
  weapons?: Record<string, object>;
};
/**
 * Changes are merged one level deep: a new team_t replaces the whole team, and a given provider
 * replaces the default, so an empty one leaves no steamid. Provider and player share the id '1'
 * unless changed, which means the player is seen and not a team mate. The map counts finished
 * rounds: 3 while live is round 4, and 4 once the round is over is still round 4.
 */
const livePost = ({ provider = { steamid: '1' }, round, map, player, state, weapons }: Changes = {}) => ({
  provider,
  map: {
    mode: 'competitive',
    name: 'de_nuke',
    phase: 'live',
    round: 3,
    team_ct: { score: 1 },
    team_t: { score: 2 },
    ...map,
  },
  round: { phase: 'live', ...round },
  player: {
    steamid: '1',
    name: 'Zoë',
    team: 'T',
    activity: 'playing',
    match_stats: { kills: 5, assists: 1, deaths: 2 },
    state: { health: 100, round_kills: 0, round_killhs: 0, money: 800, ...state },
    weapons,
    ...player,
  },
});

/**
 * Weapons to be spread and altered in the cases below. The clip matters: a drop from 30 to 29
 * between two posts is what counts as a shot.
 */
const rifle = { name: 'weapon_ak47', type: 'Rifle', state: 'active', ammo_clip: 30 };
const knife = { name: 'weapon_knife', type: 'Knife', state: 'holstered' };
const fireBomb = { name: 'weapon_molotov', type: 'Grenade', state: 'holstered' };
const bomb = { name: 'weapon_c4', type: 'C4', state: 'holstered' };
/**
 * Spread after a weapon, these two decide what is in the player's hands; whatever has a state
 * other than holstered counts as held.
 */
const held = { state: 'active' };
const away = { state: 'holstered' };

// The first post of a case mostly sets what the next is compared with: two kills or a planted bomb
// found there give no event. The shot seen at 1 s explains the kill at 1.5 s, as 500 ms are within
// the 1000 allowed, although the knife is out by then. The molotov gone at 1 s still explains a
// kill at 7 s, 6 of its 10 seconds later. The bomb has left the player's hands at 4.2 s and is
// reported planted at 4.9 s, within the 2 seconds that make the player its planter.
test.each<{ name: string; posts: [second: number, changes: Changes][]; expected: string[] }>([
  {
    name: 'what an app that comes late has missed is no event',
    posts: [
      [0, { round: { bomb: 'planted' }, state: { round_kills: 2, health: 0 } }],
      [5, { round: { phase: 'over', bomb: 'exploded', win_team: 'T' }, map: { round: 4, team_t: { score: 3 } } }],
    ],
    expected: ['5 r4 roundEnd T 1 3', '5 r4 bombExplode'],
  },
  {
    name: 'two kills in one post',
    posts: [
      [0, {}],
      [1, { state: { round_kills: 2, round_killhs: 1 } }],
    ],
    expected: ['1 r4 kill unknown true 1', '1 r4 kill unknown false 2', '1 r4 multiKill 2 unknown'],
  },
  {
    name: 'kills of the last round that linger in the first post of the next',
    posts: [
      [0, { state: { round_kills: 2 } }],
      [1, { map: { round: 4 }, round: { phase: 'freezetime' }, state: { round_kills: 2 } }],
      [2, { map: { round: 4 }, round: { phase: 'freezetime' } }],
    ],
    expected: ['1 r5 roundStart T 1 2'],
  },
  {
    name: 'a death whose own post got lost',
    posts: [
      [0, {}],
      [1, { player: { steamid: '2' }, state: { round_kills: 3 } }],
      [2, { player: { steamid: '3' }, state: { round_kills: 4 } }],
    ],
    expected: ['1 r4 death'],
  },
  {
    name: 'a gun that was put away right after its shot',
    posts: [
      [0, { weapons: { a: rifle, b: knife } }],
      [1, { weapons: { a: { ...rifle, ammo_clip: 29 }, b: knife } }],
      [
        1.5,
        { weapons: { a: { ...rifle, ammo_clip: 29, ...away }, b: { ...knife, ...held } }, state: { round_kills: 1 } },
      ],
    ],
    expected: ['1.5 r4 kill weapon_ak47 false 1'],
  },
  {
    name: 'a fire that burns on behind its thrower',
    posts: [
      [0, { weapons: { a: rifle, b: fireBomb } }],
      [1, { weapons: { a: rifle } }],
      [7, { weapons: { a: rifle }, state: { round_kills: 1 } }],
    ],
    expected: ['7 r4 kill weapon_molotov false 1'],
  },
  {
    name: 'the player plants',
    posts: [
      [0, { weapons: { a: rifle, b: bomb } }],
      [1, { weapons: { a: { ...rifle, ...away }, b: { ...bomb, ...held } } }],
      [4.2, { weapons: { a: rifle } }],
      [4.9, { weapons: { a: rifle }, round: { bomb: 'planted' } }],
    ],
    expected: ['4.9 r4 bombPlant by Zoë'],
  },
  {
    name: 'posts that say nothing of the round, or whose game it is',
    posts: [
      [0, {}],
      [1, { round: { phase: 'over', win_team: 'T' }, map: { round: 4, team_t: { score: 3 } } }],
      [2, { round: { phase: undefined }, map: { round: 4, team_t: { score: 3 } } }],
      [3, { round: { phase: 'over', win_team: 'T' }, map: { round: 4, team_t: { score: 3 } } }],
      [4, { round: { phase: 'freezetime' }, map: { round: 4, team_t: { score: 3 } } }],
      [5, { round: { phase: undefined }, map: { round: 4, team_t: { score: 3 } } }],
      [6, { round: { phase: 'freezetime' }, map: { round: 4, team_t: { score: 3 } } }],
      [7, { provider: {}, map: { round: 4, team_t: { score: 3 } } }],
    ],
    expected: ['1 r4 roundEnd T 1 3', '4 r5 roundStart T 1 3', '7 r5 freezetimeEnd'],
  },
  {
    name: 'the score that comes a post after the end of the round',
    posts: [
      [0, {}],
      [1, { round: { phase: 'over', win_team: 'CT' } }],
      [2, { round: { phase: 'over', win_team: 'CT' }, map: { round: 4, team_ct: { score: 2 } } }],
    ],
    expected: ['1 r4 roundEnd CT 2 2'],
  },
  {
    name: 'a time-out: one less is left',
    posts: [
      [0, { map: { team_ct: { timeouts_remaining: 3 }, team_t: { timeouts_remaining: 2 } } }],
      [1, { map: { team_ct: { timeouts_remaining: 2 }, team_t: { timeouts_remaining: 2 } } }],
    ],
    expected: ['1 r4 timeout CT'],
  },
  {
    name: 'time-outs that changed places at half-time',
    posts: [
      [0, { map: { phase: 'intermission', team_ct: { timeouts_remaining: 3 }, team_t: { timeouts_remaining: 2 } } }],
      [1, { map: { team_ct: { timeouts_remaining: 2 }, team_t: { timeouts_remaining: 3 } } }],
    ],
    expected: [],
  },
])('$name', ({ posts, expected }) => {
  const { stored, see } = setUp();
  for (const [second, changes] of posts) see(livePost(changes), startMs + second * 1000);
  // told() leaves out player names, so the planter is put back here, the one name these cases
  // check.
  const withPlanter = stored.events.map((event) =>
    event.type === 'bombPlant' && event.playerName ? `${told([event])[0]} by ${event.playerName}` : told([event])[0],
  );
  expect(withPlanter).toEqual(expected);
});

test('the score, the side and the player are known at any time', () => {
  const { gameState, stored, play, lines } = setUp();
  play(ownView().freezeTime().wait(15).live().wait(40).roundEnd('CT'));
  expect(gameState.getState()).toMatchObject({ ctScore: 1, tScore: 0, playerTeam: 'CT' });
  expect(stored.matchContext).toEqual({ povPlayerSteamId: '76561197961265729', povPlayerName: 'Zoë' });
  // A second script on the same LiveEvents: its map has no finished rounds, where the one before
  // had one, and that drop is taken for a restart.
  play(ownView().restart());
  expect(gameState.getState()).toMatchObject({ ctScore: 0, tScore: 0 });
  // The whole list is compared, so the second script, which shows the same player, must not log
  // the match context again.
  expect(lines).toEqual([
    'Match context saved: POV player is Zoë (76561197961265729)',
    'Match restart detected (round 1 -> 0); treating the completed rounds as pre-match',
  ]);
});

test('a count beyond all reason makes no events', () => {
  const { play, see, stored } = setUp();
  const match = ownView().freezeTime().wait(15).live();
  play(match);
  // The last post of the script is sent again with only its counters changed, so new events could
  // come from nothing else.
  const { payload } = match.posts.at(-1)!;
  const { player } = payload;
  const state = { ...player.state, round_kills: 1e6 };
  // combatEvents loops once for each kill and assist it counts, so taking these numbers at their
  // word would mean a million events of each kind.
  see({ ...payload, player: { ...player, state, match_stats: { ...player.match_stats, assists: 1e6 } } }, match.nowMs);
  expect(stored.events).toHaveLength(firstRound.length);
});

test('events tell how long the round had run, without its freeze time', () => {
  const { stored, play } = setUp();
  play(new MatchScript({ startMs }).freezeTime().wait(15).live().wait(20).plant().wait(5).kill('Ana'));
  // Round start and freeze time's end are both 0. The plant comes 35 s after the start and the
  // kill at 40 s; less 15 s of freeze time that makes 20 and 25.
  expect(stored.events.map(({ roundTimeSeconds }) => roundTimeSeconds)).toEqual([0, 0, 20, 25]);
  expect(stored.roundCalibration).toEqual({
    1: { absoluteTimestamp: startMs, phaseEndsInAtStart: 15, videoTimeSeconds: 0 },
  });
});

test('a new run of the app goes on where the last one was killed', () => {
  const match = ownView().freezeTime().wait(15).live().wait(5).kill('Ana');
  const before = setUp();
  before.play(match);
  const { live, stored, see } = setUp();
  // Has to come before the first post, so that round 1 is known to have begun and isn't announced
  // again.
  live.resume(before.stored);
  // The second run gets just the end of the script. Ana's kill went to the first run, so Bo's is
  // told as the second of the round, with its multi-kill.
  const later = match.wait(10).kill('Bo').wait(5).roundEnd('CT').posts.slice(-3);
  for (const { payload, atMs } of later) see(payload satisfies GamePayload, atMs);
  // This list belongs to the second run alone, so a repeated round start or first kill would show
  // up here.
  expect(told(stored.events)).toEqual([
    '30 r1 kill weapon_ak47 false 2',
    '30 r1 multiKill 2 weapon_ak47',
    '35 r1 roundEnd CT ct_win_elimination 1 0',
  ]);
});
