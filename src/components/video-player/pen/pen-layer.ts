/*
 * Turns pointer events on a canvas into strokes of a pen, and paints what the pen holds. A press
 * builds up a gesture, which goes to `pen.book` when the pointer is lifted; the eraser aims at a
 * stroke by its key and has the book erase it. Points are fractions of the box from `boxOf`, which
 * is read anew each time since it can move. Changes don't paint at once: they wake one animation
 * frame, which draws everything again.
 */
import { type Gesture, moveGesture, strokesOf } from './gesture.ts';
import { type Box, paintStrokes } from './paint-strokes.ts';
import type { PenModel } from './pen.ts';
import { distanceTo, type Point, pointsOf } from './polyline.ts';

/** How near the eraser has to come, in window pixels. */
const eraserPx = 10;

/** One canvas that a pen draws on. It keeps no strokes, only the one in progress. */
export class PenLayer {
  private gesture: Gesture | undefined;
  private isErasing = false;
  /** Under the eraser: it disappears before it is erased. */
  private aimedAt: string | undefined;
  /**
   * The id of the waiting animation frame, or 0 when none is waiting.
   */
  private frame = 0;
  /**
   * Box and canvas size at the last painting, as JSON; empty to force the next one.
   */
  private painted = '';
  private readonly canvas: HTMLCanvasElement;
  private readonly pen: PenModel;
  /** What is drawn on, in window pixels. */
  private readonly boxOf: () => Box;

  constructor(canvas: HTMLCanvasElement, pen: PenModel, boxOf: () => Box) {
    this.canvas = canvas;
    this.pen = pen;
    this.boxOf = boxOf;
  }

  /** Follows pen and pointer until the answer is called. */
  start(): () => void {
    const { canvas, pen } = this;
    const listening = new AbortController();
    const { signal } = listening;
    canvas.addEventListener('pointerdown', (event) => this.down(event), { signal });
    // The focus stays where the user writes.
    canvas.addEventListener('mousedown', (event) => event.preventDefault(), { signal });
    canvas.addEventListener('pointermove', (event) => this.move(event), { signal });
    canvas.addEventListener('pointerup', () => this.up(), { signal });
    canvas.addEventListener('pointercancel', () => this.up(), { signal });
    canvas.addEventListener('pointerleave', () => this.aim(undefined), { signal });
    canvas.addEventListener('contextmenu', (event) => this.undo(event), { signal });
    const sizes = new ResizeObserver(() => this.wake(true));
    sizes.observe(canvas);
    const stop = pen.subscribe(() => this.wake(true));
    this.wake(true);
    return () => {
      listening.abort();
      sizes.disconnect();
      stop();
      cancelAnimationFrame(this.frame);
    };
  }

  private undo(event: MouseEvent) {
    event.preventDefault();
    this.pen.undo();
  }

  private down(event: PointerEvent) {
    const { pen, canvas } = this;
    const { isOn, tool, color, pick } = pen.getState();
    if (!isOn || event.button !== 0) return;
    const point = this.pointOf(event);
    const { clientX, clientY } = event;
    // A pick takes the press for itself: nothing is captured, drawn or erased.
    if (pick) return pick({ ...point, clientX, clientY });
    // Moves and the release still come here when the pointer leaves the canvas.
    canvas.setPointerCapture(event.pointerId);
    if (tool === 'eraser') {
      this.isErasing = true;
      // A finger or a tablet's pen comes without moving there first.
      this.aim(this.strokeAt(event));
      this.erase();
    } else {
      this.gesture = { tool, color, points: [point], startMs: performance.now() };
    }
    this.share(point);
    this.wake(true);
  }

  private move(event: PointerEvent) {
    const { isOn, tool } = this.pen.getState();
    if (!isOn) return;
    if (tool === 'eraser') {
      this.aim(this.strokeAt(event));
      if (this.isErasing) this.erase();
    } else if (this.gesture) {
      // The browser may merge several moves into one event; taken apart, a quick curve keeps its
      // points. The list can be empty, hence the event itself.
      const events = event.getCoalescedEvents();
      const points = (events.length ? events : [event]).map((one) => this.pointOf(one));
      this.gesture = moveGesture(this.gesture, points, event.shiftKey);
      this.wake(true);
    }
    this.share(this.pointOf(event));
  }

