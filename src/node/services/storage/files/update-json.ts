import { readFile } from 'node:fs/promises';
import { retryWhileBusy } from './busy-file.ts';
import { withFileLocked } from './file-lock.ts';
import { isMissingError } from './is-there.ts';
import { replaceContent } from './write-file.ts';

/** The parsed file, or null when there is none. Rejects when it can't be read or parsed. */
export async function readJson<T>(path: string): Promise<T | null> {
  let text: string;
  try {
    text = await retryWhileBusy(() => readFile(path, 'utf8'));
  } catch (error) {
    if (isMissingError(error)) return null;
    throw error;
  }
  return JSON.parse(text) as T;
}

/**
 * Changes a JSON file that others change too. `update` gets the current object, or null when there
 * is no file, and answers the new one, or null to leave all as it is. Resolves to whether the file
 * was written. A damaged file rejects and stays. An update must not wait for another one of the same
 * file: that one waits for it.
 */
export function updateJsonLocked<T extends object>(
  path: string,
  update: (current: T | null) => T | null | Promise<T | null>,
): Promise<boolean> {
  return withFileLocked(path, async () => {
    const next = await update(await readJson<T>(path));
    if (next === null) return false;
    await replaceContent(path, JSON.stringify(next, null, 2));
    return true;
  });
}
