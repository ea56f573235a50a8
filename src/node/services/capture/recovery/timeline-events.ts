/*
 * Walks through a match's timeline entries in order and translates their English titles and
 * descriptions into events on the video's clock. The current round, its start and its kill count
 * carry over from entry to entry, so the events must arrive sorted by time. An entry is tried as a
 * round start, then as a kill, then as one of the other moments; what fits none of these is
 * reported as skipped.
 */
import type { MatchEvent } from '../../../../shared/records/match-event.ts';
import { type MatchWindow, roundOf, type TimelineEntry } from './steam-timelines.ts';

type Converted = {
  events: MatchEvent[];
  /** Titles, else types, of what means nothing here. */
  skipped: string[];
};

/**
 * Turns Steam's notes on a match into events. `toTimestamp` gives the time on the video's clock for a
 * wall-clock time, or null outside of the footage.
 */
export function eventsFromTimeline(
  { startEpochS, events }: MatchWindow,
  toTimestamp: (wallMs: number) => number | null,
  playerName: string,
): Converted {
  const converted: Converted = { events: [], skipped: [] };
  let round = 0;
  // Until a round start is seen, events belong to round 0 and count their time from the start of
  // the match.
  let roundStartMs = startEpochS * 1000;
  let killsThisRound = 0;
  for (const { epochMs, entry } of events) {
    const timestamp = toTimestamp(epochMs);
    const startedRound = roundOf(entry);
    // This happens even when the round began outside the footage, so later kills that are in it
    // still get the right round, time and count.
    if (startedRound !== undefined) {
      round = startedRound;
      roundStartMs = epochMs;
      killsThisRound = 0;
    }
    const add = (event: object) => {
      if (timestamp === null) return;
      // An event shortly before the match would come out negative and is held at 0.
      const roundTimeSeconds = Math.max(0, Math.round((epochMs - roundStartMs) / 1000));
      converted.events.push({ timestamp, round, roundTimeSeconds, ...event } as MatchEvent);
    };
    const victims = victimsOf(entry);
    if (startedRound !== undefined) add({ type: 'roundStart' });
    else if (victims.length > 0) {
      const weapon = weaponOf(entry);
      const isHeadshot = /head/i.test(entry.icon ?? '');
      // One entry can stand for several kills. After one earlier kill, two victims give kills 2
      // and 3, each followed by a `multiKill` with that count.
      for (const _victim of victims) {
        killsThisRound++;
        add({ type: 'kill', playerName, weapon, isHeadshot, roundKillCount: killsThisRound });
        if (killsThisRound > 1) add({ type: 'multiKill', playerName, killCount: killsThisRound, weapon });
      }
    } else {
      const event = momentOf(entry, playerName);
      if (event) add(event);
      else converted.skipped.push(entry.title || entry.type);
    }
  }
  return converted;
}

const killTitle = /^You killed (.+)$/;
const killDescription = /^You killed (.+) with the (.+?)\.?$/;

function victimsOf({ title = '', description = '' }: TimelineEntry): string[] {
  const one = killTitle.exec(title)?.[1];
  const named = killDescription.exec(description)?.[1];
  // A single player's name may hold the words that part several.
  if (one && (!named || named === one)) return [one];
  // "You killed Ann and Bob with the AK-47." gives Ann and Bob. A title that names the whole of
  // "Ann and Bob" has already returned it as one player.
  return named?.split(/, | and /) ?? [];
}

const weaponOf = ({ description = '' }: TimelineEntry) => /with the (.+?)\.?$/.exec(description)?.[1] ?? 'unknown';

/** The other moments that Steam notes. */
function momentOf({ title = '' }: TimelineEntry, playerName: string): object | undefined {
  if (title.startsWith('You were killed by ')) return { type: 'death', playerName };
  if (title.startsWith('You assisted')) return { type: 'assist', playerName, isFlashAssist: false };
  if (/planted the bomb|^Bomb planted/i.test(title)) return { type: 'bombPlant' };
  if (/defused the bomb|^Bomb defused/i.test(title)) return { type: 'bombDefuse' };
  return /bomb exploded/i.test(title) ? { type: 'bombExplode' } : undefined;
}
