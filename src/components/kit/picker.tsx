/*
 * Draws a search input and, under it, one row for each option the caller passes. It keeps no state
 * itself: typed text goes out through `onQuery`, and the caller answers with a new `query` and the
 * matching `options`. Base UI's Autocomplete supplies the highlight and the keyboard handling,
 * while a press on a row reaches the caller through `onPick`.
 */
import { Autocomplete } from '@base-ui/react/autocomplete';
import { type Icon, MagnifyingGlassIcon } from '@phosphor-icons/react';
import type { ReactNode } from 'react';
import { cx } from './class-names.ts';
import { Glyph } from './glyph.tsx';
import { KeyCaps } from './key-caps.tsx';
import { Tag } from './marks.tsx';
import { fieldClass } from './text-field.tsx';
import { tipAttribute } from './tip.ts';

export type PickerOption = {
  id: string;
  text: string;
  icon?: Icon;
  /** Why it stands here: "Suggested", "Command". */
  tag?: string;
  chord?: string;
  /** Not one of the findings but a way on, such as creating what was typed. */
  quiet?: boolean;
  /**
   * Any non-empty text turns the row off, fades it and becomes its tooltip.
   */
  disabledReason?: string;
};

type PickerProps = {
  label: string;
  query: string;
  onQuery(query: string): void;
  /** What fits the query, best first: the caller searches. */
  options: readonly PickerOption[];
  onPick(option: PickerOption): void;
  placeholder?: string;
  /** Instead of the list when nothing fits. */
  empty?: ReactNode;
  className?: string;
};

/** The part of an option that the query found, in bold. */
function Found({ text, query }: { text: string; query: string }) {
  // An empty query counts as not found, because `indexOf('')` would answer 0 and leave an empty
  // bold element. Case is ignored for the search only: for "Open File" and "fi", `at` is 5 and the
  // slices are "Open ", "Fi" and "le", cut from the text as written.
  const at = query ? text.toLowerCase().indexOf(query.toLowerCase()) : -1;
  // An option needn't contain the query literally, since the caller decides what fits; such a text
  // is shown plain.
  if (at < 0) return text;
  return (
    <>
      {text.slice(0, at)}
      <b className="font-bold">{text.slice(at, at + query.length)}</b>
      {text.slice(at + query.length)}
    </>
  );
}

/** A search field with its findings under it. The first one is ready: typing and Enter is enough. */
export function Picker({ label, query, onQuery, options, onPick, placeholder, empty, className }: PickerProps) {
  // `mode="none"` keeps Autocomplete from filtering the options a second time. Pressing an item
  // would also put its text into the input, so `onValueChange` drops the reason 'item-press': the
  // query stays as typed, and the pick is reported by the item's `onClick` alone. The cast on
  // `items` only removes `readonly` for the type checker.
  return (
    <Autocomplete.Root
      open
      inline
      mode="none"
      autoHighlight="always"
      keepHighlight
      items={options as PickerOption[]}
      itemToStringValue={({ text }: PickerOption) => text}
      value={query}
      onValueChange={(text, { reason }) => reason !== 'item-press' && onQuery(text)}
    >
      <div className={cx('flex min-h-0 flex-col', className)}>
        <Autocomplete.InputGroup className={cx(fieldClass(), 'shrink-0')}>
          <Glyph icon={MagnifyingGlassIcon} className="text-muted-foreground" />
          <Autocomplete.Input
            aria-label={label}
            placeholder={placeholder ?? label}
            spellCheck={false}
            className="min-w-0 flex-1 bg-transparent outline-none select-text placeholder:text-muted-foreground"
          />
        </Autocomplete.InputGroup>
        {options.length === 0 && empty && <div className="px-2 pt-2 text-muted-foreground">{empty}</div>}
        <Autocomplete.List aria-label={label} className="mt-1 min-h-0 overflow-auto">
          {(option: PickerOption) => (
            <Autocomplete.Item
              key={option.id}
              value={option}
              disabled={Boolean(option.disabledReason)}
              {...tipAttribute(undefined, option.disabledReason)}
              onClick={() => onPick(option)}
              className={cx(
                'flex h-7 items-center gap-2 rounded-sm px-2 data-highlighted:bg-accent',
                option.quiet && 'text-muted-foreground',
                option.disabledReason && 'opacity-60',
              )}
            >
              {option.icon && <Glyph icon={option.icon} size={option.quiet ? 12 : 16} />}
              <span className="min-w-0 flex-1 truncate">
                {option.quiet ? option.text : <Found text={option.text} query={query.trim()} />}
              </span>
              {option.tag && <Tag>{option.tag}</Tag>}
              <KeyCaps chord={option.chord} />
            </Autocomplete.Item>
          )}
        </Autocomplete.List>
      </div>
    </Autocomplete.Root>
  );
}
