import type { NotePin, PenStroke } from '../../../../shared/records/note.ts';
import type { Point } from '../../pen/polyline.ts';
import type { StrokeTime } from '../../pen/stroke-book.ts';

const mostStrokes = 64;
/** Numbers, two a point. */
const mostInStroke = 1024;
const mostInAll = 16_384;
const longestMs = 600_000;

const clamp = (value: number, to: number) => Math.min(to, Math.max(0, value));

/** Leaves out points in between, evenly, until the stroke is short enough. */
function thinned(points: readonly number[], most: number): number[] {
  const count = points.length / 2;
  const kept = Math.min(count, most / 2);
  return Array.from({ length: kept }, (_, i) => {
    const from = kept > 1 ? Math.round((i * (count - 1)) / (kept - 1)) : 0;
    return [points[2 * from]!, points[2 * from + 1]!];
  }).flat();
}

type Drawn = { strokes: readonly PenStroke[]; times: readonly StrokeTime[] };

/** A spot of the map with what was drawn around it, small enough to be stored. */
export function notePinOf({ x, y }: Point, tick: number, { strokes, times }: Drawn): NotePin {
  const shown = strokes.slice(0, mostStrokes);
  const most = Math.min(mostInStroke, 2 * Math.floor(mostInAll / 2 / Math.max(1, shown.length)));
  const beganMs = Math.min(...times.map(({ startMs }) => startMs));
  const intoDrawing = (ms: number | undefined) => (ms === undefined ? 0 : clamp(Math.round(ms - beganMs), longestMs));
  return {
    x: clamp(x, 1),
    y: clamp(y, 1),
    tick,
    strokes: shown.map(({ color, points }) => ({ color, points: thinned(points, most).map((at) => clamp(at, 1)) })),
    timing: shown.flatMap((_, i) => [intoDrawing(times[i]?.startMs), intoDrawing(times[i]?.endMs)]),
  };
}
