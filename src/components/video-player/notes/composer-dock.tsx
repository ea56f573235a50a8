import { XIcon } from '@phosphor-icons/react';
import { formatTime } from '../../../shared/format-time.ts';
import { useChord } from '../../keys/keybinds-store.ts';
import { IconButton } from '../../kit/button.tsx';
import { KeyCaps } from '../../kit/key-caps.tsx';
import { Press } from '../../kit/press.tsx';
import type { ReviewProps } from '../review-parts.ts';
import type { Composer, Composition } from './composer.ts';
import { DeliveryLine } from './delivery.tsx';
import { useVideoTime } from './use-note-clock.ts';

type ComposerDockProps = Pick<ReviewProps, 'match' | 'video' | 'now'> & {
  composer: Composer;
  draft: Composition | undefined;
};

/** Where a new note begins, or the last one goes on. */
export const ComposerDock = ({ match, video, now, composer, draft }: ComposerDockProps) => (
  <div className="grid gap-2 border-t border-border p-3">
    {draft && (
      <div className="flex items-start gap-1">
        <Press
          tip="Pick this note back up"
          onClick={() => composer.openNew()}
          className="min-w-0 flex-1 text-left hover:text-foreground"
        >
          <span className="block text-micro text-muted-foreground">Draft · {formatTime(draft.at)}</span>
          <span className="line-clamp-2">{draft.text || 'A drawing'}</span>
        </Press>
        <IconButton icon={XIcon} size="small" label="Discard draft" onClick={() => composer.discardDraft()} />
      </div>
    )}
    <NewNoteButton video={video} now={now} onPress={() => composer.openNew()} />
    <DeliveryLine videoPath={match.path} />
  </div>
);

type NewNoteButtonProps = Pick<ReviewProps, 'video' | 'now'> & { onPress(): void };

/** Looks like the field that it opens. */
function NewNoteButton({ video, now, onPress }: NewNoteButtonProps) {
  const time = useVideoTime(video, () => formatTime(now()));
  return (
    <Press
      onClick={onPress}
      className="flex h-7 items-center justify-between rounded-sm border border-input bg-field px-2 text-muted-foreground transition-colors hover:border-muted-foreground"
    >
      Write a note at {time}
      <KeyCaps chord={useChord('notes.newNote')} />
    </Press>
  );
}
