/*
 * Finds the round, its score and outcome, and up to four nearby events for a moment of a match's
 * video. createNoteContext sorts the events once into telling ones, round starts and round ends,
 * then returns a function that searches these lists for each moment asked for. Without a start
 * time of the video, seconds can't be turned into event timestamps, so the context stays empty.
 */
import type { MatchEvent, MatchEventOf, MatchEventType } from '../../../../shared/records/match-event.ts';
import type { ListedNote, NearbyEvent } from '../../../../shared/records/note.ts';
import type { Sidecar } from '../../../../shared/records/sidecar.ts';
import { guessPovPlayerName, ownNameTest } from '../sidecar/pov-player.ts';

/** Seconds before and after the note. */
const nearbySeconds = 8;
const maxNearby = 4;

const personal: readonly MatchEventType[] = ['kill', 'death', 'assist', 'multiKill'];
const telling: readonly MatchEventType[] = [
  ...personal,
  'bombPlant',
  'bombDefuse',
  'bombExplode',
  'clutchStart',
  'clutchWin',
  'clutchLoss',
];

type NoteContext = Pick<ListedNote, 'round' | 'roundScore' | 'roundOutcome' | 'nearbyEvents'>;

/** What the match was like at a moment of its video, given in seconds. Takes the events repaired. */
export function createNoteContext(sidecar: Sidecar): (seconds: number) => NoteContext {
  const { events, videoStartTime, demo } = sidecar;
  if (videoStartTime === undefined) return () => ({});
  const isOwnName = ownNameTest(demo, guessPovPlayerName(sidecar));
  // Drops the kills, deaths, assists and multi-kills of other players. Bomb and clutch events pass
  // whoever they concern, as does a personal event that has no playerName field.
  const isOwn = (event: MatchEvent) =>
    !personal.includes(event.type) || !('playerName' in event) || isOwnName(event.playerName ?? '');
  const told = events.filter((event) => telling.includes(event.type) && isOwn(event));
  const isOfType =
    <Type extends MatchEventType>(type: Type) =>
    (event: MatchEvent): event is MatchEventOf<Type> =>
      event.type === type;
  const starts = events.filter(isOfType('roundStart'));
  const ends = events.filter(isOfType('roundEnd'));

  return (seconds) => {
    const atMs = videoStartTime + seconds * 1000;
    const start = starts.findLast(({ timestamp }) => timestamp <= atMs);
    // A moment after the round's end still belongs to that round until the next start. The outcome
    // may lie ahead of the moment; a round without an end gets none.
    const end = start && ends.find(({ round, timestamp }) => round === start.round && timestamp >= start.timestamp);
    // Offsets are negative before the moment, and the nearest event comes first. For a note at 12
    // s, a plant at 12.34 s (0.34) precedes a kill at 10 s (-2).
    const nearbyEvents = told
      .map((event) => ({ event, offset: (event.timestamp - atMs) / 1000 }))
      .filter(({ offset }) => Math.abs(offset) <= nearbySeconds)
      .toSorted((a, b) => Math.abs(a.offset) - Math.abs(b.offset))
      .slice(0, maxNearby)
      .map(({ event, offset }) => nearbyEvent(event, offset));
    return {
      ...(start && {
        round: start.round,
        roundScore: { ct: start.ctScore, t: start.tScore, playerTeam: start.playerTeam },
      }),
      ...(end && { roundOutcome: end.winTeam === start.playerTeam ? 'win' : 'loss' }),
      nearbyEvents,
    };
  };
}

function nearbyEvent(event: MatchEvent, offset: number): NearbyEvent {
  const known = event as Partial<NearbyEvent>;
  const details = ['playerName', 'weapon', 'isHeadshot', 'killCount', 'clutchSize'] as const;
  return {
    type: event.type,
    offsetSeconds: Math.round(offset * 10) / 10,
    ...Object.fromEntries(details.flatMap((key) => (known[key] === undefined ? [] : [[key, known[key]]]))),
  };
}
