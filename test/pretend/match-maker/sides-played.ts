import type { Side } from '../../../src/shared/records/basics.ts';
import { type PlayedMatch, type PlayedRound, tickrate } from './played-match.ts';

/** The side a player really played a round on, told by the changes of sides. */
export function sideOfPlayer({ actions, players, rounds }: PlayedMatch, player: number, round: number): Side {
  const { startTick } = rounds.find((played) => played.round === round)!;
  const changes = actions.filter(({ kind, tick }) => kind === 'switchSides' && tick <= startTick).length;
  const { knifeSide } = players[player]!;
  return changes % 2 === 0 ? knifeSide : knifeSide === 'CT' ? 'T' : 'CT';
}

/** The round that has begun last; none during the warm-up. */
export const roundAt = ({ rounds }: PlayedMatch, tick: number): PlayedRound | undefined =>
  rounds.findLast(({ startTick }) => startTick <= tick);

/** After a death the picture stays for a moment before it goes to a team mate. */
const deathViewTicks = 3 * tickrate;

/** Through whose eyes a player looks: the dead follow a living team mate. */
export function watchedAt(played: PlayedMatch, tick: number, you: number): number {
  const { tracks, players } = played;
  const isDead = (player: number, at: number) => at >= 0 && tracks[player]!.health[at] === 0;
  if (!isDead(you, tick) || !isDead(you, tick - deathViewTicks)) return you;
  const round = roundAt(played, tick)?.round ?? 0;
  const side = sideOfPlayer(played, you, round);
  const mate = [...players.keys()].find((i) => !isDead(i, tick) && sideOfPlayer(played, i, round) === side);
  return mate ?? you;
}
