import type { Side } from '../../../../shared/records/basics.ts';
import type { GamePost } from '../detection/game-post.ts';
import type { OwnSight, RoundState } from './round-state.ts';
import type { RoundTiming } from './round-timing.ts';

/** What the last post of the match showed. */
export type LastPost = {
  finishedRounds: number;
  roundPhase: string | undefined;
  mapPhase: string | undefined;
  countdown: string | undefined;
  timeoutsLeft: Record<Side, number | undefined>;
};

/** One post during a match, with what the detectors compare it with. Each changes only its own part of the round. */
export type RoundSight = {
  post: GamePost;
  atMs: number;
  round: RoundState;
  timing: RoundTiming;
  last: LastPost | undefined;
  /** Undefined while the picture shows somebody else. */
  own: OwnSight | undefined;
  playerName: string;
  playerTeam: Side | undefined;
};
