import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import type { Sidecar } from '../../../../shared/records/sidecar.ts';
import { readJson } from '../../storage/files/update-json.ts';
import { endedMatchName } from '../live-events/events-file.ts';
import { pickTimelineMatch } from '../live-events/timeline-match.ts';
import type { EndedMatch } from '../save/match-saver.ts';
import { sameMatchMs } from '../tuning.ts';
import { type MatchWindow, mergeMatchWindows, readSteamTimelines } from './steam-timelines.ts';

export type LeftMatch = { match: EndedMatch; eventsPath: string };

/** Matches at whose end the app was cut off, or away already: no save has begun. */
export async function readLeftMatches(eventsFolder: string, inUse: ReadonlySet<string>): Promise<LeftMatch[]> {
  const names = (await readdir(eventsFolder).catch(() => [])).filter((name) => endedMatchName.test(name));
  const paths = names.map((name) => join(eventsFolder, name)).filter((path) => !inUse.has(path));
  const left = paths.map(async (eventsPath): Promise<LeftMatch[]> => {
    const record = await readJson<Sidecar>(eventsPath).catch(() => null);
    const { metadata, videoStartTime: gameStartTime, matchContext } = record ?? {};
    if (!metadata || !gameStartTime) return [];
    const { mapName, gameMode = null, ctScore, tScore, playerTeam = null, timestamp: gameEndTime } = metadata;
    const playerSteamId = matchContext?.povPlayerSteamId ?? null;
    const times = { gameStartTime, gameEndTime };
    return [
      { match: { ...times, map: mapName || null, gameMode, ctScore, tScore, playerTeam, playerSteamId }, eventsPath },
    ];
  });
  return (await Promise.all(left)).flat();
}

/** Wall-clock ms. What the app has missed of a match, Steam has noted. */
export async function endOf(
  { map, gameStartTime: startMs, gameEndTime: endMs }: EndedMatch,
  recordingRoots: readonly string[],
): Promise<number> {
  for (const root of recordingRoots) {
    const noted = pickTimelineMatch(mergeMatchWindows(await readSteamTimelines(root)), { map, startMs, endMs });
    if (noted && noted.endEpochS * 1000 - endMs > sameMatchMs) return noted.endEpochS * 1000;
  }
  return endMs;
}

/** What Steam noted of the map that was played at a moment, in wall-clock ms; only up to a lost connection. */
export async function stretchAt(
  map: string | null,
  atMs: number,
  recordingRoots: readonly string[],
): Promise<MatchWindow | undefined> {
  for (const root of recordingRoots) {
    const noted = (await readSteamTimelines(root)).find(
      (one) => one.map === map?.toLowerCase() && one.startEpochS * 1000 <= atMs && one.endEpochS * 1000 > atMs,
    );
    if (noted) return noted;
  }
  return undefined;
}
