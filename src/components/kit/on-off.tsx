/*
 * The controls that are on or off: a switch, a checkbox that can also be mixed, and a single radio
 * mark. Each is a `Press` with the matching ARIA role, and none holds its own state: a press
 * reports the wanted value, and the mark changes when the owner passes it back. Checkbox and radio
 * share one box style.
 */
import { CheckIcon, type Icon, MinusIcon } from '@phosphor-icons/react';
import { type ReactNode, useId } from 'react';
import { cx } from './class-names.ts';
import { useControlName } from './control-name.ts';
import { Glyph } from './glyph.tsx';
import { Press } from './press.tsx';

type OnOffProps = {
  /** Its spoken name. Leave it out where a setting row or the words beside it name the control. */
  label?: string;
  on: boolean;
  onChange(on: boolean): void;
  disabledReason?: string;
  busy?: boolean;
};

/** Takes effect at once. */
export function Switch({ label, on, onChange, disabledReason, reasonId, busy }: OnOffProps & { reasonId?: string }) {
  // The border leaves 26px inside the 28px track. Off, the 10px knob starts at 2px; on, it moves
  // by 12px and ends at 24px, which leaves the same 2px on the right. A change to one of these
  // sizes needs the others changed too.
  return (
    <Press
      role="switch"
      aria-checked={on}
      {...useControlName(label)}
      disabledReason={disabledReason}
      reasonId={reasonId}
      busy={busy}
      onClick={() => onChange(!on)}
      className={cx(
        'relative h-4 w-7 shrink-0 rounded-pill border transition-colors',
        on ? 'border-primary bg-primary' : 'border-input',
        disabledReason ? 'opacity-50' : 'hover:border-foreground',
      )}
    >
      <span
        className={cx(
          'absolute top-0.5 left-0.5 size-2.5 rounded-pill transition-transform',
          on ? 'translate-x-3 bg-primary-foreground' : 'bg-muted-foreground',
        )}
      />
    </Press>
  );
}

/**
 * `on` means filled, not checked: a mixed checkbox passes true here as well.
 */
const box = (on: boolean, off: boolean, shape: string) =>
  cx(
    'grid size-3.5 shrink-0 place-items-center border transition-colors',
    shape,
    on ? 'border-primary bg-primary text-primary-foreground' : 'border-input',
    off ? 'opacity-50' : 'hover:border-foreground',
  );

/**
 * `mixed` only comes in. `onChange` still gets a plain boolean, so a press can't lead back to
 * mixed.
 */
type CheckProps = Omit<OnOffProps, 'on' | 'busy'> & { on: boolean | 'mixed'; children?: ReactNode };

/** With words beside it, the words press it too. */
export function Check({ label, on, onChange, disabledReason, children }: CheckProps) {
  const id = useId();
  // Called even when the words name the control, since a hook may not depend on a condition.
  const name = useControlName(label);
  const mark: Icon = on === 'mixed' ? MinusIcon : CheckIcon;
  // A press turns both false and `mixed` into true, and only true into false. With words beside
  // it, the control takes its name from them through `id`, and `label` is not used.
  const control = (
    <Press
      role="checkbox"
      aria-checked={on}
      {...(children ? { 'aria-labelledby': id } : name)}
      disabledReason={disabledReason}
      onClick={() => onChange(on !== true)}
      className={box(on !== false, Boolean(disabledReason), 'rounded-[3px]')}
    >
      {on !== false && <Glyph icon={mark} size={10} />}
    </Press>
  );
  if (!children) return control;
  return (
    <label className="flex items-center gap-2">
      {control}
      <span id={id} className={disabledReason && 'text-muted-foreground'}>
        {children}
      </span>
    </label>
  );
}

/**
 * `onChoose` also runs when the mark is already on, so the owner has to accept the same choice
 * twice. `tabIndex` is left to the list around it, which can keep a single mark in the Tab order.
 */
type RadioMarkProps = { label?: string; on: boolean; onChoose(): void; disabledReason?: string; tabIndex?: number };

/** A single choice of a longer list, see `RadioList`. */
export const RadioMark = ({ label, on, onChoose, disabledReason, tabIndex }: RadioMarkProps) => (
  <Press
    role="radio"
    aria-checked={on}
    aria-label={label}
    tabIndex={tabIndex}
    disabledReason={disabledReason}
    onClick={onChoose}
    className={box(on, Boolean(disabledReason), 'rounded-pill')}
  >
    {on && <span className="size-1.5 rounded-pill bg-current" />}
  </Press>
);
