/*
 * Checks that only a file name that begins with pov_ and holds a full id gives that id, in lower
 * case, and that the address lowers its case too.
 */
import { expect, test } from 'vitest';
import { segmentedPovId, segmentedPovUrl } from './segmented-pov.ts';

test.each([
  ['C:\\Shares\\pov_0A1B2C3D-0000-4000-8000-00000000ABCD.m3u8', '0a1b2c3d-0000-4000-8000-00000000abcd'],
  ['pov_0a1b2c3d-0000-4000-8000-00000000abcd.m3u8', '0a1b2c3d-0000-4000-8000-00000000abcd'],
  ['/shares/my-pov_0a1b2c3d-0000-4000-8000-00000000abcd.m3u8', null],
  ['/shares/pov_0a1b2c3d.m3u8', null],
])('%s holds the recording %s', (path, id) => expect(segmentedPovId(path)).toBe(id));

test('a recording in segments has one address', () => {
  expect(segmentedPovUrl('0A1B')).toBe('team-stream://0a1b/pov.mp4');
});
