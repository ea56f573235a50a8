/*
 * Drives ProcessWatcher with a made-up clock and scan, then runs GameMonitor over a stub watcher,
 * and last checks how the path of the running program is read. The first test is a table: each
 * case replays its steps in order against one watcher, so what a step says depends on the steps
 * before it.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { createAppEvents } from '../../../app-events.ts';
import { GameStateStore } from '../../game/game-state-store.ts';
import { GameMonitor } from './game-monitor.ts';
import { gameExecutablePath } from './game-process.ts';
import { ProcessWatcher } from './process-watcher.ts';

/** Each step: the second, what is true of the game then, and what the watcher says. */
type Step = { at: number; game?: number | 'unknown'; post?: true; says: boolean | null; scans: number };

// Every case expects a count of scans that runs on from step to step. In the first, the scan at
// second 4 comes from the lost pid, so the quiet time counts from there: second 5 adds none, and
// second 34, thirty seconds on, adds the fourth.
test.each<{ name: string; steps: Step[] }>([
  {
    name: 'looks rarely while there is no sign of the game, and at once after a post',
    steps: [
      { at: 0, says: false, scans: 1 },
      { at: 1, game: 7, says: false, scans: 1 },
      { at: 2, game: 7, post: true, says: true, scans: 2 },
      { at: 3, game: 7, says: true, scans: 2 },
      { at: 4, says: false, scans: 3 },
      { at: 5, says: false, scans: 3 },
      { at: 34, says: false, scans: 4 },
    ],
  },
  {
    name: 'notices when another program has got the id of the game',
    steps: [
      { at: 0, game: 7, says: true, scans: 1 },
      { at: 59, game: 7, says: true, scans: 1 },
      { at: 61, game: 7, says: true, scans: 2 },
    ],
  },
  {
    name: 'goes on with what it knows when it can see nothing',
    steps: [
      { at: 0, game: 'unknown', says: null, scans: 1 },
      { at: 30, game: 7, says: true, scans: 2 },
      { at: 91, game: 'unknown', says: false, scans: 3 },
    ],
  },
])('it $name', async ({ steps }) => {
  let now = 0;
  let game: Step['game'];
  let scans = 0;
  const watcher = new ProcessWatcher({
    now: () => now,
    isAlive: (pid) => pid === game,
    async scan() {
      scans++;
      if (game === 'unknown') throw new Error('no answer');
      return { pid: game ?? null, running: game !== undefined };
    },
    onScanFailed() {},
  });
  for (const step of steps) {
    now = step.at * 1000;
    game = step.game;
    if (step.post) watcher.expedite();
    // `tick` is awaited before `scans` is read, because properties are evaluated in order;
    // swapping them would compare the count from before the tick.
    expect({ says: await watcher.tick(), scans }, `at ${step.at}`).toEqual({ says: step.says, scans: step.scans });
  }
});

test('the monitor follows the game, and looks sooner when a post comes', async () => {
  vi.useFakeTimers();
  // Registered before the first expectation, so real timers come back even when one fails.
  onTestFinished(() => void vi.useRealTimers());
  const appEvents = createAppEvents();
  const gameState = new GameStateStore({ appEvents });
  const story: string[] = [];
  let running = false;
  const monitor = new GameMonitor({
    appEvents,
    gameState,
    watcher: { pid: 7, tick: async () => running, expedite: () => void story.push('expedite') },
    onClosed: () => void story.push('closed'),
    now: () => 5,
    log: { debug() {}, info() {}, warn() {}, error() {} },
  });
  const onCs2Running = (pid: number | null, trigger: string) => void story.push(`${trigger} ${pid}`);
  await monitor.start({ onCs2Running });
  // The second start must change nothing: a doubled subscription or timer would put extra entries
  // in `story`.
  await monitor.start({ onCs2Running });
  appEvents.emit('gsiState', {});
  running = true;
  await vi.advanceTimersByTimeAsync(2000);
  expect(gameState.getState().cs2Running).toBe(true);
  expect(monitor.runStartedMs).toBe(5);
  // With the game known to run, this post must not add a second 'expedite'.
  appEvents.emit('gsiState', {});
  running = false;
  await vi.advanceTimersByTimeAsync(2000);
  expect(monitor.runStartedMs).toBeNull();
  expect(story).toEqual(['expedite', 'cs2_launched 7', 'closed']);
  monitor.stop();
});

test('Windows tells where the running game was started from', async () => {
  const asked: string[] = [];
  const run = async (_program: string, [, , , command = '']: readonly string[]) => {
    asked.push(command);
    // The line breaks around the path must be gone from the answer, while the umlaut and the
    // spaces stay.
    return '\r\nD:\\Spiele für mich\\cs2.exe\r\n';
  };
  expect(await gameExecutablePath(42, run, 'win32')).toBe('D:\\Spiele für mich\\cs2.exe');
  expect(asked[0]).toContain('Get-Process -Id 42');
  expect(await gameExecutablePath(null, async () => '', 'win32')).toBeNull();
  expect(await gameExecutablePath(42, run, 'linux')).toBeNull();
});
