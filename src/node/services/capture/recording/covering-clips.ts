import type { RecordingClip } from './recording-clips.ts';

/** Less than this isn't worth a part of its own; recordings of the same time overlap by more. */
const shortestPartS = 10;

type Span = { startS: number; endS: number };

const within = ({ coverStartS, coverEndS }: RecordingClip, { startS, endS }: Span): Span => ({
  startS: Math.max(coverStartS, startS),
  endS: Math.min(coverEndS, endS),
});
const lengthOf = ({ startS, endS }: Span) => endS - startS;

/**
 * The clips that together show a stretch of time, by start. Mostly it is one; Steam begins a new one
 * when its recorder or the game started anew.
 */
export function clipsCovering(clips: readonly RecordingClip[], startMs: number, endMs: number): RecordingClip[] {
  const window = { startS: startMs / 1000, endS: endMs / 1000 };
  const longestFirst = clips
    .map((clip) => ({ clip, span: within(clip, window) }))
    .filter(({ span }) => lengthOf(span) > 0)
    .toSorted((a, b) => lengthOf(b.span) - lengthOf(a.span));
  const chosen = longestFirst.slice(0, 1);
  for (const other of longestFirst.slice(1)) {
    const isNew = chosen.every(({ clip }) => lengthOf(within(clip, other.span)) < shortestPartS / 2);
    if (lengthOf(other.span) >= shortestPartS && isNew) chosen.push(other);
  }
  return chosen.toSorted((a, b) => a.span.startS - b.span.startS).map(({ clip }) => clip);
}
