/*
 * Merges the events of Steam's timeline into those recorded live, adding the ones that have no
 * live counterpart. Timeline events are first narrowed to comparable types within the match, then
 * paired one to one with live events, nearest first. Live events are all kept, whether or not the
 * timeline knows them.
 */
import type { MatchEvent, MatchEventType } from '../../../../shared/records/match-event.ts';
import type { EventReconciliation } from '../../../../shared/records/sidecar.ts';
import { sameEventMs, timelineMarginMs } from '../tuning.ts';

/** What Steam's timeline tells as well as the live events do. */
const comparedTypes: readonly MatchEventType[] = [
  'kill',
  'death',
  'assist',
  'multiKill',
  'bombPlant',
  'bombDefuse',
  'bombExplode',
];

const isSame = (a: MatchEvent, b: MatchEvent) => {
  if (a.type !== b.type || a.round !== b.round) return false;
  if (a.type === 'multiKill' && b.type === 'multiKill' && a.killCount !== b.killCount) return false;
  // Bomb events match whoever is named, so a differing or absent player name doesn't make a second
  // plant.
  return a.type.startsWith('bomb') || nameIn(a) === nameIn(b);
};

const nameIn = (event: MatchEvent) => ('playerName' in event ? event.playerName : undefined);

type Reconciled = { events: MatchEvent[]; counts: Omit<EventReconciliation, 'source' | 'reconciledAt'> };

/** Adds what the app could not see live, such as a kill after the player's own death. Times in wall-clock ms. */
export function reconcileEvents(
  live: readonly MatchEvent[],
  timeline: readonly MatchEvent[],
  { startMs, endMs }: { startMs: number; endMs: number },
): Reconciled {
  const source = timeline
    .filter(({ type, round, timestamp }) => {
      const isWithin = timestamp >= startMs - timelineMarginMs && timestamp <= endMs + timelineMarginMs;
      return comparedTypes.includes(type) && round >= 1 && isWithin;
    })
    .toSorted((a, b) => a.timestamp - b.timestamp);
  const unused = new Set(live);
  // Pairs the event with the closest equal live event and removes that one from unused, so it
  // can't answer for two timeline events. It returns whether a pair was found; on a tie the
  // earlier entry in the set wins.
  const takeNearest = (event: MatchEvent, withinMs: number) => {
    const distance = ({ timestamp }: MatchEvent) => Math.abs(timestamp - event.timestamp);
    let nearest: MatchEvent | undefined;
    for (const one of unused) {
      if (isSame(one, event) && distance(one) <= withinMs && (!nearest || distance(one) < distance(nearest)))
        nearest = one;
    }
    return nearest !== undefined && unused.delete(nearest);
  };
  // Close pairs are settled for the whole timeline before distant ones. Take one live kill at 50 s
  // and timeline kills at 10 s and 50 s, with 40 s beyond sameEventMs: in a single unlimited pass
  // the first would use up the live kill and the second would be added as a duplicate.
  const far = source.filter((event) => !takeNearest(event, sameEventMs));
  const added = far.filter((event) => !takeNearest(event, Number.POSITIVE_INFINITY));
  const addedByType: EventReconciliation['addedByType'] = {};
  for (const { type } of added) addedByType[type] = (addedByType[type] ?? 0) + 1;
  return {
    events: [...live, ...added].toSorted((a, b) => a.timestamp - b.timestamp),
    counts: {
      sourceEvents: source.length,
      matchedEvents: source.length - added.length,
      addedEvents: added.length,
      addedByType,
    },
  };
}
