/*
 * Turns two points, given as fractions of width and height, into the lines of an arrow, measuring
 * in heights so that the head keeps its shape on a wide picture.
 */
import type { PenStroke } from '../../../shared/records/note.ts';
import type { Point } from './polyline.ts';

const shortestArrow = 0.012;
const headShare = 0.28;
const [shortestHead, longestHead] = [0.012, 0.05];
const headAngle = Math.PI / 7;

type Arrow = {
  start: Point;
  end: Point;
  color: string;
  /** Width by height of what is drawn on. */
  aspect?: number;
  from?: number;
  to?: number;
};

/** A shaft and two barbs; nothing when it is too short for an arrow. */
export function arrowStrokes({ start, end, color, aspect = 1, from = 0, to = 1 }: Arrow): PenStroke[] {
  const shape = Number.isFinite(aspect) && aspect > 0.1 ? aspect : 1;
  const [dx, dy] = [(end.x - start.x) * shape, end.y - start.y];
  const length = Math.hypot(dx, dy);
  if (length < shortestArrow) return [];
  // A length of 0.1 gives a head of 0.028, and 0.2 is held to 0.05. At 0.015 the shortest head,
  // 0.012, would nearly cover the shaft, so 0.65 of the length wins: 0.00975.
  const head = Math.min(Math.max(length * headShare, shortestHead), longestHead, 0.65 * length);
  const back = Math.atan2(-dy, -dx);
  const clamp = (value: number) => Math.min(to, Math.max(from, value));
  const line = (a: Point, b: Point): PenStroke => ({ color, points: [a.x, a.y, b.x, b.y].map(clamp) });
  const barb = (turn: number) => ({
    x: end.x + (Math.cos(back + turn) * head) / shape,
    y: end.y + Math.sin(back + turn) * head,
  });
  return [line(start, end), line(end, barb(headAngle)), line(end, barb(-headAngle))];
}
