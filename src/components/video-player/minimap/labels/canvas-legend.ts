/*
 * Draws a colour key straight onto a canvas. The texts are measured first, the card is sized to
 * fit them, and then the title and a swatch and label per item go on top. Lengths derive from
 * `size`, so the card scales as a whole.
 */
import type { ThemePalette } from '../../../../shared/theme/palette.ts';
import { type CanvasContext, drawCard } from './canvas-card.ts';
import { labelSize } from './clock-card.ts';

/** What the colours mean, on a card in the upper left corner of a picture. */
export function drawLegend(
  ctx: CanvasContext,
  items: readonly { label: string; color: string }[],
  size: number,
  palette: ThemePalette,
  title?: string,
) {
  if (!items.length) return;
  const itemFont = `600 ${Math.round(size)}px ${palette.fontSans}`;
  const titleFont = `600 ${labelSize(0.85 * size, 1)}px ${palette.fontSans}`;
  const [padding, swatch, gap, row] = [0.7 * size, 0.8 * size, 0.5 * size, 1.5 * size];
  const titleRow = title ? 0.9 * row : 0;
  // Measuring changes the font of the context, so both fonts are set again before drawing.
  const widthOf = (text: string, font: string) => {
    ctx.font = font;
    return ctx.measureText(text).width;
  };
  // The title starts above the swatches, not above the labels, so only what exceeds a swatch and a
  // gap counts: at size 20, a title of 150 counts as 150 - 16 - 10 = 124.
  const widest = Math.max(
    ...items.map(({ label }) => widthOf(label, itemFont)),
    title ? widthOf(title, titleFont) - swatch - gap : 0,
  );
  const corner = 0.9 * size;
  const box = {
    x0: corner,
    y0: corner,
    x1: corner + 2 * padding + swatch + gap + widest,
    y1: corner + 2 * padding + titleRow + items.length * row,
  };
  drawCard(ctx, box, palette, {
    radius: 0.4 * size,
    lineWidth: Math.max(1, 0.06 * size),
    blur: Math.max(4, 0.25 * size),
    drop: Math.max(1, 0.08 * size),
  });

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
