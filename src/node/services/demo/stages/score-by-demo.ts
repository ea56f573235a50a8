import type { ArtifactSummary } from '../../../../shared/records/artifact.ts';
import type { MatchMetadata } from '../../../../shared/records/sidecar.ts';
import { isFinalScore } from '../../library/matches/final-score.ts';
import { synthesizeTimeline } from '../timeline/synthetic-timeline.ts';

/**
 * The app often sees a match for the last time before its last round is counted; the demo has them all. Null when
 * the known score may stand, or the demo's is no better.
 */
export function scoreByDemo(
  metadata: MatchMetadata,
  summary: ArtifactSummary,
  player: string | undefined,
): Pick<MatchMetadata, 'ctScore' | 'tScore'> | null {
  const { gameMode, playerTeam, timestamp } = metadata;
  if (isFinalScore(metadata, gameMode)) return null;
  const { ctScore, tScore, ...seen } = synthesizeTimeline(summary, player, timestamp);
  // A match may have been given up at any score.
  return isFinalScore({ ctScore, tScore }, gameMode) && seen.playerTeam === playerTeam ? { ctScore, tScore } : null;
}

/** For the log. */
export const scoreChange = (from: MatchMetadata, to: Pick<MatchMetadata, 'ctScore' | 'tScore'>) =>
  `${from.ctScore}-${from.tScore} -> ${to.ctScore}-${to.tScore}`;
