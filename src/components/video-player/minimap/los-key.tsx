/*
 * Draws a small key that pairs the colours of sight lines with the team they stand for, leaving
 * out rows that the fog settings rule out.
 */
import type { Side } from '../../../shared/records/basics.ts';
import { cx } from '../../kit/class-names.ts';

const entries = [
  { side: 'CT', label: 'CT sees', swatch: 'text-side-ct', ink: 'text-side-ct-ink' },
  { side: 'T', label: 'T sees', swatch: 'text-side-t', ink: 'text-side-t-ink' },
  { side: 'both', label: 'Both see', swatch: 'text-good', ink: 'text-good-ink' },
] as const;

/** What the colours of the sight lines mean: one team's alone while only its fog is on. */
export function LosKey({ fog, embedded = false }: { fog: Record<Side, boolean>; embedded?: boolean }) {
  // Equal flags, both on or both off, leave this undefined, and all three entries show. With CT
  // true and T false it is 'CT', so just "CT sees" passes the filter.
  const only = fog.CT === fog.T ? undefined : fog.CT ? 'CT' : 'T';
  return (
    <ul
      aria-label="Line of sight key"
      className={cx('flex gap-3 text-micro', embedded ? 'flex-wrap' : 'pointer-events-none absolute top-2 left-3')}
    >
      {entries
        .filter(({ side }) => !only || side === only)
        .map(({ side, label, swatch, ink }) => (
          <li key={side} className={cx('flex items-center gap-1.5', ink)}>
            <span className={cx('size-2.5 border border-current bg-current/45', swatch)} />
            {label}
          </li>
        ))}
    </ul>
  );
}
