import type { Settings } from '../../../../shared/records/settings.ts';
import type { PlayerAccount, RecordingRoot } from './locate-recording.ts';

/** What Steam's own files tell about the PC. */
export type SteamFacts = {
  /** Null without Steam. */
  steamFolder(): Promise<string | null>;
  /** Where Steam may record, the likeliest first; with `allAccounts` also for everyone else on this PC. */
  recordingRoots(playerSteamId: string | null, options: { allAccounts: boolean }): Promise<RecordingRoot[]>;
  /** The account of a player, else of whoever is signed in. */
  playerAccount(playerSteamId: string | null): Promise<PlayerAccount | null>;
  accountsOnPc(): Promise<number>;
  /** A game's name by its Steam id. */
  appName(appId: string): Promise<string | undefined>;
};

/** Without Steam there is only the folder that the settings name. */
export const withoutSteam = (settings: { getSettings(): Settings }): SteamFacts => ({
  steamFolder: async () => null,
  async recordingRoots() {
    const { recordingPath } = settings.getSettings();
    return recordingPath ? [{ root: recordingPath, source: 'saved', accountId: null }] : [];
  },
  playerAccount: async () => null,
  accountsOnPc: async () => 0,
  appName: async () => undefined,
});
