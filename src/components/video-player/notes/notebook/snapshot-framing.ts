import type { NoteSnapshot, PenStroke } from '../../../../shared/records/note.ts';

/** A square of the map picture, by its middle, in fractions of the picture. */
export type Framing = { x: number; y: number; half: number };
type Point = { x: number; y: number };

const wholeMap: Framing = { x: 0.5, y: 0.5, half: 0.5 };
const smallestHalf = 0.08;
const leastExtent = 0.001;
/** A drawing of a single dot would fill the board otherwise. */
const mostZoom = 4;
const fightZoom = 1.6;

type Input = {
  snapshot: NoteSnapshot;
  /** Everything that has to be in sight, on the map picture. */
  points: readonly Point[];
  drawing?: readonly PenStroke[];
  /** Where the player was looking. */
  start?: Framing;
};

/** Which part of the map shows a note's moment best. */
export function snapshotFraming({ snapshot, points, drawing = [], start }: Input): Framing {
  const isBoardThrow = snapshot.kind === 'utility' && snapshot.view === '2d';
  if (isBoardThrow && Math.abs((snapshot.aspect ?? 1) - 1) <= 0.01 && points.length > 0) {
    const { x, y, width, height } = boundsOf(points);
    return { x, y, half: Math.max(smallestHalf, (1.22 * Math.max(width, height)) / 2) };
  }
  if (start) return { ...start, half: Math.min(start.half, wholeMap.half) };
  const drawn = drawing.flatMap((stroke) =>
    stroke.points.flatMap((x, i) => (i % 2 ? [] : [{ x, y: stroke.points[i + 1]! }])),
  );
  if (drawn.length > 0) {
    const { x, y, width, height } = boundsOf(drawn);
    const extent = 1.2 * Math.max(width, height, leastExtent);
    return { x, y, half: Math.min(wholeMap.half, Math.max(extent / 2, wholeMap.half / mostZoom)) };
  }
  if (snapshot.kind !== 'positions' || points.length === 0) return wholeMap;
  const { x, y, width, height } = boundsOf(points);
  const half = wholeMap.half / fightZoom;
  return Math.max(width, height) <= half ? { x, y, half } : wholeMap;
}

function boundsOf(points: readonly Point[]) {
  const xs = points.map(({ x }) => x);
  const ys = points.map(({ y }) => y);
  const [left, right, top, bottom] = [Math.min(...xs), Math.max(...xs), Math.min(...ys), Math.max(...ys)];
  return { x: (left + right) / 2, y: (top + bottom) / 2, width: right - left, height: bottom - top };
}
