import type { Sidecar, VideoCut } from '../../../../shared/records/sidecar.ts';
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
 * The video plays its parts without the time between them. Events keep their place in it: what happened
 * in between moves to the cut.
 */
export function clockOfParts(parts: readonly RecordedPart[]): (wallMs: number) => number {
  const cuts = parts.slice(1).map(({ startMs = 0 }, i) => ({ fromMs: parts[i]?.endMs ?? startMs, toMs: startMs }));
  return (wallMs) =>
    wallMs - cuts.reduce((sum, { fromMs, toMs }) => sum + Math.max(0, Math.min(wallMs, toMs) - fromMs), 0);
}

/** Where the video leaves something out. */
export function cutsBetween(parts: readonly RecordedPart[]): VideoCut[] {
  const toVideoMs = clockOfParts(parts);
  return parts.slice(1).flatMap(({ startMs = 0 }, i) => {
    const { endMs = startMs } = parts[i]!;
    return startMs > endMs ? [{ atMs: toVideoMs(endMs), lostMs: startMs - endMs }] : [];
  });
}
