/*
 * Turns markers and round entries into spans for the timeline's bar: the time after a plant,
 * clutches and rated rounds. Places are percentages of the video's length, with times in seconds
 * kept beside them for plants and clutches. The three builders are independent of each other and
 * leave their inputs unchanged, as they sort copies.
 */
import { bombSeconds } from '../../../shared/game-constants.ts';
import type { Side } from '../../../shared/records/basics.ts';
import type { LeetifyMatch } from '../../../shared/records/leetify.ts';
import type { BombMarker, ClutchMarker } from './markers.ts';
import { type RoundEntry, type RoundResult, shownEntries } from './round-entries.ts';

/** A defuse may end a little after the time that the bomb had left. */
const longestBombSeconds = 45;
/**
 * Tolerance in percent for comparing places, so that tiny differences don't count as distance.
 */
const hairPercent = 0.01;

export type PostPlantSpan = {
  key: string;
  round: number;
  startPercent: number;
  endPercent: number;
  endsAtRoundEnd: boolean;
  outcome: 'defused' | 'exploded' | 'unknown';
  plantVideoTime: number;
};

/** How long the bomb was down, once a round. `roundStarts` are the places where rounds begin, in percent. */
export function postPlantSpans(
  bomb: readonly BombMarker[],
  roundStarts: readonly number[],
  durationSeconds: number,
): PostPlantSpan[] {
  const boundaries = roundStarts.toSorted((a, b) => a - b);
  const sorted = bomb.toSorted((a, b) => a.videoTime - b.videoTime);
  // Holds the defuses and explosions not yet tied to a plant; the loop takes out each one it uses.
  const ends = sorted.filter(({ type }) => type !== 'bombPlant');
  const spans: PostPlantSpan[] = [];
  for (const plant of sorted) {
    const { round, videoTime, positionPercentage: startPercent } = plant;
    if (plant.type !== 'bombPlant' || spans.some((span) => span.round === round)) continue;
    // The next round's start, or the end of the bar for the last round. The tolerance skips a
    // boundary that lies practically on the plant itself.
    const roundEnd = boundaries.find((boundary) => boundary > startPercent + hairPercent) ?? 100;
    const endIndex = ends.findIndex(
      (end) => end.videoTime >= videoTime && end.videoTime <= videoTime + longestBombSeconds,
    );
    // Removed from the list, so that one defuse or explosion can't end two plants.
    const [end] = endIndex < 0 ? [] : ends.splice(endIndex, 1);
    // Without a known end the bomb's full time is assumed, converted to percent of the video, and
    // the outcome stays unknown.
    const reached = end?.positionPercentage ?? startPercent + (bombSeconds / durationSeconds) * 100;
    // Cut at the round's end: a plant at 40 that would reach 46 stops at 44 if the next round
    // starts there, and is then flagged as ending with the round.
    const endPercent = Math.min(reached, roundEnd);
    if (endPercent <= startPercent) continue;
    spans.push({
      key: `postplant-${round}-${plant.timestamp}`,
      round,
      startPercent,
      endPercent,
      endsAtRoundEnd: endPercent >= roundEnd - hairPercent,
      outcome: !end ? 'unknown' : end.type === 'bombDefuse' ? 'defused' : 'exploded',
      plantVideoTime: videoTime,
    });
  }
  return spans;
}

export type ClutchSpan = {
  key: string;
  round: number;
  /** Enemies left. */
  size: number;
  outcome: 'won' | 'lost' | 'open';
  startPct: number;
  endPct: number;
  startTime: number;
  endTime: number;
};

/**
 * Makes one span for each round that has markers, sorted by start time. A round with only one
 * marker gets a span without length, as that marker serves as both ends.
 */
export function clutchSpans(markers: readonly ClutchMarker[]): ClutchSpan[] {
  const rounds = Map.groupBy(markers, ({ round }) => round);
  return Array.from(rounds, ([round, events]) => {
    const start = events.find(({ type }) => type === 'clutchStart');
    const end = events.find(({ type }) => type !== 'clutchStart');
    // Groups are never empty, so one of the two exists. The closing marker is preferred, and the
    // clutch's size is read from it.
    const known = (end ?? start)!;
    const [first, last] = [start ?? known, end ?? known].toSorted((a, b) => a.videoTime - b.videoTime);
    return {
      key: `clutch-${round}-${first!.timestamp}`,
      round,
      size: known.clutchSize,
      outcome: !end ? ('open' as const) : end.type === 'clutchWin' ? ('won' as const) : ('lost' as const),
      startPct: first!.positionPercentage,
      endPct: last!.positionPercentage,
      startTime: first!.videoTime,
      endTime: last!.videoTime,
    };
  }).toSorted((a, b) => a.startTime - b.startTime);
}

export type RatingBar = {
  /** Timestamp of the round's start. */
  key: number;
  round: number;
  side?: Side;
  result?: RoundResult;
  /** Leetify's; 0 when it has none. */
  rating: number;
  /** The weightiest first. */
  categories: { label: string; value: number }[];
  startPercent: number;
  widthPercent: number;
};

export function ratingBars(
  entries: readonly (RoundEntry | null)[],
  rounds: LeetifyMatch['rounds'],
  results: ReadonlyMap<number, RoundResult>,
): RatingBar[] {
  // Without any rated round there are no bars at all, whereas a single round missing from the
  // ratings still gets a bar with rating 0.
  if (!rounds || Object.keys(rounds).length === 0) return [];
  const shown = shownEntries(entries);
  return shown.flatMap(({ marker, positionPercentage: startPercent, isKnifeRound }, i) => {
    // Left out here and not before the loop, so the bar ahead of a knife round still ends where
    // that round starts.
    if (isKnifeRound) return [];
    const { round, timestamp, playerTeam } = marker;
    const { value = 0, categories = [] } = rounds[round] ?? {};
    // The width runs to the next shown entry or to 100: starts at 80 and 92 give widths of 12 and
    // 8. Categories are sorted by size regardless of sign, so -0.3 comes before 0.1.
    return {
      key: timestamp,
      round,
      side: playerTeam,
      result: results.get(round),
      rating: value,
      categories: categories.toSorted((a, b) => Math.abs(b.value) - Math.abs(a.value)),
      startPercent,
      widthPercent: (shown[i + 1]?.positionPercentage ?? 100) - startPercent,
    };
  });
}
