/*
 * Draws one note of the list: its time, picture, words, lineup, saving state and replies. The card
 * stores nothing itself; edits are passed up through `onEdit`, while deletions and replies go
 * through `changes`, and another try at saving goes to `notesStore`. Its own state is only whether
 * the reply field is open and whether the pointer or focus is near, which decides if the buttons
 * are built.
 */
import { ArrowBendUpLeftIcon, PencilSimpleIcon } from '@phosphor-icons/react';
import { memo, type MouseEvent, useRef, useState } from 'react';
import { Button, IconButton } from '../../kit/button.tsx';
import { cx } from '../../kit/class-names.ts';
import { ConfirmButton } from '../../kit/confirm-button.tsx';
import { Spinner } from '../../kit/glyph.tsx';
import { Press } from '../../kit/press.tsx';
import { CopyPosition } from './copy-position.tsx';
import { lineupInText, lineupLabel, positionCommand } from './lineup.ts';
import type { NoteChanges } from './note-changes.ts';
import type { NoteRow } from './note-rows.ts';
import { NotePicture } from './note-picture.tsx';
import { NoteText } from './note-text.tsx';
import { ReplyField, ReplyThread } from './reply-thread.tsx';
import { replyDraftOf, unsentTexts } from './unfinished.ts';
import { type ClockLabel, momentName } from './use-note-clock.ts';
import { notesStore } from './use-notes.ts';

export type NoteCardProps = {
  note: NoteRow;
  /**
   * Round and time come as two values, not as one label object: memo compares props one by one,
   * and a label object made anew would draw the card again.
   */
  round: ClockLabel['round'];
  time: ClockLabel['time'];
  /** The video is at this note. */
  isCurrent: boolean;
  /**
   * For memo to be of use, this object and the callbacks below have to stay the same from one
   * render of the list to the next.
   */
  changes: NoteChanges;
  onOpen(note: NoteRow): void;
  onEdit(note: NoteRow): void;
  tag: string | undefined;
  onTag(key: string | undefined): void;
};

