import type { PenStroke } from '../../../shared/records/note.ts';
import { PenModel } from '../pen/pen.ts';
import type { KeptDraft } from './kept-drafts.ts';
import type { NoteRow } from './note-rows.ts';
import type { NotePicture } from './notes-store.ts';

/** A picture on its way. It always comes with its moment, even if it couldn't be taken. */
export type Taking = {
  /** The screen may change from now on. */
  taken: Promise<void>;
  picture: Promise<NotePicture>;
  /** What is drawn on the page by now, in its place on the picture. */
  drawn(): readonly PenStroke[];
};

export type PictureDraft =
  | { status: 'none' }
  | { status: 'loading'; later: Promise<NotePicture> }
  | ({ status: 'ready' } & NotePicture);

/** A note that is being written. */
export type Composition = {
  /** Seconds into the video. */
  at: number;
  text: string;
  /** A question to answer, in place of the usual hint. */
  prompt?: string;
  /** The note that is being changed. */
  note?: NoteRow;
  picture: PictureDraft;
  /** The user has drawn on the picture here: what is drawn on the page doesn't count any more. */
  touched: boolean;
};

type Opening = { at?: number; prompt?: string };
type Draft = Composition & { drawing: readonly PenStroke[] };

type Needs = {
  videoSrc: string;
  now(): number;
  /** What was left when the app was closed. */
  kept?: KeptDraft;
};

/** The page that is written about. */
type Page = {
  /** Of what is on screen; nothing where there is none to take. */
  takePicture(at: number): Taking | null;
  pause(): void;
};

/** A draft is meant when the user comes back to about its moment. */
const resumeSeconds = 2;
/** The screen shows another moment when it is further away. */
const onScreenSeconds = 0.3;
/** Whoever wants to write doesn't wait for a picture longer than that. */
const longestWaitMs = 250;

const noPicture: PictureDraft = { status: 'none' };
const tenth = (seconds: number) => Math.round(seconds * 10) / 10;

/** What each video's user hasn't finished, with its picture as long as the window is open. */
const drafts = new Map<string, Draft>();
/** Videos whose kept drafts have come back. */
const recalled = new Set<string>();

function draftOf({ snapshot, drawing, ...words }: KeptDraft): Draft {
  const picture: PictureDraft = snapshot
    ? { status: 'ready', snapshot, image: null, thumb: null, drawing: [...drawing] }
    : noPicture;
  return { ...words, picture, drawing, touched: drawing.length > 0 };
}

/** Writes one note at a time for one video; what isn't saved stays as the video's draft. */
export class Composer {
  /** Draws on the note's picture. */
  readonly pen = new PenModel({ isOn: true });
  private current: Composition | undefined;
  private page: Page = { takePicture: () => null, pause() {} };
  /** Of the picture that was taken last. */
  private onPage: { at: number; drawn: Taking['drawn'] } | undefined;
  private isOpening = false;
  private isAdopting = false;
  private readonly listeners = new Set<() => void>();
  private readonly needs: Needs;

  constructor(needs: Needs) {
    this.needs = needs;
    const { videoSrc, kept } = needs;
    if (kept && !recalled.has(videoSrc)) drafts.set(videoSrc, draftOf(kept));
    recalled.add(videoSrc);
    this.pen.local.subscribe(() => {
      if (this.current && !this.isAdopting) this.set({ ...this.current, touched: true });
    });
  }

  readonly get = () => this.current;

  /** The page changes while a note is written. */
  setPage(page: Page) {
    this.page = page;
  }

  readonly getDraft = () => (this.current ? undefined : drafts.get(this.needs.videoSrc));

  readonly subscribe = (listener: () => void) => {
    this.listeners.add(listener);
    return () => {
      this.listeners.delete(listener);
    };
  };

  /** For a new note, or to go on with the last one. The match waits: its moment stays on screen. */
  openNew(opening: Opening = {}) {
    if (this.isOpening || (this.current && !this.current.note)) return;
    this.page.pause();
    void this.begin(opening);
  }

