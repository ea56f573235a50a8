import { mkdir, open, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { retryWhileBusy } from './busy-file.ts';
import { isFolder } from './is-there.ts';

/** Makes a folder and those above it, unless it is there. */
export async function makeFolder(path: string, make: (path: string) => Promise<unknown> = makeAll) {
  try {
    await make(path);
  } catch (error) {
    // Windows refuses to make a drive's root, even one that is there.
    if (!(await isFolder(path))) throw error;
  }
}

const makeAll = (path: string) => mkdir(path, { recursive: true });

/** Rejects where no file can be made. Nothing else tells: Windows calls every folder writable. */
export async function tryToWriteIn(folder: string) {
  const trial = join(folder, `.tolvanex-trial-${process.pid}-${Math.random().toString(36).slice(2)}`);
  const file = await open(trial, 'wx');
  await file.close();
  await retryWhileBusy(() => rm(trial, { force: true }));
}
