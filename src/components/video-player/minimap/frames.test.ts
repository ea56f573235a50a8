/*
 * Drives the pacer and the statistics with invented timestamps, so no real display or clock is
 * involved. The statistics get their focus check passed in, which lets a test move the page to the
 * background.
 */
import { expect, test } from 'vitest';
import { framePacer } from './frame-pacer.ts';
import { FrameStatistics } from './frame-statistics.ts';

/** Which of the frames of a display are painted. */
function paint(displayHz: number, frames: number, pacer = framePacer()) {
  // Starts at 1000 because both classes of timekeeping take 0 for no earlier frame.
  return Array.from({ length: frames }, (_, i) => pacer.shouldPaint(1000 + (i * 1000) / displayHz));
}

test.each([
  { displayHz: 60, stride: 1, paintedHz: 60 },
  { displayHz: 75, stride: 1, paintedHz: 75 },
  { displayHz: 100, stride: 1, paintedHz: 100 },
  { displayHz: 120, stride: 1, paintedHz: 120 },
  { displayHz: 144, stride: 2, paintedHz: 72 },
  { displayHz: 165, stride: 2, paintedHz: 82.5 },
  { displayHz: 240, stride: 2, paintedHz: 120 },
  { displayHz: 360, stride: 3, paintedHz: 120 },
])('a $displayHz Hz display paints every $stride. frame', ({ displayHz, stride, paintedHz }) => {
  const pacer = framePacer();
  // The first 80 frames cover the learning phase. The 120 that remain divide evenly by strides 1,
  // 2 and 3.
  const painted = paint(displayHz, 200, pacer).slice(-120);
  expect(painted.filter(Boolean)).toHaveLength(120 / stride);
  expect(pacer.stride()).toBe(stride);
  expect(pacer.displayHz()).toBeCloseTo(displayHz);
  expect(pacer.targetHz()).toBeCloseTo(paintedHz);
});

test('every frame is painted until the display is known, and again after a reset', () => {
  const pacer = framePacer();
  // Eleven frames make ten intervals, so the first estimate falls in the eleventh call and can't
  // hold back the ten before it.
  expect(paint(144, 11, pacer).slice(0, 10)).not.toContain(false);
  paint(144, 100, pacer);
  pacer.reset();
  expect(pacer.debug()).toEqual({ periodMs: 0, slackMs: 0, stride: 1, targetPeriodMs: 0, samples: 0 });
  expect(paint(144, 10, pacer)).not.toContain(false);
});

test('stalls say nothing about the display', () => {
  const pacer = framePacer();
  // The intervals are 0, 100, 400 and 10 ms; only the last counts, since 100 is already too long.
  for (const timestamp of [1000, 1000, 1100, 1500, 1510]) pacer.shouldPaint(timestamp);
  expect(pacer.debug().samples).toBe(1);
});

test('statistics leave out pauses and a page in the background', () => {
  let focused = true;
  const statistics = new FrameStatistics(() => focused);
  // Of the intervals 10, 20, 1470 and 10 the third is a pause, and 20 is a long frame because it
  // exceeds 1.5 × 10.
  for (const timestamp of [1000, 1010, 1030, 2500, 2510]) statistics.record(timestamp, 10);
  expect(statistics).toMatchObject({ total: 3, longFrames: 1, count: 3 });
  expect(statistics.framesPerSecond).toBeCloseTo((100 * 0.9 + 50 * 0.1) * 0.9 + 100 * 0.1);
  focused = false;
  statistics.record(2520, 10);
  focused = true;
  // The frame in the background cleared the last timestamp, so 2530 only starts a new interval and
  // 2540 adds the fourth.
  for (const timestamp of [2530, 2540]) statistics.record(timestamp, 10);
  expect(statistics.total).toBe(4);
});
