/*
 * Shows a match's notes beside the video, narrowed to one tag when one is chosen and sorted by
 * their moment. The filtered and sorted array feeds both the list and the search for the note
 * being watched, so the two agree. Undefined notes give the loading view, while an empty result
 * gives a failure or one of two empty messages.
 */
import { XIcon } from '@phosphor-icons/react';
import { useDeferredValue, useMemo } from 'react';
import { videoSrcOf } from '../../../shared/media-paths.ts';
import { IconButton } from '../../kit/button.tsx';
import { Bar, Empty, Failed, Loading } from '../../kit/page-states.tsx';
import type { ReviewProps } from '../review-parts.ts';
import { NoteList, type NoteListProps } from './note-list.tsx';
import type { NoteRow } from './note-rows.ts';
import { tagKeysOf } from './note-tags.ts';
import { useVideoTime } from './use-note-clock.ts';
import { useNotesTrouble } from './use-notes.ts';

/** How long a note counts as the one being watched. */
const currentSeconds = 5;
/**
 * Exactly 100 notes still render at once; from 101 on the deferred value is used.
 */
const longList = 100;
/** A seek lands on the frame before. */
const seekSlackSeconds = 0.1;

type NotesTabProps = Pick<ReviewProps, 'match' | 'video' | 'now'> &
  Omit<NoteListProps, 'notes' | 'currentId'> & {
    notes: readonly NoteRow[] | undefined;
  };

/** The notes in the order of the video. */
export function NotesTab({ match, video, now, notes, tag, onTag, ...list }: NotesTabProps) {
  const trouble = useNotesTrouble(videoSrcOf(match.path));
  const later = useDeferredValue(notes);
  // Only a long list has to wait for whatever the user is doing.
  const all = notes && notes.length > longList ? later : notes;
  // The search for the current note below relies on this ascending order. Notes at the same
  // timestamp go by creation time, and toSorted leaves the filtered array's source untouched.
  const shown = useMemo(
    () =>
      all
        ?.filter((note) => tag === undefined || tagKeysOf(note).includes(tag))
        .toSorted((a, b) => a.timestamp - b.timestamp || a.createdAt - b.createdAt),
    [all, tag],
  );
  // The latest note in the window wins. At 62 s the window runs from just after 57 up to 62.1, so
  // of notes at 58 and 61 the one at 61 is current; with none inside, the id is undefined.
  const currentId = useVideoTime(video, () => {
    const seconds = now();
    return shown?.findLast(
      ({ timestamp }) => timestamp <= seconds + seekSlackSeconds && timestamp > seconds - currentSeconds,
    )?.id;
  });
  if (!shown) {
    return (
      <div className="flex-1 p-3">
        <Loading label="Loading notes">
          <Bar width={180} height={14} />
        </Loading>
      </div>
    );
  }
  // Trouble is shown only when nothing is listed, so notes already there stay visible.
  return (
    <>
      {tag !== undefined && (
        <div className="flex h-8 items-center gap-1 border-b border-border pr-1.5 pl-3">
          <span className="min-w-0 truncate font-medium">#{tag}</span>
          <span className="text-muted-foreground">{shown.length}</span>
          <IconButton
            icon={XIcon}
            size="small"
            label="Show all notes"
            className="ml-auto"
            onClick={() => onTag(undefined)}
          />
        </div>
      )}
      {shown.length === 0 ? (
        <div className="min-h-0 flex-1 overflow-hidden p-3 text-base">
          {trouble ? (
            <Failed title="Couldn't read this match's notes" raw={trouble.raw} onAction={trouble.retry} />
          ) : tag === undefined ? (
            <Empty title="No notes yet">Stop at a moment worth remembering, and write down what you see.</Empty>
          ) : (
            <Empty title="No notes with this tag" />
          )}
        </div>
      ) : (
        <NoteList {...list} notes={shown} currentId={currentId} tag={tag} onTag={onTag} />
      )}
    </>
  );
}
