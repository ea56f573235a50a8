/*
 * Lays out and draws a one-line card with a label, an optional phase and an optional main text.
 * Layout measures the texts and finds the box without being given a canvas context; drawing then
 * uses the stored fonts and widths. The gaps are written down in both functions and have to agree,
 * or the texts no longer fill the card evenly.
 */
import type { ClockDisplay } from '../../../../shared/replay/round-clock.ts';
import type { ThemePalette } from '../../../../shared/theme/palette.ts';
import { drawCard } from './canvas-card.ts';
import { boxesMeet, type LabelBox } from './label-placement.ts';
import { measureText } from './text-sprites.ts';

export type ClockContent = ClockDisplay & { label: string };

type Text = { text: string; font: string; width: number };

export type ClockCard = { box: LabelBox; size: number; label: Text; phase?: Text; main?: Text; color: string };

/** Smaller than this can't be read. */
const smallestLabelPx = 11;

/**
 * The floor grows with the pixel ratio: at a ratio of 2, a size of 15 becomes 22.
 */
export const labelSize = (size: number, pixelRatio: number) => Math.max(smallestLabelPx * pixelRatio, Math.round(size));

/** A card at the lower left of an area, right of whatever stands there. All in device pixels. */
export function layoutClockCard(
  { label, phase, mainText, color }: ClockContent,
  size: number,
  bounds: LabelBox,
  bottomInset: number,
  obstacles: readonly LabelBox[],
  { fontSans }: Pick<ThemePalette, 'fontSans'>,
  pixelRatio: number,
): ClockCard {
  const textOf = (text: string, weight: number, px: number): Text => {
    const font = `${weight} ${px}px ${fontSans}`;
    return { text, font, width: measureText(text, font).width };
  };
  const small = labelSize(0.55 * size, pixelRatio);
  const labelText = textOf(label, 500, small);
  const phaseText = phase && textOf(phase, 500, small);
  const main = mainText ? textOf(mainText, 700, size) : undefined;
  // Gaps count only between texts that exist. At size 20 with all three, 9 + 6 + 22 is added to
  // their widths, and the 22 is a padding of 11 on each side.
  const width =
    labelText.width +
    (phaseText || main ? 0.45 * size : 0) +
    (phaseText ? phaseText.width + (main ? 0.3 * size : 0) : 0) +
    (main?.width ?? 0) +
    1.1 * size;
  const height = 1.6 * size;
  const margin = 0.6 * size;
  // In an area too low for the card, it stays a margin below the top edge.
  const y0 = bounds.y0 + Math.max(margin, bounds.y1 - bounds.y0 - margin - bottomInset - height);
  let x0 = bounds.x0 + margin;
  const boxAt = (left: number) => ({ x0: left, y0, x1: left + width, y1: y0 + height });
  // From left to right one pass is enough: the card only moves right, and when an obstacle lies
  // beyond it, so do all later ones.
  for (const obstacle of obstacles.toSorted((a, b) => a.x0 - b.x0)) {
    if (boxesMeet(boxAt(x0), obstacle, margin)) x0 = obstacle.x1 + margin;
  }
  return { box: boxAt(x0), size, label: labelText, phase: phaseText || undefined, main, color };
}

export function drawClockCard(ctx: CanvasRenderingContext2D, card: ClockCard, palette: ThemePalette) {
  const { box, size, label, phase, main, color } = card;
  const height = box.y1 - box.y0;
  ctx.save();
  drawCard(ctx, box, palette, {
    radius: height / 4,
    lineWidth: Math.max(1, 0.05 * size),
    blur: Math.max(4, 0.24 * size),
    drop: Math.max(1, 0.06 * size),
  });

  ctx.textBaseline = 'middle';
  const middle = box.y0 + height / 2 + 1;
  let x = box.x0 + 0.55 * size;
  const write = (text: Text | undefined, fill: string, gap: number) => {
    if (!text) return;
    ctx.font = text.font;
    ctx.fillStyle = fill;
    ctx.fillText(text.text, x, middle);
    x += text.width + gap;
  };
  write(label, palette.mutedForeground, 0.45 * size);
  write(phase, palette.mutedForeground, 0.3 * size);
  write(main, color === '#ffffff' ? palette.foreground : palette.c4, 0);
  ctx.restore();
}
