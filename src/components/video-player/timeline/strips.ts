/** Measures of a strip, in pixels. */
export type StripLook = {
  mostGap: number;
  leastWidth: number;
  mostWidth: number;
  emptyWidth: number;
  mostLength: number;
};

export type StripPlace = { offset: number; width: number };

/** Lays out spans one after the other, shortened so that short and long ones can both be seen. Null is an empty place. */
export function layOutStrip(
  spans: readonly ({ start: number; end: number } | null)[],
  { mostGap, leastWidth, mostWidth, emptyWidth, mostLength }: StripLook,
): StripPlace[] {
  let length = 0;
  const places = spans.map((span, i) => {
    const before = spans[i - 1];
    if (i > 0) length += span && before ? Math.min(mostGap, Math.max(0, span.start - before.end)) : mostGap / 2;
    const offset = length;
    const width = span ? Math.min(mostWidth, Math.max(leastWidth, span.end - span.start)) : emptyWidth;
    length += width;
    return { offset, width };
  });
  const scale = length > mostLength ? mostLength / length : 1;
  return places.map(({ offset, width }) => ({ offset: Math.round(offset * scale), width: Math.round(width * scale) }));
}

type Point = { x: number; y: number };

/** The first part of a line, up to a fraction of its length. */
export function linePrefix(points: readonly Point[], fraction: number): Point[] {
  const [first] = points;
  if (!first || fraction <= 0) return [];
  if (fraction >= 1) return [...points];
  const lengths = points.slice(1).map(({ x, y }, i) => Math.hypot(x - points[i]!.x, y - points[i]!.y));
  let left = lengths.reduce((sum, length) => sum + length, 0) * fraction;
  const prefix = [first];
  for (const [i, length] of lengths.entries()) {
    const [from, to] = [points[i]!, points[i + 1]!];
    if (length === 0) continue;
    const part = Math.min(1, left / length);
    prefix.push({ x: from.x + (to.x - from.x) * part, y: from.y + (to.y - from.y) * part });
    left -= length;
    if (left <= 0) break;
  }
  return prefix;
}
