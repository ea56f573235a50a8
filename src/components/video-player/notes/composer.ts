import type { NoteRow } from './note-rows.ts';

/** A note that is being written. */
export type Composition = {
  /** Seconds into the video. */
  at: number;
  text: string;
  /** A question to answer, in place of the usual hint. */
  prompt?: string;
  /** The note that is being changed. */
  note?: NoteRow;
};

type Opening = { at?: number; prompt?: string };

/** A draft is meant when the user comes back to about its moment. */
const resumeSeconds = 2;

/** What each video's user hasn't finished. It outlives the page, as long as the window is open. */
const drafts = new Map<string, Composition>();

/** Writes one note at a time for one video; what isn't saved stays as the video's draft. */
export class Composer {
  private current: Composition | undefined;
  private readonly listeners = new Set<() => void>();
  private readonly videoSrc: string;
  private readonly now: () => number;

  constructor(videoSrc: string, now: () => number) {
    this.videoSrc = videoSrc;
    this.now = now;
  }

  readonly get = () => this.current;

  readonly getDraft = () => (this.current ? undefined : drafts.get(this.videoSrc));

  readonly subscribe = (listener: () => void) => {
    this.listeners.add(listener);
    return () => {
      this.listeners.delete(listener);
    };
  };

  /** For a new note, or to go on with the last one. */
  openNew({ at, prompt }: Opening = {}) {
    if (this.current && !this.current.note) return;
    const draft = drafts.get(this.videoSrc);
    if (draft && (at === undefined || Math.abs(at - draft.at) <= resumeSeconds)) this.set(draft);
    else this.set({ at: at ?? this.now(), text: '', prompt });
  }

  edit(note: NoteRow) {
    this.close();
    this.set({ at: note.timestamp, text: note.content, note });
  }

  write(text: string) {
    if (this.current) this.set({ ...this.current, text });
  }

  /** Keeps a new note as the draft. */
  close() {
    const { current } = this;
    if (current && !current.note) {
      if (current.text.trim()) drafts.set(this.videoSrc, current);
      else drafts.delete(this.videoSrc);
    }
    this.set(undefined);
  }

  /** It is stored, or on its way. */
  finish() {
    if (!this.current?.note) drafts.delete(this.videoSrc);
    this.set(undefined);
  }

  discardDraft() {
    drafts.delete(this.videoSrc);
    this.tell();
  }

  private set(next: Composition | undefined) {
    this.current = next;
    this.tell();
  }

  private tell() {
    for (const listener of this.listeners) listener();
  }
}
