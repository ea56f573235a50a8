import { useDraft } from './draft.ts';
import { pathParts } from './path-parts.ts';
import { TextField } from './text-field.tsx';

type PathFieldProps = {
  label?: string;
  path: string;
  onCommit(path: string): void;
  placeholder?: string;
  error?: string;
  disabledReason?: string;
  className?: string;
};

/** A folder or file to type. At rest it shows the end of a long path, which is what tells two of them apart. */
export function PathField({ path, onCommit, placeholder, ...props }: PathFieldProps) {
  const { shown, change, drop, settle } = useDraft(path, onCommit);
  const [head, tail] = pathParts(shown);
  return (
    <TextField
      {...props}
      value={shown}
      placeholder={placeholder}
      tip={shown || placeholder}
      onChange={change}
      onBlur={settle}
      onKeyDown={(event) => {
        if (event.key === 'Enter') settle();
        if (event.key === 'Escape') drop();
      }}
      cover={
        shown && (
          <span
            aria-hidden
            className="pointer-events-none absolute inset-x-2 flex overflow-hidden whitespace-pre group-focus-within:invisible"
          >
            <span className="truncate">{head}</span>
            <span className="shrink-0">{tail}</span>
          </span>
        )
      }
    />
  );
}
