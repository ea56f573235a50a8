/*
 * Remembers where Steam and CS2 are, so that the disk and the registry are searched once and
 * callers at the same time share one search. The promises themselves are kept, so a null answer
 * stays as well until `forgetPaths` clears both.
 */
import type { Settings } from '../../../../shared/records/settings.ts';
import type { Diagnostics } from '../../logging/diagnostics.ts';
import { findGame } from './find-game.ts';
import { findSteam, type FoundSteam } from './find-steam.ts';
import type { ReadRegistry } from './registry.ts';

type Needs = {
  settings: { getSettings(): Settings };
  readRegistry: ReadRegistry;
  diagnostics: Diagnostics;
};

/** Where Steam and CS2 are installed. Each is looked for once, until somebody knows better. */
export class GameInstall {
  private steam: Promise<FoundSteam | null> | undefined;
  private game: Promise<string | null> | undefined;
  private readonly needs: Needs;

  constructor(needs: Needs) {
    this.needs = needs;
  }

  async steamFolder(): Promise<string | null> {
    this.steam ??= findSteam(this.needs.readRegistry);
    return (await this.steam)?.path ?? null;
  }

  gameFolder(): Promise<string | null> {
    this.game ??= this.search();
    return this.game;
  }

  /**
   * A search that is under way still answers those who wait for it.
   */
  forgetPaths() {
    this.steam = undefined;
    this.game = undefined;
  }

  private async search() {
    const { settings, readRegistry, diagnostics } = this.needs;
    this.steam ??= findSteam(readRegistry);
    // Read anew for each search, so a changed setting counts only after `forgetPaths`.
    const savedPath = settings.getSettings().cs2Location;
    return findGame({ savedPath, steam: await this.steam, readRegistry, diagnostics });
  }
}
