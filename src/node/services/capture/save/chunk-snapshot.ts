import { link, mkdir, readdir, rm } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import type { AppLog } from '../../logging/app-log.ts';
import { pathKey } from '../../storage/files/compare-paths.ts';
import { isMissingError } from '../../storage/files/is-there.ts';
import { chunksAmong, initName, pictureStream, soundStream } from '../recording/clip-name.ts';
import { isWholeChunk } from '../recording/whole-chunk.ts';

/** The chunks that one save reads. Steam deletes its oldest ones at any time: hard links keep them. */
export type ChunkSnapshot = {
  /** Null when nothing could be pinned. */
  dir: string | null;
  /** Paths in order: inside `dir`, else the originals. */
  chunks: string[];
  inits: { video: string | null; audio: string | null };
  /** Names of files that were gone already. */
  missing: string[];
  usedHardlinks: boolean;
};

/** On the recording's own drive: a hard link can't leave it. */
export const stagingRootOf = (recordingRoot: string) => join(recordingRoot, 'tolvanex-staging');

export const snapshotFolderFor = (clipFolder: string, nowMs: number) =>
  join(stagingRootOf(dirname(dirname(clipFolder))), `${basename(clipFolder)}-${nowMs}`);

const isThere = (error: unknown) => error instanceof Error && 'code' in error && error.code === 'EEXIST';

/** Links the chunks into `dir`, where an earlier try may have left some. */
export async function pinRecordingChunks(
  clipFolder: string,
  chunks: readonly string[],
  dir: string,
  log: AppLog,
): Promise<ChunkSnapshot> {
  const unpinned: ChunkSnapshot = {
    dir: null,
    chunks: [...chunks],
    inits: { video: null, audio: null },
    missing: [],
    usedHardlinks: false,
  };
  try {
    await mkdir(dir, { recursive: true });
  } catch (error) {
    const { message } = error as Error;
    log.warn(`Chunk snapshot unavailable (mkdir failed), reading originals: ${message}`);
    return unpinned;
  }

  const missing: string[] = [];
  const pin = async (path: string) => {
    const pinned = join(dir, basename(path));
    try {
      await link(path, pinned);
    } catch (error) {
      if (isThere(error)) return pinned;
      if (!isMissingError(error)) throw error;
      missing.push(basename(path));
      return null;
    }
    return pinned;
  };
  try {
    const video = await pin(join(clipFolder, initName(pictureStream)));
    const audio = await pin(join(clipFolder, initName(soundStream)));
    const pinned: string[] = [];
    // One after the other: the first in the list are the next that Steam deletes.
    for (const chunk of chunks) {
      const path = await pin(chunk);
      if (path) pinned.push(path);
    }
    if (missing.length > 0) {
      log.warn(`Chunk snapshot: ${missing.length} file(s) were already gone when extraction started`);
    }
    log.info(`Chunk snapshot: pinned ${pinned.length} chunks in ${dir}`);
    return { dir, chunks: pinned, inits: { video, audio }, missing, usedHardlinks: true };
  } catch (error) {
    log.warn('Chunk snapshot unavailable (hardlinks unsupported on recording volume), reading originals', error);
    await rm(dir, { recursive: true, force: true });
    return unpinned;
  }
}

/** The snapshot that an earlier run left in a folder; null when there is none. */
export async function snapshotFromFolder(dir: string): Promise<ChunkSnapshot | null> {
  const files: string[] = await readdir(dir).catch(() => []);
  const chunks = chunksAmong(files).map(({ name }) => join(dir, name));
  if (chunks.length === 0) return null;
  const [video, audio] = [initName(pictureStream), initName(soundStream)].map((name) =>
    files.includes(name) ? join(dir, name) : null,
  ) as [string | null, string | null];
  return { dir, chunks, inits: { video, audio }, missing: [], usedHardlinks: true };
}

/** The snapshot without the chunks that would cost the video everything after them. */
export async function leaveOutDamaged(snapshot: ChunkSnapshot, log: AppLog): Promise<ChunkSnapshot> {
  const { dir, chunks } = snapshot;
  const damaged: string[] = [];
  const unchecked = chunks.values();
  const check = async () => {
    for (const path of unchecked) if (!(await isWholeChunk(path).catch(() => true))) damaged.push(path);
  };
  await Promise.all(Array.from({ length: 8 }, check));
  // So many can't be accidents: then it is this check that doesn't understand them.
  if (damaged.length === 0 || damaged.length > chunks.length / 2) return snapshot;
  log.warn(`Leaving out ${damaged.length} damaged chunk(s): ${damaged.map((path) => basename(path)).join(', ')}`);
  if (dir) for (const path of damaged) await rm(path, { force: true });
  return { ...snapshot, chunks: chunks.filter((path) => !damaged.includes(path)) };
}

/** Frees the chunks that no save needs any more. `keep` holds the folders of the others, by `pathKey`. */
export async function removeStaleSnapshots(recordingRoot: string, keep: ReadonlySet<string>, log: AppLog) {
  const stagingRoot = stagingRootOf(recordingRoot);
  try {
    const names = await readdir(stagingRoot).catch((error: unknown) => {
      if (isMissingError(error)) return null;
      throw error;
    });
    if (!names) return;
    const stale = names.map((name) => join(stagingRoot, name)).filter((dir) => !keep.has(pathKey(dir)));
    for (const dir of stale) await rm(dir, { recursive: true, force: true });
    if (keep.size === 0) {
      await rm(stagingRoot, { recursive: true, force: true });
      log.info(`Removed stale chunk snapshot staging at ${stagingRoot}`);
    } else if (stale.length > 0) {
      log.info(`Removed ${stale.length} stale chunk snapshot(s) at ${stagingRoot}`);
    }
  } catch (error) {
    log.warn(`Failed to remove stale chunk snapshots at ${stagingRoot}: ${(error as Error).message}`);
  }
}
