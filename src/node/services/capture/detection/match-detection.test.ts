/*
 * Plays scripted game posts on fake time through the real detection, state store and live events,
 * and checks which matches get saved, with what times and scores. The events file, the save and
 * the skipped windows are replaced by functions that only record their calls. Most scripts run
 * through play, which moves the clock to the time of each post before handing it over. The later
 * tests start from a record that an earlier run left behind, so there start has to be awaited
 * before the first post.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { MatchScript } from '../../../../../test/pretend/match-script.ts';
import { seededRandom } from '../../../../../test/pretend/random.ts';
import type { GameState } from '../../../../shared/records/game-state.ts';
import type { MatchEvent } from '../../../../shared/records/match-event.ts';
import type { Sidecar } from '../../../../shared/records/sidecar.ts';
import { createAppEvents } from '../../../app-events.ts';
import { GameStateStore } from '../../game/game-state-store.ts';
import { LiveEvents } from '../live-events/live-events.ts';
import type { EndedMatch } from '../save/match-saver.ts';
import type { TimeWindow } from '../session-ignore.ts';
import { unseenEndMs } from '../tuning.ts';
import { readGamePost } from './game-post.ts';
import { MatchDetection } from './match-detection.ts';

const startMs = Date.UTC(2026, 0, 31, 18, 1);

// The wait after the game closes is a timer, and Date.now is the detection's clock: both have to
// move together.
beforeEach(() => void vi.useFakeTimers({ now: startMs }));
afterEach(() => void vi.useRealTimers());

/**
 * What left holds is read only by detection.start(). The default has no metadata, so a start would
 * take up nothing.
 */
function setUp({ left = { events: [] }, ignored = false }: { left?: Sidecar; ignored?: boolean } = {}) {
  const gameState = new GameStateStore({ appEvents: createAppEvents() });
  const lines: string[] = [];
  const log = {
    debug() {},
    info: (line: string) => lines.push(line),
    warn() {},
    error: (line: string) => lines.push(line),
  };
  const saved: EndedMatch[] = [];
  const skipped: TimeWindow[] = [];
  const usage: string[] = [];
  const eventsFile = {
    load: async () => left,
    begin() {},
    add() {},
    takeSnapshot: vi.fn(async () => 'snapshot.json'),
    discard: vi.fn(async () => {}),
  };
  const detection = new MatchDetection({
    gameState,
    sessionIgnore: { allowsMatch: () => !ignored, status: () => ({ state: ignored ? 'ignoring' : 'off' }) },
    liveEvents: new LiveEvents({ gameState, eventsFile, log }),
    eventsFile,
    // Written relative to startMs, so a match that begins with the first post logs "probe from 0".
    matchStarted: (atMs) => lines.push(`probe from ${atMs - startMs}`),
    save: async (match) => void saved.push(match),
    skipWindow: async (window) => void skipped.push(window),
    capture: (event) => usage.push(event),
    now: Date.now,
    log,
  });
  const play = async ({ posts }: MatchScript) => {
    for (const { atMs, payload } of posts) {
      await vi.advanceTimersByTimeAsync(atMs - Date.now());
      // Goes through the real parser, so a script's payload loses whatever the schema doesn't
      // know, as a post of the game would.
      const post = readGamePost(payload);
      if (post) detection.see(post, atMs);
    }
    // Saving goes on after see returns, behind awaited promises. Without this last turn the tests
    // would look at saved too early.
    await vi.advanceTimersByTimeAsync(0);
  };
  // Leaves out the "Match detection state changed" lines and the probe, which would tie the tests
  // to each single post.
  const verdicts = () => lines.filter((line) => /^(?:Game|Not a match|Practice|The match|Going on)/.test(line));
  return { detection, gameState, eventsFile, saved, skipped, usage, lines, play, verdicts };
}

const script = (options = {}) => new MatchScript({ startMs, seesAll: false, ...options });
/**
 * Takes 15 + 70 + 5 = 90 seconds and adds one point for CT. The last wait adds no post, so the
 * clock of a test stands at 85 seconds until something follows.
 */
const ofOneRound = (match: MatchScript) => match.freezeTime().wait(15).live().wait(70).roundEnd('CT').wait(5);

