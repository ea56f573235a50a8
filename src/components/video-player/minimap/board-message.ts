import { radarSizePx } from '../../../shared/maps/radar-calibration.ts';
import type { ThemePalette } from '../../../shared/theme/palette.ts';
import type { BoardFrame } from './layer-context.ts';

export const loadingMessage = 'Loading demo data';
export const missingMessage = "Round data isn't available\n(restart the app if it just updated)";

/** Words in place of the board. */
export function drawMessage(ctx: CanvasRenderingContext2D, message: string, frame: BoardFrame, palette: ThemePalette) {
  const { width, height } = ctx.canvas;
  ctx.resetTransform();
  ctx.clearRect(0, 0, width, height);
  ctx.fillStyle = palette.boardBg;
  ctx.fillRect(0, 0, width, height);
  const scale = frame.side / radarSizePx;
  ctx.setTransform(scale, 0, 0, scale, frame.x, frame.y);
  ctx.fillStyle = palette.mutedForeground;
  ctx.font = `${Math.round(radarSizePx * 0.032)}px ${palette.fontSans}`;
  ctx.textAlign = 'center';
  ctx.textBaseline = 'middle';
  const lines = message.split('\n');
  for (const [i, line] of lines.entries()) {
    ctx.fillText(line, radarSizePx / 2, radarSizePx / 2 + (i - (lines.length - 1) / 2) * radarSizePx * 0.05);
  }
  ctx.resetTransform();
}
