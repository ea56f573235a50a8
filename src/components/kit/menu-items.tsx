/*
 * The rows that go inside a menu: a verb, a check, a choice of one, and the rule between groups.
 * They share one class builder for their look and one helper that turns a disabled reason or a
 * detail into props. None of them keeps state: what is on or chosen comes in as a prop, and a
 * press only calls back.
 */
import { Menu as Base } from '@base-ui/react/menu';
import { CheckIcon, type Icon } from '@phosphor-icons/react';
import type { ReactNode } from 'react';
import { cx } from './class-names.ts';
import { Glyph } from './glyph.tsx';
import { KeyCaps } from './key-caps.tsx';
import { tipAttribute } from './tip.ts';

/**
 * The argument defaults to an empty object, so a plain row can call this with nothing.
 */
export const menuItemClass = ({ off = false, danger = false } = {}) =>
  cx(
    'flex h-7 cursor-default items-center gap-2 rounded-sm px-2 outline-none select-none data-highlighted:bg-hover',
    danger && 'text-destructive-ink',
    off && 'opacity-60',
  );

export type MenuItemProps = {
  icon?: Icon;
  children: ReactNode;
  /** What it means, for its tooltip. */
  detail?: string;
  chord?: string;
  /**
   * Doubles as the switch: a row is off exactly when this holds a text that isn't empty.
   */
  disabledReason?: string;
};

const Words = ({ icon, children, danger = false }: MenuItemProps & { danger?: boolean }) => (
  <>
    {icon && <Glyph icon={icon} className={danger ? '' : 'text-muted-foreground'} />}
    <span className="min-w-0 flex-1 truncate">{children}</span>
  </>
);

/**
 * The reason wins over the detail, in the spoken description and the tooltip alike. With the
 * detail "Sends the demo" and the reason "No demo yet", both say "No demo yet".
 */
const saidProps = ({ disabledReason, detail }: MenuItemProps) => ({
  disabled: Boolean(disabledReason),
  'aria-description': disabledReason ?? detail,
  ...tipAttribute(undefined, disabledReason ?? detail),
});

/** A verb. The dangerous one stands last, after a rule. */
export function MenuItem({
  danger = false,
  onSelect,
  ...item
}: MenuItemProps & { danger?: boolean; onSelect(): void }) {
  // Read out for the look and the key caps, but still part of `item`, because `saidProps` needs
  // the reason too.
  const { disabledReason, chord } = item;
  return (
    <Base.Item
      {...saidProps(item)}
      onClick={onSelect}
      className={menuItemClass({ off: Boolean(disabledReason), danger })}
    >
      <Words {...item} danger={danger} />
      <KeyCaps chord={chord} />
    </Base.Item>
  );
}

type MenuCheckProps = MenuItemProps & { on: boolean; onChange(on: boolean): void };

export function MenuCheck({ on, onChange, ...item }: MenuCheckProps) {
  const { disabledReason } = item;
  return (
    <Base.CheckboxItem
      {...saidProps(item)}
      checked={on}
      onCheckedChange={onChange}
      className={menuItemClass({ off: Boolean(disabledReason) })}
    >
      <Words {...item} />
      {on && <Glyph icon={CheckIcon} size={12} className="text-muted-foreground" />}
    </Base.CheckboxItem>
  );
}

/**
 * `NoInfer` leaves `value` as the only source of the type. An option outside it is then a compile
 * error and doesn't quietly widen the union.
 */
type MenuChoiceProps<Value extends string> = {
  label: string;
  options: readonly { value: NoInfer<Value>; label: string }[];
  value: Value;
  onChange(value: NoInfer<Value>): void;
};

/** One of several, under a caption. */
export function MenuChoice<Value extends string>({ label, options, value, onChange }: MenuChoiceProps<Value>) {
  // Radio items leave the menu open by default, hence `closeOnClick`. The check mark follows the
  // `value` prop, so it moves only once the owner passes the new value back.
  return (
    <Base.Group>
      <Base.GroupLabel className="px-2 pt-1.5 pb-1 text-micro text-muted-foreground">{label}</Base.GroupLabel>
      <Base.RadioGroup value={value} onValueChange={(next: Value) => onChange(next)}>
        {options.map((option) => (
          <Base.RadioItem key={option.value} value={option.value} closeOnClick className={menuItemClass()}>
            <Words>{option.label}</Words>
            {option.value === value && <Glyph icon={CheckIcon} size={12} className="text-muted-foreground" />}
          </Base.RadioItem>
        ))}
      </Base.RadioGroup>
    </Base.Group>
  );
}

export const MenuRule = () => <Base.Separator className="my-1 h-px bg-border" />;