test('a match is saved with its time, score and player once the player is back in the menu', async () => {
  const { saved, play, gameState, usage, verdicts, lines } = setUp();
  await play(ofOneRound(script().menu().warmup()).menu().wait(1).menu());
  // The second menu post finds no running match, so one save is all there may be. toEqual passes
  // over lastSeenMs, which is undefined here because no earlier run was taken up.
  expect(saved).toEqual([
    {
      gameStartTime: startMs,
      gameEndTime: startMs + 90_000,
      map: 'de_mirage',
      gameMode: 'competitive',
      ctScore: 1,
      tScore: 0,
      playerTeam: 'CT',
      playerSteamId: '76561197961265729',
    },
  ]);
  expect(usage).toEqual(['MATCH_STARTED', 'MATCH_ENDED']);
  expect(verdicts()).toEqual([
    'Game started (competitive, freezetime), recording timestamp',
    'Game ended, recording timestamp',
  ]);
  expect(lines).toContain('probe from 0');
  expect(gameState.getState()).toMatchObject({ gameStartTime: null, map: null, onGameServer: false });
});

// Each state is the one after the last post. In the row with 800 of money, that post alone doesn't
// clear onPracticeServer; the match that begins 9 seconds in does. Without a state there is no
// money to judge by, so the earlier finding about the server stands.
test.each<{ name: string; match: MatchScript; state: Partial<GameState>; ignored?: boolean }>([
  {
    name: 'a wingman match',
    match: script({ mode: 'scrimcomp2v2' }).freezeTime(),
    state: { gameMode: 'wingman', gameStartTime: startMs },
  },
  { name: 'no warm-up', match: script().warmup(), state: { gameStartTime: null, onGameServer: true } },
  { name: 'no casual game', match: script({ mode: 'casual' }).freezeTime(), state: { gameStartTime: null } },
  {
    name: 'no practice server',
    match: script().warmup().your({ money: 60_000 }).freezeTime(),
    state: { gameStartTime: null, onPracticeServer: true },
  },
  {
    name: 'no practice server whose player has no team yet',
    match: withoutState(script().warmup().your({ money: 60_000 }).freezeTime()),
    state: { gameStartTime: null, onPracticeServer: true },
  },
  {
    name: 'a match after a warm-up with money for practice',
    match: script().warmup().your({ money: 60_000 }).wait(9).your({ money: 800 }).freezeTime(),
    state: { gameStartTime: startMs + 9000, onPracticeServer: false },
  },
  { name: 'no ignored session', match: script().freezeTime(), ignored: true, state: { gameStartTime: null } },
])('$name starts a match', async ({ match, ignored, state }) => {
  const { play, gameState } = setUp({ ignored });
  await play(match);
  expect(gameState.getState()).toMatchObject(state);
});

// Points decide whether a restart at 0-0 ends a match: one knife round is too little, six rounds
// are enough. Those six take 540 seconds and the wait 20, so the second match begins at 560 000
// and, ending 0-0 a minute later, leaves the window up to 620 000. On the practice server the
// money ends the match at 90 000, and the window runs from there to the menu 600 seconds later.
test.each<{ name: string; match: MatchScript; saves?: number; verdict?: string; window?: TimeWindow }>([
  {
    name: 'a menu opened over a live round ends nothing',
    match: overLiveRound(),
    saves: 0,
  },
  {
    name: 'a match without a point is not saved, and never recovered',
    match: script().freezeTime().wait(15).live().wait(75).menu(),
    saves: 0,
    verdict: 'Not a match: de_mirage ended 0-0 after 90 s, nothing to save',
    window: { startMs, endMs: startMs + 90_000 },
  },
  {
    name: 'a short visit is no match',
    match: script().freezeTime().wait(7).roundEnd('CT').wait(3).menu(),
    saves: 0,
    verdict: 'Not a match: de_mirage read as live for 10000 ms, nothing to save',
  },
  {
    name: 'the next match on the same server is another one',
    match: ofOneRound(script()).gameOver().wait(20).warmup().wait(60).freezeTime(),
    saves: 1,
  },
  {
    name: 'a match that is played again from the start, without a word of its end, is saved',
    match: ofRounds(6).wait(20).restart().wait(60).menu(),
    saves: 1,
    verdict: 'Not a match: de_mirage ended 0-0 after 60 s, nothing to save',
    window: { startMs: startMs + 560_000, endMs: startMs + 620_000 },
  },
  {
    name: 'a knife round belongs to the match after it',
    match: ofOneRound(ofOneRound(script()).restart()).menu(),
    saves: 1,
  },
  {
    name: 'a match that was given up early is none of the next one’s',
    match: loading(ofOneRound(script()).gameOver()).wait(9).restart(),
    saves: 1,
  },
  {
    name: 'a server that turns out to be for practice has no match, and none to recover',
    match: ofOneRound(script()).your({ money: 60_000 }).wait(600).menu(),
    saves: 1,
    window: { startMs: startMs + 90_000, endMs: startMs + 690_000 },
  },
  {
    name: 'a post without scores takes no points away',
    match: withoutScores(ofOneRound(script()).wait(1).freezeTime()).menu(),
    saves: 1,
  },
])('$name', async ({ match, saves, verdict, window }) => {
  const { play, saved, skipped, verdicts, eventsFile } = setUp();
  await play(match);
  expect(saved).toHaveLength(saves ?? 0);
  if (verdict) {
    expect(verdicts()).toContain(verdict);
    expect(eventsFile.discard).toHaveBeenCalled();
  }
  // Rows without a window must skip nothing. The visit of 7 + 3 seconds is one: its events are
  // discarded, but a match that is too short leaves no window.
  expect(skipped).toEqual(window ? [window] : []);
});

