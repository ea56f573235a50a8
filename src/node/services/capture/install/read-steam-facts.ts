/*
 * Answers where Steam records and whose account counts, by joining three sources: the app's saved
 * recording folder, the accounts read from Steam's files, and the account signed in. Choosing the
 * player's account comes first, since the list of folders is labelled and freed of repeated
 * accounts by that choice. Nothing is kept here between calls, so a changed setting counts at the
 * next question.
 */
import { join } from 'node:path';
import type { Settings } from '../../../../shared/records/settings.ts';
import { isSamePath } from '../../storage/files/compare-paths.ts';
import type { PlayerAccount, RecordingRoot } from '../recording/locate-recording.ts';
import type { SteamFacts } from '../recording/steam-facts.ts';
import { steamLibraries } from './find-game.ts';
import { readKeyValues, textAt } from './key-values.ts';
import { accountIdOf, type SteamAccounts } from './steam-accounts.ts';

type Needs = {
  settings: { getSettings(): Settings };
  accounts: Pick<SteamAccounts, 'all' | 'signedInId'>;
  steamFolder(): Promise<string | null>;
};

/**
 * Null when no account records into this folder; the first match wins when several do.
 */
const ownerOf = (root: string, accounts: readonly PlayerAccount[]) =>
  accounts.find(({ path }) => isSamePath(path, root))?.id ?? null;

/** Reads from Steam's own files where it records, and for whom: each account of the PC has its own settings. */
export function createSteamFacts({ settings, accounts, steamFolder }: Needs): SteamFacts {
  const savedRoot = () => settings.getSettings().recordingPath;

  /** The player's account, else the one signed in, else the one that records where the app looks. */
  async function accountOf(all: readonly PlayerAccount[], playerSteamId: string | null) {
    // An undefined id matches no account, so a malformed or missing one falls through to the next
    // choice.
    const withId = (wanted: string | undefined) => all.find(({ id }) => id === wanted);
    const saved = savedRoot();
    return (
      withId(playerSteamId ? accountIdOf(playerSteamId) : undefined) ??
      withId(await accounts.signedInId()) ??
      all.find(({ path }) => saved && isSamePath(path, saved)) ??
      null
    );
  }

  return {
    steamFolder,
    playerAccount: async (playerSteamId) => accountOf(await accounts.all(), playerSteamId),
    accountsOnPc: async () => (await accounts.all()).length,
    async recordingRoots(playerSteamId, { allAccounts }) {
      const saved = savedRoot();
      const all = await accounts.all();
      const player = await accountOf(all, playerSteamId);
      const signedInId = await accounts.signedInId();
      const rootsOf = (source: RecordingRoot['source'], wanted: (account: PlayerAccount) => boolean) =>
        all.filter(wanted).map(({ path, id }) => ({ root: path, source, accountId: id }));
      // The order is player, saved, signed-in, others, and each account appears under one source.
      // The saved folder isn't compared with the rest, so the same path can occur twice.
      return [
        ...rootsOf('player', ({ id }) => id === player?.id),
        ...(saved ? [{ root: saved, source: 'saved', accountId: ownerOf(saved, all) } as const] : []),
        ...rootsOf('signed-in', ({ id }) => id === signedInId && id !== player?.id),
        ...(allAccounts ? rootsOf('other-account', ({ id }) => id !== signedInId && id !== player?.id) : []),
      ];
    },
    async appName(appId) {
      const steam = await steamFolder();
      for (const library of steam ? await steamLibraries(steam) : []) {
        // `Number` keeps any other text out of the file name: an id that isn't numeric becomes
        // `NaN`. A missing manifest gives no name, and the next library is tried.
        const manifest = await readKeyValues(join(library, 'steamapps', `appmanifest_${Number(appId)}.acf`));
        const name = textAt(manifest, 'AppState', 'name');
        if (name) return name;
      }
      return undefined;
    },
  };
}
