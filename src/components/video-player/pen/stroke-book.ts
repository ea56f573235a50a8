import type { PenStroke } from '../../../shared/records/note.ts';
import type { DrawSpace } from '../view/player-bridge.ts';
import type { Point } from './polyline.ts';

/** When a stroke was drawn, on the page's clock in ms. */
export type StrokeTime = { startMs: number; endMs: number };

export type ShownStroke = PenStroke & {
  /** Only on strokes that the user may erase. */
  key?: string;
};

/**
 * Where strokes go and where they come from: this window alone, or a live room that everybody in it draws on. Points
 * are fractions of what is drawn on.
 */
export type StrokeBook = {
  shown(space: DrawSpace): readonly ShownStroke[];
  /** When each shown stroke was drawn, where that is known. */
  times?(space: DrawSpace): readonly StrokeTime[];
  subscribe(listener: () => void): () => void;
  /** One action of the user, undone as a whole. */
  commit(strokes: readonly PenStroke[], space: DrawSpace, time: StrokeTime): void;
  undo(space: DrawSpace): void;
  canUndo(space: DrawSpace): boolean;
  erase(key: string, space: DrawSpace): void;
  clear(space?: DrawSpace): void;
  /** Others see the pointer, and what isn't finished yet. */
  share?(space: DrawSpace, pointer: Point, unfinished?: PenStroke): void;
  /** What others are drawing. */
  unfinished?(space: DrawSpace): readonly PenStroke[];
};

type Action = { key: string; space: DrawSpace; time: StrokeTime; strokes: readonly PenStroke[] };

/** As many as a note may keep. */
const maxStrokes = 64;

/** Strokes that stay in this window. */
export class LocalStrokes implements StrokeBook {
  private actions: readonly Action[] = [];
  /** What was there before each action in a space: an undo brings back what was erased, too. */
  private readonly past = new Map<DrawSpace, (readonly Action[])[]>();
  private made = 0;
  private readonly listeners = new Set<() => void>();
  private readonly limit: number;

  constructor(limit = maxStrokes) {
    this.limit = limit;
  }

  shown(space: DrawSpace): ShownStroke[] {
    return this.in(space).flatMap(({ key, strokes }) => strokes.map((stroke) => ({ ...stroke, key })));
  }

  times(space: DrawSpace): StrokeTime[] {
    return this.in(space).flatMap(({ time, strokes }) => strokes.map(() => time));
  }

  readonly subscribe = (listener: () => void) => {
    this.listeners.add(listener);
    return () => {
      this.listeners.delete(listener);
    };
  };

  /** More than the limit allows is refused whole: half an arrow says nothing. */
  commit(strokes: readonly PenStroke[], space: DrawSpace, time: StrokeTime) {
    const count = this.in(space).reduce((sum, action) => sum + action.strokes.length, 0);
    if (strokes.length === 0 || count + strokes.length > this.limit) return;
    this.change(space, [...this.in(space), { key: `l:${this.made++}`, space, time, strokes }]);
  }

  undo(space: DrawSpace) {
    const before = this.past.get(space)?.pop();
    if (before) this.put(space, before);
  }

  canUndo(space: DrawSpace) {
    return Boolean(this.past.get(space)?.length);
  }

  erase(key: string, space: DrawSpace) {
    this.change(
      space,
      this.in(space).filter((action) => action.key !== key),
    );
  }

  clear(space?: DrawSpace) {
    if (space) return this.change(space, []);
    this.past.clear();
    this.set([]);
  }

  /** Puts a drawing in the place of what is there. */
  replace(strokes: readonly PenStroke[], space: DrawSpace) {
    const time = { startMs: 0, endMs: 0 };
    const actions = strokes.map((stroke) => ({ key: `l:${this.made++}`, space, time, strokes: [stroke] }));
    this.past.set(
      space,
      actions.map((_, i) => actions.slice(0, i)),
    );
    this.put(space, actions);
  }

  private change(space: DrawSpace, next: readonly Action[]) {
    const before = this.in(space);
    if (before.length === next.length) return;
    this.past.set(space, [...(this.past.get(space) ?? []), before]);
    this.put(space, next);
  }

  private put(space: DrawSpace, actions: readonly Action[]) {
    this.set([...this.actions.filter((action) => action.space !== space), ...actions]);
  }

  private in(space: DrawSpace) {
    return this.actions.filter((action) => action.space === space);
  }

  private set(actions: readonly Action[]) {
    if (actions.length === 0 && this.actions.length === 0) return;
    this.actions = actions;
    for (const listener of this.listeners) listener();
  }
}
