import type { MatchMetadata } from '../../../shared/records/sidecar.ts';
import { cx } from '../../kit/class-names.ts';

/** The player's own score first, in the ink of how it ended. */
export function MatchScore({ metadata }: { metadata: MatchMetadata }) {
  const { ctScore, tScore, playerTeam } = metadata;
  if (!ctScore && !tScore) return null;
  const [own, other] = playerTeam === 'T' ? [tScore, ctScore] : [ctScore, tScore];
  const ink = !playerTeam || own === other ? '' : own > other ? 'text-good-ink' : 'text-bad-ink';
  return <span className={cx('shrink-0 font-semibold font-stretch-semi-condensed', ink)}>{`${own}–${other}`}</span>;
}
