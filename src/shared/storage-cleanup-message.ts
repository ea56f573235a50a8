/*
 * Turns the state of the disk into the text that tells a user why cleanup fell short. The blocked
 * reason picks the message, and `isRecordingBlocked` decides what it says about new matches.
 */
import type { DiskStatus } from './records/disk-status.ts';

type CleanupState = Pick<
  DiskStatus,
  'cleanupBlockedReason' | 'isRecordingBlocked' | 'limitGB' | 'freeSpaceGB' | 'lockedFileCount'
>;

/**
 * Only a count of 1 is singular, so 0 gives "0 old recordings".
 */
export const oldRecordings = (count: number) => `${count} old recording${count === 1 ? '' : 's'}`;

/** Why cleaning up could not make enough room, and what helps. */
export function storageCleanupMessage(state: CleanupState): string {
  const { cleanupBlockedReason, isRecordingBlocked, limitGB, freeSpaceGB, lockedFileCount } = state;
  const saving = isRecordingBlocked
    ? "New matches can't be saved until there's space on the drive."
    : 'New matches still save while the drive has room.';
  switch (cleanupBlockedReason) {
    case 'PROTECTED':
      return `Everything left over your ${limitGB}GB storage limit is protected, already 2D-only, or your newest match, so there's nothing left to clear. ${saving} Unprotect some matches or raise the limit.`;
    case 'LOCKED':
      // A count of 0 would read oddly here, so the text then speaks of "some old recordings".
      return `Couldn't delete ${lockedFileCount ? oldRecordings(lockedFileCount) : 'some old recordings'} because another program has them open or Windows blocked it, so older matches are being cleared sooner to stay under your ${limitGB}GB limit. ${saving} Closing that program or restarting your PC usually frees them, or you can delete them yourself.`;
    case 'DISK_FULL':
      // While recording still works, the general sentence about saving gives way to one about the
      // 2D fallback.
      return `Your drive is almost full (${freeSpaceGB.toFixed(1)}GB free) and deleting old recordings can't free enough space. ${
        isRecordingBlocked
          ? saving
          : "Matches that don't fit as video are saved in 2D, with their sound, round markers and replay."
      } Clear space on the drive outside Tolvanex to keep full videos.`;
    // Also covers a state without a reason, so the function returns a text in that case too.
    default:
      return isRecordingBlocked
        ? "Storage is full and cleanup couldn't free enough space, so new matches can't be saved."
        : "Cleanup couldn't free as much space as planned.";
  }
}
