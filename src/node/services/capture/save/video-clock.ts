import type { MatchEvent } from '../../../../shared/records/match-event.ts';
import type { RecordedPart } from './extraction-job.ts';

/**
 * The video plays its parts without the time between them. Events keep their place in it: what happened
 * in between moves to the cut.
 */
export function onVideoClock(events: readonly MatchEvent[], parts: readonly RecordedPart[]): MatchEvent[] {
  const cuts = parts.slice(1).map(({ startMs = 0 }, i) => ({ fromMs: parts[i]?.endMs ?? startMs, toMs: startMs }));
  return events.map((event) => {
    const lostMs = cuts.reduce(
      (sum, { fromMs, toMs }) => sum + Math.max(0, Math.min(event.timestamp, toMs) - fromMs),
      0,
    );
    return lostMs > 0 ? { ...event, timestamp: event.timestamp - lostMs } : event;
  });
}
