/*
 * A controlled text input inside a frame that can also hold an icon, a cover and something at the
 * right end, with an error below. The frame carries the border, the focus outline and the tooltip,
 * and the input itself is bare. `fieldClass` is exported so that other inputs can wear the same
 * frame.
 */
import type { Icon } from '@phosphor-icons/react';
import { type ComponentProps, type ReactNode, useId } from 'react';
import { cx } from './class-names.ts';
import { useControlName } from './control-name.ts';
import { Glyph } from './glyph.tsx';
import { type Tip, tipAttribute } from './tip.ts';

/** The frame of whatever is typed into. */
export const fieldClass = (state?: 'error' | 'off') =>
  cx(
    'flex h-7 min-w-0 items-center gap-1.5 rounded-sm border px-2 transition-colors',
    'focus-within:border-ring focus-within:outline focus-within:outline-ring',
    state === 'off' ? 'opacity-60' : 'bg-field',
    state === 'error' ? 'border-destructive' : 'border-input',
    !state && 'not-focus-within:hover:border-muted-foreground',
  );

/**
 * `disabled` is left out in favour of `disabledReason`, and `onChange` hands over the text instead
 * of the event.
 */
export type TextFieldProps = Omit<ComponentProps<'input'>, 'disabled' | 'onChange' | 'size' | 'title'> & {
  label?: string;
  value: string;
  onChange(value: string): void;
  icon?: Icon;
  /** Shown under the field, which turns red. */
  error?: string;
  /**
   * Makes the input read-only rather than disabled, so it can still be focused and its reason
   * read. It outranks `error` in the look of the frame, though the error text stays.
   */
  disabledReason?: string;
  tip?: Tip | string;
  /** At the right end: a key cap, a count, a small button. */
  end?: ReactNode;
  /** Lies over the text while the field isn't being edited. */
  cover?: ReactNode;
};

/**
 * `className` goes to the outer element and the remaining props to the input. They are spread
 * after `type`, `autoComplete`, `spellCheck` and the control name, which a caller may thus
 * replace, but before `value`, `readOnly` and `onChange`, which it may not. With a `cover`, the
 * input's own text is transparent until it has the focus; the cover has to hide itself then, as
 * both would show.
 */
export function TextField(props: TextFieldProps) {
  const { label, value, onChange, icon, error, disabledReason, tip, end, cover, className, ...input } = props;
  const errorId = useId();
  return (
    <div className={cx('min-w-0', className)}>
      <div
        {...tipAttribute(tip, disabledReason)}
        className={cx('group relative', fieldClass(disabledReason ? 'off' : error ? 'error' : undefined))}
      >
        {icon && <Glyph icon={icon} className="text-muted-foreground" />}
        <input
          type="text"
          autoComplete="off"
          spellCheck={false}
          {...useControlName(label)}
          {...input}
          value={value}
          readOnly={Boolean(disabledReason)}
          aria-disabled={disabledReason ? true : undefined}
          aria-description={disabledReason}
          aria-invalid={error ? true : undefined}
          aria-errormessage={error && errorId}
          onChange={(event) => onChange(event.target.value)}
          className={cx(
            'min-w-0 flex-1 bg-transparent outline-none select-text placeholder:text-muted-foreground',
            Boolean(cover) && 'not-focus:text-transparent',
          )}
        />
        {cover}
        {end}
      </div>
      {error && (
        <p id={errorId} role="alert" className="mt-1 text-bad-ink">
          {error}
        </p>
      )}
    </div>
  );
}
