import { mkdir } from 'node:fs/promises';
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
