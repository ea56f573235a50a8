import { useQuery } from '@tanstack/react-query';
import { useEffect, useMemo, useSyncExternalStore } from 'react';
import { client, procedures, queryClient } from '../../app/rpc/procedures.ts';
import { usage } from '../../usage/usage.ts';
import type { NoteRow } from './note-rows.ts';
import { NotesStore } from './notes-store.ts';
import { unsavedNotes } from './unfinished.ts';

/** Reads a video's notes again, and answers them. */
export async function refreshNotes(videoSrc: string) {
  const { queryKey } = procedures.notes.getOnce.queryOptions({ videoSrc });
  await queryClient.invalidateQueries({ queryKey, refetchType: 'all' });
  return queryClient.getQueryData(queryKey);
}

/** The window's one store of notes that are on their way into a match. */
export const notesStore = new NotesStore({
  save: (note) => client.notes.save.mutate(note),
  refresh: refreshNotes,
  capture: (event, properties) => usage.capture(event, properties),
  now: () => Date.now(),
  addressOf: (picture) => URL.createObjectURL(new Blob([picture], { type: 'image/webp' })),
  forget: (address) => URL.revokeObjectURL(address),
  recallUnsaved: unsavedNotes.get,
  keepUnsaved: unsavedNotes.set,
});

const noNotes: readonly NoteRow[] = [];

// The store reads them again after each change.
const storedNotes = (videoSrc = '') =>
  procedures.notes.getOnce.queryOptions(
    { videoSrc },
    { enabled: videoSrc !== '', staleTime: Infinity, gcTime: Infinity },
  );

/** Why a video's notes can't be read, and how to try again. */
export function useNotesTrouble(videoSrc: string) {
  const { error, refetch } = useQuery(storedNotes(videoSrc));
  return error && { raw: error.message, retry: () => void refetch() };
}

/** A video's notes, with those that were written a moment ago; undefined while they are read. */
export function useNotes(videoSrc: string | undefined): readonly NoteRow[] | undefined {
  const { data: stored, isPending } = useQuery(storedNotes(videoSrc));
  useEffect(() => {
    if (videoSrc) notesStore.recall(videoSrc);
  }, [videoSrc]);
  const pending = useSyncExternalStore(notesStore.subscribe, notesStore.get);
  // The rows are made of the pending ones, too.
  const rows = useMemo(
    () => (videoSrc === undefined ? noNotes : pending && notesStore.rowsOf(videoSrc, stored)),
    [videoSrc, stored, pending],
  );
  return isPending && rows.length === 0 && videoSrc !== undefined ? undefined : rows;
}
