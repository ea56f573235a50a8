import { stat, statfs } from 'node:fs/promises';
import { makeFolder, tryToWriteIn } from '../../storage/files/make-folder.ts';
import { spareBytes } from '../tuning.ts';

/** Whether a video could be written there now. Makes the folder when it is missing. */
export async function canWriteIn(folder: string): Promise<boolean> {
  try {
    await makeFolder(folder);
    await tryToWriteIn(folder);
    return true;
  } catch {
    return false;
  }
}

export async function hasRoomFor(files: readonly string[], folder: string): Promise<boolean> {
  const sizes = await Promise.all(
    files.map((path) =>
      stat(path).then(
        ({ size }) => size,
        () => 0,
      ),
    ),
  );
  const drive = await statfs(folder).catch(() => undefined);
  return !drive || sizes.reduce((sum, size) => sum + size, spareBytes) <= drive.bavail * drive.bsize;
}

/** Also by the words of the video tool. */
export const isDriveFull = (error: unknown) => /ENOSPC|no space left/i.test(String((error as Error)?.message));
