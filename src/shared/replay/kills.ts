/*
 * Sorts a demo's kills into those by another player and deaths without one, and builds on that to
 * leave out mass deaths and to find a round's opening kill.
 */
import type { ArtifactKill, ArtifactPlayer } from '../records/artifact.ts';
import { isOnTeam } from './players.ts';
import type { SideOfTeam } from './sides.ts';

type Killing = Pick<ArtifactKill, 'attackerSteamId' | 'victimSteamId' | 'weapon'>;

export const isPlayerKill = ({ attackerSteamId, victimSteamId }: Killing) =>
  Boolean(attackerSteamId) && attackerSteamId !== victimSteamId;

/**
 * Bomb deaths are kept apart, so an explosion that kills three isn't taken for a clearing of the
 * field.
 */
export const isWorldDeath = (kill: Killing) => !isPlayerKill(kill) && !kill.weapon.toLowerCase().includes('c4');

/** Leaves out the deaths by which the game clears the field, three or more at one tick. */
export function dropMassWorldDeaths<Kill extends Killing & { tick: number }>(kills: readonly Kill[]): Kill[] {
  // A set for each tick counts a victim listed twice only once.
  const victims = new Map<number, Set<string>>();
  for (const kill of kills) {
    if (!isWorldDeath(kill)) continue;
    victims.set(kill.tick, (victims.get(kill.tick) ?? new Set()).add(kill.victimSteamId));
  }
  return kills.filter((kill) => !isWorldDeath(kill) || victims.get(kill.tick)!.size < 3);
}

/** The round's first kill between two sides. `playerIndex` finds a steam id's place in `players`. */
export function openingKillOf<Kill extends Killing & { round: number }>(
  kills: readonly Kill[],
  round: number,
  playerIndex: ReadonlyMap<string, number>,
  players: readonly ArtifactPlayer[],
  sideOf: SideOfTeam,
): Kill | null {
  // An id without an entry in playerIndex leads to index -1 and so to no player, which rules the
  // kill out.
  const playerOf = (steamId: string | null) => players[playerIndex.get(steamId ?? '') ?? -1];
  // Takes the first match in list order, so the kills have to be sorted by time.
  const opening = kills.find((kill) => {
    if (kill.round !== round || !isPlayerKill(kill)) return false;
    const attacker = playerOf(kill.attackerSteamId);
    const victim = playerOf(kill.victimSteamId);
    if (!attacker || !victim || !isOnTeam(attacker) || !isOnTeam(victim)) return false;
    return sideOf(attacker.teamNum, round) !== sideOf(victim.teamNum, round);
  });
  return opening ?? null;
}

export const roundEndTick = ({ endTick, endEventTick }: { endTick: number; endEventTick?: number }) =>
  endEventTick ?? endTick;
