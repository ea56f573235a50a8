import { useCallback, useMemo, useSyncExternalStore } from 'react';
import { formatTime } from '../../../shared/format-time.ts';
import type { ReviewProps } from '../review-parts.ts';
import { bombMarkers } from '../timeline/markers.ts';
import { clockLabelAt, roundSpans } from '../timeline/video-round-clock.ts';
import { matchStartIn, roundEntries } from '../timeline/round-entries.ts';
import { useMatchFacts } from '../use-match-facts.ts';

const videoEvents = ['timeupdate', 'seeking', 'seeked', 'durationchange', 'loadedmetadata'] as const;

/** Follows what a function makes of the video's time, as often as the browser tells of it. */
export function useVideoTime<Part extends string | number | boolean | undefined>(
  video: HTMLVideoElement | null,
  read: () => Part,
): Part {
  const subscribe = useCallback(
    (changed: () => void) => {
      if (!video) return () => {};
      // The frame that a seek led to may come after its last event.
      const onSeeked = () => void video.requestVideoFrameCallback(changed);
      video.addEventListener('seeked', onSeeked);
      for (const event of videoEvents) video.addEventListener(event, changed);
      return () => {
        video.removeEventListener('seeked', onSeeked);
        for (const event of videoEvents) video.removeEventListener(event, changed);
      };
    },
    [video],
  );
  return useSyncExternalStore(subscribe, read);
}

export type ClockLabel = { /** As the recording's events count them. */ number?: number; round?: string; time: string };

export const momentName = ({ round, time }: ClockLabel) => [round, time].filter(Boolean).join(' ');

/** Names moments as the game's clock did; before the first round, by their place in the video. */
export function useNoteClock({ match, snapshot, video, clock }: ReviewProps): (seconds: number) => ClockLabel {
  const durationSeconds = useVideoTime(video, () => (video && Number.isFinite(video.duration) ? video.duration : 0));
  const { rounds } = useMatchFacts(match.path, snapshot);
  const { sync, videoStartTime, nudgeMs } = clock;
  const spans = useMemo(() => {
    const bar = { videoStartTime, durationSeconds, roundCalibration: match.roundCalibration };
    const timeline = {
      durationSeconds,
      entries: roundEntries(match.roundMarkers, bar, matchStartIn(match)),
      bomb: bombMarkers(match.bombMarkers, bar),
    };
    return durationSeconds > 0 ? roundSpans({ match, timeline, clock: { sync, videoStartTime, nudgeMs }, rounds }) : [];
  }, [match, durationSeconds, sync, videoStartTime, nudgeMs, rounds]);
  return useCallback(
    (seconds) => {
      const at = clockLabelAt(spans, seconds);
      if (!at) return { time: formatTime(seconds) };
      const { round: number, label: time } = at;
      return { number, round: number === 0 ? 'Knife' : `R${number}`, time };
    },
    [spans],
  );
}
