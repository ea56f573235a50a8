import type { Side } from '../../../../shared/records/basics.ts';
import type { MatchEvent } from '../../../../shared/records/match-event.ts';
import type { GamePost } from '../detection/game-post.ts';
import type { LastPost, RoundSight } from './round-sight.ts';

const sides: readonly Side[] = ['CT', 'T'];

/** Observers are told of a time-out; players only see that their team has one less. */
export function timeoutEvents({ post, atMs, round, timing, last }: RoundSight): MatchEvent[] {
  const countdown = post.phase_countdowns?.phase;
  const begins = (team: Side) => {
    if (countdown) return countdown !== last?.countdown && countdown === `timeout_${team.toLowerCase()}`;
    // At half-time the teams change places, and their time-outs with them.
    if (last?.mapPhase !== 'live' || post.map?.phase !== 'live') return false;
    const [before, left] = [last.timeoutsLeft[team], timeoutsLeft(post)[team]];
    return before !== undefined && left === before - 1;
  };
  return sides.filter(begins).map((team) => ({ type: 'timeout', ...timing.eventTiming(round.number, atMs), team }));
}

export const timeoutsLeft = ({ map }: GamePost): LastPost['timeoutsLeft'] => ({
  CT: map?.team_ct?.timeouts_remaining,
  T: map?.team_t?.timeouts_remaining,
});
