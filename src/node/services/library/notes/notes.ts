/*
 * Reads and changes the notes kept in a match's sidecar, along with their picture files. All
 * changes end in change, which stores new pictures first, then rewrites the sidecar under a lock,
 * and takes the new pictures back if that fails. Changes to one note or reply pass through
 * changeNote, which finds the note by its reference. Pictures that a change leaves without a note
 * are removed only after the sidecar is written, so a failure never leaves a note without its
 * files.
 */
import { randomUUID } from 'node:crypto';
import { readFile } from 'node:fs/promises';
import { sidecarPathOf, videoPathOf } from '../../../../shared/media-paths.ts';
import type { ListedNote, Note, NoteReply, NoteSnapshot, PenStroke } from '../../../../shared/records/note.ts';
import type { Sidecar } from '../../../../shared/records/sidecar.ts';
import type { AppLog } from '../../logging/app-log.ts';
import { retryWhileBusy } from '../../storage/files/busy-file.ts';
import { isThere } from '../../storage/files/is-there.ts';
import { updateJsonLocked } from '../../storage/files/update-json.ts';
import type { EventDataLoader } from '../sidecar/event-data-loader.ts';
import { listedNotesOf } from './listed-notes.ts';
import { notePicturesFolder, pictureNamesOf, removePictures, withPictures } from './note-pictures.ts';
import { validateNotePin } from './note-pin.ts';
import { type CalloutsOf, withPlaces } from './note-places.ts';

type Needs = {
  /** Whether the app keeps its matches there. */
  isOurs(videoPath: string): boolean;
  eventData: EventDataLoader;
  calloutsOf: CalloutsOf;
  onChanged(): void;
  /**
   * Milliseconds, compared with and stored as the times of notes.
   */
  now(): number;
  log: AppLog;
};

export type NewNote = {
  /** A note that is sent again, since no answer came, is stored once. */
  id?: string;
  videoSrc: string;
  /** Seconds into the video. */
  timestamp: number;
  content: string;
  snapshot?: NoteSnapshot;
  /**
   * Stored only together with a snapshot, and the thumb only together with an image.
   */
  image?: Uint8Array;
  thumb?: Uint8Array;
  drawing?: PenStroke[];
  /**
   * Unchecked until save validates it.
   */
  pin?: unknown;
  review?: Note['review'];
};

/** Old notes have no id: the time they were written stands for it. */
export type NoteRef = { videoSrc: string; createdAt: number; id?: string };

/**
 * Expected failures come back as a message to show instead of being thrown.
 */
export type NoteOutcome<Answer = unknown> = ({ success: true } & Answer) | { success: false; error: string };

/** A package or the team service would refuse a larger one. */
const maxSnapshotLength = 65_536;

/** The review notes in the matches' sidecars. */
export class Notes {
  private readonly needs: Needs;

  constructor(needs: Needs) {
    this.needs = needs;
  }

  /**
   * Gives an empty list for a match that is not ours or is gone, but throws if its file can't be
   * loaded.
   */
  async getOnce(videoSrc: string): Promise<ListedNote[]> {
    const path = this.sidecarOf(videoSrc);
    if (!path || !(await isThere(path))) return [];
    const text = await retryWhileBusy(() => readFile(path, 'utf8'));
    const loaded = this.needs.eventData.loadEventData(path, text);
    // An empty list would look as if they were lost.
    if (!loaded) throw new Error(`${path} is damaged.`);
    return listedNotesOf(videoPathOf(videoSrc), loaded.eventData, this.needs.calloutsOf);
  }

