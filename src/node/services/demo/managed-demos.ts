import { readdir, rm, rmdir } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { retryWhileBusy } from '../storage/files/busy-file.ts';

/** Files that stay busy are left for the next start. */
export const removeFile = (path: string) => retryWhileBusy(() => rm(path, { force: true })).catch(() => {});

/** The demos of an archive share a folder, which goes with the last of them. */
export async function removeUnpackedDemo(path: string) {
  await removeFile(path);
  await rmdir(dirname(path)).catch(() => {});
}

/** Removes what was unpacked for jobs that are over: an app that was cut off leaves such demos behind. */
export async function tidyUnpackedDemos(importFolder: string, inUse: readonly string[]) {
  const folders = new Set(inUse.map((path) => dirname(path)));
  const names = await readdir(importFolder).catch(() => []);
  const left = names.map((name) => join(importFolder, name)).filter((folder) => !folders.has(folder));
  for (const folder of left) await rm(folder, { recursive: true, force: true }).catch(() => {});
}
