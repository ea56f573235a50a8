import type { Vector } from '../../../src/shared/records/basics.ts';
import type { EndReason } from './played-match.ts';
import type { Soldier } from './soldier.ts';
import type { Attack, Tactics } from './tactics.ts';
import type { Spot } from './ways.ts';

/** What a round is about, beside who shoots whom. */
export type RoundState = {
  tactics: Tactics;
  attack: Attack;
  liveTick: number;
  /** Places given out for the round. */
  posts: Map<Soldier, Spot>;
  plantSpot: Spot;
  planting?: { by: Soldier; until: number };
  planted?: { at: Vector; by: Soldier; tick: number };
  defusing?: { by: Soldier; until: number };
  /** The site that the defenders believe in. */
  called?: { site: 'A' | 'B'; tick: number };
  outcome?: EndReason;
};