/** Drawn again only when its note changes: the list is measured and scrolled all the time. */
export const NoteCard = memo(function NoteCard(props: NoteCardProps) {
  const { note, round, time, isCurrent, changes, onOpen, onEdit, tag, onTag } = props;
  // The list only builds rows in sight, so a card loses its state when it is scrolled away. A
  // reply that wasn't sent is in `unsentTexts` and opens the field again. It doesn't take the
  // focus then, because `isNear` starts out false.
  const [isReplying, setIsReplying] = useState(() => unsentTexts.get(replyDraftOf(note)) !== '');
  const replyField = useRef<HTMLTextAreaElement>(null);
  // Hundreds of rows scroll by, and few are ever touched.
  const [isNear, setIsNear] = useState(false);
  const { pending, author, content, snapshot } = note;
  // For an older note whose command stands among its words, 'Window smoke setpos 1 2 3' shows as
  // 'Window smoke' with 'setpos 1 2 3' to copy. Notes with a snapshot give undefined here and keep
  // their content whole; their command comes from `positionCommand`.
  const lineup = lineupInText(note);
  const words = lineup?.displayContent ?? content;
  const position = lineup?.command ?? positionCommand(snapshot);
  const grenade = snapshot?.kind === 'utility' ? snapshot.grenade : undefined;
  const name = momentName({ round, time });
  // The whole card can be clicked, but buttons and text fields inside it deal with their own
  // clicks; without the check, pressing Edit or Reply would open the note as well. Where the
  // browser gives no selection at all, the click counts.
  const open = ({ target, currentTarget }: MouseEvent) => {
    const element = target as Element;
    // React tells of presses in the large picture, too.
    const isOnControl = !currentTarget.contains(element) || element.closest('button, textarea');
    // Whoever marks words wants to copy them.
    if (!isOnControl && getSelection()?.isCollapsed !== false) onOpen(note);
  };
  // On the first press the field isn't built yet, so the ref is null and `autoFocus` does the
  // work. On later presses the field is there, and only the explicit focus brings the user back to
  // it.
  const startReply = () => {
    setIsReplying(true);
    // It may stand there already, with what wasn't sent.
    replyField.current?.focus();
  };
  return (
    <article
      onClick={open}
      // Entering isn't told when what lay under the pointer has just gone.
      onPointerOver={() => setIsNear(true)}
      onFocus={() => setIsNear(true)}
      onPointerLeave={({ currentTarget }) => setIsNear(currentTarget.contains(document.activeElement))}
      onBlur={({ currentTarget, relatedTarget }) =>
        setIsNear(currentTarget.matches(':hover') || currentTarget.contains(relatedTarget))
      }
      aria-current={isCurrent || undefined}
      className={cx(
        'relative border-b border-border px-3 pt-2.5 pb-3',
        isCurrent
          ? 'bg-hover before:absolute before:inset-y-0 before:left-0 before:w-0.5 before:bg-you'
          : 'hover:bg-hover',
      )}
    >
      <header className="flex h-4 items-center gap-2">
        <Press onClick={() => onOpen(note)} tip="Go there" className="flex gap-2 font-stretch-semi-condensed">
          {round && <span className="font-semibold">{round}</span>}{' '}
          <span className="text-muted-foreground">{time}</span>
        </Press>
        <span className="ml-auto truncate text-muted-foreground ">{!isNear && author}</span>
        {isNear && !pending && (
          <span className="absolute top-1.5 right-1.5 flex">
            <IconButton icon={ArrowBendUpLeftIcon} size="small" label="Reply" onClick={startReply} />
            <IconButton icon={PencilSimpleIcon} size="small" label="Edit" onClick={() => onEdit(note)} />
            <ConfirmButton size="small" confirm="Delete note" onConfirm={() => void changes.delete(note)}>
              Delete
            </ConfirmButton>
          </span>
        )}
      </header>
      <NotePicture note={note} title={name} />
      {words && (
        <div className="mt-1">
          <NoteText note={{ ...note, content: words }} tag={tag} onTag={onTag} />
        </div>
      )}
      {position && (
        <div className="mt-1.5 flex items-center justify-between text-muted-foreground">
          {lineupLabel(lineup?.grenade ?? grenade)}
          <CopyPosition command={position} source="note" />
        </div>
      )}
      {pending && <PendingState note={note} pending={pending} changes={changes} />}
      <ReplyThread note={note} changes={changes} />
      {isReplying && (
        <ReplyField
          ref={replyField}
          label="Reply"
          draft={replyDraftOf(note)}
          autoFocus={isNear}
          onSave={(reply, id) => changes.addReply(note, reply, id)}
          onClose={() => setIsReplying(false)}
        />
      )}
    </article>
  );
});

/**
 * `pending` is asked for separately and can't be undefined, so the caller has to check for it
 * first.
 */
type PendingStateProps = Pick<NoteCardProps, 'note' | 'changes'> & { pending: NonNullable<NoteRow['pending']> };

/**
 * Rows get no `pending` once they are 'saved', so whatever isn't 'failed' here is 'waiting' or
 * 'saving', and both read as saving.
 */
function PendingState({ note, pending: { status, retried, error }, changes }: PendingStateProps) {
  if (status !== 'failed') {
    return (
      <p role="status" className="mt-1.5 flex items-center gap-1.5 text-muted-foreground">
        <Spinner />
        Saving
      </p>
    );
  }
  // Trying again goes by the row's id, which for a pending note is its key in the store. Dropping
  // uses the same `delete` as stored notes; that sees `pending` and skips the call to the main
  // process.
  return (
    <div role="alert" className="mt-1.5 flex flex-wrap items-center gap-1">
      <p className="mr-auto text-bad-ink">{retried ? "Still couldn't save this note." : "Couldn't save this note."}</p>
      <Button size="small" tip={{ reason: error }} onClick={() => void notesStore.retry(note.id)}>
        Try again
      </Button>
      <ConfirmButton size="small" confirm="Drop note" onConfirm={() => void changes.delete(note)}>
        Drop
      </ConfirmButton>
    </div>
  );
}
