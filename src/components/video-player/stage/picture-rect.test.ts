/*
 * Checks how a picture is fitted into a box, which aspect it is shown with and where an edge arrow
 * lands, on numbers small enough to work out by hand.
 */
import { expect, test } from 'vitest';
import { displayAspect, edgeArrow, fitPictureRect, videoPictureRect } from './picture-rect.ts';

test('a 4:3 picture stands between two bars, or fills the whole box', () => {
  // The height sets the scale: min(1600 / 1024, 900 / 768) is 1.171875, so the picture becomes
  // 1200 by 900 and leaves 200 pixels on either side.
  const rect = { left: 200, top: 0, width: 1200, height: 900, aspect: 4 / 3 };
  expect(fitPictureRect(1600, 900, 1024, 768)).toEqual(rect);
  const video = { videoWidth: 1024, videoHeight: 768, style: { objectFit: 'fill' } } as HTMLVideoElement;
  expect(videoPictureRect(video, 1600, 900)).toEqual({ ...rect, left: 0, width: 1600 });
  expect(fitPictureRect(1600, 900, 0, 768)).toBeNull();
});

test.each([
  { aspect: 4 / 3, enabled: true, shown: 16 / 9 },
  { aspect: 4 / 3, enabled: false, shown: 4 / 3 },
  { aspect: 1.77, enabled: true, shown: 1.77 },
])('an aspect of $aspect is shown as $shown', ({ aspect, enabled, shown }) => {
  expect(displayAspect(aspect, enabled)).toBe(shown);
});

const picture = { left: 100, top: 0, width: 200, height: 100, aspect: 2 };
/**
 * Used by the rows without a direction; with no target either, the arrow falls back to pointing
 * down.
 */
const ahead = { right: 0, up: 0 };
test.each([
  { name: 'on its spot', target: { x: 0.25, y: 0.5, onScreen: true }, at: [150, 50], offscreen: false },
  { name: 'at the right edge', target: { x: 3, y: 0.5, onScreen: false }, at: [290, 50], offscreen: true },
  { name: 'at the top', direction: { right: 0, up: 1 }, at: [200, 10], offscreen: true },
  { name: 'at the bottom when it is right behind', at: [200, 90], offscreen: true },
])('a target is marked $name', ({ target, direction = ahead, at, offscreen }) => {
  // For x = 3 the offset of 500 pixels is scaled by (100 - 10) / 500 to 90, which gives 200 + 90 =
  // 290.
  const arrow = edgeArrow(picture, target, direction);
  expect(arrow.offscreen).toBe(offscreen);
  expect([arrow.x, arrow.y].map(Math.round)).toEqual(at);
});
