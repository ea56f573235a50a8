/*
 * Shows how far a piece of work has come, either as a bare line or as a row with a spinner, a
 * label and that line beneath. Both take progress as a fraction and turn it into percent when
 * drawing, so 0.426 is announced as 43.
 */
import type { ReactNode } from 'react';
import { cx } from './class-names.ts';
import { Spinner } from './glyph.tsx';

type ProgressBarProps = { label: string; part: number; className?: string };

/** A thin line that fills; `part` runs from 0 to 1. */
export const ProgressBar = ({ label, part, className }: ProgressBarProps) => (
  <div
    role="progressbar"
    aria-label={label}
    aria-valuenow={Math.round(part * 100)}
    className={cx('h-0.5 bg-border', className)}
  >
    <div
      className="h-full bg-primary transition-[width]"
      style={{ width: `${Math.min(1, Math.max(0, part)) * 100}%` }}
    />
  </div>
);

/**
 * Without `part` there is no line, while a `part` of 0 still draws an empty one. `note` takes the
 * place of the percentage but not of the line.
 */
type WorkingProps = { label: string; part?: number; note?: ReactNode };

/** Running work: what it does, how far it is. */
export const Working = ({ label, part, note }: WorkingProps) => (
  <div>
    <div className="flex items-center gap-2">
      <Spinner className="text-you-ink" />
      <span className="min-w-0 flex-1 truncate">{label}</span>
      <span className="font-stretch-semi-condensed text-muted-foreground">
        {note ?? (part !== undefined && `${Math.round(part * 100)}%`)}
      </span>
    </div>
    {part !== undefined && <ProgressBar label={label} part={part} className="mt-1.5" />}
  </div>
);