  /** Stores all of the note or nothing. */
  async save({
    id = randomUUID(),
    videoSrc,
    timestamp,
    content,
    ...extras
  }: NewNote): Promise<NoteOutcome<{ createdAt: number }>> {
    const { image, thumb, drawing, pin, review } = extras;
    // Checked before anything is written, so a refused pin leaves no picture behind.
    if (pin !== undefined && !validateNotePin(pin))
      return failed("This drawing can't be pinned. Draw less, then try again.");
    const pictures: Record<string, Uint8Array> = {};
    // Place names are dropped before withPlaces runs, as it would keep a place that is already
    // there.
    let snapshot = extras.snapshot && withPlaces(withoutAdditions(extras.snapshot), this.needs.calloutsOf);
    if (snapshot && image) {
      // Names made from the note's id are the same when the note is sent again, so withPictures
      // recognises files that are already stored.
      snapshot = { ...snapshot, image: `${id}.webp`, ...(thumb && { thumb: `${id}.thumb.webp` }) };
      pictures[`${id}.webp`] = image;
      if (thumb) pictures[`${id}.thumb.webp`] = thumb;
    }
    // Counts the characters of the snapshot's JSON. The pictures are separate files, so only their
    // names count.
    if (JSON.stringify(snapshot ?? '').length > maxSnapshotLength) return failed('This moment is too large to keep.');

    let createdAt = 0;
    // createdAt is set inside the callback, because only there are the stored notes known and
    // locked against other changes.
    const outcome = await this.change(videoSrc, pictures, (notes) => {
      const stored = notes.find((note) => note.id === id);
      createdAt = stored?.createdAt ?? this.needs.now();
      // Returning the list as it is counts as success, so the sender gets the stored note's
      // createdAt.
      if (stored) return notes;
      // It tells notes apart.
      while (notes.some((note) => note.createdAt === createdAt)) createdAt++;
      return [
        ...notes,
        {
          v: 2,
          id,
          videoSrc,
          timestamp,
          content: content.trim(),
          createdAt,
          updatedAt: createdAt,
          ...(snapshot && { snapshot }),
          ...(snapshot && drawing?.length && { drawing }),
          ...(pin !== undefined && { pin }),
          ...(review && { review }),
        },
      ];
    });
    return outcome.success ? { success: true, createdAt } : outcome;
  }

  /** Adds the view of a thrower to a lineup. `bake` names the 3D map that it was drawn with. */
  async saveEyes(ref: NoteRef, { image, aim, bake }: { image: Uint8Array; aim?: Uint8Array; bake?: string }) {
    // A fresh name each time keeps the former pictures intact until the sidecar points to the new
    // ones.
    const name = randomUUID();
    const eyesPicture = `${name}.webp`;
    const aimPicture = `${name}-aim.webp`;
    const pictures = { [eyesPicture]: image, ...(aim && { [aimPicture]: aim }) };
    let replaced: string[] = [];
    const outcome = await this.changeNote(
      ref,
      (note) => {
        if (note.snapshot?.kind !== 'utility') return null;
        // Takes the former eyes, aim and bake out of the snapshot. Otherwise an old aim picture
        // would stay when the new view comes without one.
        const { eyes, aim: formerAim, eyesBake: _former, ...snapshot } = note.snapshot;
        // The note keeps its image and thumb, so they are blanked here and only the eyes and aim
        // names are collected for removal.
        replaced = pictureNamesOf({ ...snapshot, image: undefined, thumb: undefined, eyes, aim: formerAim });
        return {
          ...note,
          snapshot: {
            ...snapshot,
            eyes: eyesPicture,
            ...(aim && { aim: aimPicture }),
            ...(bake !== undefined && { eyesBake: bake }),
          },
        };
      },
      pictures,
    );
    if (outcome.success) await this.removePicturesOf(ref, replaced);
    return outcome;
  }

  update(ref: NoteRef, { content, drawing }: { content: string; drawing?: PenStroke[] }) {
    return this.changeNote(ref, ({ drawing: former, ...note }) => {
      // A missing drawing keeps the former one and an empty one removes it. Without a snapshot, a
      // new drawing is ignored.
      const nextDrawing = note.snapshot && drawing ? drawing : former;
      return {
        ...note,
        content: content.trim(),
        updatedAt: this.timeAfter(note),
        ...(nextDrawing?.length && { drawing: nextDrawing }),
      };
    });
  }

  /** Its record stays, so that no merge brings it back. */
  async delete(ref: NoteRef) {
    // Filled inside the callback from the note as stored, since a reference doesn't tell its
    // pictures.
    let pictures: string[] = [];
    const outcome = await this.changeNote(ref, (note) => {
      pictures = pictureNamesOf(note.snapshot);
      const deletedAt = this.timeAfter(note);
      return { ...note, deletedAt, updatedAt: deletedAt };
    });
    // Only after the deletion is written: had it failed, the note would still need its pictures.
    if (outcome.success) await this.removePicturesOf(ref, pictures);
    return outcome;
  }

  /** A reply has its own times: the note's tell of its text alone, or a merge would take an old text for a new one. */
  addReply(ref: NoteRef, content: string, id: string = randomUUID()) {
    return this.changeNote(ref, (note) => {
      // Sent again, since no answer came, it is stored once.
      if (note.replies?.some((reply) => reply.id === id)) return note;
      const createdAt = this.needs.now();
      const reply: NoteReply = { id, content: content.trim(), createdAt, updatedAt: createdAt };
      return { ...note, replies: [...(note.replies ?? []), reply] };
    });
  }

  updateReply(ref: NoteRef, replyId: string, content: string) {
    return this.changeReply(ref, replyId, (updatedAt) => ({ content: content.trim(), updatedAt }));
  }

