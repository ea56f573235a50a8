/*
 * Draws a keyboard chord as a row of small caps. The chord string is parsed, split into parts, and
 * each part becomes one cap, whose text passes through a small table of shorter prints.
 */
import { keyChordParts, parseKeyChord } from '../../shared/key-chord.ts';

const printed: Record<string, string> = {
  ArrowUp: '↑',
  ArrowDown: '↓',
  ArrowLeft: '←',
  ArrowRight: '→',
  Escape: 'Esc',
  PageUp: 'Page up',
  PageDown: 'Page down',
  Delete: 'Del',
};

/**
 * A name missing from the table prints as it is: `K` stays `K`, while `PageUp` becomes `Page up`.
 */
export const KeyCap = ({ children }: { children: string }) => (
  <kbd className="inline-grid h-4 min-w-4 shrink-0 place-items-center rounded-[3px] border border-border bg-muted px-1 font-sans text-micro font-medium font-stretch-semi-condensed text-muted-foreground in-data-filled:border-current/75 in-data-filled:bg-transparent in-data-filled:text-inherit in-data-filled:opacity-75">
    {printed[children] ?? children}
  </kbd>
);

/** A chord as key caps; nothing while the action has no key. */
export function KeyCaps({ chord }: { chord?: string }) {
  // An empty string counts as no chord, just like undefined, and never reaches the parser.
  const parsed = chord ? parseKeyChord(chord) : null;
  if (!parsed) return null;
  return (
    <span className="inline-flex shrink-0 items-center gap-1">
      {keyChordParts(parsed).map((part) => (
        <KeyCap key={part}>{part}</KeyCap>
      ))}
    </span>
  );
}
