import type { ArtifactRound } from '../../../../shared/records/artifact.ts';
import type { AnchorSource } from '../../../../shared/records/demo-snapshot.ts';
import type { MatchEvent, MatchEventOf } from '../../../../shared/records/match-event.ts';
import { roundEventOf } from '../../../../shared/replay/match-rounds.ts';
import type { ClockSample } from './fit-clock.ts';

/** A round of the demo with what was seen live of its beginning. */
export type RoundPair = {
  round: ArtifactRound;
  /** The tick from which on the samples speak for the round. */
  fromTick: number;
  samples: (ClockSample & { source: AnchorSource })[];
};

/** Rounds agree when the wall clock leads by the same time in both, but for the events' delay. */
const coherentMs = 500;

export const anchorTickOf = ({ startTick, freezeEndTick }: ArtifactRound, source: AnchorSource) =>
  source === 'freezetimeEnd' ? Math.max(freezeEndTick, startTick) : startTick;

/** Pairs the live rounds with the demo's rounds that count `roundOffset` more, in the order of the demo. */
export function pairRounds(
  events: readonly MatchEvent[],
  demoRounds: readonly ArtifactRound[],
  roundOffset: number,
  tickrate: number,
): RoundPair[] {
  const seen = events.filter(
    (event): event is MatchEventOf<'roundStart' | 'freezetimeEnd'> =>
      // Repaired moments are guesses.
      (event.type === 'roundStart' || event.type === 'freezetimeEnd') && !event.derived,
  );
  return demoRounds
    .map((round): RoundPair => {
      const samples = (['roundStart', 'freezetimeEnd'] as const).flatMap((source) => {
        const moments = seen.filter(({ type }) => type === source);
        const moment = roundEventOf(moments, round.round - roundOffset);
        const tick = anchorTickOf(round, source);
        return moment ? [{ source, tick, aheadMs: moment.timestamp - (tick * 1000) / tickrate }] : [];
      });
      return { round, fromTick: round.startTick, samples };
    })
    .filter(({ samples }) => samples.length > 0)
    .toSorted((a, b) => a.round.startTick - b.round.startTick);
}

const aheadMsOf = ({ samples }: RoundPair) => Math.min(...samples.map(({ aheadMs }) => aheadMs));
const agree = (a: RoundPair, b: RoundPair) => Math.abs(aheadMsOf(a) - aheadMsOf(b)) <= coherentMs;

/** Where the server stood still in freeze time, the round begins on one clock and goes live on another. */
function splitWhereHalted(pair: RoundPair): RoundPair[] {
  const [start, live] = pair.samples;
  if (!start || !live || Math.abs(start.aheadMs - live.aheadMs) <= coherentMs) return [pair];
  return [
    { ...pair, samples: [start] },
    { ...pair, fromTick: live.tick, samples: [live] },
  ];
}

/**
 * Parts the rounds where the clock jumps: at the cut of a recording that began anew, or where the server stood still.
 * A round that agrees with none beside it was seen late, or isn't the same round.
 */
export function coherentStretches(rounds: readonly RoundPair[]): RoundPair[][] {
  if (rounds.length === 1) return [[...rounds]];
  const pairs = rounds.flatMap(splitWhereHalted);
  const confirmed = pairs.filter((pair, i) => {
    const beside = [...pairs.slice(Math.max(0, i - 2), i), ...pairs.slice(i + 1, i + 3)];
    return beside.some((other) => agree(pair, other));
  });
  const stretches: RoundPair[][] = [];
  for (const pair of confirmed) {
    const stretch = stretches.at(-1);
    if (stretch && agree(stretch.at(-1)!, pair)) stretch.push(pair);
    else stretches.push([pair]);
  }
  return stretches;
}
