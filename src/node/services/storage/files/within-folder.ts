import { sep } from 'node:path';
import { fileKey } from './file-lock.ts';

/** By the names alone: links are not followed, and nothing is touched. */
export function isWithinFolder(path: string, folder: string): boolean {
  const key = fileKey(folder);
  return fileKey(path).startsWith(key.endsWith(sep) ? key : key + sep);
}
