import { messageOf } from '../../../shared/error-message.ts';
import type { ListedNote, NoteSnapshot, PenStroke } from '../../../shared/records/note.ts';
import type { UsageKey } from '../../usage/usage-events.ts';
import { type MadeHere, noteKey, type NoteRow, noteRows, type NoteWrite, type PendingNote } from './note-rows.ts';
import { currentVersion, tagKeysOf } from './note-tags.ts';

export type NotePicture = {
  snapshot: NoteSnapshot | null;
  image: Uint8Array<ArrayBuffer> | null;
  thumb: Uint8Array<ArrayBuffer> | null;
  drawing?: readonly PenStroke[];
};

export type NewNote = Pick<NoteWrite, 'videoSrc' | 'timestamp' | 'content' | 'pin' | 'review' | 'source'> &
  Partial<NotePicture> & {
    /** Of a note that may be stored already, though no answer came. */
    id?: string;
    /** A picture that is still being made. */
    later?: Promise<NotePicture | null>;
    /** The row is in the list. */
    onListed?(id: string): void;
  };

type Outcome = { success: true; createdAt: number } | { success: false; error: string };

type SentNote = Omit<NoteWrite, 'snapshot' | 'image' | 'thumb' | 'drawing' | 'source'> & {
  snapshot?: NoteSnapshot;
  image?: Uint8Array<ArrayBuffer>;
  thumb?: Uint8Array<ArrayBuffer>;
  drawing?: PenStroke[];
};

type Needs = {
  save(note: SentNote): Promise<Outcome>;
  /** Reads a video's notes again and answers them. */
  refresh(videoSrc: string): Promise<readonly ListedNote[] | undefined>;
  capture(event: UsageKey, properties: Record<string, unknown>): void;
  now(): number;
  /** Gives picture data an address, and takes it back. */
  addressOf(picture: Uint8Array<ArrayBuffer>): string;
  forget(address: string): void;
  /** What an earlier window couldn't store. */
  recallUnsaved(): readonly UnsavedNote[];
  keepUnsaved(notes: readonly UnsavedNote[]): void;
};

/** A note on its way into a match, for when the window goes away. Its picture is too large to keep. */
export type UnsavedNote = Omit<NoteWrite, 'image' | 'thumb'> & { askedAt: number };

const none: readonly NoteRow[] = [];

/** The notes that were written in this window and may not be stored yet. */
export class NotesStore {
  private pending: readonly PendingNote[] = [];
  /** From an earlier window, of matches that weren't opened since. */
  private left: readonly UnsavedNote[] | undefined;
  private readonly madeHere = new Map<string, MadeHere>();
  private lastKey = 0;
  private readonly listeners = new Set<() => void>();
  private readonly needs: Needs;

  constructor(needs: Needs) {
    this.needs = needs;
  }

  readonly get = () => this.pending;

  readonly subscribe = (listener: () => void) => {
    this.listeners.add(listener);
    return () => {
      this.listeners.delete(listener);
    };
  };

  /** All notes of a video as the lists show them. */
  rowsOf(videoSrc: string, stored: readonly ListedNote[] = []): readonly NoteRow[] {
    const pending = this.pending.filter(({ match }) => match === videoSrc);
    return stored.length || pending.length ? noteRows(stored, pending, this.madeHere) : none;
  }

  /** Lists the note at once, and stores it as soon as its picture is there. Answers whether that worked. */
  async add({ id = crypto.randomUUID(), later, onListed, ...note }: NewNote): Promise<boolean> {
    const { snapshot = null, image = null, thumb = null, content, ...rest } = note;
    const write: NoteWrite = { ...rest, id, content: content.trim(), snapshot, image, thumb };
    const key = this.list(write, { askedAt: this.needs.now(), ...(later && { awaitingPicture: true }) });
    onListed?.(key);
    if (later) {
      const picture = await later.catch(() => null);
      this.change(key, (waiting) => {
        const { snapshot: moment, drawing: strokes } = waiting.write;
        const complete = {
          ...waiting.write,
          ...picture,
          // Without its picture the moment stays, and with it what was drawn.
          snapshot: picture?.snapshot ?? moment,
          drawing: strokes ?? picture?.drawing,
        };
        return { write: complete, awaitingPicture: false, picture: this.previewOf(complete) };
      });
    }
    return this.submit(key);
  }

