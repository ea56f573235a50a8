/*
 * A toggle button as wide as its panel, with icon, label and key cap. It holds no state: a press
 * asks for the opposite of `on` through `onChange`, and `Press` swallows it while there is a
 * `disabledReason`.
 */
import type { Icon } from '@phosphor-icons/react';
import { cx } from './class-names.ts';
import { Glyph } from './glyph.tsx';
import { KeyCaps } from './key-caps.tsx';
import { Press, type PressProps } from './press.tsx';

type ToolRowProps = Omit<PressProps, 'busy' | 'children'> & {
  icon: Icon;
  label: string;
  on: boolean;
  onChange(on: boolean): void;
  chord?: string;
};

/** A tool of a panel, a line each: pressed it stays on. */
export function ToolRow({ icon, label, on, onChange, chord, className, ...props }: ToolRowProps) {
  // Being off wins over being on in colour and icon, and hides the key cap, while `aria-pressed`
  // still tells the real state.
  const off = Boolean(props.disabledReason);
  return (
    <Press
      {...props}
      aria-pressed={on}
      onClick={() => onChange(!on)}
      className={cx(
        'flex h-7 w-full items-center gap-2 rounded-sm px-2 text-left transition-colors',
        on && !off ? 'text-primary' : 'text-muted-foreground',
        off ? 'opacity-60' : 'hover:bg-hover',
        !off && !on && 'hover:text-foreground',
        className,
      )}
    >
      <Glyph icon={icon} on={on && !off} />
      <span className="min-w-0 flex-1 truncate">{label}</span>
      {!off && <KeyCaps chord={chord} />}
    </Press>
  );
}
