/*
 * Turns the marks of a recording into rounds, each with its start, the end of its freeze time and
 * its end. Warm-ups are dropped first, and the marks are split at the end of a knife round if
 * there was one. Then beginningsOf and knifeBeginning find where rounds start, and fillGaps adds
 * those that left no mark. The ends come last, because a round's end depends on the start of the
 * next one.
 */
import type { MatchExtract, RoundEnd, RoundMark } from '../../../../../native/tolvanex-demo-entities/match-extract.ts';
import type { ArtifactRound } from '../../../../shared/records/artifact.ts';
import type { Side } from '../../../../shared/records/basics.ts';

type Marks = Pick<MatchExtract, 'roundStarts' | 'freezeEnds' | 'roundEnds' | 'lastTick' | 'tickrate'>;

type Beginning = Required<
  Pick<ArtifactRound, 'round' | 'startTick' | 'freezeEndTick' | 'startGameTime' | 'freezeEndGameTime'>
>;

const sideOf = (winner: number): Side | undefined => ({ 2: 'T' as const, 3: 'CT' as const })[winner];
const hasWinner = ({ winner }: RoundEnd) => sideOf(winner) !== undefined;
/**
 * Only for starts and freeze ends, whose count is of the rounds already over. An end with a winner
 * counts its own round too, so knifeEndOf and fillGaps compare the count itself.
 */
const roundOf = ({ totalRoundsPlayed }: RoundMark) => totalRoundsPlayed + 1;

/**
 * The match's rounds from the marks in its recording. A round that was played anew, after a restart or from a
 * backup, counts as it was played last; what came of the earlier try belongs to no round.
 */
export function buildRounds({ roundStarts, freezeEnds, roundEnds, lastTick, tickrate }: Marks): ArtifactRound[] {
  const starts = roundStarts.filter(({ freeze, warmup }) => freeze && !warmup);
  // If every freeze end is called a warm-up, all of them are kept, or such a recording could end
  // up without rounds.
  const lives = freezeEnds.some(({ warmup }) => !warmup) ? freezeEnds.filter(({ warmup }) => !warmup) : freezeEnds;
  const knifeEnd = knifeEndOf(roundEnds);
  // A mark may lie beyond lastTick, and the last round must still reach it.
  const finalTick = Math.max(lastTick, ...[...starts, ...lives, ...roundEnds].map(({ tick }) => tick));

  // The count is 0 before the knife round and before round 1 alike, so marks up to the knife's end
  // would be mistaken for those of round 1.
  const afterKnife = ({ tick }: RoundMark) => !knifeEnd || tick > knifeEnd.tick;
  const played = beginningsOf(starts.filter(afterKnife), lives.filter(afterKnife));
  const knife = knifeEnd && knifeBeginning(starts, lives, knifeEnd);
  const rounds = fillGaps(knife ? [knife, ...played] : played, { roundEnds, knifeEnd, tickrate });

  return rounds.map((beginning, i) => {
    const { round, startTick, freezeEndTick } = beginning;
    // After the last round this is one past finalTick, so that round ends on finalTick itself.
    const nextTick = rounds[i + 1]?.startTick ?? finalTick + 1;
    // A start before the next round's own began a try that doesn't count.
    const retry = starts.find(({ tick }) => tick > freezeEndTick && tick < nextTick);
    const isKnife = round === 0;
    const endTick = isKnife ? knifeEnd!.tick : (retry?.tick ?? nextTick) - 1;
    const ends = roundEnds.filter(({ tick }) => tick >= startTick && tick <= endTick);
    // An end that names a side goes before an earlier one that doesn't.
    const end = isKnife ? knifeEnd : (ends.find(hasWinner) ?? ends[0]);
    const winner = end && sideOf(end.winner);
    return {
      ...beginning,
      ...(isKnife && { knife: true }),
      endTick,
      ...(end && { endEventTick: end.tick }),
      ...(winner && { winner }),
      ...(end?.reason && { endReason: end.reason }),
    };
  });
}

