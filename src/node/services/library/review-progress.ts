/*
 * Records in a match's sidecar how much of its video was watched, of what length and when. The
 * earlier value is read and merged inside the one callback, and the record's other fields are
 * carried over.
 */
import { sidecarPathOf } from '../../../shared/media-paths.ts';
import type { Sidecar } from '../../../shared/records/sidecar.ts';
import { updateJsonLocked } from '../storage/files/update-json.ts';

type Needs = { isOurs(videoPath: string): boolean; now(): number };
type Watched = { videoPath: string; watchedSeconds: number; totalSeconds: number };

/** How far the user has got in each match. */
export class ReviewProgressStore {
  private readonly needs: Needs;

  constructor(needs: Needs) {
    this.needs = needs;
  }

  async update({ videoPath, watchedSeconds, totalSeconds }: Watched) {
    const { isOurs, now } = this.needs;
    if (!isOurs(videoPath)) return;
    await updateJsonLocked<Sidecar>(sidecarPathOf(videoPath), (sidecar) => {
      if (!sidecar) return null;
      const before = sidecar.reviewProgress;
      // The new length caps the result: 300 s stored, 10 s reported and 250 s in total give 250.
      const reviewProgress = {
        ...before,
        // Whoever looks at the beginning again has still seen the rest.
        watchedSeconds: Math.min(totalSeconds, Math.max(watchedSeconds, before?.watchedSeconds ?? 0)),
        totalSeconds,
        lastWatchedAt: now(),
      };
      return { ...sidecar, reviewProgress };
    });
  }
}
