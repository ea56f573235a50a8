import type { Sidecar, VideoCut } from '../../../../shared/records/sidecar.ts';
import type { ClockStep } from '../recording/picture-times.ts';
import type { RecordedPart } from './extraction-job.ts';

type Timed = Pick<Sidecar, 'events' | 'roundCalibration'>;

/** Moves all moments of a match to where its video shows them. */
export function onVideoClock({ events, roundCalibration = {} }: Timed, toVideoMs: (wallMs: number) => number): Timed {
  const rounds = Object.entries(roundCalibration).map(([round, { absoluteTimestamp, ...rest }]) => [
    round,
    { absoluteTimestamp: toVideoMs(absoluteTimestamp), ...rest },
  ]);
  return {
    events: events.map((event) => ({ ...event, timestamp: toVideoMs(event.timestamp) })),
    roundCalibration: Object.fromEntries(rounds) as Timed['roundCalibration'],
  };
}

/**
 * The video plays its parts without the time between them, and knows nothing of a clock that was set. Events keep their
 * place in it: what happened in between moves to the cut.
 */
export function clockOfParts(parts: readonly RecordedPart[]): (wallMs: number) => number {
  const jumps = parts.flatMap(({ startMs = 0, clockSteps = [] }, i): ClockStep[] => {
    const before = parts[i - 1];
    return [...(before ? [{ fromMs: before.endMs ?? startMs, toMs: startMs }] : []), ...clockSteps];
  });
  return (wallMs) => wallMs - jumps.reduce((sum, jump) => sum + jumpedMs(jump, wallMs), 0);
}

/** Where the video leaves something out. */
export function cutsBetween(parts: readonly RecordedPart[]): VideoCut[] {
  const toVideoMs = clockOfParts(parts);
  return parts.slice(1).flatMap(({ startMs = 0 }, i) => {
    const { endMs = startMs } = parts[i]!;
    return startMs > endMs ? [{ atMs: toVideoMs(endMs), lostMs: startMs - endMs }] : [];
  });
}

function jumpedMs({ fromMs, toMs }: ClockStep, wallMs: number): number {
  // Of a time that came twice, the first counts.
  if (toMs < fromMs) return wallMs < fromMs ? 0 : toMs - fromMs;
  return Math.max(0, Math.min(wallMs, toMs) - fromMs);
}
