/*
 * Places the rounds of a match on the bar and works out what is known of each: its result, its
 * kills and deaths, its score, and whether the player changed sides. The entries from roundEntries
 * are the base for summaries and side switches, and a skipped round stays in them as null so that
 * an index still points at the same round start. What the recording tells comes first; Leetify and
 * the rules of the game only fill gaps.
 */
import type { Side } from '../../../shared/records/basics.ts';
import type { LibraryVideo } from '../../../shared/records/library.ts';
import type { MatchEventOf } from '../../../shared/records/match-event.ts';
import { type MatchStart, matchStartOf } from '../../../shared/replay/match-rounds.ts';
import { sideFromStart } from '../../../shared/replay/sides.ts';

export type RoundStart = MatchEventOf<'roundStart'>;

/** A round on the bar, from its start to that of the next. */
export type RoundEntry = { marker: RoundStart; positionPercentage: number; isKnifeRound: boolean };

/**
 * The start is in milliseconds, the duration in seconds.
 */
type Bar = { videoStartTime: number; durationSeconds: number };

/** One for each round start; none for what came before the match: warm-up and rounds that were played again. */
export function roundEntries(
  starts: readonly RoundStart[],
  { videoStartTime, durationSeconds }: Bar,
  { contentStart, knifeStart }: MatchStart,
): (RoundEntry | null)[] {
  return starts.map((marker) => {
    const { timestamp } = marker;
    // Without a known start of the match, nothing is left out.
    if (contentStart !== null && timestamp < contentStart) return null;
    const seconds = (timestamp - videoStartTime) / 1000;
    // With 1000 s of video, a round begun after 50 s is at 5. A start before the video gives a
    // negative place, which is kept.
    const positionPercentage = durationSeconds > 0 ? (seconds / durationSeconds) * 100 : 0;
    return { marker, positionPercentage, isKnifeRound: timestamp === knifeStart };
  });
}

export const matchStartIn = ({ roundMarkers, roundResultMarkers }: LibraryVideo) =>
  matchStartOf(roundMarkers, roundResultMarkers);

export const shownEntries = (entries: readonly (RoundEntry | null)[]) => entries.filter((entry) => entry !== null);

export type RoundResult = 'win' | 'loss';

/** By round. Leetify knows only what the recording doesn't. */
export function roundResults(
  starts: readonly RoundStart[],
  ends: readonly MatchEventOf<'roundEnd'>[],
  leetify?: Readonly<Record<string, RoundResult>> | null,
): Map<number, RoundResult> {
  // If a round was begun twice, the side of its later start counts. Rounds without a side are
  // missing here, so their ends can't be judged below.
  const sides = new Map(starts.flatMap(({ round, playerTeam }) => (playerTeam ? [[round, playerTeam]] : [])));
  const results = new Map<number, RoundResult>();
  for (const { round, winTeam } of ends) {
    const side = sides.get(round);
    if (side) results.set(round, winTeam === side ? 'win' : 'loss');
  }
  // Keys of a record are strings, while the map goes by number.
  for (const [round, result] of Object.entries(leetify ?? {})) {
    if (!results.has(Number(round))) results.set(Number(round), result);
  }
  return results;
}

export type RoundSummary = {
  result?: RoundResult;
  side?: Side;
  score?: { us: number; them: number };
  kills: number;
  deaths: number;
};

type MatchEvents = Pick<LibraryVideo, 'roundResultMarkers' | 'killMarkers' | 'deathMarkers'>;

/** What a round came to; nothing for the knife round. */
export function roundSummary(
  entries: readonly (RoundEntry | null)[],
  index: number,
  results: ReadonlyMap<number, RoundResult>,
  { roundResultMarkers, killMarkers, deathMarkers }: MatchEvents,
): RoundSummary | undefined {
  const entry = entries[index];
  if (!entry || entry.isKnifeRound) return undefined;
  const { round, timestamp, playerTeam: side } = entry.marker;
  // Skips entries that are null. The last round has no end, so all that follows counts as its own.
  const endsAt = entries.slice(index + 1).find((next) => next !== null)?.marker.timestamp ?? Infinity;
  // The start belongs to the round, the end to the next one, so no event is in two rounds.
  const isInside = (event: { timestamp: number }) => event.timestamp >= timestamp && event.timestamp < endsAt;
  // Number and time must both fit. A round that was begun again has the same number twice, and the
  // time tells them apart.
  const count = (events: readonly { round: number; timestamp: number }[]) =>
    events.filter((event) => event.round === round && isInside(event)).length;
  const end = roundResultMarkers.findLast(isInside);
  return {
    result: results.get(round),
    side,
    score:
      side && end
        ? side === 'CT'
          ? { us: end.ctScore, them: end.tScore }
          : { us: end.tScore, them: end.ctScore }
        : undefined,
    kills: count(killMarkers),
    deaths: count(deathMarkers),
  };
}

export type SideSwitch = { from?: Side; to?: Side };

const otherSide = (side: Side): Side => (side === 'CT' ? 'T' : 'CT');

/**
 * Where the player changes sides, by the timestamp of the round that begins it. Rounds that don't tell their side
 * follow the rules of the game.
 */
export function sideSwitches(entries: readonly (RoundEntry | null)[], halfRounds = 12): Map<number, SideSwitch> {
  const switches = new Map<number, SideSwitch>();
  // The knife round is left out, as its side says nothing about the halves.
  const rounds = shownEntries(entries)
    .filter(({ isKnifeRound }) => !isKnifeRound)
    .toSorted((a, b) => a.marker.timestamp - b.marker.timestamp);
  const [first] = rounds;
  if (!first) return switches;
  // Which of both sides it is doesn't matter here, only whether it changes.
  const derived = (round: number) => sideFromStart('CT', round, halfRounds);

  // A recording that begins at the half has no earlier round to compare with, so the rules decide:
  // with halves of 12, one that opens with round 13 starts with a switch. At the very edge of the
  // bar there is none to show.
  const opening = first.marker;
  if (first.positionPercentage > 0 && opening.round > 1 && derived(opening.round - 1) !== derived(opening.round)) {
    const to = opening.playerTeam;
    switches.set(opening.timestamp, { from: to && otherSide(to), to });
  }
  rounds.slice(1).forEach(({ marker: { round, timestamp, playerTeam: to } }, i) => {
    // The slice has dropped the first round, so this index is that of the round before.
    const { round: earlier, playerTeam: from } = rounds[i]!.marker;
    // The same round begun again is no change, whatever its sides say.
    if (round === earlier) return;
    // Two known sides outweigh the rules: CT in round 12 and again in 13 is no switch.
    const switched = from && to ? from !== to : derived(earlier) !== derived(round);
    if (!switched) return;
    // One known side gives the other. With neither, the switch is kept and its sides stay
    // undefined.
    switches.set(timestamp, { from: from ?? (to && otherSide(to)), to: to ?? (from && otherSide(from)) });
  });
  return switches;
}
