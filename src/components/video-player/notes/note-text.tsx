import { Press } from '../../kit/press.tsx';
import { noteTokens, tagKey } from './note-tags.ts';

type NoteTextProps = {
  note: { content: string; v?: number };
  /** The tag that the list is filtered by. */
  tag?: string;
  /** Filters by a tag, or by none again. Without it tags are only marked. */
  onTag?(key: string | undefined): void;
};

/** A note's words, its tags marked in their places. */
export const NoteText = ({ note, tag, onTag }: NoteTextProps) => (
  <p className="text-base wrap-break-word whitespace-pre-wrap select-text">
    {noteTokens(note).map(({ text, kind }, i) => {
      if (kind === 'text') return text;
      if (kind === 'mention' || !onTag) {
        return (
          <span key={i} className="text-muted-foreground">
            {text}
          </span>
        );
      }
      const key = tagKey(text);
      const isChosen = key === tag;
      return (
        <Press
          key={i}
          tip={isChosen ? 'Show all notes' : 'Show only notes with this tag'}
          aria-pressed={isChosen}
          onClick={() => onTag(isChosen ? undefined : key)}
          className={isChosen ? 'text-primary' : 'text-muted-foreground hover:text-foreground'}
        >
          {text}
        </Press>
      );
    })}
  </p>
);