  deleteReply(ref: NoteRef, replyId: string) {
    return this.changeReply(ref, replyId, (deletedAt) => ({ deletedAt, updatedAt: deletedAt }));
  }

  /** The newest version wins a merge, also where the clock was set back. */
  private timeAfter({ createdAt, updatedAt = createdAt }: Pick<Note, 'createdAt' | 'updatedAt'>) {
    // With an updatedAt of 1000 and a clock set back to 400 this gives 1001; with a clock at 5000
    // it gives 5000.
    return Math.max(this.needs.now(), updatedAt + 1);
  }

  private changeReply(ref: NoteRef, replyId: string, changesAt: (now: number) => Partial<NoteReply>) {
    return this.changeNote(ref, (note) => {
      // Deleted replies are skipped. Without any match the index is -1, which finds no reply, so
      // null is returned before with() could throw on it.
      const index = note.replies?.findIndex(({ id, deletedAt }) => id === replyId && !deletedAt) ?? -1;
      const reply = note.replies?.[index];
      if (!note.replies || !reply) return null;
      // The time follows the reply's own updatedAt, and the note's stays untouched.
      return { ...note, replies: note.replies.with(index, { ...reply, ...changesAt(this.timeAfter(reply)) }) };
    });
  }

  /**
   * `change` returns null to refuse, which leaves the sidecar as it is and ends in the answer that
   * the note is gone.
   */
  private changeNote(ref: NoteRef, change: (note: Note) => Note | null, pictures: Record<string, Uint8Array> = {}) {
    // createdAt must be equal, and the ids too if both sides have one. A stored note without an id
    // thus still matches a reference whose id was made up for the list.
    const isMeant = ({ id, createdAt, deletedAt }: Note) =>
      createdAt === ref.createdAt && !deletedAt && (!ref.id || !id || id === ref.id);
    return this.change(ref.videoSrc, pictures, (notes) => {
      const index = notes.findIndex(isMeant);
      const changed = notes[index] && change(notes[index]);
      return changed ? notes.with(index, changed) : null;
    });
  }

  private async change(
    videoSrc: string,
    pictures: Record<string, Uint8Array>,
    change: (notes: Note[]) => Note[] | null,
  ): Promise<NoteOutcome> {
    const path = this.sidecarOf(videoSrc);
    // Checked before withPictures, which would otherwise write pictures for a match that isn't
    // there.
    if (!path || !(await isThere(path))) return failed('This match is not in the library any more.');
    try {
      // The sidecar is written while withPictures waits, so its outcome decides whether the new
      // pictures stay.
      const isWritten = await withPictures(notePicturesFolder(path), pictures, () =>
        updateJsonLocked<Sidecar>(path, (sidecar) => {
          // A sidecar without notes starts with an empty list, so the first note needs no special
          // case.
          const notes = sidecar && change(sidecar.notes ?? []);
          return notes && { ...sidecar, notes };
        }),
      );
      if (!isWritten) return failed('This note is gone.');
      // Told only after a successful write, so a refused or failed change causes no refresh.
      this.needs.onChanged();
      return { success: true };
    } catch (error) {
      this.needs.log.error(`Could not change the notes in ${path}:`, error);
      // The JSON couldn't be parsed, so advice about a full disk would mislead.
      if (error instanceof SyntaxError) return failed("This match's file is damaged, so its notes can't be changed.");
      return failed("Tolvanex couldn't write this match's notes. Check that the disk isn't full.");
    }
  }

  private async removePicturesOf({ videoSrc }: NoteRef, names: readonly string[]) {
    await removePictures(notePicturesFolder(sidecarPathOf(videoPathOf(videoSrc))), names);
  }

  /**
   * Undefined for a video outside the app's folders, which keeps callers from reading or writing
   * there.
   */
  private sidecarOf(videoSrc: string): string | undefined {
    const videoPath = videoPathOf(videoSrc);
    return this.needs.isOurs(videoPath) ? sidecarPathOf(videoPath) : undefined;
  }
}

/**
 * The literal false lets TypeScript tell a failure from a success by this field.
 */
const failed = (error: string) => ({ success: false as const, error });

/** What only the main process writes into a snapshot. */
function withoutAdditions(snapshot: NoteSnapshot): NoteSnapshot {
  // Picture names decide which files get shown and removed, so they must come from save and
  // saveEyes and not from the caller.
  const own = ['image', 'thumb', 'eyes', 'aim', 'eyesBake', 'place', 'throwFrom'];
  return Object.fromEntries(Object.entries(snapshot).filter(([key]) => !own.includes(key))) as NoteSnapshot;
}