  /**
   * A cancelled press ends here too, and what it drew until then is committed. The eraser has no
   * gesture, so it commits nothing.
   */
  private up() {
    this.isErasing = false;
    const { gesture, pen } = this;
    this.gesture = undefined;
    if (!gesture) return;
    const { width, height } = this.boxOf();
    const strokes = strokesOf(gesture, width / height);
    pen.book.commit(strokes, pen.getState().space, { startMs: gesture.startMs, endMs: performance.now() });
    this.wake(true);
  }

  /**
   * Only the first unfinished stroke goes along, so an arrow is shared as its shaft without the
   * barbs.
   */
  private share(point: Point) {
    const { book } = this.pen;
    book.share?.(this.pen.getState().space, point, this.unfinished()[0]);
  }

  private unfinished() {
    const { width, height } = this.boxOf();
    return this.gesture ? strokesOf(this.gesture, width / height) : [];
  }

  private erase() {
    if (this.aimedAt === undefined) return;
    this.pen.book.erase(this.aimedAt, this.pen.getState().space);
    this.aimedAt = undefined;
  }

  private aim(key: string | undefined) {
    if (key === this.aimedAt) return;
    this.aimedAt = key;
    this.wake(true);
  }

  /**
   * Compares in window pixels, so that the eraser reaches equally far in both directions: in a box
   * 1600 wide, x of 0.5 and 0.505 lie at 800 and 808, which is near enough. The last match wins,
   * as it is painted on top. Strokes without a key can't be hit.
   */
  private strokeAt(event: PointerEvent): string | undefined {
    const { width, height } = this.boxOf();
    const scaled = ({ x, y }: Point) => ({ x: x * width, y: y * height });
    const pointer = scaled(this.pointOf(event));
    return this.pen
      .getStrokes()
      .findLast(({ key, points }) => key && distanceTo(pointsOf(points).map(scaled), pointer) <= eraserPx)?.key;
  }

  /**
   * Not clamped: with a left of 100 and a width of 800, a clientX of 300 gives 0.25, and 60 gives
   * -0.05.
   */
  private pointOf({ clientX, clientY }: MouseEvent): Point {
    const { left, top, width, height } = this.boxOf();
    return { x: (clientX - left) / width, y: (clientY - top) / height };
  }

  /**
   * Calls before the next frame share it. Without `isChanged`, that frame paints only if the box
   * has moved or a size is different.
   */
  private wake(isChanged = false) {
    if (isChanged) this.painted = '';
    this.frame ||= requestAnimationFrame(() => {
      this.frame = 0;
      this.paint();
    });
  }

  private paint() {
    const { canvas, pen } = this;
    const { space } = pen.getState();
    const area = canvas.getBoundingClientRect();
    const { left, top, width, height } = this.boxOf();
    const box = { left: left - area.left, top: top - area.top, width, height };
    const strokes = [
      ...(pen.book.unfinished?.(space) ?? []),
      ...pen.getStrokes().filter(({ key }) => key === undefined || key !== this.aimedAt),
      ...this.unfinished(),
    ];
    // The map moves under its drawing without a word.
    if (strokes.length > 0 && space === 'board') this.wake();
    const shown = JSON.stringify([box, area.width, area.height]);
    if (shown === this.painted) return;
    this.painted = shown;
    const ratio = devicePixelRatio || 1;
    // Setting the size also empties the canvas and resets its scale. It comes before the check for
    // strokes, or the last erased one would stay in sight.
    canvas.width = Math.round(area.width * ratio);
    canvas.height = Math.round(area.height * ratio);
    const ctx = strokes.length > 0 && canvas.getContext('2d');
    if (!ctx) return;
    ctx.scale(ratio, ratio);
    paintStrokes(ctx, strokes, box);
  }
}
