/*
 * Shows a few options as a radio group and reports a press on one that isn't chosen yet. The
 * parent holds the value, and nothing is remembered here. Tab reaches a single option, while key
 * presses inside the group go to moveInGroup.
 */
import { cx } from './class-names.ts';
import { useControlName } from './control-name.ts';
import { Press } from './press.tsx';
import { moveInGroup } from './roving.ts';
import type { Tip } from './tip.ts';

/**
 * `value` is also the React key, so it must be unique in the list. The spoken name uses `label`
 * even where `shortLabel` is shown.
 */
export type ChoiceOption<Value extends string> = {
  value: Value;
  label: string;
  /** What the button shows when the label is too long for it. */
  shortLabel?: string;
  /** A second line: a figure that belongs to the option. */
  detail?: string;
  disabledReason?: string;
  tip?: Tip | string;
};

type ChoiceProps<Value extends string> = {
  label?: string;
  /**
   * NoInfer leaves `value` to decide the type, so an option outside that union is an error instead
   * of widening it.
   */
  options: readonly ChoiceOption<NoInfer<Value>>[];
  value: Value | undefined;
  onChange(value: NoInfer<Value>): void;
  size?: 'small' | 'normal';
  direction?: 'row' | 'column';
  /** The options share the whole width. */
  fill?: boolean;
};

/** One of a few, all in sight. The chosen one is raised, not coloured. */
export function Choice<Value extends string>(props: ChoiceProps<Value>) {
  const { label, options, value, onChange, size = 'normal', direction = 'row', fill = false } = props;
  const name = useControlName(label);
  // One detail makes all options two lines tall; those without one get a no-break space, which
  // keeps the row even.
  const hasDetails = options.some(({ detail }) => detail);
  // If the value is undefined or not among the options, the first option takes the tab stop.
  // Otherwise each tabIndex would be -1 and Tab would skip the group.
  const tabStop = options.some((option) => option.value === value) ? value : options[0]?.value;
  return (
    <div
      role="radiogroup"
      {...name}
      onKeyDown={moveInGroup}
      className={cx(
        'gap-0.5 rounded-md bg-well p-0.5',
        fill ? 'grid auto-cols-fr' : 'inline-grid',
        direction === 'row' && 'grid-flow-col',
      )}
    >
      {options.map((option) => {
        const chosen = option.value === value;
        return (
          <Press
            key={option.value}
            role="radio"
            aria-checked={chosen}
            aria-label={option.detail ? `${option.label}, ${option.detail}` : option.label}
            tabIndex={option.value === tabStop ? 0 : -1}
            tip={option.tip}
            disabledReason={option.disabledReason}
            onClick={() => !chosen && onChange(option.value)}
            className={cx(
              'rounded-sm text-center font-medium whitespace-nowrap transition-colors',
              hasDetails ? 'px-1.5 py-[3px]' : size === 'small' ? 'h-5 px-2' : 'h-6 px-2.5',
              chosen ? 'bg-raised text-accent-foreground shadow-raised' : 'text-muted-foreground',
              option.disabledReason ? 'opacity-50' : 'hover:text-foreground',
            )}
          >
            {option.shortLabel ?? option.label}
            {hasDetails && (
              <span className="block text-micro font-normal font-stretch-semi-condensed text-muted-foreground">
                {option.detail ?? '\u00a0'}
              </span>
            )}
          </Press>
        );
      })}
    </div>
  );
}
