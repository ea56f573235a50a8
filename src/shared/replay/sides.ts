import { halfRounds as halfRoundsOf, overtimeHalfRounds } from '../game-constants.ts';
import type { ArtifactPlayer } from '../records/artifact.ts';
import type { Side } from '../records/basics.ts';
import { isBot, isOnTeam } from './players.ts';

/** All it takes to tell a team's side in any round. */
export type SideInput = {
  startingSideByTeamNum: Map<number, Side>;
  knifeSideByTeamNum: Map<number, Side>;
  halfRounds: number;
};

const flip = (side: Side): Side => (side === 'CT' ? 'T' : 'CT');

export function inferSides(players: readonly ArtifactPlayer[]): SideInput {
  const startingSideByTeamNum = new Map<number, Side>();
  const knifeSideByTeamNum = new Map<number, Side>();
  for (const { teamNum, startingSide, knifeSide } of players) {
    if (startingSide && !startingSideByTeamNum.has(teamNum)) startingSideByTeamNum.set(teamNum, startingSide);
    if (knifeSide && !knifeSideByTeamNum.has(teamNum)) knifeSideByTeamNum.set(teamNum, knifeSide);
  }
  const people = players.filter((player) => isOnTeam(player) && !isBot(player));
  return { startingSideByTeamNum, knifeSideByTeamNum, halfRounds: halfRoundsOf(people.length) };
}

/** The side of a team that starts the match on `start`. */
export function sideFromStart(start: Side, round: number, halfRounds: number): Side {
  if (round <= halfRounds) return start;
  if (round <= 2 * halfRounds) return flip(start);
  return overtimeSide(flip(start), round, 2 * halfRounds);
}

/** Without a known start: the team number is the side played in the second half. */
export const sideFromTeamNum = (teamNum: number, round: number, halfRounds: number) =>
  sideFromStart(teamNum === 3 ? 'T' : 'CT', round, halfRounds);

/** Teams change sides within an overtime, never between two; the first goes on as regulation ended. */
function overtimeSide(lastSide: Side, round: number, regulationRounds: number): Side {
  const half = Math.floor((round - regulationRounds - 1) / overtimeHalfRounds);
  // Halves come as own, other, other, own.
  return half % 4 === 0 || half % 4 === 3 ? lastSide : flip(lastSide);
}

export type SideOfTeam = (teamNum: number, round: number) => Side;

export function sideResolver(halfRounds: number, players: readonly ArtifactPlayer[]): SideOfTeam {
  const { startingSideByTeamNum } = inferSides(players);
  return (teamNum, round) => {
    const start = startingSideByTeamNum.get(teamNum);
    return start ? sideFromStart(start, round, halfRounds) : sideFromTeamNum(teamNum, round, halfRounds);
  };
}
