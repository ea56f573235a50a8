/*
 * Finds the chunks that cover a stretch of time by splitting each recording into unbroken runs,
 * sorting the runs of all recordings together and comparing their length with the stretch.
 */
import type { RecordingClip } from '../recording/recording-clips.ts';

/** A run of chunks without a gap. Wall-clock seconds. */
type Segment = {
  folder: RecordingClip;
  firstChunk: number;
  lastChunk: number;
  wallStartS: number;
  wallEndS: number;
};

export type SegmentPlan = {
  windowStartS: number;
  windowEndS: number;
  /** By start. */
  segments: Segment[];
  missingSeconds: number;
};

/** What there is of a stretch of time, in all recordings together. */
export function planSegments(clips: readonly RecordingClip[], windowStartS: number, windowEndS: number): SegmentPlan {
  const segments = clips
    .flatMap((clip) => segmentsOf(clip, windowStartS, windowEndS))
    .toSorted((a, b) => a.wallStartS - b.wallStartS);
  const foundSeconds = segments.reduce((sum, { wallStartS, wallEndS }) => sum + wallEndS - wallStartS, 0);
  // Segments consist of whole chunks and may reach past the window, so the difference could fall
  // below zero.
  const missingSeconds = Math.max(0, windowEndS - windowStartS - foundSeconds);
  return { windowStartS, windowEndS, segments, missingSeconds };
}

function segmentsOf(folder: RecordingClip, windowStartS: number, windowEndS: number): Segment[] {
  const { startEpochS, chunkSeconds, coverStartS, coverEndS, chunkNumbers } = folder;
  const startS = Math.max(windowStartS, coverStartS);
  const endS = Math.min(windowEndS, coverEndS);
  if (endS <= startS) return [];
  // Chunks count from 1. With a start of 0, 3-second chunks and a range of 3 to 60, this gives 2
  // to 20.
  const first = Math.floor((startS - startEpochS) / chunkSeconds) + 1;
  const last = Math.ceil((endS - startEpochS) / chunkSeconds);
  const segments: Segment[] = [];
  for (const number of chunkNumbers) {
    if (number < first || number > last) continue;
    const wallEndS = startEpochS + number * chunkSeconds;
    const open = segments.at(-1);
    // Just the next number extends the open run, so chunkNumbers have to ascend; a gap opens a new
    // one.
    if (open?.lastChunk === number - 1) Object.assign(open, { lastChunk: number, wallEndS });
    else
      segments.push({ folder, firstChunk: number, lastChunk: number, wallStartS: wallEndS - chunkSeconds, wallEndS });
  }
  return segments;
}
