/*
 * Sends the user's changes to stored notes and replies, and brings the window in line afterwards.
 * Each request runs through `change`, which turns a failure into an outcome, reports it through
 * `tell` and reloads the video's notes on success. Cleaning up drafts and counting usage come only
 * after that, so a failed request leaves the note and its unsent texts as they were.
 */
import { messageOf } from '../../../shared/error-message.ts';
import type { PenStroke } from '../../../shared/records/note.ts';
import { client } from '../../app/rpc/procedures.ts';
import { usage } from '../../usage/usage.ts';
import type { NoteRow } from './note-rows.ts';
import { tagKeysOf } from './note-tags.ts';
import { replyDraftOf, unsentTexts } from './unfinished.ts';
import { notesStore, refreshNotes } from './use-notes.ts';

type Outcome = { success: true } | { success: false; error: string };

/** What went wrong, in words for the user and as it came. */
export type Trouble = { sentence: string; raw: string };

export type NoteChanges = ReturnType<typeof noteChanges>;

/**
 * A row's `id` is only its key in the list; the stored note's own id is `persistedId`, and that is
 * what has to be sent.
 */
const refOf = ({ videoSrc, createdAt, persistedId: id }: NoteRow) => ({ videoSrc, createdAt, id });

/** What the user does to notes that are there. Each answers whether it was stored, and tells what went wrong. */
export function noteChanges(tell: (trouble: Trouble | undefined) => void, onDeleted: (note: NoteRow) => void) {
  // A rejected call and an answer of `success: false` end up the same way. Success tells
  // undefined, which clears the trouble of an earlier try, and the notes are reloaded before the
  // caller hears true.
  async function change({ videoSrc }: NoteRow, sentence: string, send: () => Promise<Outcome>): Promise<boolean> {
    const outcome = await send().catch((error: unknown): Outcome => ({ success: false, error: messageOf(error) }));
    tell(outcome.success ? undefined : { sentence, raw: outcome.error });
    if (outcome.success) await refreshNotes(videoSrc);
    return outcome.success;
  }
  return {
    // Without a drawing given, the note's present one is sent along unchanged. A note without a
    // snapshot sends no drawing at all.
    async update(note: NoteRow, content: string, drawing: PenStroke[] = note.drawing ?? []) {
      const isSaved = await change(note, "Couldn't save changes to this note. Try again.", () =>
        client.notes.update.mutate({ ...refOf(note), content, ...(note.snapshot && { drawing }) }),
      );
      if (isSaved) usage.capture('NOTE_EDITED', { has_tags: tagKeysOf({ ...note, content }).length > 0 });
      return isSaved;
    },
    async delete(note: NoteRow) {
      // A pending note has nothing to delete in the match's file, so it only leaves the window:
      // its reply draft, its row in the store, then `onDeleted`.
      if (!note.pending) {
        const isDeleted = await change(note, "Couldn't delete this note. Try again.", () =>
          client.notes.delete.mutate(refOf(note)),
        );
        if (!isDeleted) return false;
        usage.capture('NOTE_DELETED');
      }
      unsentTexts.drop(replyDraftOf(note));
      notesStore.remove(note);
      onDeleted(note);
      return true;
    },
    addReply: (note: NoteRow, content: string, replyId: string) =>
      change(note, "Couldn't save your reply. Try again.", () =>
        client.notes.addReply.mutate({ ...refOf(note), replyId, content }),
      ),
    updateReply: (note: NoteRow, replyId: string, content: string) =>
      change(note, "Couldn't update that reply. Try again.", () =>
        client.notes.updateReply.mutate({ ...refOf(note), replyId, content }),
      ),
    // Answers with no value; a failure is told only through `tell`, and the draft of an edit to
    // that reply is kept.
    async deleteReply(note: NoteRow, replyId: string) {
      const isDeleted = await change(note, "Couldn't delete that reply. Try again.", () =>
        client.notes.deleteReply.mutate({ ...refOf(note), replyId }),
      );
      if (isDeleted) unsentTexts.drop(replyDraftOf(note, replyId));
    },
  };
}
