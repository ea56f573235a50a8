import type { DemoSync, SyncAnchor } from '../../../../shared/records/demo-snapshot.ts';
import type { MatchEvent } from '../../../../shared/records/match-event.ts';
import type { VideoCut } from '../../../../shared/records/sidecar.ts';
import { tickAtWallMs, wallMsForTick } from '../../../../shared/replay/demo-clock.ts';

/** Puts events back on a clock that ran on while nothing was recorded. When those at a cut happened, nobody knows. */
export const onRunningClock = (events: readonly MatchEvent[], cuts: readonly VideoCut[] = []): readonly MatchEvent[] =>
  cuts.length === 0
    ? events
    : events
        .filter(({ timestamp }) => !cuts.some(({ atMs }) => atMs === timestamp))
        .map((event) => ({ ...event, timestamp: event.timestamp + lostBefore(cuts, event.timestamp) }));

const lostBefore = (cuts: readonly VideoCut[], videoMs: number) =>
  cuts.reduce((sum, { atMs, lostMs }) => sum + (atMs < videoMs ? lostMs : 0), 0);

/** Takes a sync from the running clock to that of the video, which goes on after each cut, mostly within a round. */
export function cutSync(sync: DemoSync, cuts: readonly VideoCut[]): DemoSync {
  const gaps = cuts.map(({ atMs, lostMs }) => {
    const fromMs = atMs + lostBefore(cuts, atMs);
    return { fromMs, toMs: fromMs + lostMs };
  });
  const toVideo = (anchor: SyncAnchor): SyncAnchor => {
    const lostMs = gaps.reduce((sum, { fromMs, toMs }) => sum + (toMs <= anchor.wallMs ? toMs - fromMs : 0), 0);
    return { ...anchor, wallMs: anchor.wallMs - lostMs };
  };
  const shown = sync.anchors.filter(({ wallMs }) => !gaps.some(({ fromMs, toMs }) => wallMs > fromMs && wallMs < toMs));
  const resumed = gaps.map(({ toMs }): SyncAnchor => {
    const tick = Math.ceil(tickAtWallMs(sync, toMs));
    const { round } = sync.anchors.findLast((anchor) => anchor.tick <= tick) ?? sync.anchors[0]!;
    return { round, tick, wallMs: wallMsForTick(sync, tick) };
  });
  return { ...sync, anchors: [...shown, ...resumed].map(toVideo).toSorted((a, b) => a.tick - b.tick) };
}
