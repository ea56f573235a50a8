/*
 * Draws the status dot and its label; the dot is hollow for the tone 'closed' and filled for the
 * others.
 */
import { cx } from '../../kit/class-names.ts';
import { type Tone, toneInk } from '../../kit/marks.tsx';
import type { LiveStatus, LiveTone } from './live-status.ts';

/**
 * 'ignoring' and 'problem' share an ink, so the label tells them apart.
 */
const tones: Record<LiveTone, Tone> = {
  ignoring: 'warning',
  problem: 'warning',
  saving: 'you',
  watching: 'good',
  closed: 'plain',
};

export const StatusWords = ({ tone, label }: Pick<LiveStatus, 'tone' | 'label'>) => (
  <>
    <span
      className={cx(
        'size-1.5 rounded-pill',
        tone === 'closed' ? 'border border-current' : 'bg-current',
        toneInk[tones[tone]],
      )}
    />
    {label}
  </>
);
