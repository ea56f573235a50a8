/*
 * Works out from the rounds which spans of the video are dead time, placing them with three values
 * of the clock, and keeps a skipper on the element while there are any. The option lives in one
 * remembered value for the module, so its callers share it.
 */
import { useEffect, useMemo } from 'react';
import type { ArtifactRound } from '../../../shared/records/artifact.ts';
import { roundEndTick } from '../../../shared/replay/kills.ts';
import { remembered } from '../../app/window-memory.ts';
import type { VideoClock } from '../clock/video-clock.ts';
import { attachSkipper, deadTimeSpans, DeadTimeSkipper } from './dead-time.ts';

const skipping = remembered('tolvanex.skip-dead-time.v1', false);

type Input = { video: HTMLVideoElement | null; rounds: readonly ArtifactRound[] | undefined; clock: VideoClock };

/** The option to see only the parts of a match in which something may happen. */
export function useSkipDeadTime({ video, rounds, clock }: Input) {
  const { sync, videoStartTime, nudgeMs } = clock;
  // The clock's values are listed singly, so another clock object with the same values rebuilds
  // neither the spans nor the skipper.
  const spans = useMemo(
    () => deadTimeSpans(rounds ?? [], (rounds ?? []).map(roundEndTick), { sync, videoStartTime, nudgeMs }),
    [rounds, sync, videoStartTime, nudgeMs],
  );
  const isOn = skipping.use();
  useEffect(() => {
    if (!video || spans.length === 0) return undefined;
    // The skipper gets the getter, so switching the option needs no new one.
    return attachSkipper(video, new DeadTimeSkipper(spans), skipping.get);
  }, [video, spans]);
  return { isOn, set: skipping.set, isPossible: spans.length > 0 };
}
