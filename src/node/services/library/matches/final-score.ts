/*
 * Decides whether a score can end a match, and uses that to add a last round missing from the
 * stored score. A stored score that is already final stays as it is. Otherwise the last round's
 * own result is tried first, then the score at that round's start.
 */
import { overtimeHalfRounds } from '../../../../shared/game-constants.ts';
import type { GameMode } from '../../../../shared/records/basics.ts';
import type { MatchEventOf } from '../../../../shared/records/match-event.ts';
import type { MatchMetadata } from '../../../../shared/records/sidecar.ts';

type Score = Pick<MatchMetadata, 'ctScore' | 'tScore'>;

const halfLength = (gameMode: GameMode | undefined) => (gameMode === 'wingman' ? 8 : 12);
const total = ({ ctScore, tScore }: Score) => ctScore + tScore;

/** Whether a match can end so: one team has won the last half by enough, or all halves are played. */
export function isFinalScore({ ctScore, tScore }: Score, gameMode?: GameMode): boolean {
  const [most, least] = [Math.max(ctScore, tScore), Math.min(ctScore, tScore)];
  const half = halfLength(gameMode);
  // 13:11 is final, while 13:12 goes on to 12 rounds each or more.
  if (most === half + 1) return least < half;
  const overtimeRounds = most - half;
  if (most === least) return overtimeRounds >= 0 && overtimeRounds % overtimeHalfRounds === 0;
  // In overtime a team wins with one round more than a half. With halves of three rounds, 16:13
  // gives 4 overtime rounds, 4 % 3 is 1 and the lead of 3 is at most 4. 14:12 leaves 2 and isn't
  // final.
  return overtimeRounds > 1 && overtimeRounds % overtimeHalfRounds === 1 && most - least <= overtimeHalfRounds + 1;
}

type Rounds = {
  starts: readonly MatchEventOf<'roundStart'>[];
  results: readonly MatchEventOf<'roundEnd'>[];
};

/** The game often closes the match before it has counted the last round. */
export function repairScore(metadata: MatchMetadata, { starts, results }: Rounds): MatchMetadata {
  const { ctScore, tScore, gameMode } = metadata;
  const last = results.at(-1);
  if (typeof ctScore !== 'number' || typeof tScore !== 'number' || !last) return metadata;
  if (isFinalScore(metadata, gameMode)) return metadata;
  if (total(last) >= total(metadata) && isFinalScore(last, gameMode)) {
    return { ...metadata, ctScore: last.ctScore, tScore: last.tScore };
  }
  // Should a round number occur twice, the latest start before this end counts.
  const start = starts.findLast(({ round, timestamp }) => round === last.round && timestamp <= last.timestamp);
  // A stored score equal to that at the round's start lacks the round: 12:5 at both, won by T,
  // becomes 12:6. Without a start nothing can be told, and the score stays.
  const isCounted = !start || start.ctScore !== ctScore || start.tScore !== tScore;
  if (isCounted) return metadata;
  return last.winTeam === 'CT' ? { ...metadata, ctScore: ctScore + 1 } : { ...metadata, tScore: tScore + 1 };
}