/**
 * This and the helpers below have to stay function declarations: the tables above call them while
 * the module loads, when a const down here would not be set yet.
 */
function ofRounds(count: number) {
  const match = script();
  for (let i = 0; i < count; i++) ofOneRound(match);
  return match;
}

/** The last post tells little of the match. */
function withoutScores(match: MatchScript) {
  // Drops the round number and both scores. The match has to keep its 1-0 from the posts before,
  // or the menu would end it 0-0 and nothing would be saved.
  const last = match.posts.at(-1);
  const { mode, name, phase } = last?.payload.map ?? {};
  if (last) last.payload = { ...last.payload, map: { mode, name, phase } as typeof last.payload.map };
  return match;
}

/** A player who hasn't joined a team yet. */
function withoutState(match: MatchScript) {
  const last = match.posts.at(-1);
  if (last) last.payload.player = { ...last.payload.player, state: undefined };
  return match;
}

/** The server goes on to its next map. */
function loading(match: MatchScript) {
  // The added post has no map, so the detection still remembers "gameover" as the last phase. That
  // is what ends the match at the restart, since its single point would not.
  const { atMs, payload } = match.posts.at(-1)!;
  match.posts.push({ atMs, payload: { ...payload, map: undefined, round: undefined } });
  return match;
}

/**
 * The last post has no map and shows the menu, yet its round is still live, and that alone keeps
 * the match from ending.
 */
function overLiveRound() {
  const match = ofOneRound(script()).freezeTime().wait(15).live();
  const last = match.posts.at(-1);
  if (last) last.payload = { ...last.payload, map: undefined, player: { ...last.payload.player, activity: 'menu' } };
  return match;
}

/** Matches in a row, between them the menu or nothing, and games that are no matches. Some posts come twice. */
function playedEvening(seed: number) {
  // The same seed gives the same evening, so a failure can be played again by its number.
  const random = seededRandom(seed);
  const pick = <Choice>(...choices: Choice[]) => choices[Math.floor(random() * choices.length)] as Choice;
  const evening = script();
  const matches: Partial<EndedMatch>[] = [];
  for (let i = 0; i < 5; i++) {
    const [map, mode] = [pick('de_mirage', 'de_nuke'), pick('competitive', 'scrimcomp2v2', 'casual', 'practice')];
    const isPractice = mode === 'practice';
    const game = script({ startMs: evening.nowMs, map, mode: isPractice ? 'competitive' : mode })
      .warmup()
      .wait(20);
    if (isPractice) game.your({ money: 60_000 });
    // Nothing has been posted since the warm-up, so the first freeze time comes at this very
    // moment, whether it opens a knife round or the match.
    const gameStartTime = game.nowMs;
    // A knife round moves neither the expected start nor the score: its point is gone with the
    // restart, and ctScore counts only the rounds after it.
    if (pick(true, false)) ofOneRound(game).restart();
    const rounds = pick(1, 2, 5, 13);
    for (let round = 0; round < rounds; round++) ofOneRound(game);
    game.gameOver().wait(9);
    const gameMode = mode === 'competitive' ? mode : 'wingman';
    if (!isPractice && mode !== 'casual') matches.push({ map, gameMode, gameStartTime, ctScore: rounds, tScore: 0 });
    // Three ways on to the next game: through the menu, through a post without a map, or straight
    // into its warm-up.
    pick(
      () => game.menu(),
      () => loading(game),
      () => game,
    )();
    // About one post in three comes twice, at the same time; the copy must neither end nor begin
    // anything.
    evening.posts.push(...game.posts.flatMap((post) => pick([post], [post], [post, post])));
    // Pushing posts doesn't move the evening's own time, so it is brought level with the game,
    // plus 9 seconds, before the next one starts there.
    evening.wait((game.nowMs - evening.nowMs) / 1000 + 9);
  }
  return { evening: evening.menu(), matches };
}

