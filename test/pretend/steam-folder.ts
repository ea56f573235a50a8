import { mkdirSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';

export type SteamAccount = {
  /** Names the folder under `userdata`. */
  id: number;
  name: string;
  /** As Steam writes it: 0 off, 1 in the background, 2 by hand; missing when it was never set. */
  recordMode?: 0 | 1 | 2;
  /** Where this account records; without one, in `gamerecordings` of its own folder. */
  recordPath?: string;
  overlay?: boolean;
  /** The overlay and the recording of the game alone. */
  game?: { overlay?: boolean; recording?: boolean };
};

export type SteamSetup = { accounts: readonly SteamAccount[]; signedInId: number; libraries: readonly string[] };

/** Accounts are numbered from here in the 64-bit ids that games and web pages use. */
export const steamId64 = ({ id }: Pick<SteamAccount, 'id'>) => String(76561197960265728n + BigInt(id));

type KeyValues = { [key: string]: string | KeyValues | undefined };

/** Valve's text format for nested settings; a value that isn't set is left out. */
export function keyValuesText(values: KeyValues, indent = ''): string {
  const quoted = (text: string) => `"${text.replace(/[\\"]/g, '\\$&')}"`;
  return Object.entries(values)
    .map(([key, value]) => {
      if (value === undefined) return '';
      if (typeof value === 'string') return `${indent}${quoted(key)}\t\t${quoted(value)}\n`;
      return `${indent}${quoted(key)}\n${indent}{\n${keyValuesText(value, `${indent}\t`)}${indent}}\n`;
    })
    .join('');
}

const flag = (on: boolean | undefined) => (on === undefined ? undefined : on ? '1' : '0');

const accountSettings = ({ id, name, recordMode, recordPath, overlay, game }: SteamAccount): KeyValues => ({
  UserLocalConfigStore: {
    friends: { PersonaName: name, [id]: { name } },
    GameRecording: {
      BackgroundRecordMode: recordMode === undefined ? undefined : String(recordMode),
      BackgroundRecordPath: recordPath,
      PerGameSettings: game?.recording === undefined ? undefined : { 730: { enabled: flag(game.recording) } },
    },
    system: { EnableGameOverlay: flag(overlay) },
    Software: { Valve: { Steam: { apps: { 730: { OverlayAppEnable: flag(game?.overlay) } } } } },
  },
});

/** Writes Steam's own files. Written again, it is as if the player had changed something in Steam. */
export function writeSteamFolder(steam: string, { accounts, signedInId, libraries }: SteamSetup) {
  const write = (file: string, values: KeyValues) => {
    mkdirSync(dirname(join(steam, file)), { recursive: true });
    writeFileSync(join(steam, file), keyValuesText(values));
  };
  const folders = libraries.map((path, i) => [String(i), { path, label: '', apps: i ? { 730: '38000000000' } : {} }]);
  write('steamapps/libraryfolders.vdf', { libraryfolders: Object.fromEntries(folders) as KeyValues });
  const users = accounts.map((account) => [
    steamId64(account),
    { AccountName: `login${account.id}`, PersonaName: account.name, MostRecent: flag(account.id === signedInId) },
  ]);
  write('config/loginusers.vdf', { users: Object.fromEntries(users) as KeyValues });
  for (const account of accounts) write(`userdata/${account.id}/config/localconfig.vdf`, accountSettings(account));
}
