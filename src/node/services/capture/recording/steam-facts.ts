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
