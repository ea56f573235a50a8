/*
 * Tells bots from people, gives players their side and number, and finds who controls a player at
 * a tick. The numbering and the profile check share one test for bots, so a change to it moves
 * both.
 */
import type { ArtifactPlayer } from '../records/artifact.ts';
import type { Side } from '../records/basics.ts';
import type { TickSpan } from '../records/basics.ts';

type Identity = Pick<ArtifactPlayer, 'steamId' | 'isBot'>;

export const isBot = ({ steamId, isBot: marked }: Identity) => marked === true || steamId.startsWith('BOT-');

export const hasSteamProfile = (player: Identity) =>
  Boolean(player.steamId) && player.steamId !== '0' && !isBot(player);

export const isOnTeam = ({ teamNum }: Pick<ArtifactPlayer, 'teamNum'>) => teamNum === 2 || teamNum === 3;

/** The side that the game's number of a team stands for. */
export const sideOfTeamNum = (teamNum: number | null | undefined): Side | null =>
  teamNum === 2 ? 'T' : teamNum === 3 ? 'CT' : null;

type NumberedPlayer = Identity & Pick<ArtifactPlayer, 'teamNum'>;

/**
 * Keyed by the list object itself, so a list must not be changed once it was numbered. The weak
 * keys let unused lists go.
 */
const knownNumbers = new WeakMap<readonly NumberedPlayer[], Map<string, number>>();

/** Numbers each team from 1, people before bots, by steam id. */
export function playerNumbers(players: readonly NumberedPlayer[]): ReadonlyMap<string, number> {
  let numbers = knownNumbers.get(players);
  if (!numbers) {
    numbers = new Map();
    for (const teamNum of [2, 3]) {
      const team = players.filter((player) => player.teamNum === teamNum);
      const inOrder = [...team.filter((player) => !isBot(player)), ...team.filter(isBot)];
      // A repeated id keeps its first number but still takes up a place: a, b, a and a bot give 1,
      // 2 and 4.
      for (const [i, { steamId }] of inOrder.entries()) if (!numbers.has(steamId)) numbers.set(steamId, i + 1);
    }
    knownNumbers.set(players, numbers);
  }
  return numbers;
}

/** Who plays for someone else at a tick. */
export const controllerAt = <Span extends TickSpan>(controlledBy: readonly Span[] | undefined, tick: number) =>
  controlledBy?.find(({ startTick, endTick }) => startTick <= tick && tick <= endTick) ?? null;
