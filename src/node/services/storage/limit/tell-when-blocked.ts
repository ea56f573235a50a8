/*
 * Listens to each disk check and turns a change of the blocked state into one captured event, and
 * into one notification when recording itself is blocked. Two remembered strings hold what was
 * told last, so repeated checks with the same result stay silent.
 */
import type { DiskStatus } from '../../../../shared/records/disk-status.ts';
import { storageCleanupMessage } from '../../../../shared/storage-cleanup-message.ts';
import type { AppEvents } from '../../../app-events.ts';
import type { AppLog } from '../../logging/app-log.ts';
import type { ShowNotification } from '../../notifications/show-notification.ts';

type Needs = {
  appEvents: AppEvents;
  capture(event: string, properties: Record<string, unknown>): void;
  showNotification: ShowNotification;
  openWindow(): void;
  log: AppLog;
};

/** Tells, once each time, that cleaning up can't make room, and the player when matches can't be saved. */
export function tellWhenBlocked({ appEvents, capture, showNotification, openWindow, log }: Needs) {
  let told = '';
  let toldPlayer = '';
  const onChecked = (status: DiskStatus) => {
    // A failed check leaves both strings as they are, so it doesn't make an old reason count as
    // new.
    if (status.error) return;
    const { cleanupBlockedReason: reason, isRecordingBlocked } = status;
    // 'PROTECTED false' turning into 'DISK_FULL true' is news; an empty state means that nothing
    // is blocked, and it resets `told`.
    const state = reason || isRecordingBlocked ? `${reason} ${isRecordingBlocked}` : '';
    if (state !== told && state !== '') {
      capture('DISK_CLEANUP_BLOCKED', {
        reason: reason ?? null,
        recording_blocked: isRecordingBlocked,
        locked_file_count: status.lockedFileCount ?? 0,
        error_codes: status.undeletableCodes ?? [],
        protected_size_gb: status.protectedGB,
        free_gb: status.freeSpaceGB,
        limit_gb: status.limitGB,
      });
    }
    told = state;
    if (!isRecordingBlocked) toldPlayer = '';
    else if (toldPlayer !== state) {
      // Set before showing, so a notification that throws isn't tried again at every check.
      toldPlayer = state;
      try {
        const body = storageCleanupMessage(status);
        showNotification({ kind: 'recording_blocked', title: 'Recording paused', body, onClick: openWindow });
      } catch (error) {
        log.warn('Failed to show recording-blocked notification:', error);
      }
    }
  };
  appEvents.on('diskChecked', onChecked);
  return () => void appEvents.off('diskChecked', onChecked);
}
