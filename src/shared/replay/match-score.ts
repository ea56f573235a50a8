import type { MatchMetadata } from '../records/sidecar.ts';

/** The score from the player's side; nothing when their side isn't known. */
export function readMatchScore(metadata: MatchMetadata | null | undefined) {
  if (!metadata?.playerTeam) return undefined;
  const { ctScore, tScore, playerTeam } = metadata;
  return playerTeam === 'CT'
    ? { playerScore: ctScore, opponentScore: tScore }
    : { playerScore: tScore, opponentScore: ctScore };
}
