import { radarSizePx } from '../../../shared/maps/radar-calibration.ts';
import type { PenStroke } from '../../../shared/records/note.ts';
import type { ReplayBoard } from '../minimap/replay-board.ts';
import type { Box } from '../pen/paint-strokes.ts';
import type { ReplayView } from '../view/replay-view.ts';
import { videoPictureRect } from './picture-rect.ts';

/** Strokes, and what their points are fractions of, in window pixels. */
export type DrawnStrokes = { strokes: readonly PenStroke[]; box: Box };

/** What a note's picture is taken from. */
export type CaptureTarget = {
  view: ReplayView;
  /** In window pixels. */
  rect: { x: number; y: number; width: number; height: number };
  sources: { root: HTMLElement; video: HTMLVideoElement | null; pen: DrawnStrokes | null };
};

type Page = Omit<CaptureTarget['sources'], 'root'> & {
  root: HTMLElement | null;
  view: ReplayView;
  board: ReplayBoard | null;
};

/** What can be seen of the 2D board's map, the 3D board's whole stage, or the recording without its black bars. */
export function captureTarget({ root, video, pen, view, board }: Page): CaptureTarget | null {
  if (!root) return null;
  const rect = view === '2d' ? visibleMap(pen, board) : view === '3d' ? root.getBoundingClientRect() : pictureOf(video);
  return rect && rect.width > 0 && rect.height > 0 ? { view, rect, sources: { root, video, pen } } : null;
}

function visibleMap(pen: DrawnStrokes | null, board: ReplayBoard | null) {
  if (!pen || !board) return undefined;
  const area = board.canvas.getBoundingClientRect();
  const { strokes, box } = pen;
  const { x0, y0, x1, y1 } = board.mapRegion;
  const drawn = strokes.flatMap(({ points }) => points);
  // A word written beside the map belongs to it.
  const xs = [x0 / radarSizePx, x1 / radarSizePx, ...drawn.filter((_, i) => i % 2 === 0)];
  const ys = [y0 / radarSizePx, y1 / radarSizePx, ...drawn.filter((_, i) => i % 2 === 1)];
  const x = Math.max(area.left, box.left + Math.min(...xs) * box.width);
  const y = Math.max(area.top, box.top + Math.min(...ys) * box.height);
  const right = Math.min(area.right, box.left + Math.max(...xs) * box.width);
  const bottom = Math.min(area.bottom, box.top + Math.max(...ys) * box.height);
  return { x, y, width: right - x, height: bottom - y };
}

function pictureOf(video: HTMLVideoElement | null) {
  const box = video?.getBoundingClientRect();
  const picture = video && box && videoPictureRect(video, box.width, box.height);
  if (!picture) return undefined;
  const { left, top, width, height } = picture;
  return { x: box.x + left, y: box.y + top, width, height };
}