test('whatever people play in an evening, each match is saved once, and nothing else', async () => {
  for (let seed = 1; seed <= 100; seed++) {
    // The evening before has moved the clock on by hours, and play counts its waits from the
    // present time.
    vi.setSystemTime(startMs);
    const { play, saved } = setUp();
    const { evening, matches } = playedEvening(seed);
    await play(evening);
    // For arrays toMatchObject compares the length too, so a match saved twice or a casual game
    // saved at all fails here.
    expect(saved, `evening ${seed}`).toMatchObject(matches);
  }
});

test('another map ends the match of the first', async () => {
  const { play, saved, gameState } = setUp();
  await play(ofOneRound(script()));
  // One post ends the first match and begins the second, both at 100 000. That works because the
  // state is cleared before the save is awaited.
  await play(new MatchScript({ startMs: startMs + 100_000, map: 'de_nuke' }).freezeTime());
  expect(saved).toMatchObject([{ map: 'de_mirage', gameEndTime: startMs + 100_000 }]);
  expect(gameState.getState()).toMatchObject({ map: 'de_nuke', gameStartTime: startMs + 100_000 });
});

// Watching takes two signs: a list of all players, and a shown player who isn't the provider.
// Hence the plain MatchScript instead of script(), which sets seesAll to false, and the changed
// provider id.
test.each([
  { name: 'a match of others', steamId: '76561190000000001' },
  { name: 'the demo of an own match', steamId: '76561197961300001' },
])('whoever watches $name plays none', async ({ steamId }) => {
  const { play, gameState } = setUp();
  const match = new MatchScript({ startMs }).freezeTime();
  for (const { payload } of match.posts) payload.provider.steamid = steamId;
  await play(match);
  expect(gameState.getState().gameStartTime).toBeNull();
});

test('a game that closes in mid-match ends it, once Steam has finished its recording', async () => {
  const { play, saved, detection, verdicts } = setUp();
  await play(ofOneRound(script()));
  detection.gameClosed();
  // The match is saved 5000 ms after the game closed, but its end stays the moment of closing, 85
  // 000, where the last post had left the clock.
  await vi.advanceTimersByTimeAsync(4900);
  expect(saved).toEqual([]);
  await vi.advanceTimersByTimeAsync(100);
  expect(saved).toMatchObject([{ gameEndTime: startMs + 85_000, ctScore: 1 }]);
  expect(verdicts()).toContain('Game ended (CS2 closed), triggering extraction after delay');
});

test('a quit in that time still hands the match over', async () => {
  const { play, saved, detection } = setUp();
  await play(ofOneRound(script()));
  detection.gameClosed();
  // Saves at once instead of waiting for the timer, and resolves only when the save is through.
  await detection.stop();
  expect(saved).toHaveLength(1);
});

/**
 * A record of a match that stood 4-2, so six points, when it was last seen. Its start lies 10
 * minutes before startMs, which tells it from any match the scripts begin.
 */
const cutOff = (lastSeenMs: number): Sidecar => ({
  metadata: {
    id: '',
    mapName: 'de_mirage',
    gameMode: 'competitive',
    ctScore: 4,
    tScore: 2,
    playerTeam: 'CT',
    timestamp: lastSeenMs,
  },
  videoStartTime: startMs - 600_000,
  matchContext: { povPlayerSteamId: '76561197961265729', povPlayerName: 'Zoë' },
  events: [{ type: 'bombExplode', timestamp: startMs - 300_000, round: 3 }],
});

