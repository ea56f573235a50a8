import type { ListedNote, NotePin, NoteSnapshot, PenStroke } from '../../../shared/records/note.ts';
import { currentVersion } from './note-tags.ts';

/** What is to be stored of a new note. */
export type NoteWrite = {
  /** Asked for twice, it is stored once. */
  id: string;
  videoSrc: string;
  /** Seconds into the video. */
  timestamp: number;
  content: string;
  snapshot: NoteSnapshot | null;
  image: Uint8Array<ArrayBuffer> | null;
  thumb: Uint8Array<ArrayBuffer> | null;
  drawing?: readonly PenStroke[];
  pin?: NotePin;
  review?: { id: string; label: string };
  /** Where it was taken. */
  source?: string;
};

/** A note that the list shows before the match's file has it. */
export type PendingNote = {
  key: string;
  match: string;
  write: NoteWrite;
  status: 'waiting' | 'saving' | 'failed' | 'saved';
  awaitingPicture?: boolean;
  retried?: boolean;
  /** What the main process said of the last try. */
  error?: string;
  /** Address of a picture that needs no file. */
  picture?: string;
  /** Wall-clock ms. */
  askedAt: number;
  /** Of the stored note. */
  createdAt?: number;
};

export type NoteRow = Omit<ListedNote, 'snapshotThumbPath'> & {
  /** The note's own id; missing until it is stored. */
  persistedId?: string;
  snapshotThumbPath?: string;
  /** Shown in place of the stored thumbnail: the same picture, already there. */
  preview?: string;
  pending?: Pick<PendingNote, 'status' | 'awaitingPicture' | 'retried' | 'error'>;
};

/** What the window remembers of a note that it made itself. */
export type MadeHere = { key: string; picture?: string };

export const noteKey = (videoSrc: string, createdAt: number) => `${createdAt}|${videoSrc}`;

function pendingRow({ key, write, status, picture, askedAt, createdAt = askedAt, ...state }: PendingNote) {
  const { videoSrc, timestamp, content, snapshot, drawing, pin, review } = write;
  const row: NoteRow = { v: currentVersion, id: key, videoSrc, timestamp, content, createdAt, updatedAt: createdAt };
  if (snapshot) row.snapshot = snapshot;
  if (snapshot && drawing?.length) row.drawing = [...drawing];
  if (pin) row.pin = pin;
  if (review) row.review = review;
  if (picture) row.preview = picture;
  if (status !== 'saved') {
    const { awaitingPicture, retried, error } = state;
    row.pending = { status, ...(awaitingPicture && { awaitingPicture }), ...(retried && { retried }), error };
  }
  return row;
}

type StoredRow = { made: MadeHere | undefined; row: NoteRow };

/** The same note is the same row, so that lists draw only what has changed. */
const storedRows = new WeakMap<ListedNote, StoredRow>();

function storedRow(note: ListedNote, made: MadeHere | undefined): NoteRow {
  const known = storedRows.get(note);
  if (known && known.made === made) return known.row;
  const row: NoteRow = {
    ...note,
    persistedId: note.id,
    id: made?.key ?? `note-${note.createdAt}`,
    updatedAt: note.updatedAt ?? note.createdAt,
    ...(made?.picture && { preview: made.picture }),
  };
  storedRows.set(note, { made, row });
  return row;
}

/** Stored notes keep the row that they were first shown in, so that nothing flickers once they are stored. */
export function noteRows(
  stored: readonly ListedNote[],
  pending: readonly PendingNote[],
  madeHere: ReadonlyMap<string, MadeHere>,
): NoteRow[] {
  const isStored = new Set(stored.map(({ createdAt }) => createdAt));
  return [
    ...stored.map((note) => storedRow(note, madeHere.get(noteKey(note.videoSrc, note.createdAt)))),
    ...pending.filter(({ status, createdAt }) => status !== 'saved' || !isStored.has(createdAt!)).map(pendingRow),
  ];
}
