/*
 * Drives the session ignore switch through simulated posts of the game and checks what it allows,
 * reports and records. The switch runs against a real state store and event bus, while the clock,
 * the captured events and the skipped windows are plain values the tests can set and read. A table
 * of post sequences covers how a session starts, survives a map change and ends. The tests after
 * it cover refusals, clearing up after a dropped match, shutdown and a fault inside the switch.
 */
import { expect, test, vi } from 'vitest';
import type { SessionIgnoreStatus } from '../../../shared/records/game-state.ts';
import { createAppEvents } from '../../app-events.ts';
import { GameStateStore } from '../game/game-state-store.ts';
import { SessionIgnore, type TimeWindow } from './session-ignore.ts';

function setUp() {
  const appEvents = createAppEvents();
  const gameState = new GameStateStore({ appEvents });
  const clock = { seconds: 0 };
  const captured: [string, Record<string, unknown>][] = [];
  const windows: TimeWindow[] = [];
  const announced: SessionIgnoreStatus[] = [];
  // Subscribed before the switch starts, because starting it already announces a status.
  appEvents.on('sessionIgnoreChanged', (status) => announced.push(status));
  const resetLiveEvents = vi.fn();
  const ignore = new SessionIgnore({
    appEvents,
    gameState,
    resetLiveEvents,
    skipWindow: async (window) => void windows.push(window),
    capture: (event, properties) => captured.push([event, properties]),
    // Tests count in seconds and the switch in milliseconds, so second 61 reads as 61000.
    now: () => clock.seconds * 1000,
    log: { debug() {}, info() {}, warn() {}, error() {} },
  });
  ignore.start();
  gameState.setState({ cs2Running: true });

  /** One post, as the match detection handles it. */
  const see = (seconds: number, post: string) => {
    clock.seconds = seconds;
    // A post is a map and a kind, such as "de_nuke match". "idle" matches neither kind, so it
    // shows a server that is neither practice nor starting a match.
    const [map, kind] = post.split(' ');
    const onServer = map !== 'menu';
    const practice = kind === 'practice';
    const sight = { map: onServer ? map : undefined, practice, startsMatch: kind === 'match' };
    // Asked before the state changes, so the switch judges the post against the state left by the
    // previous one.
    const allowed = ignore.allowsMatch(sight, seconds * 1000);
    // Stays true once practice was seen, until a menu post clears it: "de_nuke match" after
    // "de_nuke practice" still counts as a practice server.
    const onPracticeServer = onServer && (practice || gameState.getState().onPracticeServer);
    gameState.setState({ onGameServer: onServer, onPracticeServer });
    // A refused match leaves the start time null, which the switch requires before it clears the
    // state at its end.
    if (allowed && sight.startsMatch) gameState.setState({ gameStartTime: seconds * 1000 });
    return allowed;
  };
  return { ignore, gameState, appEvents, see, clock, captured, windows, announced, resetLiveEvents };
}

/** Seconds, the map with what the post shows, and whether a match may start and the status afterwards. */
type Post = [seconds: number, post: string, state: SessionIgnoreStatus['state'], savedMatch?: 'saved'];

// A window ends when the player went away, not when the switch noticed. In the first row the menu
// appears at 100 and the session ends at 150, since 50 s exceed the 45 s allowed for a map change,
// yet the window is 5 to 100.
test.each<{ name: string; onAt: number; posts: Post[]; ended?: object; window?: [number, number] }>([
  {
    name: 'covers a dry run on the practice server until the player leaves',
    onAt: 10,
    posts: [
      [5, 'de_nuke practice', 'off'],
      [20, 'de_nuke match', 'ignoring'],
      [90, 'de_nuke practice', 'ignoring'],
      [100, 'menu', 'ignoring'],
      [150, 'menu', 'off'],
    ],
    ended: { reason: 'left-server', boundary: 'menu', dropped: true },
    window: [5, 100],
  },
  {
    name: 'waits in the menu for the next practice server',
    onAt: 1,
    posts: [
      [2, 'menu', 'waiting'],
      [900, 'de_nuke idle', 'waiting'],
      [903, 'de_nuke practice', 'ignoring'],
      [950, 'de_nuke match', 'ignoring'],
    ],
  },
  {
    name: 'is ended by a real match, which is saved',
    onAt: 1,
    posts: [
      [2, 'de_nuke idle', 'waiting'],
      [60, 'de_nuke match', 'off', 'saved'],
    ],
    ended: { reason: 'real-match', dropped: false },
  },
  {
    name: 'goes on over a map change of the practice server',
    onAt: 10,
    posts: [
      [5, 'de_nuke practice', 'off'],
      [20, 'menu', 'ignoring'],
      [50, 'de_mirage idle', 'ignoring'],
      [55, 'de_mirage practice', 'ignoring'],
      [200, 'de_mirage match', 'ignoring'],
    ],
  },
  {
    name: 'never covers a real match joined straight from the practice server',
    onAt: 10,
    posts: [
      [5, 'de_nuke practice', 'off'],
      [20, 'menu', 'ignoring'],
      [40, 'de_nuke match', 'off', 'saved'],
    ],
    ended: { reason: 'real-match', boundary: 'menu', dropped: false },
    window: [5, 20],
  },
  {
    name: 'nor one that follows without a post from the menu',
    onAt: 10,
    posts: [
      [5, 'de_nuke practice', 'off'],
      [20, 'de_dust2 match', 'off', 'saved'],
    ],
    ended: { reason: 'real-match', boundary: 'map', dropped: false },
    window: [5, 20],
  },
  {
    name: 'ends on another server that never looks like practice',
    onAt: 10,
    posts: [
      [5, 'de_nuke practice', 'off'],
      [20, 'menu', 'ignoring'],
      [40, 'de_dust2 idle', 'ignoring'],
      [70, 'de_dust2 idle', 'off'],
    ],
    ended: { reason: 'left-server', boundary: 'menu', dropped: false },
    window: [5, 20],
  },
])('it $name', async ({ onAt, posts, ended, window }) => {
  const { ignore, see, clock, captured, windows } = setUp();
  let asked = false;
  for (const [seconds, post, state, saved] of posts) {
    // Turns the switch on between two posts, at its own time. With onAt 1 and a first post at 2 no
    // server is known yet, so the session starts out waiting.
    if (!asked && seconds > onAt) {
      clock.seconds = onAt;
      expect(ignore.set(true, 'window')).toMatchObject({ ok: true });
      asked = true;
    }
    const allowed = see(seconds, post);
    // Only posts that start a match are checked, as the answer has no effect on the others.
    if (post.endsWith('match')) expect(allowed, post).toBe(saved === 'saved');
    expect(ignore.status().state, `${seconds} ${post}`).toBe(state);
  }
  const endings = captured.filter(([event]) => event === 'SESSION_IGNORE_ENDED');
  // Without an expected ending the list has to be empty, which shows that the session is still
  // running.
  expect(endings).toEqual(ended ? [['SESSION_IGNORE_ENDED', expect.objectContaining(ended)]] : []);
  // A session that ended while waiting had no server, so it records no window even though it has
  // an ending.
  expect(windows).toEqual(window ? [{ startMs: window[0] * 1000, endMs: window[1] * 1000 }] : []);
});

