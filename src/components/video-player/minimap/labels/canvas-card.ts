import type { ThemePalette } from '../../../../shared/theme/palette.ts';
import type { LabelBox } from './label-placement.ts';

export type CanvasContext = CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D;

type CardLook = {
  radius: number;
  lineWidth: number;
  /** Of the shadow that lifts it off a light board, in device pixels. */ blur: number;
  drop: number;
};

/** A card for words on a canvas. */
export function drawCard(
  ctx: CanvasContext,
  { x0, y0, x1, y1 }: LabelBox,
  { card, border, mode, shadowColor }: ThemePalette,
  { radius, lineWidth, blur, drop }: CardLook,
) {
  ctx.beginPath();
  ctx.roundRect(x0, y0, x1 - x0, y1 - y0, radius);
  if (mode === 'light') {
    ctx.shadowColor = shadowColor;
    ctx.shadowBlur = blur;
    ctx.shadowOffsetY = drop;
  }
  ctx.fillStyle = card;
  ctx.fill();
  ctx.shadowColor = 'transparent';
  ctx.strokeStyle = border;
  ctx.lineWidth = lineWidth;
  ctx.stroke();
}
