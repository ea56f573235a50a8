/**
 * Puts compound places into words and measures polygons. Both polygon functions start with the
 * last point as the previous one, so the outline closes without repeating its first point.
 */
export type PolygonPoint = readonly [x: number, y: number];

export type PartOperation = 'add' | 'subtract' | 'intersect';

const operationWords: Record<PartOperation, string> = { add: 'or', subtract: 'but not', intersect: 'within' };

/** Words a compound place in the order it is evaluated: "A or B but not C". The first operation is never read. */
export function placeExpression(phrases: readonly string[], operations: readonly (PartOperation | undefined)[]) {
  if (!phrases.length) return 'nowhere';
  // Without a start value `reduce` begins with the first phrase and would throw on an empty list.
  return phrases.reduce((text, phrase, i) => `${text} ${operationWords[operations[i] ?? 'add']} ${phrase}`);
}

export function polygonArea(points: readonly PolygonPoint[]): number {
  if (points.length < 3) return 0;
  let doubled = 0;
  let [previousX, previousY] = points.at(-1)!;
  for (const [x, y] of points) {
    // The sign depends on the direction of the outline. The triangle (0, 0), (4, 0), (0, 3) sums
    // to 12, so its area is 6.
    doubled += previousX * y - x * previousY;
    [previousX, previousY] = [x, y];
  }
  return Math.abs(doubled) / 2;
}

export function pointInPolygon(points: readonly PolygonPoint[], x: number, y: number): boolean {
  let inside = false;
  let [previousX, previousY] = points.at(-1) ?? [0, 0];
  for (const [pointX, pointY] of points) {
    // Skips level edges, so the division below never meets zero.
    if (pointY > y !== previousY > y) {
      const crossingX = pointX + ((previousX - pointX) * (y - pointY)) / (previousY - pointY);
      if (x < crossingX) inside = !inside;
    }
    [previousX, previousY] = [pointX, pointY];
  }
  return inside;
}
