import type { Side } from '../../../src/shared/records/basics.ts';
import type { PlayedMatch } from './played-match.ts';

/** The side a player really played a round on, told by the changes of sides. */
export function sideOfPlayer({ actions, players, rounds }: PlayedMatch, player: number, round: number): Side {
  const { startTick } = rounds.find((played) => played.round === round)!;
  const changes = actions.filter(({ kind, tick }) => kind === 'switchSides' && tick <= startTick).length;
  const { knifeSide } = players[player]!;
  return changes % 2 === 0 ? knifeSide : knifeSide === 'CT' ? 'T' : 'CT';
}
