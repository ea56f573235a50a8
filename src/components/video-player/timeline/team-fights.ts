/*
 * Picks the fights of the player's team-mates out of the demo's kills and moves them from demo
 * rounds and ticks to live rounds and wall time, so that they can be compared with live events.
 */
import type { ArtifactKill } from '../../../shared/records/artifact.ts';
import type { DemoSnapshot } from '../../../shared/records/demo-snapshot.ts';
import { wallMsForTick } from '../../../shared/replay/demo-clock.ts';

/** What the player's team-mates did and suffered, on the clock of the live events. */
export function teamFights({ sync, players, povSteamId }: DemoSnapshot, kills: readonly ArtifactKill[]) {
  const teamNums = new Map(players.map(({ steamId, teamNum }) => [steamId, teamNum]));
  const team = teamNums.get(povSteamId ?? '');
  const isMate = (steamId: string | null) =>
    steamId !== null && steamId !== povSteamId && teamNums.get(steamId) === team;
  // Ticks have no wall time without sync. Without a known team, everyone missing from `teamNums`
  // would pass as a mate, since undefined equals undefined.
  if (!sync || team === undefined) return { kills: [], deaths: [] };
  // With a `roundOffset` of 2, demo round 5 is live round 3.
  const moment = ({ round, tick }: ArtifactKill) => ({
    round: round - sync.roundOffset,
    timestamp: wallMsForTick(sync, tick) + sync.gsiLagMs,
  });
  return {
    kills: kills
      .filter(({ attackerSteamId, victimSteamId }) => isMate(attackerSteamId) && teamNums.get(victimSteamId) !== team)
      .map((kill) => ({ ...moment(kill), enemy: kill.victimSteamId })),
    deaths: kills
      .filter(({ victimSteamId }) => isMate(victimSteamId))
      .map((kill) => ({ ...moment(kill), enemy: kill.attackerSteamId })),
  };
}
