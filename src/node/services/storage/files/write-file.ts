import { open, rename, rm, stat, writeFile } from 'node:fs/promises';
import { dirname } from 'node:path';
import { retryWhileBusy } from './busy-file.ts';
import { withFileLocked } from './file-lock.ts';
import { makeFolder } from './make-folder.ts';

/**
 * Writes the file whole: a reader sees the old content or the new one, and once this resolves, the
 * new one outlives a crash and a power cut.
 */
export const writeFileSafely = (path: string, content: string | Uint8Array) =>
  withFileLocked(path, () => replaceContent(path, content));

/** The same for a caller that holds the file's lock. */
export async function replaceContent(path: string, content: string | Uint8Array) {
  const temporaryPath = `${path}.tmp`;
  await makeFolder(dirname(path));
  try {
    await writeFile(temporaryPath, content, { flush: true });
    await replaceFile(temporaryPath, path);
  } catch (error) {
    await rm(temporaryPath, { force: true }).catch(() => {});
    throw error;
  }
}

/** Removes what a write has left that an earlier run of the app was cut off in. A newer one is still under way. */
export async function removeCutOffWrite(temporaryPath: string) {
  const written = await stat(temporaryPath).catch(() => undefined);
  if (written && written.mtimeMs < performance.timeOrigin) await rm(temporaryPath, { force: true });
}

/** Once this resolves, a finished file outlives a power cut. */
export async function flushFile(path: string) {
  await using file = await open(path, 'r+');
  await file.sync();
}

/** Puts a finished and flushed file in the place of another. */
export async function replaceFile(newPath: string, path: string) {
  await retryWhileBusy(() => rename(newPath, path));
  await flushFolder(dirname(path));
}

/** Without this a power cut may undo a rename. Windows has no such call and needs none. */
async function flushFolder(path: string) {
  if (process.platform === 'win32') return;
  const folder = await open(path);
  try {
    await folder.sync();
  } catch {
    // Some network drives can't; the file itself is written all the same.
  } finally {
    await folder.close();
  }
}

/** Keeps a file that can't be read under another name, so that a fresh one can take its place. Answers that name. */
export async function setDamagedFileAside(path: string): Promise<string> {
  const asidePath = `${path}.damaged-${Date.now()}`;
  await retryWhileBusy(() => rename(path, asidePath));
  return asidePath;
}
