import type { PenStroke } from '../../../shared/records/note.ts';
import { videoPictureRect } from './picture-rect.ts';
import type { Box } from '../pen/paint-strokes.ts';
import type { ReplayView } from '../view/replay-view.ts';

/** Strokes, and what their points are fractions of, in window pixels. */
export type DrawnStrokes = { strokes: readonly PenStroke[]; box: Box };

/** What a note's picture is taken from. */
export type CaptureTarget = {
  view: ReplayView;
  /** In window pixels. */
  rect: { x: number; y: number; width: number; height: number };
  sources: { root: HTMLElement; video: HTMLVideoElement | null; pen: DrawnStrokes | null };
};

type Page = CaptureTarget['sources'] & { view: ReplayView };

/** The board with all that surrounds it, or the recording's picture without its black bars. */
export function captureTarget({ root, video, pen, view }: Omit<Page, 'root'> & { root: HTMLElement | null }) {
  if (!root) return null;
  const sources = { root, video, pen };
  if (view !== 'pov') {
    const { x, y, width, height } = root.getBoundingClientRect();
    return width > 0 ? ({ view, rect: { x, y, width, height }, sources } satisfies CaptureTarget) : null;
  }
  const box = video?.getBoundingClientRect();
  const picture = video && box && videoPictureRect(video, box.width, box.height);
  if (!picture) return null;
  const { left, top, width, height } = picture;
  return { view, rect: { x: box.x + left, y: box.y + top, width, height }, sources } satisfies CaptureTarget;
}
