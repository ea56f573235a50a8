import { leastClockStepMs, mostClockStepMs } from '../tuning.ts';

type Needs = { now(): number; isMatchRunning(): boolean };

/**
 * Wall-clock time that keeps its pace during a match. A PC sets its clock now and then: the rest of the
 * match's events would lie seconds beside its video, and its last seconds outside.
 */
export function createMatchClock({ now, isMatchRunning }: Needs): () => number {
  const systemAheadMs = () => Math.round(Date.now() - performance.now());
  let knownAheadMs = systemAheadMs();
  return () => {
    const setByMs = systemAheadMs() - knownAheadMs;
    // After more than this the PC has slept.
    const isCorrected = isMatchRunning() && setByMs < mostClockStepMs;
    if (!isCorrected) knownAheadMs += setByMs;
    return isCorrected && Math.abs(setByMs) >= leastClockStepMs ? now() - setByMs : now();
  };
}
