/*
 * Checks the three slots and an unusable aspect against boxes that share one window origin.
 */
import { expect, test } from 'vitest';
import { placeSecondPicture } from './second-picture.ts';

const container = { left: 10, top: 10, width: 1000, height: 700 };
const area = { left: 30, top: 50, width: 960, height: 600 };
const box = { left: 110, top: 50, width: 800, height: 450 };
const boxes = { container, area, box };

// The window is 800 * 0.34 = 272 wide and 136 high, so the caption starts at 52 + 136 + 6 = 194.
test.each([
  { slot: 'full', aspect: 1, expected: { left: 200, top: 40, width: 600, height: 600 } },
  { slot: 'window', aspect: 2, expected: { left: 112, top: 52, width: 272, height: 136 } },
  { slot: 'caption', aspect: 2, expected: { left: 112, top: 194, maxWidth: 776 } },
  { slot: 'window', aspect: NaN, expected: {} },
])('a second picture as $slot, $aspect wide', ({ slot, aspect, expected }) => {
  expect(placeSecondPicture(slot, aspect, boxes)).toEqual(expected);
});
