import type { PenStroke } from '../../../shared/records/note.ts';
import { arrowStrokes } from './arrow-strokes.ts';
import type { PenTool } from './pen.ts';
import { flatOf, type Point, simplifyPolyline, storedFraction } from './polyline.ts';

/** One press of the pen, until it is lifted. */
export type Gesture = { tool: Exclude<PenTool, 'eraser'>; color: string; points: readonly Point[]; startMs: number };

/** In heights of what is drawn on: less than a hand can hold still. */
const tolerance = 0.0012;

/** Shift, and every tool but the pen, keep only the first point and the last. */
export function moveGesture(gesture: Gesture, added: readonly Point[], shift: boolean): Gesture {
  const { tool, points } = gesture;
  const next = tool === 'pen' && !shift ? [...points, ...added] : [points[0]!, added.at(-1) ?? points.at(-1)!];
  return { ...gesture, points: next };
}

export function strokesOf({ tool, color, points }: Gesture, aspect: number): PenStroke[] {
  const [start, end] = [points[0]!, points.at(-1)!];
  if (tool === 'arrow') {
    const arrow = arrowStrokes({ start, end, color, aspect, from: -Infinity, to: Infinity });
    return arrow.map((stroke) => ({ color, points: stroke.points.map(storedFraction) }));
  }
  if (tool === 'line' && start === end) return [];
  // True distances: a picture is wider than it is high.
  const wide = points.map(({ x, y }) => ({ x: x * aspect, y }));
  const kept = simplifyPolyline(wide, tolerance).map(({ x, y }) => ({ x: x / aspect, y }));
  return [{ color, points: flatOf(kept).map(storedFraction) }];
}
