/*
 * Shows the drafts of a video above a button that starts a new note. Picking a draft hands it back
 * to the composer whole, and discarding asks for confirmation first. The button passes the current
 * moment along, so the composer resumes a draft only when one lies within two seconds of it;
 * otherwise a fresh note begins.
 */
import { formatTime } from '../../../shared/format-time.ts';
import { useChord } from '../../keys/keybinds-store.ts';
import { ConfirmButton } from '../../kit/confirm-button.tsx';
import { KeyCaps } from '../../kit/key-caps.tsx';
import { Press } from '../../kit/press.tsx';
import type { ReviewProps } from '../review-parts.ts';
import type { Composer, Draft } from './composer.ts';
import { DeliveryLine } from './delivery.tsx';
import { type ClockLabel, momentName, useVideoTime } from './use-note-clock.ts';

type ComposerDockProps = Pick<ReviewProps, 'match' | 'video' | 'now'> & {
  /**
   * Owns the drafts: the dock only calls it to resume, discard or open, and keeps no state of its
   * own.
   */
  composer: Composer;
  /**
   * An empty list leaves out the whole section. The composer's own getter gives an empty list
   * while a note is open.
   */
  drafts: readonly Draft[];
  labelAt(seconds: number): ClockLabel;
};

/** Where a new note begins, or an unfinished one goes on. */
export const ComposerDock = ({ match, video, now, composer, drafts, labelAt }: ComposerDockProps) => (
  <div className="grid gap-2 border-t border-border p-3">
    {drafts.length > 0 && (
      <ul aria-label="Drafts" className="grid max-h-40 gap-2 overflow-y-auto">
        {drafts.map((draft) => (
          <li key={`${draft.at} ${draft.note?.id}`} className="group/draft flex items-start gap-1">
            <Press
              tip="Pick this note back up"
              onClick={() => composer.resume(draft)}
              className="min-w-0 flex-1 text-left hover:text-foreground"
            >
              <span className="block text-micro text-muted-foreground">
                {draft.note ? 'Unsaved change' : 'Draft'} · {momentName(labelAt(draft.at))}
              </span>
              <span className="line-clamp-2">{draft.text || 'A drawing'}</span>
            </Press>
            <ConfirmButton
              size="small"
              confirm="Discard draft"
              onConfirm={() => composer.discard(draft)}
              className="opacity-0 group-hover/draft:opacity-100 focus-visible:opacity-100"
            >
              Discard
            </ConfirmButton>
          </li>
        ))}
      </ul>
    )}
    <NewNoteButton video={video} now={now} onPress={() => composer.openNew({ at: now() })} />
    <DeliveryLine videoPath={match.path} />
  </div>
);

/**
 * The press carries no moment: the dock reads the time again when it happens, so the note doesn't
 * depend on the text last shown.
 */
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
