import type { DrawSpace, Pen } from '../view/player-bridge.ts';
import type { Point } from './polyline.ts';
import { LocalStrokes, type StrokeBook } from './stroke-book.ts';

export type PenTool = 'pen' | 'arrow' | 'line' | 'eraser';

export const penColors = [
  { value: '#ffffff', name: 'White' },
  { value: '#ffd84d', name: 'Yellow' },
  { value: '#ff6b6b', name: 'Red' },
  { value: '#5fe08a', name: 'Green' },
  { value: '#c792ff', name: 'Violet' },
] as const;

/** A clicked spot of what is drawn on, and where that was in the window. */
export type PickedSpot = Point & { clientX: number; clientY: number };

export type PenState = {
  isOn: boolean;
  tool: PenTool;
  color: string;
  space: DrawSpace;
  /** The next click picks a spot in place of drawing. */
  pick?: (spot: PickedSpot) => void;
};

/** A pen and what it has drawn. Without a live room its strokes are `local`. */
export class PenModel implements Pen {
  readonly local = new LocalStrokes();
  private room: StrokeBook | undefined;
  private state: PenState = { isOn: false, tool: 'pen', color: penColors[1].value, space: 'picture' };
  private stopFollowing: () => void;
  private readonly listeners = new Set<() => void>();

  constructor(state: Partial<PenState> = {}) {
    this.state = { ...this.state, ...state };
    this.stopFollowing = this.local.subscribe(this.tell);
  }

  get book(): StrokeBook {
    return this.room ?? this.local;
  }

  /** Draws in a live room from now on, or in this window again. */
  setRoom(room: StrokeBook | undefined) {
    this.stopFollowing();
    this.room = room;
    this.stopFollowing = this.book.subscribe(this.tell);
    this.tell();
  }

  readonly getState = () => this.state;

  readonly subscribe = (listener: () => void) => {
    this.listeners.add(listener);
    return () => {
      this.listeners.delete(listener);
    };
  };

  readonly change = (changes: Partial<PenState>) => {
    this.state = { ...this.state, ...changes };
    // A spot is only picked with the pen in hand.
    if (!this.state.isOn) this.state.pick = undefined;
    this.tell();
  };

  readonly getStrokes = () => this.book.shown(this.state.space);
  readonly clear = () => this.book.clear(this.state.space);
  readonly undo = () => this.book.undo(this.state.space);
  readonly canUndo = () => this.book.canUndo(this.state.space);
  readonly isOn = () => this.state.isOn;
  readonly setOn = (isOn: boolean) => this.change({ isOn });
  readonly coordSpace = () => this.state.space;

  private readonly tell = () => {
    for (const listener of this.listeners) listener();
  };
}
