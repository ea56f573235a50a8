/*
 * Clears the canvas, fills it with the board's background and writes a message in the middle of
 * the board's square, one row for each line break in the text.
 */
import type { ThemePalette } from '../../../shared/theme/palette.ts';
import type { BoardFrameGeometry } from './frame-geometry.ts';

export const loadingMessage = 'Loading demo data';
export const missingMessage = "Round data isn't available\n(restart the app if it just updated)";

/** Smaller than this can't be read. */
const smallestPx = 11;

/** Words in place of the board. */
export function drawMessage(
  ctx: CanvasRenderingContext2D,
  message: string,
  { frame, cssSide }: Pick<BoardFrameGeometry, 'frame' | 'cssSide'>,
  palette: ThemePalette,
) {
  const { width, height } = ctx.canvas;
  ctx.resetTransform();
  ctx.save();
  ctx.clearRect(0, 0, width, height);
  ctx.fillStyle = palette.boardBg;
  ctx.fillRect(0, 0, width, height);
  // Normally 3.2% of the square, but at least 11 CSS pixels. On a square of 200 CSS and 400 device
  // pixels that is 11 / 200 * 400 = 22.
  const size = Math.max(0.032, smallestPx / cssSide) * frame.side;
  ctx.fillStyle = palette.mutedForeground;
  ctx.font = `${Math.round(size)}px ${palette.fontSans}`;
  ctx.textAlign = 'center';
  ctx.textBaseline = 'middle';
  const middle = frame.side / 2;
  const lines = message.split('\n');
  for (const [i, line] of lines.entries()) {
    // Rows spread evenly around the middle: two lie 0.75 of the size above and below it, one
    // exactly on it.
    ctx.fillText(line, frame.x + middle, frame.y + middle + (i - (lines.length - 1) / 2) * 1.5 * size);
  }
  ctx.restore();
}
