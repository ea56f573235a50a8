import type { NotePin } from '../../../../shared/records/note.ts';
import type { PenModel, PickedSpot } from '../../pen/pen.ts';
import { notePinOf } from './note-pin.ts';

/** Where a comment is about to stand. */
export type PinSpot = PickedSpot & { seconds: number; tick: number };

export type PinState = {
  isPlacing: boolean;
  isSaving: boolean;
  spot?: PinSpot;
  /** The last try to save it. */
  hasFailed?: boolean;
};

type Comment = { id: string; content: string; pin: NotePin; timestamp: number };

type Page = {
  now(): number;
  /** Undefined where the video shows no tick of the match. */
  tickAt(seconds: number): number | undefined;
  pause(): void;
  save(comment: Comment): Promise<boolean>;
  nextFrame(): Promise<unknown>;
};

/** Puts a comment on a spot of the map, together with what the pen has drawn there. */
export class PinComment {
  private state: PinState = { isPlacing: false, isSaving: false };
  private page: Page | undefined;
  /** May be stored, though no answer came: sent again unchanged, it is the same comment. */
  private failed: Comment | undefined;
  private readonly listeners = new Set<() => void>();
  private readonly pen: PenModel;

  constructor(pen: PenModel) {
    this.pen = pen;
  }

  readonly get = () => this.state;

  readonly subscribe = (listener: () => void) => {
    this.listeners.add(listener);
    return () => {
      this.listeners.delete(listener);
    };
  };

  setPage(page: Page) {
    this.page = page;
  }

  readonly toggle = () => (this.state.isPlacing ? this.stop() : this.start());

  readonly stop = () => {
    if (!this.state.isPlacing) return;
    this.change({ isPlacing: false, spot: undefined, hasFailed: false });
    this.pen.change({ pick: undefined });
  };

  readonly cancel = () => this.change({ spot: undefined, hasFailed: false });

  async submit(text: string) {
    const { page, pen, state } = this;
    const { spot, isSaving } = state;
    if (!page || !spot || isSaving) return;
    const times = pen.book.times?.('board') ?? [];
    const pin = notePinOf(spot, spot.tick, { strokes: pen.book.shown('board'), times });
    this.change({ spot: undefined, isSaving: true });
    // Its picture must not show the comment being written.
    await page.nextFrame();
    await page.nextFrame();
    const comment = this.commentOf({ content: text.trim(), pin, timestamp: spot.seconds });
    const isSaved = await page.save(comment).catch(() => false);
    this.failed = isSaved ? undefined : comment;
    this.change({ isSaving: false, hasFailed: false });
    if (isSaved) {
      pen.book.clear('board');
      this.stop();
    } else if (this.state.isPlacing) this.change({ spot, hasFailed: true });
  }

  private commentOf(words: Omit<Comment, 'id'>): Comment {
    const { failed } = this;
    const comment = { id: crypto.randomUUID(), ...words };
    return failed && JSON.stringify({ ...comment, id: failed.id }) === JSON.stringify(failed) ? failed : comment;
  }

  private start() {
    this.change({ isPlacing: true });
    this.pen.change({ pick: (spot) => this.place(spot) });
  }

  private place(picked: PickedSpot) {
    const { page } = this;
    if (!page || this.state.isSaving) return;
    const seconds = page.now();
    const tick = page.tickAt(seconds);
    if (tick === undefined) return;
    page.pause();
    this.change({ spot: { ...picked, seconds, tick } });
  }

  private change(changes: Partial<PinState>) {
    this.state = { ...this.state, ...changes };
    for (const listener of this.listeners) listener();
  }
}
