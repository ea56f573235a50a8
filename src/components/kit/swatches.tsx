/*
 * Draws a radio group of round colour buttons, with the choice held by the caller. A click, or an
 * arrow key through `moveInGroup`, reports a colour's `value`, which also serves as its key and
 * its CSS background; `name` is what is spoken and shown as the tooltip.
 */
import { useControlName } from './control-name.ts';
import { Press } from './press.tsx';
import { moveInGroup } from './roving.ts';

type SwatchesProps = {
  label?: string;
  colors: readonly { value: string; name: string }[];
  value: string;
  onChange(value: string): void;
};

/** One of a few colours. */
export function Swatches({ label, colors, value, onChange }: SwatchesProps) {
  // Falls back to the first colour when `value` is none of them, so that Tab can still enter the
  // group.
  const tabStop = colors.some((color) => color.value === value) ? value : colors[0]?.value;
  return (
    <div role="radiogroup" {...useControlName(label)} onKeyDown={moveInGroup} className="flex items-center gap-2">
      {colors.map((color) => (
        <Press
          key={color.value}
          role="radio"
          aria-checked={color.value === value}
          aria-label={color.name}
          tip={color.name}
          tabIndex={color.value === tabStop ? 0 : -1}
          onClick={() => onChange(color.value)}
          className="size-4 rounded-pill inset-ring inset-ring-border outline-offset-2! aria-checked:outline-2 aria-checked:outline-ring"
          style={{ background: color.value }}
        />
      ))}
    </div>
  );
}
