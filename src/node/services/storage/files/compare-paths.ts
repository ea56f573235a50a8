import { resolve, sep } from 'node:path';

/** One text for one file or folder, however its path is spelled. */
export function pathKey(path: string) {
  const fullPath = resolve(path);
  return process.platform === 'win32' ? fullPath.toLowerCase() : fullPath;
}

export const isSamePath = (a: string, b: string) => pathKey(a) === pathKey(b);

/** By the names alone: links are not followed, and nothing is touched. */
export function isWithinFolder(path: string, folder: string): boolean {
  const key = pathKey(folder);
  return pathKey(path).startsWith(key.endsWith(sep) ? key : key + sep);
}
