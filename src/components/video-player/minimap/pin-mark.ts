import type { ThemePalette } from '../../../shared/theme/palette.ts';

/** The same shape as the page's own pins, on a square of 256. */
const shape =
  'M128,16a88,88,0,0,0-88,88c0,75,80,132,83,135a8,8,0,0,0,9,0C136,236,216,179,216,104A88,88,0,0,0,128,16Zm0,56a32,32,0,1,1-32,32A32,32,0,0,1,128,72Z';
const shapeSide = 256;
const tip = { x: 128, y: 240 };

/** Marks a spot of the canvas. */
export function drawPinMark(
  ctx: CanvasRenderingContext2D,
  x: number,
  y: number,
  sizePx: number,
  palette: ThemePalette,
) {
  const scale = sizePx / shapeSide;
  ctx.setTransform(scale, 0, 0, scale, x - tip.x * scale, y - tip.y * scale);
  const path = new Path2D(shape);
  ctx.lineWidth = 24;
  ctx.strokeStyle = palette.boardBg;
  ctx.stroke(path);
  ctx.fillStyle = palette.you;
  ctx.fill(path);
  ctx.resetTransform();
}
