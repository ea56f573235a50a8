/*
 * Answers how much room a folder's drive has, asking the nearest folder above while the folder
 * itself doesn't exist.
 */
import { statfs } from 'node:fs/promises';
import { dirname } from 'node:path';
import { isMissingError } from './is-there.ts';
import { bytesPerGB } from './size-of.ts';

/** Of the drive that a folder is on, or will be. */
export async function driveSpace(folder: string): Promise<{ freeGB: number; totalGB: number }> {
  try {
    const { bavail, blocks, bsize } = await statfs(folder);
    return { freeGB: (bavail * bsize) / bytesPerGB, totalGB: (blocks * bsize) / bytesPerGB };
  } catch (error) {
    // A root is its own dirname, which ends the climb: for a missing /a/b it asks /a, then /.
    const isNotMadeYet = isMissingError(error) && dirname(folder) !== folder;
    if (isNotMadeYet) return driveSpace(dirname(folder));
    throw error;
  }
}
