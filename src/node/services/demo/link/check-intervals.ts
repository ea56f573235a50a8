/*
 * Judges by rhythm whether live events and a demo belong together. pairRounds matches the rounds,
 * and each paired sample tells how far one clock is ahead of the other; how much that lead changes
 * from sample to sample is the difference between the live interval and the demo's. The counts and
 * the median of these changes decide `ok`, which scoreLink demands before it makes a link.
 */
import type { ArtifactRound } from '../../../../shared/records/artifact.ts';
import type { DemoSync } from '../../../../shared/records/demo-snapshot.ts';
import type { MatchEvent } from '../../../../shared/records/match-event.ts';
import { median } from '../sync/fit-clock.ts';
import { pairRounds } from '../sync/pair-rounds.ts';
import { coherentIntervalMs, leastCoherentShare, mostMedianIntervalMs, tightIntervalMs } from '../tuning.ts';

export type IntervalCheck = {
  coherentIntervals: number;
  tightIntervals: number;
  totalIntervals: number;
  medianDeltaMs: number;
  ok: boolean;
  /** Too few rounds in common to be sure by them alone. */
  shortOverlap: boolean;
};

/** Compares the times between rounds, seen live and in the demo: no two matches have the same. */
export function checkRoundIntervals(
  events: readonly MatchEvent[],
  demoRounds: readonly ArtifactRound[],
  { roundOffset, tickrate, anchorSource = 'roundStart' }: DemoSync,
): IntervalCheck {
  // Only samples of the source the sync is anchored to count, so a delta never compares two kinds
  // of them.
  const aheadMs = pairRounds(events, demoRounds, roundOffset, tickrate).flatMap(({ samples }) =>
    samples.filter(({ source }) => source === anchorSource).map((sample) => sample.aheadMs),
  );
  // Three samples make two intervals, the fewest that the rules below can accept. The infinite
  // median keeps this result from looking like a close fit.
  if (aheadMs.length < 3) {
    const none = { coherentIntervals: 0, tightIntervals: 0, totalIntervals: 0 };
    return { ...none, medianDeltaMs: Infinity, ok: false, shortOverlap: false };
  }
  // A constant lead cancels out: leads of 0, 500, 0 and 1200 ms give deltas of 500, 500 and 1200.
  // One late round in the middle spoils two deltas.
  const deltas = aheadMs.slice(1).map((ahead, i) => Math.abs(ahead - aheadMs[i]!));
  const coherentIntervals = deltas.filter((delta) => delta <= coherentIntervalMs).length;
  const tightIntervals = deltas.filter((delta) => delta <= tightIntervalMs).length;
  const totalIntervals = deltas.length;
  const medianDeltaMs = Math.round(median(deltas));
  const isMedianGood = medianDeltaMs <= mostMedianIntervalMs;
  const isMedianTight = medianDeltaMs <= tightIntervalMs;
  let ok = coherentIntervals >= 3 && coherentIntervals / totalIntervals >= leastCoherentShare && isMedianGood;
  // Fewer intervals must agree more closely. Leads of 0, 100, 0 and 5000 ms give deltas of 100,
  // 100 and 5000: not all coherent, but two tight ones and a median of 100 still pass.
  if (totalIntervals === 3) ok = (coherentIntervals === 3 && isMedianGood) || (tightIntervals >= 2 && isMedianTight);
  if (totalIntervals === 2) ok = tightIntervals === 2 && isMedianTight;
  return {
    coherentIntervals,
    tightIntervals,
    totalIntervals,
    medianDeltaMs,
    ok,
    shortOverlap: totalIntervals === 2,
  };
}
