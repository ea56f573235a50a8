/*
 * Sorts a match's events into the marker lists that the screens show. Kills, deaths, assists and
 * multikills are narrowed to the player's own names; the other kinds are taken whole. Round
 * starts, round ends and own deaths are gathered first, because the clutches are checked against
 * them to add losses that no event reported.
 */
import type { LibraryVideo, MatchMarkers } from '../../../../shared/records/library.ts';
import type { MatchEvent, MatchEventOf, MatchEventType } from '../../../../shared/records/match-event.ts';

/** The events by what the screens mark. Kills, deaths and assists are the player's own. */
export function matchMarkers(events: readonly MatchEvent[], isOwnName: (name: string) => boolean): MatchMarkers {
  // Keeps the order of the events, on which the searches in `withLosses` rely.
  const all = <Type extends MatchEventType>(...types: Type[]) =>
    events
      .filter((event): event is MatchEventOf<Type> => (types as string[]).includes(event.type))
      // The screens have their own clock, and a library holds hundreds of thousands of markers.
      .map(({ roundTimeSeconds: _seconds, ...event }) => event as MatchEventOf<Type>);
  const own = <Type extends 'kill' | 'death' | 'assist' | 'multiKill'>(type: Type) =>
    all(type).filter((event) => isOwnName((event as { playerName: string }).playerName));
  const deathMarkers = own('death');
  const roundResultMarkers = all('roundEnd');
  const roundMarkers = all('roundStart');
  const clutches = all('clutchStart', 'clutchWin', 'clutchLoss');
  return {
    roundMarkers,
    roundResultMarkers,
    killMarkers: own('kill'),
    deathMarkers,
    assistMarkers: own('assist'),
    bombMarkers: all('bombPlant', 'bombDefuse', 'bombExplode'),
    multiKillMarkers: own('multiKill'),
    clutchMarkers: withLosses(clutches, { roundMarkers, roundResultMarkers, deathMarkers }),
    equipmentMarkers: all('freezetimeEnd').flatMap(({ round, timestamp, playerEquipValue }) =>
      playerEquipValue === undefined ? [] : { round, timestamp, playerEquipValue },
    ),
  };
}

/** Live events tell of clutches that were won or begun: one that the enemy ended was lost. */
function withLosses(
  clutches: LibraryVideo['clutchMarkers'],
  {
    roundMarkers,
    roundResultMarkers,
    deathMarkers,
  }: Pick<MatchMarkers, 'roundMarkers' | 'roundResultMarkers' | 'deathMarkers'>,
): LibraryVideo['clutchMarkers'] {
  // Each clutch yields one loss or nothing.
  const losses = clutches.flatMap((start) => {
    const { round, timestamp, playerName, clutchSize } = start;
    // A reported win or loss settles the round, so nothing is derived for it.
    const isOpen = !clutches.some((other) => other.round === round && other.type !== 'clutchStart');
    const result = roundResultMarkers.find((end) => end.round === round && end.timestamp >= timestamp);
    // The latest start before the clutch counts, should a round number have begun more than once.
    const team = roundMarkers.findLast((begin) => begin.round === round && begin.timestamp <= timestamp)?.playerTeam;
    // Without a result or the player's team the outcome is unknown, and no loss is claimed.
    if (start.type !== 'clutchStart' || !isOpen || !result || !team || result.winTeam === team) return [];
    const death = deathMarkers.find((own) => own.round === round && own.timestamp >= timestamp);
    // The clutch ends with the player's death or with the round, whichever is earlier. Begun at 50
    // with a death at 62 and the round's end at 70, it was lost at 62; without a death, at 70.
    const endedAt = Math.min(death?.timestamp ?? Infinity, result.timestamp);
    return { type: 'clutchLoss' as const, timestamp: endedAt, round, playerName, clutchSize, derived: true as const };
  });
  // Losses were added at the end, so they are sorted in by time. The given array is left as it
  // was.
  return losses.length > 0 ? [...clutches, ...losses].toSorted((a, b) => a.timestamp - b.timestamp) : clutches;
}