  async submit(key: string): Promise<boolean> {
    const { save, refresh, capture } = this.needs;
    const write = this.change(key, () => ({ status: 'saving', error: undefined }))?.write;
    if (!write) return false;
    const outcome = await save(sentNote(write)).catch((error: unknown): Outcome => {
      return { success: false, error: messageOf(error) };
    });
    if (!outcome.success) {
      this.change(key, () => ({ status: 'failed', error: outcome.error }));
      return false;
    }
    const { createdAt } = outcome;
    const { videoSrc } = write;
    const picture = this.pending.find((note) => note.key === key)?.picture;
    this.madeHere.set(noteKey(videoSrc, createdAt), { key, picture });
    this.change(key, () => ({ status: 'saved', createdAt }));
    capture('NOTE_CREATED', noteFacts(write));
    const stored = await refresh(videoSrc).catch(() => undefined);
    if (stored?.some((note) => note.createdAt === createdAt)) this.drop(key);
    return true;
  }

  /** Tries again what an earlier window couldn't store, or went away over. */
  recall(videoSrc: string) {
    const left = this.notesLeft();
    this.left = left.filter((note) => note.videoSrc !== videoSrc);
    for (const { askedAt, ...note } of left) {
      if (note.videoSrc === videoSrc) void this.submit(this.list({ ...note, image: null, thumb: null }, { askedAt }));
    }
  }

  retry(key: string) {
    const failed = this.change(key, ({ status }) => (status === 'failed' ? { retried: true } : {}));
    return failed?.status === 'failed' ? this.submit(key) : Promise.resolve(false);
  }

  /** Takes back a note that couldn't be stored. */
  giveUp(key: string) {
    const failed = this.pending.find((note) => note.key === key && note.status === 'failed');
    if (!failed) return;
    this.drop(key);
    if (failed.picture) this.needs.forget(failed.picture);
  }

  /** Takes a row out that isn't stored, or whose note is gone. */
  remove({ id, videoSrc, createdAt, preview }: NoteRow) {
    this.drop(id);
    this.madeHere.delete(noteKey(videoSrc, createdAt));
    if (preview) this.needs.forget(preview);
  }

  private previewOf({ thumb, image }: NoteWrite) {
    const picture = thumb ?? image;
    return picture ? this.needs.addressOf(picture) : undefined;
  }

  private drop(key: string) {
    this.set(this.pending.filter((note) => note.key !== key));
  }

  private change(key: string, changesOf: (note: PendingNote) => Partial<PendingNote>): PendingNote | undefined {
    const note = this.pending.find((one) => one.key === key);
    if (!note) return undefined;
    const changed = { ...note, ...changesOf(note) };
    this.set(this.pending.map((one) => (one === note ? changed : one)));
    return changed;
  }

  private list(write: NoteWrite, state: Pick<PendingNote, 'askedAt' | 'awaitingPicture'>): string {
    const key = `new-${++this.lastKey}`;
    const picture = this.previewOf(write);
    this.set([...this.pending, { key, match: write.videoSrc, write, status: 'waiting', picture, ...state }]);
    return key;
  }

  private notesLeft() {
    return (this.left ??= this.needs.recallUnsaved());
  }

  private keep() {
    const unsaved = this.pending.filter(({ status }) => status !== 'saved');
    const notes = unsaved.map(({ write: { image: _image, thumb: _thumb, ...note }, askedAt }) => ({
      ...note,
      askedAt,
    }));
    this.needs.keepUnsaved([...this.notesLeft(), ...notes]);
  }

  private set(pending: readonly PendingNote[]) {
    const unsavedIn = (notes: readonly PendingNote[]) =>
      notes.flatMap(({ status, write }) => (status === 'saved' ? [] : write));
    const before = unsavedIn(this.pending);
    const unsaved = unsavedIn(pending);
    this.pending = pending;
    if (unsaved.length !== before.length || unsaved.some((write, i) => write !== before[i])) this.keep();
    for (const listener of this.listeners) listener();
  }
}

/** A drawing lies over a picture, and a thumbnail is made of one. */
function sentNote({ snapshot, image, thumb, drawing, source: _source, ...note }: NoteWrite): SentNote {
  if (!snapshot) return note;
  return {
    ...note,
    snapshot,
    ...(image && { image, ...(thumb && { thumb }) }),
    ...(drawing?.length && { drawing: [...drawing] }),
  };
}

const noteFacts = ({ content, source, snapshot, image, drawing, pin }: NoteWrite) => ({
  has_tags: tagKeysOf({ content, v: currentVersion }).length > 0,
  ...(source && { source }),
  ...(snapshot && { snapshot: snapshot.kind, snapshot_image: image !== null }),
  has_text: content !== '',
  ...(drawing?.length && { drawing: drawing.length }),
  ...(pin && { map_pin: true }),
});
