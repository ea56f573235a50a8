import { useQuery } from '@tanstack/react-query';
import { useMemo, useSyncExternalStore } from 'react';
import { client, procedures, queryClient } from '../../app/rpc/procedures.ts';
import { usage } from '../../usage/usage.ts';
import { keptDrafts } from './kept-drafts.ts';
import type { NoteRow } from './note-rows.ts';
import { NotesStore } from './notes-store.ts';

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
  // The list has it as long as the window is open; after that it is the video's draft.
  onUnsaved({ videoSrc, timestamp: at, content: text, snapshot, drawing = [] }, isUnsaved) {
    if (isUnsaved) keptDrafts.keepFailed(videoSrc, { at, text, snapshot, drawing });
    else keptDrafts.dropFailed(videoSrc, at);
  },
});

const noNotes: readonly NoteRow[] = [];

/** A video's notes, with those that were written a moment ago; undefined while they are read. */
export function useNotes(videoSrc: string | undefined): readonly NoteRow[] | undefined {
  const { data: stored, isPending } = useQuery(
    // The store reads them again after each change.
    procedures.notes.getOnce.queryOptions(
      { videoSrc: videoSrc ?? '' },
      { enabled: videoSrc !== undefined, staleTime: Infinity, gcTime: Infinity },
    ),
  );
  const pending = useSyncExternalStore(notesStore.subscribe, notesStore.get);
  // The rows are made of the pending ones, too.
  const rows = useMemo(
    () => (videoSrc === undefined ? noNotes : pending && notesStore.rowsOf(videoSrc, stored)),
    [videoSrc, stored, pending],
  );
  return isPending && rows.length === 0 && videoSrc !== undefined ? undefined : rows;
}
