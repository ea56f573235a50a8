/*
 * Turns a stream of disk statuses into notices about blocked recording, stuck files, cleanups and
 * low space. Each check keeps what it last told and compares the new status with it, so an
 * unchanged status is silent. For a lasting trouble, undefined means that none is being told: from
 * there a notice is raised, a changed text updates it under the same key, and the end of the
 * trouble dismisses or replaces it.
 */
import type { DiskStatus } from '../../shared/records/disk-status.ts';
import { oldRecordings, storageCleanupMessage } from '../../shared/storage-cleanup-message.ts';
import type { NoticeStore } from './notice-store.ts';
import { storageAction, stuckFilesNotice } from './stuck-files.ts';

/** Room for a few matches. Apart, so that a drive at the edge doesn't warn again and again. */
const lowBelowGB = 10;
/**
 * At 9.5 GB the warning appears, at 11 it stays, and from 12 on it goes.
 */
const lowUntilGB = 12;

/** Tells what changed from one disk status to the next, never the same thing twice. */
export class DiskNotices {
  private blocked: string | undefined;
  private stuck: string | undefined;
  private low: string | undefined;
  /**
   * Undefined until the first status, then 0 if there has been no cleanup yet. The difference
   * decides whether a cleanup is news.
   */
  private lastCleanupTime: number | undefined;
  private readonly notices: NoticeStore;

  constructor(notices: NoticeStore) {
    this.notices = notices;
  }

  take(status: DiskStatus) {
    // A failed reading changes nothing, so notices that are up stay and the next good status is
    // compared with the last good one.
    if (status.error) return;
    this.checkBlocked(status);
    this.checkStuckFiles(status);
    this.checkCleanup(status);
    this.checkSpace(status);
  }

  private checkBlocked(status: DiskStatus) {
    const key = 'disk-blocked';
    const detail = status.isRecordingBlocked ? storageCleanupMessage(status) : undefined;
    // Also covers a first status with nothing blocked, which must not announce that recording
    // resumed.
    if (detail === this.blocked) return;
    if (detail === undefined) {
      const resumed = 'Enough storage was freed. New matches will be saved again.';
      this.notices.success('Recording resumed', { key, icon: 'storage', detail: resumed });
    } else if (this.blocked === undefined) {
      const options = { key, icon: 'storage', detail, action: storageAction } as const;
      this.notices.error('Recording paused, storage is full', options);
    } else this.notices.update(key, { detail });
    this.blocked = detail;
  }

  private checkStuckFiles(status: DiskStatus) {
    const key = 'disk-stuck';
    const notice = stuckFilesNotice(status);
    // Compared as text, so an equal notice in a new object doesn't count as a change.
    const text = notice && JSON.stringify(notice);
    if (text === this.stuck) return;
    if (!notice) this.notices.dismiss(key);
    else if (this.stuck === undefined) {
      const { title, ...rest } = notice;
      this.notices.warning(title, { key, icon: 'storage', ttlMs: null, ...rest });
    } else this.notices.update(key, notice);
    this.stuck = text;
  }

  /** A cleanup that ended before the window opened is no news. */
  private checkCleanup(status: DiskStatus) {
    const { lastCleanupTime, lastCleanupCount = 0, lastCleanupFreedGB = 0, lastCleanupKeptAudio } = status;
    if (lastCleanupTime && this.lastCleanupTime !== undefined && lastCleanupTime > this.lastCleanupTime) {
      const recordings = oldRecordings(lastCleanupCount);
      this.notices.info(`Freed ${lastCleanupFreedGB.toFixed(1)} GB of storage`, {
        key: 'disk-cleanup',
        icon: 'storage',
        ttlMs: null,
        detail: lastCleanupKeptAudio
          ? `Shrank ${recordings} to 2D and audio to make room for new ones.`
          : `Deleted ${recordings} to make room for new ones.`,
      });
    }
    // Without a time in the status the last known one is kept. Falling back to 0 on the first
    // status lets a later first cleanup be told.
    this.lastCleanupTime = lastCleanupTime || (this.lastCleanupTime ?? 0);
  }

  private checkSpace({ freeSpaceGB }: DiskStatus) {
    const key = 'disk-low';
    const isLow = freeSpaceGB < (this.low === undefined ? lowBelowGB : lowUntilGB);
    // Rounding is part of the comparison: 9.52 and 9.48 both read 9.5, so no update is sent.
    const detail = isLow ? `Only ${freeSpaceGB.toFixed(1)} GB left on the recordings drive.` : undefined;
    if (detail === this.low) return;
    if (detail === undefined) this.notices.dismiss(key);
    else if (this.low === undefined) {
      this.notices.warning('Low disk space', { key, icon: 'storage', detail, action: storageAction });
    } else this.notices.update(key, { detail });
    this.low = detail;
  }
}
