export type Point = { x: number; y: number };

/** Drops the points that a line wouldn't miss, the ends never. */
export function simplifyPolyline(points: readonly Point[], tolerance: number): readonly Point[] {
  if (points.length <= 2) return points;
  const first = points[0]!;
  const last = points.at(-1)!;
  const [dx, dy] = [last.x - first.x, last.y - first.y];
  const length = Math.hypot(dx, dy);
  let farthest = 0;
  let distance = -1;
  for (let i = 1; i < points.length - 1; i++) {
    const { x, y } = points[i]!;
    const away = length
      ? Math.abs(dy * x - dx * y + last.x * first.y - last.y * first.x) / length
      : Math.hypot(x - first.x, y - first.y);
    if (away <= distance) continue;
    farthest = i;
    distance = away;
  }
  if (distance <= tolerance) return [first, last];
  const before = simplifyPolyline(points.slice(0, farthest + 1), tolerance);
  return [...before.slice(0, -1), ...simplifyPolyline(points.slice(farthest), tolerance)];
}

/** How far a point lies from a polyline. */
export function distanceTo(points: readonly Point[], { x, y }: Point): number {
  let nearest = Infinity;
  points.forEach((end, i) => {
    const start = points[i - 1] ?? end;
    const [dx, dy] = [end.x - start.x, end.y - start.y];
    const length2 = dx * dx + dy * dy;
    const share = length2 ? Math.min(1, Math.max(0, ((x - start.x) * dx + (y - start.y) * dy) / length2)) : 0;
    nearest = Math.min(nearest, Math.hypot(start.x + share * dx - x, start.y + share * dy - y));
  });
  return nearest;
}

export const pointsOf = (flat: readonly number[]): Point[] =>
  Array.from({ length: flat.length >> 1 }, (_, i) => ({ x: flat[2 * i]!, y: flat[2 * i + 1]! }));

/** A coordinate as it is stored: a drawing may run over the edge a little, and finer than this is nothing to see. */
export const storedFraction = (value: number) => Math.round(Math.min(1.5, Math.max(-0.5, value)) * 10_000) / 10_000;

export const flatOf = (points: readonly Point[]): number[] => points.flatMap(({ x, y }) => [x, y]);
