import { lastRowAt } from './player-series.ts';

/** When each frame of a video shows, in seconds, rising. */
export type FrameTimes = Float64Array;

/** Two frames listed closer than this can't be told apart by seeking. */
const leastGapSeconds = 0.0167;
/** Lands a seek inside the frame, not on its edge. */
const seekNudgeSeconds = 0.0003;
const edgeToleranceSeconds = 0.0007;
const tailSeconds = 0.25;

const known = new WeakMap<object, FrameTimes>();

/** Converts a video's list in ms; nothing for a video without one. */
export function frameTimesOf(listMs: ArrayLike<number> | null | undefined): FrameTimes | undefined {
  if (!listMs?.length) return undefined;
  let times = known.get(listMs);
  if (!times) {
    times = Float64Array.from(listMs, (ms) => ms / 1000);
    known.set(listMs, times);
  }
  return times;
}

const coversTime = (times: FrameTimes, seconds: number) => times.length > 0 && seconds <= times.at(-1)! + tailSeconds;

export const listedFrameAt = (times: FrameTimes, seconds: number) =>
  times.length ? Math.max(0, lastRowAt(times, seconds + 1e-9)) : -1;

/** The frame on screen at a time; -1 without frames. */
export function frameIndexAt(times: FrameTimes, seconds: number): number {
  let frame = listedFrameAt(times, seconds);
  while (frame > 0 && times[frame - 1]! + leastGapSeconds - edgeToleranceSeconds > seconds) frame--;
  return frame;
}

const seekTimeOf = (times: FrameTimes, frame: number) =>
  Math.max(times[frame]!, frame > 0 ? times[frame - 1]! + leastGapSeconds : 0) + seekNudgeSeconds;

/** Where to seek to see the frame that shows at a time. */
export const snapToFrame = (times: FrameTimes, seconds: number) =>
  coversTime(times, seconds) ? seekTimeOf(times, frameIndexAt(times, seconds)) : seconds;

/** Where to seek to see the frame `delta` frames from another; nothing past either end. */
export function stepFrame(times: FrameTimes, frame: number, delta: number): number | undefined {
  const target = frame + delta;
  return frame < 0 || target < 0 || target >= times.length ? undefined : seekTimeOf(times, target);
}
