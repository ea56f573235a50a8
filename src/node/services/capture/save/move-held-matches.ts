/*
 * Moves held matches into the library so that a cut at any step can be finished or undone by the
 * next run. The video is copied under a name ending in the moving suffix, then the held original
 * is renamed with that suffix, which marks the move as begun. Companions are copied next, the
 * copies are renamed into place, and the held files go last. The next run reads the state from
 * those suffixes and the file sizes before it moves anything else.
 */
import { mkdir, readdir, rename, rm, rmdir, stat } from 'node:fs/promises';
import { basename, join } from 'node:path';
import type { AppLog } from '../../logging/app-log.ts';
import { isBusyError } from '../../storage/files/busy-file.ts';
import { companionsOf } from '../../storage/files/companions.ts';
import { isSamePath } from '../../storage/files/compare-paths.ts';
import { isThere } from '../../storage/files/is-there.ts';
import { moving } from '../../storage/files/move-item.ts';
import { replaceFile } from '../../storage/files/write-file.ts';
import { type BytePace, pacedCopyFile } from './paced-copy.ts';

export type MoveOptions = {
  log: AppLog;
  pace: BytePace;
  /** Runs the large copies one at a time. */
  lane(step: () => Promise<void>): Promise<unknown>;
  /**
   * Called after the held files were dealt with, and not for a move that the repair at the start
   * of a run finishes.
   */
  onMoved(heldVideo: string, libraryVideo: string): void;
};

type MoveOutcome = 'moved' | 'busy' | 'conflict' | 'failed';
export type MoveCounts = Record<MoveOutcome, number>;

const remove = (path: string) => rm(path, { recursive: true, force: true });

/** Brings matches that waited for the library's drive into the library. */
export async function moveHeldMatches(
  heldFolders: readonly string[],
  library: string,
  options: MoveOptions,
): Promise<MoveCounts> {
  const counts: MoveCounts = { moved: 0, busy: 0, conflict: 0, failed: 0 };
  for (const held of heldFolders) {
    if (isSamePath(held, library)) continue;
    // A folder that can't be listed or repaired counts as empty, so its matches wait for the next
    // run.
    const files = await repairInterruptedMoves(held, library, options.log).catch(() => []);
    for (const file of files.filter((name) => name.endsWith('.mkv'))) {
      try {
        counts[await moveHeldMatch(held, basename(file, '.mkv'), library, options)]++;
      } catch (error) {
        options.log.error(`Couldn't move held match ${file}:`, error);
        counts.failed++;
      }
    }
    // Only an empty folder goes.
    await rmdir(held).catch(() => {});
  }
  return counts;
}

async function moveHeldMatch(
  held: string,
  name: string,
  library: string,
  { log, pace, lane, onMoved }: MoveOptions,
): Promise<MoveOutcome> {
  const video = `${name}.mkv`;
  const [heldVideo, libraryVideo] = [join(held, video), join(library, video)];
  if (!(await isThere(heldVideo))) return 'failed';
  if (await isThere(libraryVideo)) {
    log.warn(`Held match ${name} stays held: the library already has ${video}`);
    return 'conflict';
  }
  const companions = companionsOf(video, await readdir(held));
  // These names must be free before copying: pacedCopyFile opens its target with 'wx' and copyAll
  // makes folders with a plain mkdir, so leftovers would make both fail.
  const copies = [video, ...companions].map((file) => join(library, `${file}${moving}`));
  const placed: string[] = [];
  // Takes back the temporary copies and whatever already got its final name. Failures are
  // swallowed so that the held match can still be restored afterwards.
  const giveUp = () => Promise.all([...copies, ...placed].map((copy) => remove(copy).catch(() => {})));
  try {
    // What an earlier try could not delete.
    await Promise.all(copies.map(remove));
    await lane(() => pacedCopyFile(heldVideo, `${libraryVideo}${moving}`, pace));
    try {
      // Comes after the long video copy, so until then the held video keeps its normal name. A
      // busy file is an expected outcome here: the copy is dropped and the match stays held.
      await rename(heldVideo, `${heldVideo}${moving}`);
    } catch (error) {
      if (!isBusyError(error)) throw error;
      await giveUp();
      return 'busy';
    }
    for (const file of companions) await copyAll(join(held, file), join(library, `${file}${moving}`), pace);
    // The video comes last: the library shows a match as soon as it is there.
    for (const file of [...companions, video]) {
      await replaceFile(join(library, `${file}${moving}`), join(library, file));
      placed.push(join(library, file));
    }
  } catch (error) {
    await giveUp();
    // Fails harmlessly when the held video had not been renamed yet.
    await rename(`${heldVideo}${moving}`, heldVideo).catch(() => {});
    log.error(`Couldn't move held match ${name} into the library, it stays held:`, error);
    return 'failed';
  }
  await removeHeld(held, name, [`${video}${moving}`, ...companions], log);
  log.info(`Moved held match ${name} into ${library}`);
  onMoved(heldVideo, libraryVideo);
  return 'moved';
}

/** Finishes or takes back the moves that were cut off. Answers the files that are held now. */
async function repairInterruptedMoves(held: string, library: string, log: AppLog): Promise<string[]> {
  const files = await readdir(held);
  for (const file of files.filter((name) => name.endsWith(`.mkv${moving}`))) {
    const video = file.slice(0, -moving.length);
    const name = basename(video, '.mkv');
    const [heldSize, librarySize] = await Promise.all(
      [join(held, file), join(library, video)].map((path) =>
        stat(path).then(
          ({ size }) => size,
          () => Number.NaN,
        ),
      ),
    );
    // Equal sizes mean the video reached its final name, which happens after the companions, so
    // the held files can go. A missing file gives NaN, which equals nothing: 1000 against NaN puts
    // the held video back.
    if (heldSize === librarySize) {
      await removeHeld(held, name, [file, ...companionsOf(video, files)], log);
      log.info(`Finished an interrupted move of held match ${name}`);
    } else {
      await rename(join(held, file), join(held, video));
      log.info(`Put back held match ${name} after an interrupted move`);
    }
  }
  const left = await readdir(held);
  for (const copy of (await readdir(library)).filter((name) => name.endsWith(moving))) {
    const file = copy.slice(0, -moving.length);
    // Removes a leftover copy if its source is still held, under either name. Copies that belong
    // to another held folder stay.
    if (left.includes(file) || left.includes(copy)) await remove(join(library, copy));
  }
  return left;
}

/**
 * A companion may be a folder, which is copied entry by entry, one after the other.
 */
async function copyAll(from: string, to: string, pace: BytePace) {
  if (!(await stat(from)).isDirectory()) return pacedCopyFile(from, to, pace);
  await mkdir(to);
  for (const file of await readdir(from)) await copyAll(join(from, file), join(to, file), pace);
}

async function removeHeld(held: string, name: string, files: readonly string[], log: AppLog) {
  for (const file of files) {
    await remove(join(held, file)).catch((error) =>
      log.warn(`Moved ${name} into the library, but couldn't remove the held ${file}:`, error),
    );
  }
}
