/*
 * Picks one player's kills and deaths out of a demo and puts them on the clock of the video. Each
 * death is also marked as traded or not, which is judged in ticks against all kills of the match.
 */
import { tradeWindowSeconds } from '../../../../shared/game-constants.ts';
import type { ArtifactKill, ArtifactPlayer } from '../../../../shared/records/artifact.ts';
import type { DemoSnapshot, DemoSync, PovKill } from '../../../../shared/records/demo-snapshot.ts';
import { wallMsForTick } from '../../../../shared/replay/demo-clock.ts';

type Match = { kills: readonly ArtifactKill[]; players: readonly ArtifactPlayer[] };

/** One player's kills of others and deaths, on the video's clock; none without a player or a clock. */
export function povFightsOf(
  { kills, players }: Match,
  povSteamId: string | undefined,
  sync: DemoSync | undefined,
): Pick<DemoSnapshot, 'povKills' | 'povDeaths'> {
  if (!povSteamId || !sync) return { povKills: [], povDeaths: [] };
  const timed = (kill: ArtifactKill): PovKill => ({ ...kill, wallMs: Math.round(wallMsForTick(sync, kill.tick)) });
  const teamOf = (steamId: string | null) => players.find((player) => player.steamId === steamId)?.teamNum;
  // The killer has to fall in the same round, to someone of the player's team, after the death and
  // within the window. With 5 s at 64 ticks, a death at tick 100 is traded up to tick 420.
  const isTraded = (death: ArtifactKill) =>
    kills.some(
      (kill) =>
        kill.round === death.round &&
        kill.victimSteamId === death.attackerSteamId &&
        teamOf(kill.attackerSteamId) === teamOf(povSteamId) &&
        kill.tick > death.tick &&
        kill.tick - death.tick <= tradeWindowSeconds * sync.tickrate,
    );
  // A suicide counts among the deaths but not among the kills.
  return {
    povKills: kills
      .filter(({ attackerSteamId, victimSteamId }) => attackerSteamId === povSteamId && victimSteamId !== povSteamId)
      .map(timed),
    povDeaths: kills
      .filter(({ victimSteamId }) => victimSteamId === povSteamId)
      .map((death) => ({ ...timed(death), traded: isTraded(death) })),
  };
}
