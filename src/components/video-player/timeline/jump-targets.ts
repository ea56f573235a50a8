import type { LeetifyOpeningDuel } from '../../../shared/records/leetify.ts';
import type { LibraryVideo } from '../../../shared/records/library.ts';
import type { Note } from '../../../shared/records/note.ts';
import { longestFrameSeconds } from '../playback/seek-engine.ts';
import { eventSeconds } from './event-time.ts';
import type { EventFilters } from './event-filters.ts';
import { type BarClock, firstDeaths, openingDuelTime } from './markers.ts';
import { type FilteredRound, roundFilter } from './round-filter.ts';

/** What led to an event is worth seeing, too. */
const leadSeconds = 3;
/** An opening duel this close to a kill or death of its round is the same fight. */
const sameFightSeconds = 2;
/** Two targets closer than this would be one press that seems to do nothing. */
const leastSpacingSeconds = 0.5;

type JumpInput = BarClock &
  Pick<LibraryVideo, 'roundMarkers' | 'killMarkers' | 'deathMarkers' | 'bombMarkers'> & {
    filters: EventFilters;
    notes: readonly Pick<Note, 'timestamp'>[];
    openingDuels: readonly LeetifyOpeningDuel[];
    steamId: string | undefined;
    filteredRounds: readonly FilteredRound[];
  };

/** Where the keys for the previous and the next event lead, in rising video seconds. */
export function jumpTargets(input: JumpInput): number[] {
  const { filters, notes, openingDuels, steamId, videoStartTime, roundMarkers } = input;
  const { isRoundFiltered } = roundFilter(input.filteredRounds);
  const targets: number[] = [];
  const fights = { kills: [] as FightTime[], deaths: [] as FightTime[] };

  // A recording may end before its match does.
  const end = input.durationSeconds || Infinity;
  const isInVideo = (seconds: number) => seconds >= 0 && seconds <= end;
  const add = (seconds: number) => {
    if (isInVideo(seconds)) targets.push(Math.max(0, seconds - leadSeconds));
  };
  const addEvents = (events: readonly { round: number; timestamp: number }[], remembered?: FightTime[]) => {
    for (const event of events) {
      if (!isRoundFiltered(event.round)) continue;
      const seconds = eventSeconds(event, input);
      remembered?.push({ round: event.round, seconds });
      add(seconds);
    }
  };
  if (filters.kills) addEvents(input.killMarkers, fights.kills);
  if (filters.deaths) addEvents(firstDeaths(input.deathMarkers), fights.deaths);
  if (filters.bombs) addEvents(input.bombMarkers);

  for (const duel of filters.openingDuels.enabled && steamId ? openingDuels : []) {
    const won = duel.attackerSteam64Id === steamId;
    const isOwn = won || duel.victimSteam64Id === steamId;
    const isShown = won ? filters.openingDuels.kills : filters.openingDuels.deaths;
    const timestamp = openingDuelTime(duel, roundMarkers);
    if (!isOwn || !isShown || timestamp === undefined || !isRoundFiltered(duel.round)) continue;
    const seconds = (timestamp - videoStartTime) / 1000;
    const known = won ? fights.kills : fights.deaths;
    const isSame = ({ round, seconds: at }: FightTime) =>
      round === duel.round && Math.abs(at - seconds) <= sameFightSeconds;
    if (!known.some(isSame)) add(seconds);
  }
  if (filters.notes) targets.push(...notes.map(({ timestamp }) => timestamp).filter(isInVideo));

  const spaced: number[] = [];
  for (const target of targets.toSorted((a, b) => a - b)) {
    if (spaced.length === 0 || target - spaced.at(-1)! > leastSpacingSeconds) spaced.push(target);
  }
  return spaced;
}

type FightTime = { round: number; seconds: number };

/** The next target in a direction, seen from a moment of the video. */
export function nextTarget(
  targets: readonly number[],
  seconds: number,
  direction: 1 | -1,
  isPlaying = true,
): number | undefined {
  // Right after a jump backwards a playing video has moved on a little: the next press has to go further back.
  const passedSeconds = isPlaying ? 1 : longestFrameSeconds;
  return direction > 0
    ? targets.find((target) => target > seconds + longestFrameSeconds)
    : targets.findLast((target) => target < seconds - passedSeconds);
}
