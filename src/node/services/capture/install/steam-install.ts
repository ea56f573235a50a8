/*
 * Builds the game install, the accounts and the Steam facts so that they share one source for
 * Steam's folder. Accounts and facts ask the install for it at each call instead of holding a
 * path, so they follow whatever the install answers at that time.
 */
import type { Settings } from '../../../../shared/records/settings.ts';
import type { Diagnostics } from '../../logging/diagnostics.ts';
import type { SteamFacts } from '../recording/steam-facts.ts';
import { GameInstall } from './game-install.ts';
import { createSteamFacts } from './read-steam-facts.ts';
import { createReadRegistry } from './registry.ts';
import { SteamAccounts } from './steam-accounts.ts';

export type SteamInstall = { install: GameInstall; accounts: SteamAccounts; facts: SteamFacts };

/** Steam on this PC: where it is, whom it belongs to, and the game in it. */
export function openSteamInstall(needs: {
  settings: { getSettings(): Settings };
  diagnostics: Diagnostics;
}): SteamInstall {
  const install = new GameInstall({ ...needs, readRegistry: createReadRegistry() });
  const steamFolder = () => install.steamFolder();
  const accounts = new SteamAccounts({ steamFolder });
  return { install, accounts, facts: createSteamFacts({ ...needs, accounts, steamFolder }) };
}
