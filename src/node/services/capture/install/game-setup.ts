/*
 * Finds CS2, opens the port and writes the game's config, at startup and again when the folder
 * changes or the user asks. The order matters: the listener answers with the port it got, and the
 * config is written with that one. Whether CS2 was found, the port and the config's error are kept
 * on the shared link. When no search finds CS2, a running game is asked for its own path, which
 * goes into the settings.
 */
import type { Settings } from '../../../../shared/records/settings.ts';
import type { AppEvents } from '../../../app-events.ts';
import type { Diagnostics } from '../../logging/diagnostics.ts';
import type { LaunchTrigger } from '../detection/game-monitor.ts';
import type { GameLink } from '../listener/game-link.ts';
import { usualGamePort } from '../tuning.ts';
import { normalizeGamePath } from './find-game.ts';
import type { GameConfig } from './game-config.ts';
import type { GameInstall } from './game-install.ts';

type Needs = {
  appEvents: AppEvents;
  settings: { getSettings(): Settings; setSettings(changes: Settings): Promise<unknown> };
  install: Pick<GameInstall, 'gameFolder' | 'forgetPaths'>;
  config: GameConfig;
  link: GameLink;
  /** Answers the port that it really got. */
  listen(port: number): Promise<number | null>;
  isGameRunning(): Promise<boolean>;
  /** Where the running game was started from. */
  runningGamePath(): Promise<string | null>;
  diagnostics: Diagnostics;
  capture(event: string, properties: Record<string, unknown>): void;
};

/** Brings the game and the app together: finds CS2, listens, and tells CS2 where. */
export class GameSetup {
  /**
   * The folder as last seen. `onSettings` compares with it, because settings change for other
   * reasons too.
   */
  private lastLocation: string | undefined;
  private readonly needs: Needs;
  /**
   * An arrow kept in a field, since `off` must get the very function that `on` got, and `this` has
   * to hold.
   */
  private readonly onSettings = ({ cs2Location }: Settings) => {
    if (cs2Location === this.lastLocation) return;
    this.lastLocation = cs2Location;
    void this.recheck();
  };

  constructor(needs: Needs) {
    this.needs = needs;
  }

  async start() {
    const { appEvents, settings, install, config, link, listen, diagnostics, capture } = this.needs;
    try {
      const gamePath = (await install.gameFolder()) ?? (await this.askRunningGame('startup'));
      link.cs2Found = gamePath !== null;
      // Tries the port already in the config first, so a running game that has read it can reach
      // the app. Should `listen` get 3001 instead of 3000, `installConfig` writes 3001 and the
      // action is 'updated'.
      link.port = await listen((gamePath && (await config.configuredPort(gamePath))) || usualGamePort);
      if (gamePath) await this.installConfig(gamePath, 'startup');
      else {
        diagnostics('gsi.config', 'failed', {
          reason: 'cs2_not_found',
          impact: 'no matches can be detected until CS2 is located',
          note: 'player can set the CS2 path manually in settings',
        });
        capture('GSI_SETUP_FAILED', { reason: 'cs2_not_found' });
      }
    } catch (error) {
      diagnostics('gsi.config', 'failed', { reason: 'startup_exception', error: String(error) });
    }
    // Taken and subscribed after the steps above, so the folder that `askRunningGame` may have
    // saved meanwhile doesn't set off a recheck.
    this.lastLocation = settings.getSettings().cs2Location;
    appEvents.on('settingsUpdated', this.onSettings);
  }

  stop() {
    this.needs.appEvents.off('settingsUpdated', this.onSettings);
  }

  /** A game that nobody could find tells where it is; its new place in the settings does the rest. */
  async gameRuns(trigger: LaunchTrigger) {
    if (!this.needs.link.cs2Found) await this.askRunningGame(trigger);
  }

  /** Installs the game config now, at the user's wish. Throws a sentence for the user. */
  async verify() {
    this.needs.diagnostics('gsi.config', 'ok', { stage: 'requested', trigger: 'explicit' });
    const error = await this.setUpAgain();
    if (error) throw new Error(error);
  }

  /** The user has named another folder for CS2. Answers whether the game can reach the app now. */
  async recheck(): Promise<boolean> {
    return (await this.setUpAgain()) === null;
  }

  private async setUpAgain(): Promise<string | null> {
    const { install, link, diagnostics } = this.needs;
    // Otherwise `gameFolder` would answer from memory and miss the new folder.
    install.forgetPaths();
    const gamePath = await install.gameFolder();
    link.cs2Found = gamePath !== null;
    if (gamePath) return this.installConfig(gamePath, 'after_setup');
    diagnostics('gsi.config', 'failed', { reason: 'cs2_not_found' });
    return "Couldn't find Counter-Strike 2, so the game integration file wasn't installed.";
  }

  /** Answers what went wrong, in a sentence for the user. */
  private async installConfig(gamePath: string, context: 'startup' | 'after_setup'): Promise<string | null> {
    const { config, link, install, isGameRunning, capture } = this.needs;
    // A null port leaves the choice to `ensure`: the port already in the file, else the usual one.
    const result = await config.ensure(gamePath, link.port ?? undefined);
    const error = result.action === 'failed' ? result.error : null;
    // The second value is true when the file was copied or updated, which a game that is already
    // running hasn't read.
    link.setConfig(error, error === null && result.action !== 'unchanged');
    if (result.action === 'copied' || result.action === 'updated') install.forgetPaths();
    if (result.action === 'failed' && context === 'startup') capture('GSI_SETUP_FAILED', { reason: result.reason });
    const game = { listenerPort: link.port, running: await isGameRunning(), heard: link.postsTotal > 0 };
    await config.report(gamePath, context, game);
    return error;
  }

  private async askRunningGame(trigger: 'startup' | LaunchTrigger): Promise<string | null> {
    const { settings, install, isGameRunning, runningGamePath, diagnostics } = this.needs;
    const program = (await isGameRunning()) ? await runningGamePath() : null;
    const path = program && (await normalizeGamePath(program));
    if (!path) return null;
    diagnostics('cs2.path', 'ok', { via: 'running_process', path, trigger });
    // The setting comes first, because the search that `forgetPaths` makes necessary starts from
    // it.
    await settings.setSettings({ cs2Location: path });
    install.forgetPaths();
    return path;
  }
}
