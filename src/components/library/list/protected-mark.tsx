/*
 * A small lock that marks what cleaning up passes over, with its label on the span around the icon
 * for screen readers.
 */
import { LockSimpleIcon } from '@phosphor-icons/react';
import { Glyph } from '../../kit/glyph.tsx';
import { tipAttribute } from '../../kit/tip.ts';

export const ProtectedMark = () => (
  <span
    role="img"
    aria-label="Protected"
    className="shrink-0 text-muted-foreground"
    {...tipAttribute('Protected', 'Cleaning up leaves it alone')}
  >
    <Glyph icon={LockSimpleIcon} size={12} />
  </span>
);
