/*
 * Checks that clip names are read back into a video name and times, and that a written name
 * survives the round trip.
 */
import { expect, test } from 'vitest';
import { clipFileName, readClipName } from './clip-names.ts';

test.each([
  ['x_clip_1m05s-1m20s_3.mp4', { videoName: 'x', startSec: 65, endSec: 80 }],
  ['a_clip_b_clip_0s-59s_17.mp4', { videoName: 'a_clip_b', startSec: 0, endSec: 59 }],
  ['My best ace.mp4', { videoName: 'My best ace.mp4', startSec: 0, endSec: 0 }],
])('%s', (name, cut) => expect(readClipName(name)).toEqual(cut));

test('a clip is named after its match and its times', () => {
  // The start floors to 3599 and the length of 12.3 rounds to 12, so the end is 3611.
  const name = clipFileName({ videoName: 'de_nuke_2026', startSec: 3599.9, endSec: 3612.2 }, 7);
  expect(name).toBe('de_nuke_2026_clip_59m59s-60m11s_7.mp4');
  expect(readClipName(name)).toEqual({ videoName: 'de_nuke_2026', startSec: 3599, endSec: 3611 });
  expect(clipFileName({ videoName: 'v', startSec: 4.2, endSec: 5.3 }, 1)).toBe('v_clip_4s-5s_1.mp4');
});
