/*
 * Joins the parts that listen to CS2, watch its process and follow its matches, and passes the
 * app's needs to them. A post enters through the listener, goes to `see`, and from there to the
 * link, the app's events and the match detection. One process watcher serves both the setup and
 * the monitor, whose closing signal resets the link and the detection. `start` comes before
 * `startMonitor`, since the monitor's callback waits for the setup promise that `start` stores.
 */
import { setTimeout as wait } from 'node:timers/promises';
import type { AppEvents } from '../../app-events.ts';
import { isAlive } from '../../processes/is-alive.ts';
import type { GameStateStore } from '../game/game-state-store.ts';
import type { AppLog } from '../logging/app-log.ts';
import type { Diagnostics } from '../logging/diagnostics.ts';
import type { SettingsStore } from '../settings/settings-store.ts';
import { GameMonitor, type LaunchTrigger } from './detection/game-monitor.ts';
import { readGamePost } from './detection/game-post.ts';
import { gameExecutablePath, scanForGame } from './detection/game-process.ts';
import { createMatchClock } from './detection/match-clock.ts';
import { MatchDetection } from './detection/match-detection.ts';
import { ProcessWatcher } from './detection/process-watcher.ts';
import { checkRecordingFolder } from './install/check-recording-folder.ts';
import { GameConfig } from './install/game-config.ts';
import { GameSetup } from './install/game-setup.ts';
import type { SteamInstall } from './install/steam-install.ts';
import { GameLink, type GameLinkStatus } from './listener/game-link.ts';
import { GameListener } from './listener/game-listener.ts';
import { SilenceWatch } from './listener/silence-watch.ts';
import { EventsFile } from './live-events/events-file.ts';
import { LiveEvents } from './live-events/live-events.ts';
import type { EndedMatch } from './save/match-saver.ts';
import type { SessionIgnore, TimeWindow } from './session-ignore.ts';
import { heldPortWaitMs } from './tuning.ts';

type Needs = {
  steam: SteamInstall;
  /** Folders that may hold what ships with the app. */
  assetFolders: readonly string[];
  packaged: boolean;
  eventsFolder: string;
  settings: SettingsStore;
  gameState: GameStateStore;
  sessionIgnore: Pick<SessionIgnore, 'allowsMatch' | 'status'>;
  appEvents: AppEvents;
  onGameOpened(trigger: LaunchTrigger): void;
  onMatchStarted(gameStartTime: number): void;
  saveMatch(match: EndedMatch, eventsPath: string): Promise<unknown>;
  /** Keeps the recovery of missed matches away from this time. */
  skipWindow(window: TimeWindow): Promise<void>;
  /** The event files that saves still need. */
  eventFilesInUse(): Promise<string[]>;
  capture(event: string, properties: Record<string, unknown>): void;
  diagnostics: Diagnostics;
  now(): number;
  log: AppLog;
};

/** Listens to the game and follows its matches, from the first post to the save. */
export class GameWatch {
  /** As it came; undefined until the game has sent one. */
  lastPost: unknown;
  private readonly link: GameLink;
  private readonly setup: GameSetup;
  private readonly listener: GameListener;
  private readonly monitor: GameMonitor;
  private readonly silence: SilenceWatch;
  private readonly eventsFile: EventsFile;
  private readonly liveEvents: LiveEvents;
  private readonly detection: MatchDetection;
  private readonly matchNow: () => number;
  /**
   * Already resolved before `start`, so `status` doesn't hang without a setup. Later it stands for
   * the whole setup, even when `start` has stopped waiting for it.
   */
  private settingUp = Promise.resolve();
  private readonly needs: Needs;

