import type { LibraryVideo } from '../../../shared/records/library.ts';
import type { RoundMoment } from '../../../shared/replay/match-rounds.ts';

/** Where the match's events lie in its video. */
export type EventClock = Pick<LibraryVideo, 'roundCalibration'> & { videoStartTime: number };

/** Seconds into the video. A round whose place in the video was measured counts from there. */
export function eventSeconds({ timestamp, round }: RoundMoment, { videoStartTime, roundCalibration }: EventClock) {
  const measured = roundCalibration?.[round];
  // Rounds are noted live with 0, before there is a video.
  if (measured && measured.videoTimeSeconds > 0) {
    return measured.videoTimeSeconds + (timestamp - measured.absoluteTimestamp) / 1000;
  }
  return (timestamp - videoStartTime) / 1000;
}
