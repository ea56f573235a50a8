import { radarSizePx } from '../../../shared/maps/radar-calibration.ts';

/** A point p of the board square, in CSS pixels, shows at p × scale + (x, y). */
export type BoardView = { scale: number; x: number; y: number };

/** A view for a board of any size, as it is kept and shared. */
export type MapCamera = { zoom: number; panX: number; panY: number };

export const homeView: BoardView = { scale: 1, x: 0, y: 0 };
export const homeCamera: MapCamera = { zoom: 1, panX: 0, panY: 0 };

const leastScale = 0.75;
const mostScale = 8;
/** How far the map may be dragged off the board, in board sides. */
const panSlack = 0.5;

export const viewOfCamera = ({ zoom, panX, panY }: MapCamera, side: number): BoardView => ({
  scale: zoom,
  x: panX * side,
  y: panY * side,
});

export const cameraOfView = ({ scale, x, y }: BoardView, side: number): MapCamera => ({
  zoom: scale,
  panX: x / side,
  panY: y / side,
});

const clamp = (value: number, low: number, high: number) => Math.min(high, Math.max(low, value));

export function limitView({ scale, x, y }: BoardView, side: number): BoardView {
  const size = clamp(scale, leastScale, mostScale);
  const low = Math.min(0, side * (1 - size)) - panSlack * side;
  const high = Math.max(0, side * (1 - size)) + panSlack * side;
  return { scale: size, x: clamp(x, low, high), y: clamp(y, low, high) };
}

/** Keeps what lies under the pointer there. */
export function zoomAt(view: BoardView, side: number, x: number, y: number, factor: number): BoardView {
  const scale = clamp(view.scale * factor, leastScale, mostScale);
  const grown = scale / view.scale;
  return limitView({ scale, x: x - (x - view.x) * grown, y: y - (y - view.y) * grown }, side);
}

/** A view on the way to another, with the centre moving evenly and the size by steps of equal share. */
export function betweenViews(from: BoardView, to: BoardView, side: number, elapsedMs: number): BoardView {
  const share = Math.min(1, elapsedMs / moveMs);
  if (share === 1) return to;
  const eased = 1 - (1 - share) ** 3;
  const centerOf = ({ scale }: BoardView, offset: number) => (side / 2 - offset) / (side * scale);
  const scale = from.scale * (to.scale / from.scale) ** eased;
  const along = (fromOffset: number, toOffset: number) => {
    const start = centerOf(from, fromOffset);
    return side / 2 - (start + (centerOf(to, toOffset) - start) * eased) * side * scale;
  };
  return { scale, x: along(from.x, to.x), y: along(from.y, to.y) };
}

export const moveMs = 320;

/** In radar pixels. */
export type Region = { x0: number; y0: number; x1: number; y1: number };
/** In CSS pixels of the board. */
export type FreeArea = { left: number; top: number; right: number; bottom: number };

const edge = 28;
const smallestRegion = 90;

type Rect = { left: number; top: number; right: number; bottom: number };

/** What a panel over the left of a board leaves free. */
export function freeArea(board: Rect, panel?: Rect): FreeArea {
  const width = board.right - board.left;
  const height = board.bottom - board.top;
  if (!panel) return { left: 40, top: edge, right: width - edge, bottom: height - edge };
  return {
    left: Math.max(0, panel.right + 12 - board.left) + edge,
    right: width - edge,
    top: Math.max(0, panel.top - board.top) + edge,
    bottom: Math.min(height, panel.bottom - board.top) - edge,
  };
}

/** Shows a part of the map as large as is still useful. */
export function fitView({ x0, y0, x1, y1 }: Region, side: number, { left, top, right, bottom }: FreeArea): BoardView {
  const unit = side / radarSizePx;
  const width = Math.max(x1 - x0, smallestRegion) * unit;
  const height = Math.max(y1 - y0, smallestRegion) * unit;
  const scale = clamp(Math.min((right - left) / width, (bottom - top) / height), leastScale, 2.4);
  return limitView(
    {
      scale,
      x: (left + right) / 2 - ((x0 + x1) / 2) * unit * scale,
      y: (top + bottom) / 2 - ((y0 + y1) / 2) * unit * scale,
    },
    side,
  );
}
