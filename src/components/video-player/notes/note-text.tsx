import { Press } from '../../kit/press.tsx';
import { noteTokens, tagKey } from './note-tags.ts';

type NoteTextProps = {
  note: { content: string; v?: number };
  /** Filters by a tag. Without it tags are only marked. */
  onTag?(key: string): void;
};

/** A note's words, its tags marked in their places. */
export const NoteText = ({ note, onTag }: NoteTextProps) => (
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
      return (
        <Press
          key={i}
          tip="Show only notes with this tag"
          onClick={() => onTag(tagKey(text))}
          className="text-muted-foreground hover:text-foreground"
        >
          {text}
        </Press>
      );
    })}
  </p>
);
