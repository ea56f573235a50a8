/** Whether a round passes the filters that are on. */
export type FilteredRound = { round: number; matches: boolean };

export type RoundFilter = {
  /** Null while every round counts. */
  matchingRoundsSet: ReadonlySet<number> | null;
  /**
   * True for a round that passes, not for one that is taken out.
   */
  isRoundFiltered(round: number): boolean;
  matchingRounds: number;
  totalRounds: number;
  isFiltering: boolean;
};

export function roundFilter(rounds: readonly FilteredRound[]): RoundFilter {
  const matching = rounds.filter(({ matches }) => matches);
  // An empty list doesn't filter, nor does one where each round matches.
  const isFiltering = matching.length < rounds.length;
  const matchingRoundsSet = isFiltering ? new Set(matching.map(({ round }) => round)) : null;
  return {
    matchingRoundsSet,
    // Without a set every round passes, even one that was not in the list.
    isRoundFiltered: (round) => matchingRoundsSet?.has(round) ?? true,
    matchingRounds: matching.length,
    totalRounds: rounds.length,
    isFiltering,
  };
}
