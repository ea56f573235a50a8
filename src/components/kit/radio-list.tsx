/*
 * Draws a radio group in which each option has its mark, its label and perhaps a hint below. The
 * chosen value belongs to the caller: a mark reports through `onChange`, and the group changes
 * once `value` does. One mark at a time is in the tab order, and `moveInGroup` handles the arrow
 * keys from there.
 */
import { useControlName } from './control-name.ts';
import { RadioMark } from './on-off.tsx';
import { moveInGroup } from './roving.ts';

/**
 * `NoInfer` leaves `value` alone to settle the type, so a misspelt option fails to compile instead
 * of widening it.
 */
type RadioListProps<Value extends string> = {
  label?: string;
  options: readonly { value: NoInfer<Value>; label: string; hint?: string; disabledReason?: string }[];
  value: Value | undefined;
  onChange(value: NoInfer<Value>): void;
};

/** One of several that need a line of words each. */
export function RadioList<Value extends string>({ label, options, value, onChange }: RadioListProps<Value>) {
  // With no value, or one that isn't listed, the first option takes the tab stop; otherwise Tab
  // would skip the whole group.
  const tabStop = options.some((option) => option.value === value) ? value : options[0]?.value;
  return (
    <div role="radiogroup" {...useControlName(label)} onKeyDown={moveInGroup} className="grid gap-2">
      {options.map((option) => (
        <label key={option.value} className="flex gap-2">
          <span className="flex h-4 items-center">
            <RadioMark
              label={option.hint ? `${option.label}, ${option.hint}` : option.label}
              on={option.value === value}
              tabIndex={option.value === tabStop ? 0 : -1}
              disabledReason={option.disabledReason}
              onChoose={() => onChange(option.value)}
            />
          </span>
          <span className={option.disabledReason && 'text-muted-foreground'}>
            {option.label}
            {option.hint && <span className="block text-muted-foreground">{option.hint}</span>}
          </span>
        </label>
      ))}
    </div>
  );
}
