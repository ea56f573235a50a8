/** First and last byte, both included. */
export type ByteRange = { start: number; end: number };

/** The one range that a `range` header asks for; null when it makes no sense for a file of this size. */
export function parseRangeHeader(header: string, size: number): ByteRange | null {
  const [, first, last] = /^bytes=(\d*)-(\d*)$/i.exec(header.trim()) ?? [];
  if (first === undefined || last === undefined) return null;
  if (first === '') {
    const length = Number(last);
    return last !== '' && length > 0 && size > 0 ? { start: Math.max(0, size - length), end: size - 1 } : null;
  }
  const start = Number(first);
  const end = last === '' ? size - 1 : Math.min(Number(last), size - 1);
  return start <= end ? { start, end } : null;
}
