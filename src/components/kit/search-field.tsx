import { MagnifyingGlassIcon, XIcon } from '@phosphor-icons/react';
import type { ComponentProps } from 'react';
import { IconButton } from './button.tsx';
import { KeyCaps } from './key-caps.tsx';
import { TextField } from './text-field.tsx';

type SearchFieldProps = Omit<ComponentProps<typeof TextField>, 'icon' | 'end' | 'label'> & {
  label: string;
  /** The key that brings the user here, shown while there is no text. */
  chord?: string;
};

/** Escape clears the text, and leaves the field when there is none. */
export function SearchField({ label, value, onChange, chord, onKeyDown, ...props }: SearchFieldProps) {
  return (
    <TextField
      {...props}
      role="searchbox"
      label={label}
      placeholder={props.placeholder ?? label}
      icon={MagnifyingGlassIcon}
      value={value}
      onChange={onChange}
      onKeyDown={(event) => {
        onKeyDown?.(event);
        if (event.key !== 'Escape' || event.defaultPrevented) return;
        if (value) onChange('');
        else event.currentTarget.blur();
        // A search inside a dialog must not close it on the way.
        if (value) event.stopPropagation();
      }}
      end={
        value ? (
          <IconButton icon={XIcon} size="small" label="Clear" className="-mr-1.5" onClick={() => onChange('')} />
        ) : (
          <KeyCaps chord={chord} />
        )
      }
    />
  );
}
