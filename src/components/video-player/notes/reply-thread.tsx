/*
 * Lists the replies to a note and lets the user's own be edited or deleted in place. Reply swaps
 * itself for a ReplyField while it is edited, and the field reports back through onSave and
 * onClose. Unsent words and a send in progress are kept in unsentTexts under the draft's key, not
 * in the field alone, so a field that was unmounted meanwhile picks up both when it is mounted
 * again.
 */
import { PencilSimpleIcon } from '@phosphor-icons/react';
import { type Ref, useEffect, useEffectEvent, useState } from 'react';
import { formatDay, formatTimeOfDay, startOfDay } from '../../../shared/format-date.ts';
import type { NoteReply } from '../../../shared/records/note.ts';
import { IconButton } from '../../kit/button.tsx';
import { ConfirmButton } from '../../kit/confirm-button.tsx';
import { fieldClass } from '../../kit/text-field.tsx';
import type { NoteChanges } from './note-changes.ts';
import type { NoteRow } from './note-rows.ts';
import { replyDraftOf, unsentTexts } from './unfinished.ts';

/** The hour for today, the day for anything older. */
const replyTime = (timeMs: number) =>
  (startOfDay(timeMs) === startOfDay(Date.now()) ? formatTimeOfDay : formatDay)(timeMs);

type ReplyFieldProps = {
  ref?: Ref<HTMLTextAreaElement>;
  label: string;
  initial?: string;
  /**
   * The key in unsentTexts. Each field needs its own, or two would share their words and their
   * sending.
   */
  draft: string;
  /** The user has just asked for it. */
  autoFocus?: boolean;
  /** Sent again, the same words have the same id. */
  onSave(content: string, id: string): Promise<boolean>;
  /**
   * Called once the words are stored, on Escape, and when the field loses focus while blank.
   */
  onClose(): void;
};

/** Enter sends, Shift+Enter makes a new line, Escape leaves. What isn't sent is there again the next time. */
export function ReplyField({ ref, label, initial = '', draft, autoFocus = true, onSave, onClose }: ReplyFieldProps) {
  const [unsent] = useState(() => unsentTexts.get(draft));
  // Unsent words win over the initial ones, so an edit that was broken off goes on where it
  // stopped.
  const [text, setText] = useState(unsent || initial);
  // True from the start if this draft is still being sent, which keeps the field read-only until
  // the result is there.
  const [isSaving, setIsSaving] = useState(() => unsentTexts.onItsWay(draft) !== undefined);
  const write = (next: string) => {
    setText(next);
    // An edit typed back to its initial words counts as no edit and leaves no draft behind.
    unsentTexts.set(draft, next === initial ? '' : next);
  };
  // After a failure the field stays open with its words and can be typed in again.
  const finish = (isStored: boolean) => (isStored ? onClose() : setIsSaving(false));
  const save = async (field: Element) => {
    // A read-only field still gets key presses, so a second Enter has to be stopped here from
    // sending twice.
    if (!text.trim() || isSaving) return;
    setIsSaving(true);
    finish(await unsentTexts.send(draft, (id) => onSave(text.trim(), id)));
    // The line that tells of a failure takes its room from the list.
    requestAnimationFrame(() => field.scrollIntoView({ block: 'nearest' }));
  };
  // The list may have scrolled away and back while it was sent.
  const finishSent = useEffectEvent(finish);
  // Joins a send that was running before this field was mounted, which save can't report to it.
  // finishSent sees the latest onClose, so the effect depends on the draft alone.
  useEffect(() => void unsentTexts.onItsWay(draft)?.then((isStored) => finishSent(isStored)), [draft]);
  return (
    <div className={`mt-2 h-auto! ${fieldClass()}`}>
      <textarea
        ref={ref}
        aria-label={label}
        placeholder={label}
        value={text}
        rows={1}
        autoFocus={autoFocus}
        readOnly={isSaving}
        onFocus={({ currentTarget }) => currentTarget.setSelectionRange(text.length, text.length)}
        onChange={({ target }) => write(target.value)}
        onBlur={() => !text.trim() && onClose()}
        onKeyDown={(event) => {
          // While an input method is composing, Enter accepts the suggested word and must not
          // send.
          if (event.key === 'Enter' && !event.shiftKey && !event.nativeEvent.isComposing) {
            event.preventDefault();
            void save(event.currentTarget);
          } else if (event.key === 'Escape') {
            // Handlers further up must not act on the same press as well.
            event.stopPropagation();
            onClose();
          }
        }}
        className="field-sizing-content max-h-40 scroll-my-3 min-w-0 flex-1 resize-none bg-transparent py-1.25 outline-none select-text placeholder:text-muted-foreground"
      />
    </div>
  );
}

type ReplyProps = { note: NoteRow; reply: NoteReply; changes: NoteChanges };

function Reply({ note, reply, changes }: ReplyProps) {
  const [isEditing, setIsEditing] = useState(false);
  // A reply without an author is the user's own: it is shown as "You" and alone gets the buttons
  // to edit and delete.
  const { id, author, content, createdAt } = reply;
  // The second argument of onSave, an id for the words, is left out here, because an edited reply
  // keeps the id it has.
  if (isEditing) {
    return (
      <ReplyField
        label="Your reply"
        initial={content}
        draft={replyDraftOf(note, id)}
        onSave={(next) => changes.updateReply(note, id, next)}
        onClose={() => setIsEditing(false)}
      />
    );
  }
  return (
    <li className="group/reply relative">
      <p className="wrap-break-word whitespace-pre-wrap select-text">
        <span className="font-semibold text-foreground">{author ?? 'You'}</span> {content}{' '}
        <time className="text-micro whitespace-nowrap">{replyTime(createdAt)}</time>
      </p>
      {!author && (
        <span className="absolute -top-1 right-0 flex rounded-sm bg-accent opacity-0 group-hover/reply:opacity-100 has-focus-visible:opacity-100">
          <IconButton icon={PencilSimpleIcon} size="small" label="Edit reply" onClick={() => setIsEditing(true)} />
          <ConfirmButton size="small" confirm="Delete reply" onConfirm={() => void changes.deleteReply(note, id)}>
            Delete
          </ConfirmButton>
        </span>
      )}
    </li>
  );
}

/** What was answered to a note, oldest first. */
export function ReplyThread({ note, changes }: Omit<ReplyProps, 'reply'>) {
  if (!note.replies?.length) return null;
  return (
    <ul aria-label="Replies" className="mt-2 grid gap-1.5 border-l border-border pl-2 text-muted-foreground">
      {note.replies.map((reply) => (
        <Reply key={reply.id} note={note} reply={reply} changes={changes} />
      ))}
    </ul>
  );
}
