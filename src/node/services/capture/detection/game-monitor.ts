/*
 * Polls whether CS2 runs and passes changes on. `start` makes the first check itself, then an
 * interval ticks; both end in `follow`, which updates the game state and `runStartedMs` and calls
 * the running callback or `onClosed`. Each tick is compared with `cs2Running` in the game state,
 * so that record is the monitor's memory.
 */
import type { GameState } from '../../../../shared/records/game-state.ts';
import type { AppEvents } from '../../../app-events.ts';
import type { AppLog } from '../../logging/app-log.ts';
import { monitorTickMs } from '../tuning.ts';
import type { ProcessWatcher } from './process-watcher.ts';

export type LaunchTrigger = 'startup_running' | 'cs2_launched';

type Needs = {
  appEvents: AppEvents;
  gameState: { getState(): GameState; setState(changes: Partial<GameState>): void };
  watcher: Pick<ProcessWatcher, 'tick' | 'expedite' | 'pid'>;
  onClosed(): void;
  now(): number;
  log: AppLog;
};

/** Follows whether CS2 runs. */
export class GameMonitor {
  /** Wall-clock ms; null while CS2 isn't running. One that was open before the app counts from the app's start. */
  runStartedMs: number | null = null;
  private timer: NodeJS.Timeout | undefined;
  /**
   * Keeps checks from overlapping: a tick that falls due during another, or during the first check
   * in `start`, is skipped.
   */
  private isBusy = false;
  private onRunning = (_pid: number | null, _trigger: LaunchTrigger) => {};
  private readonly needs: Needs;
  /**
   * A field, so that `off` gets the same function that `on` was given.
   */
  private readonly onPost = () => {
    if (!this.needs.gameState.getState().cs2Running) this.needs.watcher.expedite();
  };

  constructor(needs: Needs) {
    this.needs = needs;
  }

  /** Resolves once it is known whether the game runs. */
  async start({ onCs2Running }: { onCs2Running(pid: number | null, trigger: LaunchTrigger): void }) {
    const { appEvents, watcher, log } = this.needs;
    if (this.timer) {
      log.info('CS2 monitor already running, skipping start');
      return;
    }
    log.info('Starting CS2 monitor');
    this.onRunning = onCs2Running;
    appEvents.on('gsiState', this.onPost);
    this.timer = setInterval(() => void this.tick(), monitorTickMs);
    this.isBusy = true;
    // Null means the watcher couldn't tell. Here it counts as not running; in `tick` it changes
    // nothing.
    const running = (await watcher.tick()) ?? false;
    this.isBusy = false;
    log.info(`Initial CS2 state: ${running ? 'running' : 'not running'}`);
    this.follow(running, 'startup_running');
  }

  stop() {
    if (!this.timer) return;
    clearInterval(this.timer);
    this.timer = undefined;
    this.needs.log.info('CS2 monitor stopped, clearing interval');
    this.needs.appEvents.off('gsiState', this.onPost);
  }

  private async tick() {
    if (this.isBusy) return;
    this.isBusy = true;
    const running = await this.needs.watcher.tick();
    this.isBusy = false;
    if (running === null || running === this.needs.gameState.getState().cs2Running) return;
    this.needs.log.info(`CS2 state changed: ${running ? 'running' : 'not running'}`);
    this.follow(running, 'cs2_launched');
  }

  private follow(running: boolean, trigger: LaunchTrigger) {
    const { gameState, watcher, onClosed, now, log } = this.needs;
    // Set before the callbacks run, so they already find the new value in the state.
    gameState.setState({ cs2Running: running });
    this.runStartedMs = running ? now() : null;
    if (running) {
      this.onRunning(watcher.pid, trigger);
      return;
    }
    // Finding no game at the start isn't a closing, so `onClosed` stays out of it.
    if (trigger === 'startup_running') return;
    const { gameStartTime, gameEndTime } = gameState.getState();
    const [hasStartTime, hasEndTime] = [gameStartTime !== null, gameEndTime !== null];
    // A start time without an end time logs `willTriggerExtraction: true`. The flag is only
    // logged: `onClosed` is called either way.
    log.info('CS2 process closed', { hasStartTime, hasEndTime, willTriggerExtraction: hasStartTime && !hasEndTime });
    onClosed();
  }
}