test.each([
  { name: 'shortly after', awayMs: 20_000, wonBefore: 6 },
  { name: 'long after, when it is further on,', awayMs: 1_200_000, wonBefore: 12 },
])('$name a crash of the app the match goes on', async ({ awayMs, wonBefore }) => {
  const { play, saved, detection, gameState } = setUp({ left: cutOff(startMs - awayMs) });
  await detection.start();
  expect(gameState.getState()).toMatchObject({ map: 'de_mirage', ctScore: 4, gameEvents: [{ type: 'bombExplode' }] });
  const rest = ofOneRound(script()).menu();
  // The script counts from 0-0. Six more points match the six on record; with twelve, six new
  // rounds make up for the 20 minutes away.
  for (const { payload } of rest.posts) if (payload.map) payload.map.team_ct.score += wonBefore;
  await play(rest);
  expect(saved).toMatchObject([{ gameStartTime: startMs - 600_000, gameEndTime: startMs + 90_000 }]);
});

// With one save, the absence was short enough to end the old match at the first post. With none,
// it was too long, and the match is dropped for the recovery to find. The row with 6 won before
// shows 7 points, and a single new round can't account for 30 minutes.
test.each<{ name: string; awayMs: number; wonBefore?: number; options?: object; saves: number }>([
  { name: 'the next one on the same map', awayMs: 300_000, saves: 1 },
  { name: 'one that was won otherwise', awayMs: 300_000, wonBefore: 9, saves: 1 },
  { name: 'a later one that was won otherwise', awayMs: 1_200_000, wonBefore: 12, saves: 0 },
  { name: 'one that is hardly further on after a long time', awayMs: 1_800_000, wonBefore: 6, saves: 0 },
  { name: 'another game on the same map', awayMs: 1_200_000, wonBefore: 12, options: { mode: 'casual' }, saves: 0 },
])('a match that a crash cut off is not taken for $name', async ({ awayMs, wonBefore = 0, options, saves }) => {
  const lastSeenMs = startMs - awayMs;
  const left = cutOff(lastSeenMs);
  // Puts a lost first round on record where the script shows it won by CT. The scores alone, 10 or
  // 13 points against 6, would pass for the same match further on.
  if (wonBefore > 6) left.events.push(lostRound);
  const { play, saved, detection, gameState } = setUp({ left });
  await detection.start();
  const next = ofOneRound(script(options)).freezeTime();
  // Without its first two posts the script opens with a round already finished, so the very first
  // look has a result to compare.
  next.posts.splice(0, 2);
  for (const { payload } of next.posts) if (payload.map) payload.map.team_ct.score += wonBefore;
  await play(next);
  // Steam's timeline knows when it ended after that.
  const cut = { gameStartTime: startMs - 600_000, lastSeenMs, ctScore: 4, tScore: 2 };
  expect(saved).toMatchObject(saves ? [cut] : []);
  // The next match may have begun by now, or none at all, so only the old start is ruled out.
  expect(gameState.getState().gameStartTime).not.toBe(cut.gameStartTime);
});

const lostRound: MatchEvent = {
  type: 'roundEnd',
  timestamp: startMs - 500_000,
  round: 1,
  winTeam: 'T',
  winReason: 't_win_bomb',
  ctScore: 0,
  tScore: 1,
};

test.each([
  { name: 'ends when the game has closed meanwhile', awayMs: 20_000, saves: 1 },
  { name: 'is left to the recovery after a long time', awayMs: 3_600_000, saves: 0 },
])('a match that a crash cut off $name', async ({ awayMs, saves }) => {
  const { saved, detection, gameState, eventsFile } = setUp({ left: cutOff(startMs - awayMs) });
  await detection.start();
  // Does something only because start has taken up a match. There is no post to compare, so the
  // time away decides alone.
  detection.gameIsClosed();
  await vi.advanceTimersByTimeAsync(5000);
  expect(saved).toHaveLength(saves);
  // After 20 seconds away the match ends now, at startMs. After an hour its end is only estimated
  // from when it was last seen, and no closing timer may take a second snapshot.
  expect(eventsFile.takeSnapshot).toHaveBeenCalledExactlyOnceWith(saves ? startMs : startMs - awayMs + unseenEndMs);
  expect(gameState.getState().gameStartTime).toBeNull();
});
