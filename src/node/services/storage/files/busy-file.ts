import { setTimeout as wait } from 'node:timers/promises';

const tries = 8;
const pauseMs = 250;

/** Windows answers so while another program, often a virus scanner, has the file open. */
export const isBusyError = (error: unknown) =>
  error instanceof Error && 'code' in error && ['EBUSY', 'EPERM', 'EACCES'].includes(String(error.code));

/** Tries a rename or delete again while another program holds the file. */
export async function retryWhileBusy<T>(action: () => Promise<T>): Promise<T> {
  for (let triesLeft = tries - 1; ; triesLeft--) {
    try {
      return await action();
    } catch (error) {
      if (triesLeft === 0 || !isBusyError(error)) throw error;
      await wait(pauseMs);
    }
  }
}
