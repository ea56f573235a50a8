import { chmod, rm } from 'node:fs/promises';
import { setTimeout as wait } from 'node:timers/promises';
import { isBusyError } from './busy-file.ts';

const tries = 5;
const firstPauseMs = 100;

const codeOf = (error: unknown) => (error as NodeJS.ErrnoException).code ?? '';

const removeFile = (path: string) => rm(path, { force: true });

/** Deletes a file that a player or a virus scanner may hold for another moment. One that is gone counts as deleted. */
export async function deleteWithRetry(path: string, debug: (line: string) => void, remove = removeFile) {
  let isWritable = false;
  for (let attempt = 0; ;) {
    try {
      return await remove(path);
    } catch (error) {
      if (!isWritable && ['EPERM', 'EACCES'].includes(codeOf(error))) {
        // Windows refuses to delete a file that is marked as read-only.
        isWritable = true;
        await chmod(path, 0o666).catch(() => {});
        continue;
      }
      if (!isBusyError(error) || attempt === tries - 1) throw error;
      const pauseMs = firstPauseMs * 2 ** attempt;
      attempt++;
      debug(`File busy, retrying delete in ${pauseMs}ms (attempt ${attempt}/${tries}): ${path}`);
      await wait(pauseMs);
    }
  }
}
