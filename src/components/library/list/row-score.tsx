/*
 * Writes a match's score and colours it as won or lost, with readMatchScore working out which side
 * was the player's.
 */
import type { MatchMetadata } from '../../../shared/records/sidecar.ts';
import { readMatchScore } from '../../../shared/replay/match-score.ts';
import { cx } from '../../kit/class-names.ts';

/** The player's own score first, in the ink of how it ended. */
export function RowScore({ metadata }: { metadata: MatchMetadata }) {
  const { ctScore, tScore } = metadata;
  // Two zeros or two missing scores draw nothing, but 0–13 is shown.
  if (!ctScore && !tScore) return null;
  const score = readMatchScore(metadata);
  // Without a known side the CT score stands first, uncoloured: 13 for CT and 7 for T gives a
  // plain "13–7".
  const { playerScore: own, opponentScore: other } = score ?? { playerScore: ctScore, opponentScore: tScore };
  const ink = !score || own === other ? '' : own > other ? 'text-good-ink' : 'text-bad-ink';
  return <span className={cx('shrink-0 font-semibold font-stretch-semi-condensed', ink)}>{`${own}–${other}`}</span>;
}
