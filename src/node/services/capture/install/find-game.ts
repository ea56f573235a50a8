/*
 * Finds the folder that holds CS2, either from a path that someone names or by searching. The
 * search goes from the saved path to Steam's libraries, the registry and, on Windows, some usual
 * folders, and stops at the first that really contains a CS2 program. A success goes to
 * diagnostics with the way it was found, the final failure with its reason and the places
 * searched.
 */
import { basename, dirname, join, resolve } from 'node:path';
import type { Diagnostics } from '../../logging/diagnostics.ts';
import { pathKey } from '../../storage/files/compare-paths.ts';
import { isFile } from '../../storage/files/is-there.ts';
import { type FoundSteam, programFolders } from './find-steam.ts';
import { type KeyValues, readKeyValues, textAt, valueAt } from './key-values.ts';
import type { ReadRegistry } from './registry.ts';

const gameFolderName = 'Counter-Strike Global Offensive';
const gameFolderIn = (library: string) => join(library, 'steamapps', 'common', gameFolderName);
const programs = ['game/bin/win64/cs2.exe', 'game/bin/linuxsteamrt64/cs2'];

async function holdsGame(folder: string): Promise<boolean> {
  const found = await Promise.all(programs.map((program) => isFile(join(folder, program))));
  return found.includes(true);
}

async function firstWithGame(folders: readonly string[]): Promise<string | undefined> {
  const tried = new Set<string>();
  for (const folder of folders) {
    const key = pathKey(folder);
    // A key in `tried` belongs to a folder without the game, since a hit returns at once; so
    // doubles cost no second look at the disk.
    if (!tried.has(key) && (await holdsGame(folder))) return folder;
    tried.add(key);
  }
  return undefined;
}

/** The game's folder, from whatever a user or a running process names of it. */
export async function normalizeGamePath(given: string): Promise<string | undefined> {
  const bare = given.trim().replace(/^"(.*)"$/, '$1');
  // `resolve` would turn a blank into the current working folder.
  if (!bare) return undefined;
  const path = resolve(bare);
  // On Linux the program is called plain `cs2`, which could also be a folder's name, so a path
  // that holds the game itself is kept as it is.
  const folder = /^cs2(?:\.exe)?$/i.test(basename(path)) && !(await holdsGame(path)) ? dirname(path) : path;
  const above = [folder];
  // For a program in `game/bin/win64` the folder is `win64`, and its parents are `bin`, `game`,
  // the game's own folder, which matches, and the one above that.
  for (let i = 0; i < 4; i++) above.push(dirname(above[i] as string));
  // The last two places go downwards, for a path that names the `common` folder or a whole
  // library.
  return firstWithGame([...above, join(folder, gameFolderName), gameFolderIn(folder)]);
}

/** Steam's libraries, its own folder first. */
export async function steamLibraries(steam: string): Promise<string[]> {
  const values = await readKeyValues(join(steam, 'steamapps', 'libraryfolders.vdf'));
  const entries = valueAt(values, 'libraryfolders');
  const paths = Object.entries(typeof entries === 'object' ? entries : {}).flatMap(([name, entry]) => {
    // Old files hold other things beside the numbered paths.
    if (typeof entry === 'string') return /^\d+$/.test(name) ? [entry] : [];
    return textAt(entry as KeyValues, 'path') ?? [];
  });
  // A repeated key keeps its first place in a Map but takes the later spelling, so Steam's folder
  // stays first even when the file lists it again.
  const unique = new Map([steam, ...paths].map((path) => [pathKey(path), path]));
  return Array.from(unique.values());
}

const registryPlaces = ['SOFTWARE', 'SOFTWARE\\WOW6432Node'].map(
  (root) => `HKLM\\${root}\\Microsoft\\Windows\\CurrentVersion\\Uninstall\\Steam App 730`,
);

const commonLibraries = ['C:', 'D:', 'E:', 'F:', 'G:'].flatMap((drive) =>
  ['SteamLibrary', 'Steam', 'Games\\SteamLibrary', 'Games\\Steam'].map((folder) => `${drive}\\${folder}`),
);

type Needs = {
  savedPath: string | undefined;
  steam: FoundSteam | null;
  readRegistry: ReadRegistry;
  diagnostics: Diagnostics;
  env?: NodeJS.ProcessEnv;
};

/** Looks for CS2's folder, the likeliest places first. */
export async function findGame({ savedPath, steam, readRegistry, diagnostics, env = process.env }: Needs) {
  const report = (via: string, path: string) => {
    diagnostics('cs2.path', 'ok', { via, path });
    return path;
  };
  if (savedPath) {
    const saved = await normalizeGamePath(savedPath);
    if (saved) return report('saved', saved);
    const note = 'cs2.exe not found under saved path, falling back to search';
    diagnostics('cs2.path', 'warn', { via: 'saved', reason: 'saved_path_invalid', note });
  }
  const libraries = steam ? await steamLibraries(steam.path) : [];
  if (steam) {
    const [count, list] = [libraries.length, libraries.join(';')];
    diagnostics('cs2.path', 'ok', { stage: 'libraries', count, libraries: list });
  }
  const inLibrary = await firstWithGame(libraries.map(gameFolderIn));
  if (inLibrary) return report('library_scan', inLibrary);
  for (const key of registryPlaces) {
    const path = await readRegistry(key, 'InstallLocation', holdsGame);
    if (path) return report('registry', path);
  }
  // Steam's usual program folders are added only when Steam wasn't found; otherwise its libraries
  // have been searched already.
  const others = process.platform === 'win32' ? [...commonLibraries, ...(steam ? [] : programFolders(env))] : [];
  const known = new Set(libraries.map(pathKey));
  const untried = others.filter((path) => !known.has(pathKey(path)));
  const elsewhere = await firstWithGame(untried.map(gameFolderIn));
  if (elsewhere) return report('common_dir', elsewhere);
  const reason = steam ? 'not_in_any_library' : 'steam_not_found';
  diagnostics('cs2.path', 'failed', { reason, searched: [...libraries, ...untried].join(';') });
  return null;
}
