/**
 * Learns the display's period from the timestamps of animation frames and then lets through every
 * n-th frame. Each call adds an interval to a ring, from which the period is estimated anew at set
 * distances; until the first estimate every frame is painted. Focus and visibility changes throw
 * away all that was learned, and disposing removes those listeners.
 */
const sampleLimit = 48;
const fewestSamples = 10;
const framesBetweenEstimates = 20;
/** Longer intervals are stalls or a hidden page, not the display. */
const longestIntervalMs = 100;

const restartEvents = ['focus', 'blur'] as const;

/** Paints at a steady rate near the target, whatever the display's refresh rate. */
export type FramePacer = {
  /** Whether to paint at this animation frame. */
  shouldPaint(timestampMs: number): boolean;
  /** 0 until it is known. */
  displayHz(): number;
  targetHz(): number;
  /** Display frames to one painted frame. */
  stride(): number;
  reset(): void;
  dispose(): void;
  debug(): { periodMs: number; slackMs: number; stride: number; targetPeriodMs: number; samples: number };
};

export function framePacer(targetRate = 120): FramePacer {
  const wantedPeriodMs = 1000 / targetRate;
  // Lets a display slightly above the target keep its full rate. For 120 Hz, 8.33 ms less 0.67
  // leaves 7.67: a 130 Hz display with 7.69 ms still has stride 1, while 144 Hz with 6.94 ms gets
  // 2.
  const wantedSlackMs = wantedPeriodMs * 0.08;
  const intervals = new Float64Array(sampleLimit);
  const sorted = new Float64Array(sampleLimit);
  let next = 0;
  let samples = 0;
  let lastMs = 0;
  let lastPaintMs = 0;
  // Starts full, so the first estimate comes with the tenth sample and not twenty frames later.
  let sinceEstimate = framesBetweenEstimates;
  let periodMs = 0;
  let stride = 1;
  let targetPeriodMs = 0;
  let slackMs = 0;

  function reset() {
    next = samples = lastMs = lastPaintMs = periodMs = targetPeriodMs = slackMs = 0;
    stride = 1;
    sinceEstimate = framesBetweenEstimates;
  }

  // Sorts a copy, as the ring must keep its order. The median is the period, which a few late
  // frames hardly shift.
  function estimate() {
    sorted.set(intervals);
    const known = sorted.subarray(0, samples).sort();
    periodMs = known[samples >> 1]!;
    slackMs = known[0]! * 0.65;
    stride = Math.max(1, Math.ceil((wantedPeriodMs - wantedSlackMs) / periodMs));
    targetPeriodMs = periodMs * stride;
  }

  // Another window's frames say nothing about this one's.
  const page = typeof document === 'undefined' ? undefined : { document, window };
  page?.document.addEventListener('visibilitychange', reset);
  for (const event of restartEvents) page?.window.addEventListener(event, reset);

  return {
    shouldPaint(timestampMs) {
      const interval = timestampMs - lastMs;
      // A last timestamp of 0 means there is no earlier frame to measure from.
      if (lastMs && interval > 0 && interval < longestIntervalMs) {
        intervals[next] = interval;
        next = (next + 1) % sampleLimit;
        samples = Math.min(samples + 1, sampleLimit);
      }
      lastMs = timestampMs;
      if (samples >= fewestSamples && ++sinceEstimate >= framesBetweenEstimates) {
        sinceEstimate = 0;
        estimate();
      }
      // The slack absorbs jitter in the timestamps. At 144 Hz and stride 2 the target is 13.89 ms
      // and the slack 4.51, so a frame after 6.94 ms is refused and the one after 13.89 ms is
      // painted.
      if (targetPeriodMs && lastPaintMs && timestampMs < lastPaintMs + targetPeriodMs - slackMs) return false;
      lastPaintMs = timestampMs;
      return true;
    },
    displayHz: () => (periodMs ? 1000 / periodMs : 0),
    targetHz: () => (targetPeriodMs ? 1000 / targetPeriodMs : 0),
    stride: () => stride,
    reset,
    dispose() {
      page?.document.removeEventListener('visibilitychange', reset);
      for (const event of restartEvents) page?.window.removeEventListener(event, reset);
    },
    debug: () => ({ periodMs, slackMs, stride, targetPeriodMs, samples }),
  };
}