  constructor(needs: Needs) {
    this.needs = needs;
    // Doesn't jump with the system clock, so a changed system time can't stretch or cut the waits
    // between scans.
    const uptimeMs = () => performance.now();
    const watcher = new ProcessWatcher({
      now: uptimeMs,
      isAlive,
      scan: scanForGame,
      onScanFailed: (error) => needs.log.warn("Couldn't look for the game's process:", error),
    });
    this.link = new GameLink({ uptimeMs });
    // `see` uses the detection and the match clock, which are set further down; that holds because
    // the listener is started only later, by the setup.
    this.listener = new GameListener({ ...needs, onPost: (body) => this.see(body) });
    this.setup = new GameSetup({
      ...needs,
      install: needs.steam.install,
      config: new GameConfig(needs),
      link: this.link,
      listen: (port) => this.listener.start(port),
      // Shares the monitor's watcher, so a scan made here also counts for the monitor's next look.
      // Null, when nobody can tell, is taken as not running.
      isGameRunning: async () => (await watcher.tick()) ?? false,
      runningGamePath: () => gameExecutablePath(watcher.pid),
    });
    this.silence = new SilenceWatch({ ...needs, link: this.link });
    this.eventsFile = new EventsFile({ ...needs, folder: needs.eventsFolder });
    this.liveEvents = new LiveEvents({ ...needs, eventsFile: this.eventsFile });
    const isMatchRunning = () => needs.gameState.getState().gameStartTime !== null;
    this.matchNow = createMatchClock({ ...needs, isMatchRunning });
    // The match clock must stand after the spread, or `needs.now` would win. `see` reads the same
    // clock, so detection gets its times from one source.
    this.detection = new MatchDetection({
      ...needs,
      now: this.matchNow,
      liveEvents: this.liveEvents,
      eventsFile: this.eventsFile,
      matchStarted: needs.onMatchStarted,
      save: needs.saveMatch,
    });
    this.monitor = new GameMonitor({ ...needs, watcher, onClosed: () => this.gameClosed() });
  }

  /** Resolves when the app listens; a port that another program holds keeps nobody waiting for long. */
  async start() {
    await this.detection.start();
    this.settingUp = this.setup.start();
    void this.settingUp.then(() => this.tidy());
    // The race only ends the waiting: the setup goes on behind it, and `settingUp` still tells
    // when it is done.
    await Promise.race([this.settingUp, wait(heldPortWaitMs)]);
  }

  /** Resolves once it is known whether the game runs. */
  async startMonitor() {
    this.silence.start();
    await this.monitor.start({
      onCs2Running: (_pid, trigger) => {
        this.link.gameRuns(trigger === 'cs2_launched');
        // The setup must be over first, because its `gameRuns` asks whether CS2 was found, which
        // the setup settles.
        void this.settingUp.then(() => this.setup.gameRuns(trigger));
        this.needs.onGameOpened(trigger);
      },
    });
    if (!this.needs.gameState.getState().cs2Running) this.detection.gameIsClosed();
  }

  async stop() {
    this.setup.stop();
    this.listener.stop();
    this.monitor.stop();
    this.silence.stop();
    await this.detection.stop();
    // Comes after detection has stopped, so writes that it still made on the way out are waited
    // for as well.
    await this.eventsFile.settled();
  }

  get connection() {
    return this.link.connection();
  }

  /** While the app is still looking for a port, the answer waits for it. */
  async status(): Promise<GameLinkStatus> {
    await this.settingUp;
    return this.link.status();
  }

  /** Installs the game config now. Throws a sentence for the user. */
  verifyConfig() {
    return this.setup.verify();
  }

  /** Wall-clock ms; null while CS2 isn't running. */
  get runStartedMs() {
    return this.monitor.runStartedMs;
  }

  resetLiveEvents() {
    this.liveEvents.reset();
  }

  /**
   * The raw body is kept and emitted even when `readGamePost` can't make a post of it; the link
   * and the detection get only readable ones. The link learns of the post first, so listeners of
   * 'gsiState' find it up to date.
   */
  private see(body: unknown) {
    const { appEvents } = this.needs;
    this.lastPost = body;
    const post = readGamePost(body);
    if (post) this.link.sawPost(post.map?.name);
    appEvents.emit('gsiState', body);
    if (post) this.detection.see(post, this.matchNow());
  }

  private gameClosed() {
    this.lastPost = undefined;
    this.link.gameClosed();
    this.detection.gameClosed();
  }

  private async tidy() {
    const { steam, eventFilesInUse, log } = this.needs;
    await checkRecordingFolder({ ...this.needs, accounts: steam.accounts });
    try {
      // Needs the list of used files first: when it can't be had, no cleaning happens, and no file
      // that a save still needs is lost.
      await this.eventsFile.cleanUp(new Set(await eventFilesInUse()));
    } catch (error) {
      log.warn('Failed to clean up ingest artifacts:', error);
    }
  }
}
