import type { Icon } from '@phosphor-icons/react';

type GlyphProps = { icon: Icon; on?: boolean; size?: 10 | 12 | 16 | 18 | 20; className?: string };

/** An icon beside words: thin lines at reading size, bolder ones below it, filled for "on". */
export function Glyph({ icon: Shape, on = false, size = 16, className = '' }: GlyphProps) {
  const thin = size > 12 ? 'regular' : 'bold';
  return <Shape aria-hidden size={size} weight={on ? 'fill' : thin} className={`shrink-0 ${className}`} />;
}

export const Spinner = ({ className = '' }: { className?: string }) => (
  <span
    aria-hidden
    className={`inline-block size-3 shrink-0 animate-spin rounded-pill border-[1.5px] border-current/30 border-t-current ${className}`}
  />
);
