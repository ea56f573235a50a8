/*
 * Turns positions on the page into the canvas's own pixels, for the board's square and for what
 * covers it. Measuring reads the DOM and yields a layout in CSS pixels; the second step is
 * arithmetic on that layout and the canvas size, so one layout can serve many frames.
 */
import type { LabelBox } from './labels/label-placement.ts';
import type { BoardFrame } from './layers/layer-context.ts';

export type BoardMode = 'full' | 'overlay';

type Rect = { left: number; top: number; right: number; bottom: number; width: number; height: number };

/** Where things stand on the page, in CSS pixels. Measured again only when something moved. */
export type BoardLayout = {
  square: Rect;
  canvas: Rect;
  roster?: Rect;
  rightRoster?: Rect;
  levelControl?: Rect;
  rosterShown: boolean;
};

/** On what may lie over a full board: names and clock keep clear of it. */
const boardCoverAttribute = 'data-board-cover';

export function measureLayout(element: HTMLCanvasElement, mode: BoardMode): BoardLayout {
  const canvas = element.getBoundingClientRect();
  // A full board takes the canvas's height and is centred across it: on 1600 × 900 the square is
  // 900 wide and starts 350 from the left. An overlay takes the width.
  const side = mode === 'full' ? canvas.height : canvas.width;
  const coverOf = (name: string) => {
    const cover = element.parentElement?.querySelector(`[${boardCoverAttribute}=${name}]`)?.getBoundingClientRect();
    // A cover without width or height, such as a hidden element, counts as absent.
    return mode === 'full' && cover?.width && cover.height ? cover : undefined;
  };
  return {
    canvas,
    square: new DOMRect(canvas.left + (canvas.width - side) / 2, canvas.top, side, side),
    roster: coverOf('roster'),
    rightRoster: coverOf('rightRoster'),
    levelControl: coverOf('levelControl'),
    rosterShown: true,
  };
}

/** How much of the board the player's controls cover. */
export type ControlInsets = { right: number; bottom: number; parentHeight: number };

/** The same in device pixels of the canvas. */
export type BoardFrameGeometry = {
  frame: BoardFrame;
  cssSide: number;
  /** Side at which rasters are built. */
  rasterSide: number;
  clockAvoid: LabelBox[];
  tagAvoid?: LabelBox[];
  /** What the controls leave free. */
  textArea?: LabelBox;
};

type Options = { mode: BoardMode; insets?: ControlInsets; rasterSide?: number };

export function frameGeometry(
  layout: BoardLayout | undefined,
  canvas: { width: number; height: number },
  { mode, insets, rasterSide }: Options,
): BoardFrameGeometry {
  // Without a usable measurement the square is centred by the canvas alone: 1920 × 1080 gives side
  // 1080 at x 420. This also keeps a width of zero out of the division below.
  if (!layout?.canvas.width || !layout.square.width) {
    const side = Math.min(canvas.width, canvas.height);
    const frame = { x: Math.round((canvas.width - side) / 2), y: 0, side };
    return { frame, cssSide: canvas.width, rasterSide: canvas.width, clockAvoid: [] };
  }
  const { square, canvas: area, roster, rightRoster, levelControl, rosterShown } = layout;
  // Canvas pixels to one CSS pixel, used for both axes: 2000 over a width of 1000 gives 2.
  const ratio = canvas.width / area.width;
  const boxOf = ({ left, top, right, bottom }: Rect): LabelBox => ({
    x0: (left - area.left) * ratio,
    y0: (top - area.top) * ratio,
    x1: (right - area.left) * ratio,
    y1: (bottom - area.top) * ratio,
  });
  const isFull = mode === 'full';
  // Tags avoid the left roster only while it is shown, whereas the clock avoids it whenever it was
  // measured.
  const avoid = [rosterShown ? roster : undefined, rightRoster, levelControl].filter((rect) => rect !== undefined);
  // A given raster side counts in full mode only and is in CSS pixels: 800 at a ratio of 2 builds
  // rasters of 1600, whatever the square's size. Both sides are at least 1, and the text area can
  // shrink to nothing but not below.
  return {
    frame: {
      x: Math.round((square.left - area.left) * ratio),
      y: Math.round((square.top - area.top) * ratio),
      side: Math.max(1, Math.round(square.width * ratio)),
    },
    cssSide: square.width,
    rasterSide: Math.max(1, Math.round((isFull && rasterSide ? rasterSide : square.width) * ratio)),
    clockAvoid: roster ? [boxOf(roster)] : [],
    tagAvoid: avoid.length ? avoid.map(boxOf) : undefined,
    textArea:
      isFull && insets && insets.parentHeight > 0
        ? {
            x0: 0,
            y0: 0,
            x1: Math.max(0, area.width - insets.right) * ratio,
            y1: Math.max(0, Math.min(area.height, insets.parentHeight - insets.bottom)) * ratio,
          }
        : undefined,
  };
}
