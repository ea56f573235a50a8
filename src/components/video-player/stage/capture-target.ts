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
  const { left, top, right, bottom } = board.canvas.getBoundingClientRect();
  const { box } = pen;
  const [x, y] = [Math.max(left, box.left), Math.max(top, box.top)];
  const width = Math.min(right, box.left + box.width) - x;
  return { x, y, width, height: Math.min(bottom, box.top + box.height) - y };
}

function pictureOf(video: HTMLVideoElement | null) {
  const box = video?.getBoundingClientRect();
  const picture = video && box && videoPictureRect(video, box.width, box.height);
  if (!picture) return undefined;
  const { left, top, width, height } = picture;
  return { x: box.x + left, y: box.y + top, width, height };
}
