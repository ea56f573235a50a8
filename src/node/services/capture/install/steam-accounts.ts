/*
 * Turns Steam's files into account records. The numeric folders under `userdata` give the ids,
 * each account's `localconfig.vdf` gives its name and recording settings, and `loginusers.vdf`
 * tells who is signed in. That last file uses the long Steam id, which is converted so that both
 * sources can be compared. Parsed accounts are kept until their file's modification time changes.
 */
import { readdir, stat } from 'node:fs/promises';
import { join } from 'node:path';
import type { PlayerAccount } from '../recording/locate-recording.ts';
import { type KeyValues, readKeyValues, recordAt, textAt } from './key-values.ts';

/**
 * The distance between the two kinds of id: 76561197961265729 less this is account 1000001. It is
 * a `bigint` because such ids are too large for exact numbers.
 */
const firstSteamId = 76561197960265728n;

/** The number that names an account's folders, from the id that games and web pages use. */
export function accountIdOf(steamId: string): string | undefined {
  // Checked first because `BigInt` throws on text that isn't a number.
  if (!/^\d{17}$/.test(steamId)) return undefined;
  const id = BigInt(steamId) - firstSteamId;
  return id > 0n ? String(id) : undefined;
}

export const steamIdOf = (accountId: string) => String(firstSteamId + BigInt(accountId));

/** The Steam accounts of this PC, as their settings files describe them. */
export class SteamAccounts {
  /**
   * By path of the settings file. A file without a usable account is remembered too, as undefined,
   * so it isn't parsed again at every call.
   */
  private readonly read = new Map<string, { modifiedMs: number; account: PlayerAccount | undefined }>();
  private readonly steamFolder: () => Promise<string | null>;

  constructor({ steamFolder }: { steamFolder(): Promise<string | null> }) {
    this.steamFolder = steamFolder;
  }

  async all(): Promise<PlayerAccount[]> {
    const steam = await this.steamFolder();
    if (!steam) return [];
    const names = await readdir(join(steam, 'userdata')).catch(() => []);
    // Leaves out `0`, names with leading zeros and anything that isn't a number.
    const ids = names.filter((name) => /^[1-9]\d*$/.test(name));
    return (await Promise.all(ids.map((id) => this.account(steam, id)))).flatMap((account) => account ?? []);
  }

  async signedInId(): Promise<string | undefined> {
    const steam = await this.steamFolder();
    const values = steam ? await readKeyValues(join(steam, 'config', 'loginusers.vdf')) : undefined;
    const users = Object.entries(recordAt(values, 'users'));
    const since = ([, user]: (typeof users)[number]) => Number(textAt(user as KeyValues, 'Timestamp') ?? 0);
    const latest = users.toSorted((a, b) => since(b) - since(a))[0];
    // The account marked as most recent wins; without a mark it is the one with the latest
    // timestamp, where a missing timestamp counts as 0.
    const current = users.find(([, user]) => textAt(user as KeyValues, 'MostRecent') === '1') ?? latest;
    return current && accountIdOf(current[0]);
  }

  /** Steam rewrites these files now and then, and they are large. */
  private async account(steam: string, id: string): Promise<PlayerAccount | undefined> {
    const path = join(steam, 'userdata', id, 'config', 'localconfig.vdf');
    const modifiedMs = (await stat(path).catch(() => undefined))?.mtimeMs;
    if (modifiedMs === undefined) return undefined;
    const known = this.read.get(path);
    if (known?.modifiedMs === modifiedMs) return known.account;
    // The time was taken before reading. If Steam rewrites the file in between, the next call sees
    // a newer time and reads again.
    const account = describe(steam, id, recordAt(await readKeyValues(path), 'UserLocalConfigStore'), modifiedMs);
    this.read.set(path, { modifiedMs, account });
    return account;
  }
}

function describe(steam: string, id: string, config: KeyValues, configModifiedMs: number): PlayerAccount | undefined {
  const name = textAt(config, 'friends', id, 'name');
  if (!name) return undefined;
  const recording = recordAt(config, 'GameRecording');
  const recordMode = textAt(recording, 'BackgroundRecordMode') ?? null;
  const account: PlayerAccount = {
    id,
    name,
    path: textAt(recording, 'BackgroundRecordPath') ?? join(steam, 'userdata', id, 'gamerecordings'),
    recordingEnabled: recordMode === '1',
    recordMode,
    configModifiedMs,
  };
  const overlays = [
    textAt(config, 'system', 'EnableGameOverlay'),
    textAt(config, 'Software', 'Valve', 'Steam', 'apps', '730', 'OverlayAppEnable'),
  ];
  // Stays unset when neither setting is there, so unknown differs from enabled. A `0` in either
  // one, for all games or for this one, means disabled.
  if (overlays.some(Boolean)) account.overlayDisabled = overlays.includes('0');
  const ofGame = textAt(recording, 'PerGameSettings', '730', 'enabled');
  if (ofGame) account.cs2RecordingDisabled = ofGame === '0';
  return account;
}
