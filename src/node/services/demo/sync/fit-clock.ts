/** A live event beside the demo's tick: how far the wall clock is ahead of the demo's own. */
export type ClockSample = { tick: number; aheadMs: number };

export type ClockFit = {
  /** The wall clock's lead at a tick, without the events' own delay. */
  aheadMsAt(tick: number): number;
  /** How much later than that the events come, in the middle. */
  lagMs: number;
};

/** No PC's clock runs away from the server's any faster, in ms a tick. */
const mostDrift = 0.002;
/** Reports only ever come late, so the quickest of them tell the time. The very first may be a mistake. */
const quickShare = 0.1;

/**
 * Draws a line through the samples of each stretch. The lines are parallel, for it's one PC whose clock runs a little
 * faster or slower than the server's.
 */
export function fitClocks(stretches: readonly (readonly ClockSample[])[]): ClockFit[] {
  const drift = Math.max(-mostDrift, Math.min(mostDrift, median(stretches.flatMap(slopesOf))));
  return stretches.map((samples) => {
    const leads = samples.map(({ tick, aheadMs }) => aheadMs - drift * tick);
    const middleMs = median(leads);
    const quickMs = quantile(leads, quickShare);
    // The game waits up to a fixed time before it reports, so delays spread evenly from none on.
    const promptMs = quickMs - ((middleMs - quickMs) * quickShare) / (0.5 - quickShare);
    return { aheadMsAt: (tick) => promptMs + drift * tick, lagMs: middleMs - promptMs };
  });
}

function slopesOf(samples: readonly ClockSample[]): number[] {
  const ticks = samples.map(({ tick }) => tick);
  const span = Math.max(...ticks) - Math.min(...ticks);
  // Neighbours tell more of the delays than of the drift.
  return samples.flatMap((a, i) =>
    samples
      .slice(i + 1)
      .filter((b) => Math.abs(b.tick - a.tick) > span / 3)
      .map((b) => (b.aheadMs - a.aheadMs) / (b.tick - a.tick)),
  );
}

/** 0 for an empty list. */
export function quantile(values: readonly number[], share: number): number {
  const sorted = values.toSorted((a, b) => a - b);
  const place = share * (sorted.length - 1);
  const low = sorted[Math.floor(place)] ?? 0;
  return low + ((sorted[Math.ceil(place)] ?? low) - low) * (place % 1);
}

export const median = (values: readonly number[]) => quantile(values, 0.5);
