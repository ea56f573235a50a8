import type { ComponentProps, MouseEvent } from 'react';
import { type Tip, tipAttribute } from './tip.ts';

export type PressProps = Omit<ComponentProps<'button'>, 'disabled' | 'title' | 'type' | 'onChange'> & {
  /** Set while the control is off. It keeps the focus, takes no presses and says this in its tooltip. */
  disabledReason?: string;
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
export function Press({ disabledReason, busy = false, tip, submits = false, ...props }: PressProps) {
  const off = Boolean(disabledReason) || busy;
  const { onClick, onMouseDown, onPointerDown, onKeyDown, onKeyUp, ...rest } = props;
  return (
    <button
      type={submits ? 'submit' : 'button'}
      {...rest}
      {...tipAttribute(tip, disabledReason)}
      aria-description={rest['aria-description'] ?? disabledReason}
      aria-disabled={off || undefined}
      aria-busy={busy || undefined}
      {...(off ? { onClick: swallow } : { onClick, onMouseDown, onPointerDown, onKeyDown, onKeyUp })}
    />
  );
}
