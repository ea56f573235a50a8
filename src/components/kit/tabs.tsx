/*
 * Draws a row of tabs and, if there are children, the panel of the chosen one. The caller holds
 * `value` and passes the content that goes with it, so only one panel exists at a time.
 * `moveInGroup` clicks the tab it moves to, which means that arrow keys choose at once, except for
 * tabs that are off: those only take the focus.
 */
import { type ReactNode, useId } from 'react';
import { cx } from './class-names.ts';
import { Press } from './press.tsx';
import { moveInGroup } from './roving.ts';

export type Tab<Value extends string> = { value: Value; label: string; count?: number; disabledReason?: string };

type TabsProps<Value extends string> = {
  label: string;
  tabs: readonly Tab<NoInfer<Value>>[];
  value: Value;
  onChange(value: NoInfer<Value>): void;
  /** The chosen tab's content. */
  children?: ReactNode;
  className?: string;
};

export function Tabs<Value extends string>({ label, tabs, value, onChange, children, className }: TabsProps<Value>) {
  // Prefix for the ids that tie tabs and panel to each other; it keeps two tab rows with equal
  // values apart on one page.
  const id = useId();
  return (
    <>
      <div
        role="tablist"
        aria-label={label}
        onKeyDown={moveInGroup}
        className={cx('flex h-9 shrink-0 gap-4 border-b border-border', className)}
      >
        {tabs.map((tab) => {
          // Only the chosen tab is in the tab order, so `value` has to be one of `tabs` for the
          // keyboard to get in. Pressing the chosen tab again doesn't call `onChange`, and it
          // names the panel only while there is one. A count of 0 is still shown.
          const chosen = tab.value === value;
          return (
            <Press
              key={tab.value}
              id={`${id}-${tab.value}`}
              role="tab"
              aria-selected={chosen}
              aria-controls={chosen && children ? `${id}-panel` : undefined}
              tabIndex={chosen ? 0 : -1}
              disabledReason={tab.disabledReason}
              onClick={() => !chosen && onChange(tab.value)}
              className={cx(
                'relative font-medium transition-colors',
                chosen
                  ? 'text-foreground after:absolute after:inset-x-0 after:-bottom-px after:h-0.5 after:bg-current'
                  : 'text-muted-foreground',
                tab.disabledReason ? 'opacity-60' : 'hover:text-foreground',
              )}
            >
              {tab.label}
              {tab.count !== undefined && (
                <span className="ml-1 font-normal font-stretch-semi-condensed text-muted-foreground">{tab.count}</span>
              )}
            </Press>
          );
        })}
      </div>
      {children && (
        <div role="tabpanel" id={`${id}-panel`} aria-labelledby={`${id}-${value}`} className="contents">
          {children}
        </div>
      )}
    </>
  );
}
