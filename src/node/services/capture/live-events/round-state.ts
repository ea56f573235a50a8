import type { Side } from '../../../../shared/records/basics.ts';
import type { GamePost, ShownPlayer } from '../detection/game-post.ts';

/** The player as a post of this round showed them. */
export type OwnSight = {
  isAlive: boolean;
  kills: number;
  headshots: number;
  assists: number;
  /** Dealt in this round. */
  damage: number | undefined;
  holdsBomb: boolean;
};

/** The round being played, as far as the posts have told. */
export type RoundState = {
  number: number;
  isStarted: boolean;
  isLive: boolean;
  isOver: boolean;
  /** Before the round was decided. */
  score: { ctScore: number; tScore: number };
  own: OwnSight | undefined;
  hasDied: boolean;
  /** Assists for damage, not for a flash. */
  damageAssists: number;
  /** When the player's hands lost the bomb. */
  bombLeftMs: number | undefined;
  /** Undefined until a post has told. */
  bomb: BombState | undefined;
  alive: Record<Side, number>;
  clutch: { size: number; isResolved: boolean } | undefined;
};

export type BombState = 'none' | 'carried' | 'dropped' | 'planted' | 'defused' | 'exploded';

const teamSize = 5;

/** A round from its beginning; or, for whoever comes into the middle of it, from the phase it is in. */
export function newRound(number: number, phaseWhenJoined?: string): RoundState {
  const isOver = phaseWhenJoined === 'over';
  const isLive = isOver || phaseWhenJoined === 'live';
  return {
    number,
    isStarted: isLive,
    isLive,
    isOver,
    score: { ctScore: 0, tScore: 0 },
    own: undefined,
    hasDied: false,
    damageAssists: 0,
    bombLeftMs: undefined,
    bomb: isLive ? undefined : 'none',
    alive: { CT: teamSize, T: teamSize },
    clutch: undefined,
  };
}

type Score = RoundState['score'];

/** What a post leaves out stays as it was known. */
export const scoreOf = ({ map }: GamePost, known: Score = { ctScore: 0, tScore: 0 }): Score => ({
  ctScore: map?.team_ct?.score ?? known.ctScore,
  tScore: map?.team_t?.score ?? known.tScore,
});

export function ownSight({ state, match_stats, weapons }: ShownPlayer): OwnSight | undefined {
  if (state?.health === undefined) return undefined;
  return {
    isAlive: state.health > 0,
    kills: state.round_kills ?? 0,
    headshots: state.round_killhs ?? 0,
    assists: match_stats?.assists ?? 0,
    damage: state.round_totaldmg,
    holdsBomb: Object.values(weapons ?? {}).some(({ name, state: use }) => name === 'weapon_c4' && use === 'active'),
  };
}
