/** Pairs moments of two lists, the closest first; each has one partner at most. Gives index to index. */
export function pairByTime(
  momentsMs: readonly number[],
  othersMs: readonly number[],
  toleranceMs: number,
): Map<number, number> {
  const near: { moment: number; other: number; distanceMs: number }[] = [];
  momentsMs.forEach((momentMs, moment) => {
    othersMs.forEach((otherMs, other) => {
      const distanceMs = Math.abs(momentMs - otherMs);
      if (distanceMs <= toleranceMs) near.push({ moment, other, distanceMs });
    });
  });
  const pairs = new Map<number, number>();
  const taken = new Set<number>();
  for (const { moment, other } of near.toSorted((a, b) => a.distanceMs - b.distanceMs)) {
    if (pairs.has(moment) || taken.has(other)) continue;
    pairs.set(moment, other);
    taken.add(other);
  }
  return pairs;
}
