/*
 * Builds three kinds of button on Press: one with words, one with only an icon and one that stays
 * on. Each derives a state from its disabled reason and, where it has one, its busy prop;
 * buttonClass then picks the colours for look and state, and a size table adds the measures. Other
 * props go on to Press, and those written after the spread win over what the caller passed.
 */
import type { Icon } from '@phosphor-icons/react';
import type { ReactNode } from 'react';
import { cx } from './class-names.ts';
import { Glyph, Spinner } from './glyph.tsx';
import { KeyCaps } from './key-caps.tsx';
import { Press, type PressProps } from './press.tsx';

export type ButtonLook = 'plain' | 'primary' | 'quiet' | 'danger' | 'armed';
export type ButtonSize = 'small' | 'normal' | 'large';

/**
 * Colours while the button can be pressed. Only this table has hover, active and open-popup
 * colours, so a button that is off or busy doesn't change under the pointer.
 */
const looks: Record<ButtonLook, string> = {
  plain: 'bg-secondary text-secondary-foreground hover:bg-accent active:bg-muted data-popup-open:bg-accent',
  primary: 'bg-primary text-primary-foreground font-semibold hover:bg-primary-hover active:bg-primary-press',
  quiet:
    'text-muted-foreground hover:bg-hover hover:text-foreground active:bg-muted active:text-foreground data-popup-open:bg-accent data-popup-open:text-foreground',
  danger:
    'bg-secondary text-destructive-ink hover:bg-destructive-fill hover:text-destructive-foreground active:bg-destructive-press',
  armed: 'bg-destructive-fill text-destructive-foreground active:bg-destructive-press',
};
/**
 * All looks but quiet share one grey, so primary and armed lose their strong colour while off.
 */
const offLooks: Record<ButtonLook, string> = {
  plain: 'bg-muted text-muted-foreground opacity-60',
  primary: 'bg-muted text-muted-foreground opacity-60',
  quiet: 'text-muted-foreground opacity-60',
  danger: 'bg-muted text-muted-foreground opacity-60',
  armed: 'bg-muted text-muted-foreground opacity-60',
};
/**
 * The resting colours of `looks` without the reactions, so a button keeps its character while it
 * works.
 */
const busyLooks: Record<ButtonLook, string> = {
  plain: 'bg-secondary text-secondary-foreground',
  primary: 'bg-primary text-primary-foreground font-semibold',
  quiet: 'text-muted-foreground',
  danger: 'bg-secondary text-destructive-ink',
  armed: 'bg-destructive-fill text-destructive-foreground',
};

/**
 * No state means the button can be pressed. The three tables are full records, so a new look
 * compiles only once each of them has it.
 */
export const buttonClass = (look: ButtonLook, state?: 'off' | 'busy') =>
  cx(
    'inline-flex shrink-0 items-center justify-center rounded-sm font-medium whitespace-nowrap transition-colors',
    (state === 'off' ? offLooks : state === 'busy' ? busyLooks : looks)[look],
  );

/**
 * `busy` and `children` are left out because the buttons differ in them: Button takes a text as
 * `busy`, IconButton a flag and no children.
 */
type CommonProps = Omit<PressProps, 'busy' | 'children'> & { look?: ButtonLook; size?: ButtonSize; icon?: Icon };

/**
 * Off wins over busy. `busy` may be a text or a flag, as only its truth counts.
 */
const stateOf = (disabledReason: string | undefined, busy: unknown) =>
  disabledReason ? 'off' : busy ? 'busy' : undefined;

const sizes: Record<ButtonSize, string> = {
  small: 'h-6 gap-1 px-2',
  normal: 'h-7 gap-1.5 px-2.5',
  large: 'h-8 gap-1.5 px-3.5',
};

export type ButtonProps = CommonProps & {
  children: ReactNode;
  /** What it says while it works, "Keeping" for "Keep". */
  busy?: string;
  /** Shown on the button itself. Elsewhere the key belongs into the tooltip. */
  chord?: string;
};

/**
 * `busy` is flag and wording in one: "Keeping" puts a spinner in the icon's place and replaces the
 * children. Leave it undefined when idle, as that is what lets the children show.
 */
export function Button({ look = 'plain', size = 'normal', icon, busy, chord, children, ...props }: ButtonProps) {
  const state = stateOf(props.disabledReason, busy);
  return (
    <Press
      {...props}
      busy={Boolean(busy)}
      data-filled={look === 'primary' || look === 'armed' ? '' : undefined}
      className={cx(buttonClass(look, state), sizes[size], props.className)}
    >
      {busy ? <Spinner /> : icon && <Glyph icon={icon} />}
      {busy ?? children}
      <KeyCaps chord={chord} />
    </Press>
  );
}

export type IconButtonProps = CommonProps & { icon: Icon; label: string; chord?: string; busy?: boolean };

/**
 * The same heights as in `sizes`, so both kinds of button line up in a row.
 */
const squares: Record<ButtonSize, string> = { small: 'size-6', normal: 'size-7', large: 'size-8' };

/** Without a word the tooltip names it, and so does its spoken label. */
export function IconButton({ look = 'quiet', size = 'normal', icon, label, chord, busy, ...props }: IconButtonProps) {
  // Read without being taken out of `props`, so Press still gets the reason. The spoken name is
  // set after the spread and adds the reason: label "Delete" with reason "Nothing chosen" is read
  // as "Delete: Nothing chosen". The tip stands before the spread, so a caller's own tip replaces
  // it.
  const { disabledReason, 'aria-label': name = label } = props;
  return (
    <Press
      tip={{ label, chord }}
      {...props}
      busy={busy}
      aria-label={disabledReason ? `${name}: ${disabledReason}` : name}
      aria-description=""
      className={cx(buttonClass(look, stateOf(disabledReason, busy)), squares[size], props.className)}
    >
      {busy ? <Spinner /> : <Glyph icon={icon} on={props['aria-pressed'] === true} />}
    </Press>
  );
}

/**
 * The parent holds `on`; a press only asks for the opposite through onChange.
 */
export type ToggleButtonProps = CommonProps & { on: boolean; onChange(on: boolean): void; children: ReactNode };

/** Stays on until pressed again. Its words never change; colour and filled icon say that it is on. */
export function ToggleButton({ on, onChange, size = 'normal', icon, children, ...props }: ToggleButtonProps) {
  // This button is never busy. While it is off, the colour and the filled icon are withheld even
  // if `on` is true, but aria-pressed still tells it.
  const state = stateOf(props.disabledReason, false);
  return (
    <Press
      {...props}
      aria-pressed={on}
      onClick={() => onChange(!on)}
      className={cx(
        buttonClass('quiet', state),
        on && !state && 'text-primary! hover:text-primary',
        sizes[size],
        props.className,
      )}
    >
      {icon && <Glyph icon={icon} on={on && !state} />}
      {children}
    </Press>
  );
}
