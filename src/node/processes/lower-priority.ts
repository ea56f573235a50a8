import { constants, setPriority } from 'node:os';

/** Lets the game and the app itself go first. */
export function lowerPriority(pid: number | undefined) {
  try {
    if (pid) setPriority(pid, constants.priority.PRIORITY_BELOW_NORMAL);
  } catch {
    // The process has ended already.
  }
}
