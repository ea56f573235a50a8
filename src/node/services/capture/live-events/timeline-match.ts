/*
 * Picks the match on the same map whose span fits the followed one best, or undefined when none
 * comes near.
 */
import { sameMatchMs } from '../tuning.ts';

type Match = { map: string; startEpochS: number; endEpochS: number };

/** The match of Steam's timeline that the app has followed; times in wall-clock ms. */
export function pickTimelineMatch<M extends Match>(
  matches: readonly M[],
  { map, startMs, endMs }: { map: string | null; startMs: number; endMs: number },
): M | undefined {
  let best: { match: M; score: number } | undefined;
  for (const match of matches) {
    if (map && match.map.toLowerCase() !== map.toLowerCase()) continue;
    const [fromMs, toMs] = [match.startEpochS * 1000, match.endEpochS * 1000];
    // Measured against the shorter span, so following 10 minutes of a 40-minute match still gives
    // 1. The floor of 1 keeps an empty span from dividing by zero.
    const shorterMs = Math.max(1, Math.min(toMs - fromMs, endMs - startMs));
    const overlap = Math.max(0, Math.min(toMs, endMs) - Math.max(fromMs, startMs)) / shorterMs;
    const startsOffMs = Math.abs(fromMs - startMs);
    const endsOffMs = Math.abs(toMs - endMs);
    if (overlap < 0.5 && Math.max(startsOffMs, endsOffMs) > sameMatchMs) continue;
    // One percent of overlap weighs as much as 10 s of offset, so the edges mainly part matches
    // that overlap alike.
    const score = overlap * 1_000_000 - startsOffMs - endsOffMs;
    if (!best || score > best.score) best = { match, score };
  }
  return best?.match;
}