const beginning = (round: number, start: RoundMark, freezeEnd: RoundMark): Beginning => ({
  round,
  startTick: Math.min(start.tick, freezeEnd.tick),
  freezeEndTick: freezeEnd.tick,
  startGameTime: start.gameTime,
  freezeEndGameTime: freezeEnd.gameTime,
});

function beginningsOf(starts: readonly RoundMark[], freezeEnds: readonly RoundMark[]): Beginning[] {
  // A later entry replaces an earlier one with the same key, so this keeps the last freeze end of
  // each round, while the reversed starts below keep the first start.
  const lastFreezeEnds = new Map(freezeEnds.map((mark) => [roundOf(mark), mark]));
  const firstStarts = new Map(starts.toReversed().map((mark) => [roundOf(mark), mark]));
  const rounds = [...new Set([...lastFreezeEnds.keys(), ...firstStarts.keys()])];
  const markOf = (round: number) => lastFreezeEnds.get(round) ?? firstStarts.get(round)!;
  return rounds
    .toSorted((a, b) => markOf(a).tick - markOf(b).tick)
    .map((round, i) => {
      const freezeEnd = markOf(round);
      // A start belongs to this round only if it comes after the previous freeze end, whichever
      // round that was. With freeze ends at 15 and 50 and starts at 10, 20 and 30, round 1 owns 20
      // and 30, and as the first round it takes 30.
      const before = freezeEnds.findLast(({ tick }) => tick < freezeEnd.tick)?.tick ?? -1;
      const own = starts.filter(({ tick }) => tick > before && tick <= freezeEnd.tick);
      // The match begins with the last of its restarts.
      return beginning(round, (i === 0 ? own.at(-1) : own[0]) ?? freezeEnd, freezeEnd);
    });
}

/** Two rounds that both ended as the first: after the knife round the count begins anew. */
function knifeEndOf(roundEnds: readonly RoundEnd[]): RoundEnd | undefined {
  const firsts = roundEnds.filter((end) => hasWinner(end) && end.totalRoundsPlayed === 1);
  return firsts.length >= 2 ? firsts[0] : undefined;
}

function knifeBeginning(starts: readonly RoundMark[], freezeEnds: readonly RoundMark[], end: RoundEnd) {
  const isOwn = ({ tick, totalRoundsPlayed }: RoundMark) => tick <= end.tick && totalRoundsPlayed === 0;
  const freezeEnd = freezeEnds.findLast(isOwn);
  const start = starts.findLast(isOwn) ?? freezeEnd;
  return start && beginning(0, start, freezeEnd ?? start);
}

/** A round whose beginning wasn't recorded lies between the end before it and the start after it. */
function fillGaps(
  rounds: readonly Beginning[],
  { roundEnds, knifeEnd, tickrate }: Pick<Marks, 'roundEnds' | 'tickrate'> & { knifeEnd: RoundEnd | undefined },
): Beginning[] {
  const filled: Beginning[] = [];
  for (const [i, known] of rounds.toReversed().entries()) {
    filled.unshift(known);
    const before = rounds[rounds.length - 2 - i];
    for (let next = known; next.round >= 2 && next.round - 1 !== before?.round; next = filled[0]!) {
      const round = next.round - 1;
      const isBefore = ({ tick, totalRoundsPlayed }: RoundEnd) =>
        tick < next.startTick && totalRoundsPlayed === round - 1;
      // An end with this count closed the round before the missing one, which therefore begins one
      // tick later. Before round 1 only the knife round can have ended.
      const end = round === 1 ? knifeEnd : roundEnds.findLast(isBefore);
      // An end from before the previous known round went live says nothing about this gap, so
      // filling stops there.
      if (!end || end.tick < (before?.freezeEndTick ?? 0)) break;
      const startTick = end.tick + 1;
      const startGameTime = next.startGameTime - (next.startTick - startTick) / tickrate;
      filled.unshift({ round, startTick, freezeEndTick: startTick, startGameTime, freezeEndGameTime: startGameTime });
    }
  }
  return filled;
}
