/*
 * Sends changes through the real store and event emitter and compares what listeners heard with
 * what getState gives afterwards. setUp subscribes before a test acts, so `heard` holds the
 * announced states in order. A table then checks both questions about the game against
 * combinations of the flags.
 */
import { expect, test } from 'vitest';
import type { GameState } from '../../../shared/records/game-state.ts';
import { createAppEvents } from '../../app-events.ts';
import { GameStateStore } from './game-state-store.ts';

function setUp() {
  const appEvents = createAppEvents();
  const heard: GameState[] = [];
  appEvents.on('stateChanged', (state) => heard.push(state));
  return { game: new GameStateStore({ appEvents }), heard };
}

test('forgetting a match keeps what is known of the game, and announces it', () => {
  const { game, heard } = setUp();
  const known = { cs2Running: true, onGameServer: true, onPracticeServer: true, minimizedToTray: true };
  const before = game.getState();
  game.setState({ ...known, map: 'de_nuke', gameStartTime: 5, ctScore: 3, playerTeam: 'T' });
  game.clearState();
  // Two entries, because clearState goes through setState and so is announced like any other
  // change.
  expect(heard.map(({ map }) => map)).toEqual(['de_nuke', null]);
  expect(game.getState()).toEqual({ ...before, ...known });
});

test('what a reader does to its copy changes nothing', () => {
  const { game, heard } = setUp();
  game.getState().gameEvents.push({ type: 'bombExplode', timestamp: 1, round: 1 } as never);
  game.setState({ map: 'de_nuke' });
  // Stretches the array that the listener was given; if the event carried the store's own array,
  // the last check would find seven empty places in it.
  heard[0]!.gameEvents.length = 7;
  expect(game.getState().gameEvents).toEqual([]);
});

test.each([
  { cs2Running: true, onGameServer: true, onPracticeServer: false, inGame: true, live: true },
  { cs2Running: true, onGameServer: true, onPracticeServer: true, inGame: true, live: false },
  { cs2Running: true, onGameServer: false, onPracticeServer: false, inGame: false, live: false },
  { cs2Running: false, onGameServer: true, onPracticeServer: false, inGame: false, live: false },
])('%o', ({ inGame, live, ...state }) => {
  const { game } = setUp();
  game.setState(state);
  expect([game.isInGame(), game.isInLiveMatch()]).toEqual([inGame, live]);
});
