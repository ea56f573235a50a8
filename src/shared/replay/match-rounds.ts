/** A moment that belongs to a round, in wall-clock ms. */
export type RoundMoment = { round: number; timestamp: number };

export type MatchStart = { matchStart: number | null; knifeStart: number | null; contentStart: number | null };

const latest = (times: readonly number[]) => (times.length ? Math.max(...times) : null);

/**
 * Where the match begins in a recording that may hold a warm-up, a knife round and restarts.
 * `finished` tells of rounds that were played: a first round followed by one was the knife round.
 */
export function matchStartOf(moments: readonly RoundMoment[], finished: readonly RoundMoment[]): MatchStart {
  const timesOf = (round: number) =>
    moments.filter((moment) => moment.round === round).map(({ timestamp }) => timestamp);
  const firstRounds = timesOf(1);
  const laterRound = latest(moments.filter(({ round }) => round >= 2).map(({ timestamp }) => timestamp));
  const matchStart =
    latest(firstRounds.filter((time) => laterRound !== null && time < laterRound)) ?? latest(firstRounds);
  if (matchStart === null) return { matchStart: null, knifeStart: null, contentStart: null };

  const restarted = firstRounds.filter(
    (time) =>
      time < matchStart &&
      finished.some(({ round, timestamp }) => round === 1 && timestamp > time && timestamp < matchStart),
  );
  const knifeStart = latest([...timesOf(0).filter((time) => time < matchStart), ...restarted]);
  return { matchStart, knifeStart, contentStart: knifeStart ?? matchStart };
}

export function contentStartOf(moments: readonly RoundMoment[], finished: readonly RoundMoment[]): number {
  const { contentStart } = matchStartOf(moments, finished);
  return contentStart ?? (moments.length ? Math.min(...moments.map(({ timestamp }) => timestamp)) : 0);
}

/** The moment that counts for a round: restarts leave earlier ones behind, the next match later ones. */
export function roundEventOf<Moment extends RoundMoment>(moments: readonly Moment[], round: number) {
  const newest = (list: readonly Moment[]) =>
    list.reduce<Moment | undefined>(
      (best, moment) => (best && best.timestamp > moment.timestamp ? best : moment),
      undefined,
    );
  const own = moments.filter((moment) => moment.round === round);
  const later = newest(moments.filter((moment) => moment.round > round));
  return newest(own.filter(({ timestamp }) => later && timestamp < later.timestamp)) ?? newest(own);
}

export const isBeforeMatchStart = ({ round, timestamp }: RoundMoment, matchStart: number | null) =>
  matchStart !== null && (round === 0 || round === 1) && timestamp < matchStart;

export const roundLabel = (round: number) => (round < 1 ? 'Knife round' : `Round ${round}`);
export const roundShortLabel = (round: number) => (round < 1 ? 'K' : `R${round}`);
