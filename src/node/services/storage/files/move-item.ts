/*
 * Moves files and folders by renaming them, and falls back to a copy where a rename can't cross
 * drives. moveItem picks the way: mergeFolder calls it again for each entry when both sides are
 * folders, and copyItem takes over on EXDEV. The outcomes travel back up, so one failed entry
 * makes the whole folder count as failed. What couldn't be moved stays at its old place.
 */
import { cp, lstat, readdir, rename, rm, rmdir } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import type { AppLog } from '../../logging/app-log.ts';
import { retryWhileBusy } from './busy-file.ts';
import { makeFolder } from './make-folder.ts';
import { sizeOf } from './size-of.ts';
import { flushFile, replaceFile } from './write-file.ts';

export type MoveOutcome = 'moved' | 'copied' | 'skipped' | 'failed';

/** Ends the names of copies that are under way. */
export const moving = '.tolvanex-moving';

/**
 * Undefined means that lstat failed, mostly because nothing is there. A link to a folder counts as
 * no folder, since lstat doesn't follow it.
 */
const isDirectory = (path: string) =>
  lstat(path).then(
    (entry) => entry.isDirectory(),
    () => undefined,
  );

/**
 * Moves a file or a folder, also to another drive. Folders that are there already take in what they lack; a file
 * that is there stays, and so does the one that wanted its place.
 */
export async function moveItem(from: string, to: string, log: AppLog): Promise<MoveOutcome> {
  const [isFolder, isTaken] = await Promise.all([isDirectory(from), isDirectory(to)]);
  if (isFolder === undefined) return 'skipped';
  if (isTaken !== undefined) return isFolder && isTaken ? mergeFolder(from, to, log) : 'failed';
  try {
    await makeFolder(dirname(to));
    await retryWhileBusy(() => rename(from, to));
    return 'moved';
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'EXDEV') return copyItem(from, to, log);
    log.warn(`Data directory: couldn't move ${from}:`, error);
    return 'failed';
  }
}

async function mergeFolder(from: string, to: string, log: AppLog): Promise<MoveOutcome> {
  const outcomes = new Set<MoveOutcome>();
  for (const name of await readdir(from)) outcomes.add(await moveItem(join(from, name), join(to, name), log));
  // The folder still holds the failed entry, so it has to stay.
  if (outcomes.has('failed')) return 'failed';
  // Without `recursive` this refuses a folder that isn't empty, so a file that turned up during
  // the loop survives.
  await rmdir(from).catch(() => {});
  return outcomes.has('copied') ? 'copied' : 'moved';
}

async function copyItem(from: string, to: string, log: AppLog): Promise<MoveOutcome> {
  // Beside the target, so that the last step is a rename on one drive, and a half-done copy
  // doesn't carry the final name.
  const copy = `${to}${moving}`;
  try {
    // Of an earlier try that was cut off.
    await rm(copy, { recursive: true, force: true });
    await cp(from, copy, { recursive: true, preserveTimestamps: true });
    // Measured after the copying: what the original gained meanwhile makes the copy short, and the
    // original is kept.
    const [before, after] = [await sizeOf(from), await sizeOf(copy)];
    if (after < before) {
      log.warn(`Data directory: copy of ${from} is short (${after} < ${before} bytes); leaving the original in place`);
      await rm(copy, { recursive: true, force: true });
      return 'failed';
    }
    // replaceFile flushes just the folder's entry, so the contents must be on the drive before it,
    // and before the original goes.
    await flushAll(copy);
    await replaceFile(copy, to);
  } catch (error) {
    log.warn(`Data directory: couldn't copy ${from}:`, error);
    await rm(copy, { recursive: true, force: true }).catch(() => {});
    return 'failed';
  }
  // The copy is in place by now, so a leftover original is logged and the outcome is still
  // 'copied'.
  await rm(from, { recursive: true, force: true }).catch((error) =>
    log.warn(`Data directory: copied ${from}, but couldn't remove it:`, error),
  );
  return 'copied';
}

async function flushAll(path: string): Promise<void> {
  if (!(await isDirectory(path))) return flushFile(path);
  for (const name of await readdir(path)) await flushAll(join(path, name));
}
