/*
 * Checks how a time in a video is turned into a frame and a time to seek to, with two frames
 * listed too close together for seeking to tell them apart.
 */
import { expect, test } from 'vitest';
import { frameIndexAt, frameTimesOf, listedFrameAt, snapToFrame, stepFrame } from './frame-times.ts';

// The third frame is listed 5 ms after the second.
const listMs = [100, 200, 205, 300];
const times = frameTimesOf(listMs)!;

test('the list is converted once', () => {
  expect(frameTimesOf(listMs)).toBe(times);
  expect([frameTimesOf([]), frameTimesOf(undefined)]).toEqual([undefined, undefined]);
});

// Frame 2 is listed at 0.205 but shows only from 0.216, and its seek time is 0.2 + 0.0167 +
// 0.0003. Past 0.55, a quarter second after the last frame, the time is returned unchanged.
test.each([
  { seconds: 0, frame: 0, seek: 0.1003 },
  { seconds: 0.2, frame: 1, seek: 0.2003 },
  { seconds: 0.21, frame: 1, seek: 0.2003 },
  { seconds: 0.2161, frame: 2, seek: 0.217 },
  { seconds: 0.5, frame: 3, seek: 0.3003 },
  { seconds: 0.56, frame: 3, seek: 0.56 },
])('$seconds s shows frame $frame, found at $seek s', ({ seconds, frame, seek }) => {
  expect(frameIndexAt(times, seconds)).toBe(frame);
  expect(snapToFrame(times, seconds)).toBeCloseTo(seek, 6);
});

test('steps stay within the video', () => {
  expect(stepFrame(times, 1, 1)).toBeCloseTo(0.217, 6);
  expect([stepFrame(times, 3, 1), stepFrame(times, 0, -1), stepFrame(times, -1, 1)]).toEqual([
    undefined,
    undefined,
    undefined,
  ]);
  expect(listedFrameAt(new Float64Array(), 1)).toBe(-1);
});
