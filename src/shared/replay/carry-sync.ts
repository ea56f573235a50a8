import type { DemoSnapshot, DemoSync, PovKill } from '../records/demo-snapshot.ts';
import { calibrationOf, wallMsForTick } from './demo-clock.ts';
import { baseSyncStamp } from './demo-stamps.ts';

/** What a measured sync of a sound recording may be off by from the events before it counts as outdated. */
const toleranceMs = 250;

/** What the video is: a rendered view of another player, or a recording of which only the sound is left. */
export type VideoKind = { povRender?: boolean; audioOnly?: boolean };

/** Puts the snapshot's kills and deaths on this sync's clock, too. */
function withSync(snapshot: DemoSnapshot, sync: DemoSync): DemoSnapshot {
  const timed = (kill: PovKill) => ({ ...kill, wallMs: Math.round(wallMsForTick(sync, kill.tick)) });
  return { ...snapshot, sync, povKills: snapshot.povKills.map(timed), povDeaths: snapshot.povDeaths.map(timed) };
}

/**
 * What to store when a video's snapshot is built anew: measurements that took the picture, which may be gone by now,
 * outlive a new reading of the same demo.
 */
export function carrySync(
  previous: DemoSnapshot | undefined,
  next: DemoSnapshot,
  { povRender, audioOnly }: VideoKind,
): DemoSnapshot {
  const before = previous?.sync;
  if (!previous || !before) return next;
  const samePlayer = previous.povSteamId === next.povSteamId;
  if (povRender && !next.sync && samePlayer) {
    return { ...next, sync: before, povKills: previous.povKills, povDeaths: previous.povDeaths };
  }
  if (!next.sync || !samePlayer || before.synthetic || next.sync.synthetic) return next;
  if (povRender) return withSync(next, before);

  const calibration = calibrationOf(before);
  if (!audioOnly) {
    const carries = calibration && !next.sync.calibration && baseSyncStamp(before) === baseSyncStamp(next.sync);
    return carries ? withSync(next, { ...next.sync, calibration }) : next;
  }
  const isOutdated = next.sync.anchors.some(({ tick }) => {
    const measuredOn = { ...before, calibration: undefined };
    return Math.abs(wallMsForTick(measuredOn, tick) - wallMsForTick(next.sync!, tick)) > toleranceMs;
  });
  return !calibration?.pov?.length || isOutdated ? next : withSync(next, before);
}
