/*
 * Derives the start, the live phase and the end of a round from the phase and score of a post.
 * Flags on the shared round state let each event through once, and the round's timing is advanced
 * along with them. The score is held at its value from before the decision, so the winner and the
 * final score can be worked out from it.
 */
import type { Side } from '../../../../shared/records/basics.ts';
import type { MatchEvent } from '../../../../shared/records/match-event.ts';
import { ownPlayer } from '../detection/game-post.ts';
import type { RoundSight } from './round-sight.ts';
import { scoreOf } from './round-state.ts';

/** The round begins, goes live and ends: each once. */
export function roundEvents({ post, atMs, round, timing, playerTeam }: RoundSight): MatchEvent[] {
  const phase = post.round?.phase;
  const events: MatchEvent[] = [];
  // The game goes on posting behind the final scoreboard.
  const isPlaying = (phase === 'freezetime' || phase === 'live') && post.map?.phase !== 'gameover';
  const posted = scoreOf(post, round.score);
  // Not updated once the round is over, since scorer and finalScore need the score from before as
  // their baseline.
  if (isPlaying) round.score = posted;
  // The start waits until the player's team is known. If that happens only in the live phase, one
  // post yields both roundStart and freezetimeEnd.
  if (isPlaying && !round.isStarted && playerTeam) {
    round.isStarted = true;
    timing.startRound(round.number, atMs, post.phase_countdowns?.phase_ends_in);
    events.push({ type: 'roundStart', ...timing.eventTiming(round.number, atMs), playerTeam, ...round.score });
  }
  if (phase === 'live' && round.isStarted && !round.isLive) {
    round.isLive = true;
    timing.goLive(atMs);
    const playerEquipValue = ownPlayer(post)?.state?.equip_value;
    events.push({ type: 'freezetimeEnd', ...timing.eventTiming(round.number, atMs), playerEquipValue });
  }
  // Without a named winner, the side whose score rose has won. If neither has risen yet, the end
  // waits for a later post.
  const winTeam = post.round?.win_team ?? scorer(posted, round.score);
  if (phase === 'over' && !round.isOver && winTeam) {
    round.isOver = true;
    const score = finalScore(posted, round.score, winTeam);
    const reason = post.map?.round_wins?.[round.number];
    // A reason is kept only if it belongs to the winner: for CT, one beginning with 'ct_win'
    // passes and one beginning with 't_win' is dropped.
    const winReason = reason?.startsWith(`${winTeam.toLowerCase()}_win`) ? reason : undefined;
    events.push({ type: 'roundEnd', ...timing.eventTiming(round.number, atMs), winTeam, winReason, ...score });
  }
  return events;
}

type Score = RoundSight['round']['score'];
export const pointsOf = ({ ctScore, tScore }: Score) => ctScore + tScore;

const scorer = (posted: Score, before: Score): Side | undefined => {
  if (posted.ctScore > before.ctScore) return 'CT';
  return posted.tScore > before.tScore ? 'T' : undefined;
};

/** The post that ends a round may still carry the score from before. */
function finalScore(posted: Score, before: Score, winTeam: Side): Score {
  // From 3:2 with a CT win, a post saying 4:2 is taken as it is, while one still saying 3:2 is
  // raised to 4:2.
  if (pointsOf(posted) > pointsOf(before)) return posted;
  return winTeam === 'CT' ? { ...before, ctScore: before.ctScore + 1 } : { ...before, tScore: before.tScore + 1 };
}
