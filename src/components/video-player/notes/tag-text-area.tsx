import type { ComponentProps } from 'react';
import { cx } from '../../kit/class-names.ts';
import { noteTokens } from './note-tags.ts';

type TagTextAreaProps = Omit<ComponentProps<'textarea'>, 'onChange' | 'value' | 'className'> & {
  label: string;
  value: string;
  /** Of the note: old ones have other tags. */
  version: number | undefined;
  onChange(value: string): void;
  /** Tailwind's class for its height. */
  height?: string;
};

const words = 'col-start-1 row-start-1 min-w-0 p-2 text-base wrap-break-word whitespace-pre-wrap';

/** Typed text that shows its tags: the same words lie over the field, which keeps only its caret. */
export function TagTextArea({ label, value, version, onChange, height = 'h-50', ...area }: TagTextAreaProps) {
  return (
    <div
      className={cx(
        'grid overflow-y-auto rounded-sm border border-input bg-field focus-within:border-ring focus-within:outline focus-within:outline-ring',
        height,
      )}
    >
      <textarea
        {...area}
        aria-label={label}
        value={value}
        onChange={({ target }) => onChange(target.value)}
        className={cx(
          words,
          'field-sizing-content resize-none overflow-hidden bg-transparent text-transparent caret-foreground outline-none select-text placeholder:text-muted-foreground',
        )}
      />
      <div aria-hidden className={cx(words, 'pointer-events-none')}>
        {noteTokens({ content: value, v: version }).map(({ text, kind }, i) => (
          <span key={i} className={kind === 'text' ? '' : 'text-muted-foreground'}>
            {text}
          </span>
        ))}
      </div>
    </div>
  );
}
