/*
 * Looks up a team's side in the recorded maps and falls back to its number where a map has no
 * entry.
 */
import type { Side } from '../../../../shared/records/basics.ts';
import { sideFromStart, sideFromTeamNum, type SideInput } from '../../../../shared/replay/sides.ts';

type Round = { data: { round: { round: number; knife?: boolean } }; sideInput: SideInput };

/** The side on which a team plays the shown round. */
export function sideInRound({ data, sideInput }: Round, teamNum: number): Side {
  const { round, knife } = data.round;
  const { startingSideByTeamNum, knifeSideByTeamNum, halfRounds } = sideInput;
  const start = startingSideByTeamNum.get(teamNum);
  // The recorded knife side outranks the starting side; with neither, team 3 is CT and any other
  // T.
  if (knife || round < 1) return knifeSideByTeamNum.get(teamNum) ?? start ?? (teamNum === 3 ? 'CT' : 'T');
  return start ? sideFromStart(start, round, halfRounds) : sideFromTeamNum(teamNum, round, halfRounds);
}
