import type { DemoSync } from '../../../shared/records/demo-snapshot.ts';

/** Ties the demo to one video: everything that `videoTimeForTick` and `tickForVideoTime` ask for. */
export type VideoClock = {
  /** Null while the match has no demo, or none that could be tied to the video. */
  sync: DemoSync | null;
  /** Wall-clock ms of the first frame. */
  videoStartTime: number;
  /** What the user has moved the demo by. */
  nudgeMs: number;
};
