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
  /** A note couldn't be stored; or it could after all, or isn't wanted any more. */
  onUnsaved(note: NoteWrite, isUnsaved: boolean): void;
};

const none: readonly NoteRow[] = [];

/** The notes that were written in this window and may not be stored yet. */
export class NotesStore {
  private pending: readonly PendingNote[] = [];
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
  async add({ later, onListed, ...note }: NewNote): Promise<boolean> {
    const { snapshot = null, image = null, thumb = null, content, ...rest } = note;
    const key = `new-${++this.lastKey}`;
    const write: NoteWrite = { ...rest, content: content.trim(), snapshot, image, thumb };
    const pending: PendingNote = {
      key,
      match: note.videoSrc,
      write,
      status: 'waiting',
      picture: this.previewOf(write),
      askedAt: this.needs.now(),
    };
    if (later) pending.awaitingPicture = true;
    this.set([...this.pending, pending]);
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
      this.needs.onUnsaved(write, true);
      return false;
    }
    this.needs.onUnsaved(write, false);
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
    const failed = this.pending.find((note) => note.key === key && note.status === 'failed');
    if (failed) this.needs.onUnsaved(failed.write, false);
    this.set(this.pending.filter((note) => note.key !== key));
  }

  private change(key: string, changesOf: (note: PendingNote) => Partial<PendingNote>): PendingNote | undefined {
    const note = this.pending.find((one) => one.key === key);
    if (!note) return undefined;
    const changed = { ...note, ...changesOf(note) };
    this.set(this.pending.map((one) => (one === note ? changed : one)));
    return changed;
  }

  private set(pending: readonly PendingNote[]) {
    this.pending = pending;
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