  edit(note: NoteRow) {
    this.close();
    this.open({ at: note.timestamp, text: note.content, note, picture: noPicture, touched: false }, note.drawing ?? []);
  }

  write(text: string) {
    if (this.current) this.set({ ...this.current, text });
  }

  /** Takes what is drawn on the page while that shows the note's moment, until the user draws here. */
  adopt() {
    const { current, onPage } = this;
    if (!current || onPage?.at !== current.at || current.note || current.touched || current.picture.status === 'none')
      return;
    if (Math.abs(current.at - this.needs.now()) <= onScreenSeconds) this.draw(onPage.drawn());
  }

  getDrawing = (): PenStroke[] => this.pen.getStrokes().map(({ color, points }) => ({ color, points: [...points] }));

  /** What would be lost if the app were closed now; null where nothing has changed that. */
  getUnsaved(): KeptDraft | null | undefined {
    const { current } = this;
    if (current && (current.note || !current.text.trim())) return null;
    const draft = current ?? drafts.get(this.needs.videoSrc);
    if (!draft) return undefined;
    const { at, text, prompt, picture } = draft;
    const drawing = current ? this.getDrawing() : drafts.get(this.needs.videoSrc)!.drawing;
    return { at, text, prompt, drawing, ...(picture.status === 'ready' && { snapshot: picture.snapshot }) };
  }

  /** Keeps a new note as the draft. */
  close() {
    const { current } = this;
    if (current && !current.note) {
      if (current.text.trim() || current.touched) {
        drafts.set(this.needs.videoSrc, { ...current, drawing: this.getDrawing() });
      } else this.dropDraftOf(current);
    }
    this.set(undefined);
  }

  /** It is stored, or on its way. */
  finish() {
    if (this.current) this.dropDraftOf(this.current);
    this.set(undefined);
  }

  discardDraft() {
    drafts.delete(this.needs.videoSrc);
    this.tell();
  }

  /** A note of another moment leaves the draft alone. */
  private dropDraftOf({ at, note }: Composition) {
    if (!note && drafts.get(this.needs.videoSrc)?.at === at) drafts.delete(this.needs.videoSrc);
  }

  private async begin({ at: asked, prompt }: Opening) {
    const { videoSrc, now } = this.needs;
    const draft = drafts.get(videoSrc);
    if (draft && (asked === undefined || Math.abs(asked - draft.at) <= resumeSeconds)) {
      this.open(draft, draft.drawing);
      return;
    }
    const at = asked ?? now();
    const taking = Math.abs(at - now()) <= onScreenSeconds ? this.page.takePicture(tenth(at)) : null;
    if (taking) {
      this.onPage = { at, drawn: taking.drawn };
      this.isOpening = true;
      await Promise.race([taking.taken, new Promise((resolve) => setTimeout(resolve, longestWaitMs))]);
      this.isOpening = false;
    }
    const picture: PictureDraft = taking ? { status: 'loading', later: taking.picture } : noPicture;
    this.open({ at, text: '', prompt, picture, touched: false }, []);
    const ready = await taking?.picture;
    if (ready && this.current?.picture === picture) this.showPicture(ready);
  }

  private open(composition: Composition, drawing: readonly PenStroke[]) {
    this.current = composition;
    this.draw(drawing);
    this.tell();
  }

  private showPicture(picture: NotePicture) {
    const { current } = this;
    if (!current) return;
    this.set({ ...current, picture: { status: 'ready', ...picture } });
    if (picture.drawing && !current.touched) this.draw(picture.drawing);
  }

  private draw(drawing: readonly PenStroke[]) {
    this.isAdopting = true;
    this.pen.local.replace(drawing, 'picture');
    this.isAdopting = false;
  }

  private set(next: Composition | undefined) {
    this.current = next;
    this.tell();
  }

  private tell() {
    for (const listener of this.listeners) listener();
  }
}
