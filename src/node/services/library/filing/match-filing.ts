import { basename } from 'node:path';
import { sidecarPathOf } from '../../../../shared/media-paths.ts';
import type { LifecycleBucket, ReviewProgress, Sidecar } from '../../../../shared/records/sidecar.ts';
import type { AppEvents } from '../../../app-events.ts';
import type { AppLog } from '../../logging/app-log.ts';
import { readJson, updateJsonLocked } from '../../storage/files/update-json.ts';
import type { LibraryTree } from '../library-tree.ts';
import { fileMatch, rememberFiling } from './file-match.ts';

type Needs = { tree: LibraryTree; appEvents: AppEvents; now(): number; log: AppLog };

export type LifecycleChange = {
  videoPath: string;
  bucket?: LifecycleBucket;
  /** Null for the top. */
  folderId?: string | null;
  customName?: string;
  fallbackText?: string;
};

export type LifecycleOutcome = { success: true; reviewProgress?: ReviewProgress } | { success: false; error: string };

/** Puts matches where the user, or a rule of theirs, wants them. */
export class MatchFiling {
  private readonly needs: Needs;

  constructor(needs: Needs) {
    this.needs = needs;
  }

  async setLifecycle(change: LifecycleChange): Promise<LifecycleOutcome> {
    const { appEvents, log } = this.needs;
    try {
      const sidecar = await readJson<Sidecar>(sidecarPathOf(change.videoPath));
      if (!sidecar) throw new Error('Video metadata file not found');
      // The folder first: a match that leaves the New pile must have arrived somewhere.
      await this.file(change, sidecar);
      const reviewProgress = change.bucket
        ? await this.setBucket(change.videoPath, change.bucket)
        : sidecar.reviewProgress;
      appEvents.emit('videoListUpdated');
      return { success: true, reviewProgress };
    } catch (error) {
      log.error('Error updating match lifecycle:', error);
      return { success: false, error: "Couldn't update this match" };
    }
  }

  private async file(change: LifecycleChange, { metadata, demo }: Sidecar) {
    const { videoPath, folderId, customName, fallbackText } = change;
    if (folderId === undefined && customName === undefined) return;
    const outcome = await this.needs.tree.change((lists) => {
      const filed = fileMatch(lists, {
        path: videoPath,
        nodeId: metadata?.id || videoPath,
        fallbackText: fallbackText || basename(videoPath).replace(/\.mk[av]$/, ''),
        parent: folderId === null ? '' : folderId,
        text: customName || undefined,
      });
      return folderId ? rememberFiling(filed, folderId, demo?.source) : filed;
    });
    if (!outcome.success) throw new Error(outcome.error);
  }

  private async setBucket(videoPath: string, bucket: LifecycleBucket) {
    const now = this.needs.now();
    let reviewProgress: ReviewProgress | undefined;
    await updateJsonLocked<Sidecar>(sidecarPathOf(videoPath), (current) => {
      if (!current) return null;
      const { watchedSeconds = 0, totalSeconds = 0, lastWatchedAt = now } = current.reviewProgress ?? {};
      reviewProgress = { watchedSeconds, totalSeconds, lastWatchedAt, bucket, bucketAssignedAt: now };
      return { ...current, reviewProgress };
    });
    if (!reviewProgress) throw new Error('Video metadata file not found');
    return reviewProgress;
  }
}
