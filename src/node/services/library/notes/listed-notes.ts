import { basename } from 'node:path';
import { z } from 'zod';
import { sidecarPathOf, videoSrcOf } from '../../../../shared/media-paths.ts';
import type { ListedNote, Note } from '../../../../shared/records/note.ts';
import type { Sidecar } from '../../../../shared/records/sidecar.ts';
import { createNoteContext } from './note-context.ts';
import { notePicturesFolder, picturePathsOf } from './note-pictures.ts';
import { type CalloutsOf, withPlaces } from './note-places.ts';

/** Others write notes too, and edit files: a part that can't be shown must not take the whole match from the screen. */
const shownParts = z.looseObject({
  content: z.string().catch(''),
  replies: z
    .array(z.looseObject({ content: z.string() }))
    .optional()
    .catch(undefined),
  drawing: z
    .array(z.looseObject({ color: z.string(), points: z.array(z.number()) }))
    .optional()
    .catch(undefined),
});

const showable = (note: Note) => (shownParts.safeParse(note).data as Note | undefined) ?? [];

/** The notes that aren't deleted, each with its pictures and its round. Takes the sidecar with its events repaired. */
export function listedNotesOf(videoPath: string, sidecar: Sidecar, calloutsOf: CalloutsOf): ListedNote[] {
  const notes = sidecar.notes?.flatMap(showable).filter(({ deletedAt }) => !deletedAt) ?? [];
  if (notes.length === 0) return [];
  const contextAt = createNoteContext(sidecar);
  const sidecarPath = sidecarPathOf(videoPath);
  const folder = notePicturesFolder(sidecarPath);
  const videoName = basename(sidecarPath, '.json');
  return notes.map((note, i) => ({
    ...note,
    // The match may have been elsewhere when the note was written, even on another PC.
    videoSrc: videoSrcOf(videoPath),
    id: note.id ?? [videoName, note.createdAt, i].join(':'),
    replies: note.replies?.filter(({ deletedAt }) => !deletedAt),
    snapshot: note.snapshot && withPlaces(note.snapshot, calloutsOf),
    ...picturePathsOf(note, folder),
    ...contextAt(note.timestamp),
  }));
}
