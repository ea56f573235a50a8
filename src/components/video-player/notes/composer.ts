import type { PenStroke } from '../../../shared/records/note.ts';
import { PenModel } from '../pen/pen.ts';
import type { NoteRow } from './note-rows.ts';
import type { NotePicture } from './notes-store.ts';
import type { KeptDraft } from './unfinished.ts';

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
export type Draft = Composition & { drawing: readonly PenStroke[] };

type Needs = {
  videoSrc: string;
  now(): number;
  /** What was left when the app was closed. */
  kept?: readonly KeptDraft[];
  /** What would be lost if the app were closed now. Also after the page has gone: a change may be stored only then. */
  keep?(unfinished: readonly KeptDraft[]): void;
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

/** What isn't finished of each video's notes, with its pictures as long as the window is open. */
const drafts = new Map<string, readonly Draft[]>();
const none: readonly Draft[] = [];

/** A draft is known by its moment, and a change by its note. */
type Subject = Pick<Composition, 'at' | 'note'>;
const isSame = (a: Subject, b: Subject) => a.at === b.at && a.note?.createdAt === b.note?.createdAt;

const isWorthKeeping = ({ note, text, touched }: Composition) =>
  touched || (note ? text.trim() !== note.content.trim() : text.trim() !== '');

function keptOf({ at, text, prompt, note, picture, drawing }: Draft): KeptDraft {
  return { at, text, prompt, note, drawing, ...(picture.status === 'ready' && { snapshot: picture.snapshot }) };
}

function draftOf({ snapshot, drawing, ...words }: KeptDraft): Draft {
  const picture: PictureDraft = snapshot
    ? { status: 'ready', snapshot, image: null, thumb: null, drawing: [...drawing] }
    : noPicture;
  return { ...words, picture, drawing, touched: drawing.length > 0 };
}

/** Writes one note at a time for one video; what isn't saved stays as a draft. */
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
    if (kept && !drafts.has(videoSrc)) drafts.set(videoSrc, kept.map(draftOf));
    this.pen.local.subscribe(() => {
      if (this.current && !this.isAdopting) this.set({ ...this.current, touched: true });
    });
  }

  readonly get = () => this.current;

  /** The page changes while a note is written. */
  setPage(page: Page) {
    this.page = page;
  }

  readonly getDrafts = () => (this.current ? none : this.drafts);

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
    const unchanged = { at: note.timestamp, text: note.content, note, picture: noPicture, touched: false };
    const draft = this.drafts.find((one) => isSame(one, unchanged));
    if (draft) this.open({ ...draft, note }, draft.drawing);
    else this.open(unchanged, note.drawing ?? []);
  }

  resume(draft: Draft) {
    if (!draft.note) this.page.pause();
    this.open(draft, draft.drawing);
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

  /** Keeps what has been written as a draft. */
  close() {
    this.drafts = this.draftsWithCurrent();
    this.set(undefined);
  }

  /** It is stored, or on its way. What the user has begun since stays. */
  finish(done: Composition) {
    const { current } = this;
    if (!current || !isSame(current, done) || current.text === done.text) this.discard(done);
  }

  discard(draft: Subject) {
    if (this.current && isSame(this.current, draft)) this.current = undefined;
    this.drafts = this.drafts.filter((one) => !isSame(one, draft));
    this.tell();
  }

  private get drafts() {
    return drafts.get(this.needs.videoSrc) ?? none;
  }

  private set drafts(next) {
    drafts.set(this.needs.videoSrc, next);
  }

  private draftsWithCurrent(): readonly Draft[] {
    const { current } = this;
    if (!current) return this.drafts;
    const others = this.drafts.filter((one) => !isSame(one, current));
    return isWorthKeeping(current) ? [...others, { ...current, drawing: this.getDrawing() }] : others;
  }

  private async begin({ at: asked, prompt }: Opening) {
    const { now } = this.needs;
    const draft = this.drafts.findLast(
      ({ at, note }) => !note && (asked === undefined || Math.abs(asked - at) <= resumeSeconds),
    );
    if (draft) {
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
  }

  private open(composition: Composition, drawing: readonly PenStroke[]) {
    this.drafts = this.draftsWithCurrent();
    this.current = composition;
    this.draw(drawing);
    this.tell();
    const { picture } = composition;
    if (picture.status !== 'loading') return;
    void picture.later.then((ready) => this.current?.picture === picture && this.showPicture(ready));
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
    this.needs.keep?.(this.draftsWithCurrent().map(keptOf));
    for (const listener of this.listeners) listener();
  }
}
