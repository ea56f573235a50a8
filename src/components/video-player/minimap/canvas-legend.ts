/*
 * Paints a colour key straight onto a canvas, deriving its distances from one text size so that
 * the card scales as a whole. The texts are measured first, because the card's width must be known
 * before its background goes down; title and rows are then painted over it. The font, fill, stroke
 * and baseline set here stay on the context afterwards.
 */
import type { ThemePalette } from '../../../shared/theme/palette.ts';
import { labelSize } from './clock-card.ts';

/** What the colours mean, on a card in the upper left corner of a picture. */
export function drawLegend(
  ctx: CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D,
  items: readonly { label: string; color: string }[],
  size: number,
  palette: ThemePalette,
  title?: string,
) {
  if (!items.length) return;
  const itemFont = `600 ${Math.round(size)}px ${palette.fontSans}`;
  const titleFont = `600 ${labelSize(0.85 * size, 1)}px ${palette.fontSans}`;
  // At size 20 this gives a padding of 14, a swatch of 16, a gap of 10 and rows of 30.
  const [padding, swatch, gap, row] = [0.7 * size, 0.8 * size, 0.5 * size, 1.5 * size];
  const titleRow = title ? 0.9 * row : 0;
  const widthOf = (text: string, font: string) => {
    ctx.font = font;
    return ctx.measureText(text).width;
  };
  // The title starts at the swatches' left edge, so it may be wider than a label by swatch and gap
  // before it widens the card.
  const widest = Math.max(
    ...items.map(({ label }) => widthOf(label, itemFont)),
    title ? widthOf(title, titleFont) - swatch - gap : 0,
  );
  const corner = 0.9 * size;
  ctx.beginPath();
  ctx.roundRect(
    corner,
    corner,
    2 * padding + swatch + gap + widest,
    2 * padding + titleRow + items.length * row,
    0.4 * size,
  );
  if (palette.mode === 'light') {
    ctx.shadowColor = palette.shadowColor;
    ctx.shadowBlur = Math.max(4, 0.25 * size);
    ctx.shadowOffsetY = Math.max(1, 0.08 * size);
  }
  ctx.fillStyle = palette.card;
  ctx.fill();
  // Otherwise the border and the texts would cast the card's shadow too.
  ctx.shadowColor = 'transparent';
  ctx.strokeStyle = palette.border;
  ctx.lineWidth = Math.max(1, 0.06 * size);
  ctx.stroke();

  ctx.textBaseline = 'middle';
  const left = corner + padding;
  const top = corner + padding;
  if (title) {
    ctx.font = titleFont;
    ctx.fillStyle = palette.mutedForeground;
    ctx.fillText(title, left, top + titleRow / 2);
  }
  ctx.font = itemFont;
  for (const [i, { label, color }] of items.entries()) {
    const middle = top + titleRow + (i + 0.5) * row;
    ctx.fillStyle = color;
    ctx.beginPath();
    ctx.roundRect(left, middle - swatch / 2, swatch, swatch, 0.28 * swatch);
    ctx.fill();
    ctx.globalAlpha = 0.92;
    ctx.fillStyle = palette.foreground;
    ctx.fillText(label, left + swatch + gap, middle);
    ctx.globalAlpha = 1;
  }
}
