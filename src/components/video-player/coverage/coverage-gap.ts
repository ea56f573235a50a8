import type { ArtifactKill, ArtifactRound } from '../../../shared/records/artifact.ts';
import { tickrateOf } from '../../../shared/game-constants.ts';

/** A stretch of the match that the video shows: seconds of the video, ticks of the demo. In order, never overlapping. */
export type CoveredSpan = { start: number; end: number; startTick: number; endTick: number };

type Kill = Pick<
  ArtifactKill,
  'tick' | 'round' | 'victimSteamId' | 'victimName' | 'attackerName' | 'weapon' | 'headshot'
>;
type Round = Pick<ArtifactRound, 'round' | 'startTick' | 'freezeEndTick' | 'endTick'>;

export type CoverageGap<Death extends Kill = Kill> =
  | { kind: 'before'; start: 0; end: number; skipTo: number; nextRound?: number }
  | { kind: 'after'; start: number; lastRound?: number }
  | {
      kind: 'between';
      start: number;
      end: number;
      skipTo: number;
      nextRound?: number;
      round?: number;
      death: Death | null;
      /** Without the match's kills nobody can say that the player survived. */
      deathKnown: boolean;
      /** Rounds of which the video shows nothing. */
      missing: number[];
    };

/** Shorter gaps are over before anyone has read why. */
const leastSeconds = 2;
/** A recording that ends with its player's death may stop a moment before it. */
const deathSlackSeconds = 1;

type Match<Death extends Kill> = {
  povSteamId: string;
  rounds: readonly Round[];
  tickrate?: number;
  kills: readonly Death[] | undefined;
};

const roundAt = (rounds: readonly Round[], tick: number) =>
  rounds.findLast(({ startTick }) => startTick <= tick)?.round;

/** What the video doesn't show at a moment; undefined while it shows the match. */
export function coverageGapAt<Death extends Kill>(
  spans: readonly CoveredSpan[],
  seconds: number,
  { povSteamId, rounds, tickrate, kills }: Match<Death>,
): CoverageGap<Death> | undefined {
  const [first] = spans;
  if (!first) return undefined;
  if (seconds < first.start) {
    if (first.start < leastSeconds) return undefined;
    const { start: end, startTick } = first;
    return { kind: 'before', start: 0, end, skipTo: end, nextRound: roundAt(rounds, startTick) };
  }
  // The span that was shown last.
  const index = spans.findLastIndex(({ start }) => start <= seconds);
  const span = spans[index]!;
  if (seconds < span.end) return undefined;
  const next = spans[index + 1];
  if (!next) return { kind: 'after', start: span.end, lastRound: roundAt(rounds, span.endTick) };
  if (next.start - span.end < leastSeconds) return undefined;

  const lastTick = span.endTick + deathSlackSeconds * tickrateOf({ tickrate });
  const death = kills?.find(
    ({ victimSteamId, tick }) => victimSteamId === povSteamId && tick >= span.startTick && tick <= lastTick,
  );
  return {
    kind: 'between',
    start: span.end,
    end: next.start,
    skipTo: next.start,
    nextRound: roundAt(rounds, next.startTick),
    round: death?.round ?? roundAt(rounds, span.endTick),
    death: death ?? null,
    deathKnown: kills !== undefined,
    missing: rounds
      .filter(({ freezeEndTick, endTick }) => freezeEndTick > span.endTick && endTick < next.startTick)
      .map(({ round }) => round),
  };
}

export type CardText = { title: string; detail: string; skipLabel: string; skipOff?: true };

const inReplay = 'The 2D replay has every round';

function missingTitle(rounds: readonly number[]) {
  if (rounds.length === 1) return `No POV for Round ${rounds[0]}`;
  if (rounds.length === 2) return `No POV for Rounds ${rounds[0]} and ${rounds[1]}`;
  const isRow = rounds.at(-1)! - rounds[0]! === rounds.length - 1;
  if (isRow) return `No POV for Rounds ${rounds[0]} to ${rounds.at(-1)}`;
  return `No POV for Rounds ${rounds.slice(0, -1).join(', ')} and ${rounds.at(-1)}`;
}

/** Why there is nothing to see, and how to go on. */
export function coverageCard(gap: CoverageGap, name: string): CardText {
  if (gap.kind === 'after') {
    return {
      title: `That's the end of ${name}'s POV`,
      detail: 'The rest of the match is in the 2D replay',
      skipLabel: 'Nothing after this',
      skipOff: true,
    };
  }
  const skipLabel = gap.nextRound === undefined ? 'Skip ahead' : `Skip to Round ${gap.nextRound}`;
  if (gap.kind === 'before') {
    const starts = gap.nextRound === undefined ? 'later' : `at Round ${gap.nextRound}`;
    return { title: `${name}'s POV starts ${starts}`, detail: 'What comes before it is in the 2D replay', skipLabel };
  }
  const { round, death, deathKnown, missing } = gap;
  if (death) {
    return {
      title: round === undefined ? `${name} died` : `${name} died in Round ${round}`,
      detail: 'The rest of the round is in the 2D replay',
      skipLabel,
    };
  }
  if (missing.length > 0) return { title: missingTitle(missing), detail: inReplay, skipLabel };
  const where = round === undefined ? 'the round' : `Round ${round}`;
  return deathKnown
    ? { title: `${name} survived ${where}`, detail: 'The rest of the round is in the 2D replay', skipLabel }
    : { title: `No POV for the rest of ${where}`, detail: 'The 2D replay has the whole round', skipLabel };
}
