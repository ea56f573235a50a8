/*
 * Finds where the real match begins from its round starts and ends, and moves the events of a
 * knife round before that point to round 0. Other events are passed on as the same objects, and
 * the input is left unchanged.
 */
import type { MatchEvent } from '../../../../shared/records/match-event.ts';
import { matchStartOf } from '../../../../shared/replay/match-rounds.ts';

export const findMatchStart = (events: readonly MatchEvent[]) =>
  matchStartOf(
    events.filter(({ type }) => type === 'roundStart'),
    events.filter(({ type }) => type === 'roundEnd'),
  );

/** Gives the events of a knife round that was counted as round 1 their own round 0. */
export function renumberKnifeRound(events: readonly MatchEvent[]): readonly MatchEvent[] {
  const { matchStart, knifeStart } = findMatchStart(events);
  if (matchStart === null || knifeStart === null) return events;
  const isKnife = ({ round, timestamp }: MatchEvent) =>
    round === 1 && timestamp >= knifeStart && timestamp < matchStart;
  // Handing back the same array spares a copy when nothing needs a new number.
  if (!events.some(isKnife)) return events;

  const counts = new Map<string, number>();
  return events.map((event) => {
    if (!isKnife(event)) return event;
    if (event.type !== 'kill') return { ...event, round: 0 };
    // Counts restart per player in array order: stored counts of 3 and 4 become 1 and 2.
    const roundKillCount = (counts.get(event.playerName) ?? 0) + 1;
    counts.set(event.playerName, roundKillCount);
    return { ...event, round: 0, roundKillCount };
  });
}
