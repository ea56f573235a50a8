import type { PenStroke } from '../../../shared/records/note.ts';

export type Box = { left: number; top: number; width: number; height: number };

/** The pen grows with what is drawn on, so that a small picture shows the same drawing. */
export const penWidth = (height: number) => Math.max(1.5, height * 0.006);

type Canvas = Pick<
  CanvasRenderingContext2D,
  'beginPath' | 'moveTo' | 'lineTo' | 'stroke' | 'lineWidth' | 'strokeStyle' | 'lineCap' | 'lineJoin' | 'globalAlpha'
>;

/** Lines through the points; a single point becomes a dot. */
export function traceStrokes(ctx: Canvas, strokes: readonly Pick<PenStroke, 'points'>[], box: Box) {
  for (const { points } of strokes) {
    for (let i = 0; i < points.length; i += 2) {
      const x = box.left + points[i]! * box.width;
      const y = box.top + points[i + 1]! * box.height;
      if (i === 0) ctx.moveTo(x, y);
      if (i > 0 || points.length === 2) ctx.lineTo(x, y);
    }
  }
}

/** Each with a dark edge, to be seen on light ground as well. */
export function paintStrokes(ctx: Canvas, strokes: readonly PenStroke[], box: Box) {
  const width = penWidth(box.height);
  ctx.lineCap = 'round';
  ctx.lineJoin = 'round';
  for (const stroke of strokes) {
    ctx.beginPath();
    traceStrokes(ctx, [stroke], box);
    ctx.globalAlpha = 0.5;
    ctx.lineWidth = width * 1.6;
    ctx.strokeStyle = '#0b0e13';
    ctx.stroke();
    ctx.globalAlpha = 1;
    ctx.lineWidth = width;
    ctx.strokeStyle = stroke.color;
    ctx.stroke();
  }
}
