/*
 * Finds a player's team at a tick: the last entry not after it, so `teams` must be in tick order.
 */
import type { ExtractedPlayer } from '../../../../../native/tolvanex-demo-entities/match-extract.ts';

export const teamAt = ({ teams }: ExtractedPlayer, tick: number): number | undefined =>
  teams.findLast((team) => team.tick <= tick)?.teamNum;
