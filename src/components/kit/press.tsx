import type { ComponentProps, KeyboardEvent, MouseEvent } from 'react';
import { type Tip, tipAttribute } from './tip.ts';

export type PressProps = Omit<ComponentProps<'button'>, 'disabled' | 'title' | 'type' | 'onChange'> & {
  /** Set while the control is off. It keeps the focus, takes no presses and says this in its tooltip. */
  disabledReason?: string;
  /** The element that already says the reason on the page, so that no tooltip repeats it. */
  reasonId?: string;
  /** At work: takes no presses. */
  busy?: boolean;
  tip?: Tip | string;
  submits?: boolean;
};

const swallow = (event: MouseEvent) => {
  event.preventDefault();
  event.stopPropagation();
};

/** The button inside every control that is pressed. */
export function Press({ disabledReason, reasonId, busy = false, tip, submits = false, ...props }: PressProps) {
  const off = Boolean(disabledReason) || busy;
  const unsaidReason = reasonId ? undefined : disabledReason;
  const { onClick, onMouseDown, onPointerDown, onKeyDown, onKeyUp, ...rest } = props;
  const pressKey = (event: KeyboardEvent<HTMLButtonElement>) => {
    // A held Enter would answer the very question that it has brought up.
    if (event.repeat && event.key === 'Enter') event.preventDefault();
    onKeyDown?.(event);
  };
  return (
    <button
      type={submits ? 'submit' : 'button'}
      {...rest}
      {...tipAttribute(tip, unsaidReason)}
      aria-description={rest['aria-description'] ?? unsaidReason}
      aria-describedby={reasonId ?? rest['aria-describedby']}
      aria-disabled={off || undefined}
      aria-busy={busy || undefined}
      {...(off ? { onClick: swallow } : { onClick, onMouseDown, onPointerDown, onKeyDown: pressKey, onKeyUp })}
    />
  );
}
