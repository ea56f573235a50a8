/*
 * Small inline marks that stand among words: a tag, a muted count, and a dot with its word. The
 * tone table ties a meaning to a text color and is exported, so that icons elsewhere can use the
 * same inks.
 */
import type { ReactNode } from 'react';
import { cx } from './class-names.ts';

type TagProps = { children: ReactNode; on?: boolean };

export const Tag = ({ children, on = false }: TagProps) => (
  <span
    className={cx(
      'inline-flex h-4.5 shrink-0 items-center gap-1 rounded-[3px] px-1.5 text-micro',
      on ? 'bg-accent text-accent-foreground' : 'bg-muted text-muted-foreground',
    )}
  >
    {children}
  </span>
);

export const Count = ({ children }: { children: ReactNode }) => (
  <span className="font-stretch-semi-condensed text-muted-foreground">{children}</span>
);

export type Tone = 'plain' | 'good' | 'bad' | 'warning' | 'you';

/**
 * Typed over every `Tone`, so a tone added to the union won't compile until it has an ink here.
 */
export const toneInk: Record<Tone, string> = {
  plain: 'text-muted-foreground',
  good: 'text-good-ink',
  bad: 'text-bad-ink',
  warning: 'text-warning-ink',
  you: 'text-you-ink',
};

/**
 * The dot draws in the current text color, so `tone` is set once, on the outer span, and `hollow`
 * only trades the fill for a border.
 */
type StatusProps = { tone: Tone; children: ReactNode; hollow?: boolean };

/** A state in a dot and a word. Hollow means that nothing goes on. */
export const Status = ({ tone, children, hollow = false }: StatusProps) => (
  <span className={cx('inline-flex items-center gap-1.5', toneInk[tone])}>
    <span className={cx('size-1.5 shrink-0 rounded-pill', hollow ? 'border border-current' : 'bg-current')} />
    {children}
  </span>
);
