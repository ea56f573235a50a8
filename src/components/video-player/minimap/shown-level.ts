/*
 * Chooses the map level to show at a tick from the heights of the living players.
 */
import { levelOfHeight, type RadarCalibration } from '../../../shared/maps/radar-calibration.ts';
import { samplePlayerAt } from '../../../shared/replay/player-series.ts';
import type { RoundData } from './round-data.ts';

type Followed = { round: RoundData | undefined; tick: number; povSteamId: string | undefined };

/** The floor of the player shown, else the one with most players; nothing while nobody tells. */
export function playersLevel(cal: RadarCalibration, { round, tick, povSteamId }: Followed): number | undefined {
  // A map with a single level needs no players, so this answers 0 even before the round is there.
  if (cal.levels.length < 2) return 0;
  const alive = (round?.ser ?? []).flatMap((series) => {
    const sample = samplePlayerAt(series, tick);
    return sample?.alive ? [{ steamId: series.steamId, level: levelOfHeight(cal, sample.z) }] : [];
  });
  if (!alive.length) return undefined;
  const own = alive.find(({ steamId }) => steamId === povSteamId);
  // Level 1 needs more than half: 3 of 5 give 1, while 2 of 4 give 0.
  return own?.level ?? Number(alive.filter(({ level }) => level === 1).length > alive.length / 2);
}
