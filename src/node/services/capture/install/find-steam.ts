/*
 * Finds Steam's own folder by trying places in a fixed order: the STEAM_PATH variable, the
 * registry, then usual folders for the platform. A place counts only when it holds a `steamapps`
 * folder, and the first that does is answered together with how it was found; null means that none
 * did.
 */
import { homedir } from 'node:os';
import { join } from 'node:path';
import { isFolder } from '../../storage/files/is-there.ts';
import type { ReadRegistry } from './registry.ts';

export type FoundSteam = { path: string; via: 'env' | 'registry' | 'common_dir' | 'unix_dir' };

const holdsSteam = (folder: string) => isFolder(join(folder, 'steamapps'));

const registryPlaces = [
  ['HKCU\\Software\\Valve\\Steam', 'SteamPath'],
  ['HKLM\\SOFTWARE\\WOW6432Node\\Valve\\Steam', 'InstallPath'],
  ['HKLM\\SOFTWARE\\Valve\\Steam', 'InstallPath'],
] as const;

/** Where Windows keeps programs, on this machine. */
export const programFolders = (env: NodeJS.ProcessEnv) =>
  [env['ProgramFiles(x86)'], env.ProgramFiles].flatMap((folder) => (folder ? [join(folder, 'Steam')] : []));

export async function findSteam(readRegistry: ReadRegistry, env = process.env): Promise<FoundSteam | null> {
  // A variable that points elsewhere isn't an error; the search just goes on.
  if (env.STEAM_PATH && (await holdsSteam(env.STEAM_PATH))) return { path: env.STEAM_PATH, via: 'env' };
  for (const [key, name] of registryPlaces) {
    const path = await readRegistry(key, name, holdsSteam);
    if (path) return { path, via: 'registry' };
  }
  const common = [
    'C:\\Program Files (x86)\\Steam',
    'C:\\Program Files\\Steam',
    ...['D:', 'E:'].flatMap((drive) =>
      ['Steam', 'Program Files (x86)\\Steam', 'Program Files\\Steam'].map((folder) => `${drive}\\${folder}`),
    ),
    ...programFolders(env),
  ];
  // Other systems get an empty list here, as Windows does below, so just one of the two loops does
  // any work.
  for (const path of process.platform === 'win32' ? common : []) {
    if (await holdsSteam(path)) return { path, via: 'common_dir' };
  }
  const home = homedir();
  const unix = [join(home, '.steam/steam'), join(home, '.local/share/Steam'), '/Applications/Steam.app/Contents/MacOS'];
  for (const path of process.platform === 'win32' ? [] : unix) {
    if (await holdsSteam(path)) return { path, via: 'unix_dir' };
  }
  return null;
}
