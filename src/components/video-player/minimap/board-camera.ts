/*
 * Keeps where the map stands and changes it by wheel, drag, double click or a timed move. The
 * place is stored as a camera that doesn't depend on the board's size, and turned into a view in
 * pixels with the square's current width whenever one is needed. A timed move only advances when
 * viewAt is called, so onChange has to get frames going. Any direct change drops the move under
 * way, so the user's hand wins over an animation.
 */
import {
  betweenViews,
  type BoardView,
  cameraOfView,
  homeCamera,
  homeView,
  limitView,
  type MapCamera,
  moveMs,
  viewOfCamera,
  zoomAt,
} from './board-view.ts';
import { isPanButton } from './middle-pan.ts';

type Move = { from: BoardView; to: BoardView; startMs: number };

type Needs = {
  /** The board square on the page. */
  square(): { left: number; top: number; width: number };
  reducedMotion(): boolean;
  /** `byHand`: the user did it, not the board itself. */
  onChange(byHand: boolean): void;
};

/**
 * Zoom per unit of wheel travel, as an exponent: a deltaY of -100 gives exp(0.15), about 1.16
 * times closer, and 100 gives 0.86, which takes it back exactly.
 */
const wheelStep = 0.0015;

/** The one view of the map that all layers are drawn under. */
export class BoardCamera {
  private camera: MapCamera = homeCamera;
  private move: Move | undefined;
  private readonly needs: Needs;

  constructor(needs: Needs) {
    this.needs = needs;
  }

  /** Where it stands, or will after its move. */
  get mapCamera() {
    return this.move ? cameraOfView(this.move.to, this.needs.square().width) : this.camera;
  }

  get isMoving() {
    return this.move !== undefined;
  }

  /** At a time of the frame loop. */
  viewAt(nowMs: number): BoardView {
    // Read anew at each frame, so a board resized during a move still gets a view that fits its
    // width.
    const side = this.needs.square().width;
    if (this.move) {
      const { from, to, startMs } = this.move;
      const elapsedMs = nowMs - startMs;
      this.camera = cameraOfView(betweenViews(from, to, side, elapsedMs), side);
      // The move is cleared before onChange, so a listener that asks isMoving already hears that
      // it has ended.
      if (elapsedMs >= moveMs) {
        this.move = undefined;
        this.needs.onChange(false);
      }
    }
    return viewOfCamera(this.camera, side);
  }

  set(camera: MapCamera, byHand = false) {
    this.move = undefined;
    this.camera = camera;
    this.needs.onChange(byHand);
  }

  animateTo(to: BoardView, byHand = false) {
    const side = this.needs.square().width;
    // During a move the camera holds the place of the last frame, so a new move sets off from
    // there without a jump.
    const from = viewOfCamera(this.camera, side);
    const isThere = from.scale === to.scale && from.x === to.x && from.y === to.y;
    if (this.needs.reducedMotion() || side <= 0 || isThere) {
      // Without a width a view can't be turned into a camera, so the old one stays. Going through
      // set still ends a running move and tells the listener.
      this.set(side > 0 ? cameraOfView(to, side) : this.camera, byHand);
    } else {
      this.move = { from, to, startMs: performance.now() };
      this.needs.onChange(byHand);
    }
  }

  /** Wheel and drag. Answers how to stop. */
  follow(element: HTMLElement): () => void {
    const listening = new AbortController();
    const { signal } = listening;
    const change = (view: BoardView) => {
      this.move = undefined;
      this.camera = cameraOfView(view, this.needs.square().width);
      this.needs.onChange(true);
    };
    element.addEventListener(
      'wheel',
      (event) => {
        event.preventDefault();
        const { left, top, width } = this.needs.square();
        const view = viewOfCamera(this.camera, width);
        change(zoomAt(view, width, event.clientX - left, event.clientY - top, Math.exp(-event.deltaY * wheelStep)));
      },
      { signal, passive: false },
    );
    element.addEventListener('dblclick', () => this.animateTo(homeView, true), { signal });
    element.addEventListener(
      'pointerdown',
      (press) => {
        if (!isPanButton(press.button) || (press.target as Element).closest('[data-nodrag]')) return;
        const { width } = this.needs.square();
        // Each pointer move counts from this view and the press, not from the last event. With
        // start.x at -100, a pointer 40 px to the right gives -60, however many events came
        // between.
        const start = viewOfCamera(this.camera, width);
        const drag = new AbortController();
        // Either signal takes the window's listeners away: the end of this drag, or the stop of
        // the whole camera in the middle of one.
        const options = { signal: AbortSignal.any([signal, drag.signal]) };
        const drop = ({ pointerId }: PointerEvent) => pointerId === press.pointerId && drag.abort();
        window.addEventListener(
          'pointermove',
          ({ pointerId, clientX, clientY }) => {
            if (pointerId !== press.pointerId) return;
            const x = start.x + clientX - press.clientX;
            const y = start.y + clientY - press.clientY;
            change(limitView({ scale: start.scale, x, y }, width));
          },
          options,
        );
        window.addEventListener('pointerup', drop, options);
        window.addEventListener('pointercancel', drop, options);
      },
      { signal },
    );
    return () => listening.abort();
  }
}