test.each([
  { state: { cs2Running: false }, reason: 'cs2-not-running', label: 'Ignore this session (open CS2 first)' },
  {
    state: { onGameServer: true, onPracticeServer: true, gameStartTime: 5 },
    reason: 'match-recording',
    label: 'Ignore this session (this match is saving)',
  },
  {
    state: { onGameServer: true },
    reason: 'real-match-server',
    label: 'Ignore this session (practice servers only)',
  },
])('it is refused with $reason', ({ state, reason, label }) => {
  const { ignore, gameState, captured, announced } = setUp();
  gameState.setState(state);
  expect(announced.at(-1)).toEqual({ state: 'off', unavailable: reason });
  expect(ignore.label()).toBe(label);
  expect(ignore.set(true, 'tray')).toEqual({ ok: false, reason });
  // Only the row that sets this key is on a practice server, so its presence gives the expected
  // value.
  const practice = 'onPracticeServer' in state;
  expect(captured).toEqual([['SESSION_IGNORE_REFUSED', { source: 'tray', reason, practice }]]);
});

test('a session that was dropped leaves nothing of its match behind', async () => {
  const { ignore, gameState, see, windows, resetLiveEvents } = setUp();
  see(1, 'de_nuke practice');
  ignore.set(true, 'tray');
  expect(ignore.label()).toBe('Ignoring this session on Nuke');
  // Marks the session as dropped; without that, turning it off would leave the score and the live
  // events alone.
  see(2, 'de_nuke match');
  gameState.setState({ ctScore: 7 });
  see(61, 'de_nuke match');
  ignore.set(false, 'tray');
  expect(resetLiveEvents).toHaveBeenCalledOnce();
  // The score is cleared but the practice flag survives. Without the flag, turning the switch on
  // again here would be refused as a real match server.
  expect(gameState.getState()).toMatchObject({ ctScore: 0, onPracticeServer: true });
  expect(windows).toEqual([{ startMs: 1000, endMs: 61_000 }]);
  expect(see(62, 'de_nuke match')).toBe(true);
});

test('closing the game or the app ends it', async () => {
  for (const close of ['game', 'app']) {
    const { ignore, gameState, see, captured, windows } = setUp();
    see(1, 'de_nuke practice');
    ignore.set(true, 'window');
    if (close === 'game') gameState.setState({ cs2Running: false });
    await ignore.stop();
    // The second stop finds no session, so it must add neither an ending nor a window.
    await ignore.stop();
    const reason = close === 'game' ? 'cs2-closed' : 'app-closed';
    // The first captured event is the turning on, which is left out here.
    expect(captured.slice(1)).toEqual([['SESSION_IGNORE_ENDED', expect.objectContaining({ reason })]]);
    expect(windows).toHaveLength(1);
  }
});

test('a fault turns it off until the next start, and everything is saved', () => {
  const { ignore, see, announced, resetLiveEvents } = setUp();
  resetLiveEvents.mockImplementation(() => {
    throw new Error('broken');
  });
  see(1, 'de_nuke practice');
  ignore.set(true, 'window');
  // The reset is reached only for a dropped session, so this match is needed to trigger the fault.
  see(2, 'de_nuke match');
  expect(ignore.set(false, 'window')).toEqual({ ok: false, reason: 'broken' });
  expect(announced.at(-1)).toEqual({ state: 'off', unavailable: 'broken' });
  // Once broken, the switch no longer looks at posts and answers true, so the match is saved.
  expect(see(3, 'de_nuke match')).toBe(true);
  expect(ignore.set(true, 'window')).toEqual({ ok: false, reason: 'broken' });
});
