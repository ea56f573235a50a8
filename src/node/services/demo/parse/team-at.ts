import type { ExtractedPlayer } from '../../../../../native/tolvanex-demo-entities/match-extract.ts';
import type { Side } from '../../../../shared/records/basics.ts';

export const sideOfTeam = (teamNum: number | null | undefined): Side | null =>
  teamNum === 2 ? 'T' : teamNum === 3 ? 'CT' : null;

export const teamAt = ({ teams }: ExtractedPlayer, tick: number): number | undefined =>
  teams.findLast((team) => team.tick <= tick)?.teamNum;
