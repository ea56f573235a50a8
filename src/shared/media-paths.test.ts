/*
 * Checks that a video path survives the way into a note's source or a media address and back.
 */
import { expect, test } from 'vitest';
import { mediaAddressOf, videoPathOf, videoPathOfMediaAddress, videoSrcOf } from './media-paths.ts';

// A `%` already in a file name is escaped too: `%20` becomes `%2520`, so decoding gives back the
// literal `%20` and not a blank.
test.each([
  ['/home/me/Videos/match.mkv', 'file-stream://file:///home/me/Videos/match.mkv'],
  ['C:\\Videos\\match.mkv', 'file-stream://file://C:/Videos/match.mkv'],
  ['\\\\nas\\games\\match.mkv', 'file-stream://file:////nas/games/match.mkv'],
  ['D:\\Spiele für mich\\Größe 1.mkv', 'file-stream://file://D:/Spiele für mich/Größe 1.mkv'],
  ['/v/100% #1 why?.mkv', 'file-stream://file:///v/100%25 %231 why%3F.mkv'],
  ['/v/not%20a%20blank.mkv', 'file-stream://file:///v/not%2520a%2520blank.mkv'],
])('%s', (videoPath, address) => {
  expect(videoPathOf(videoSrcOf(videoPath))).toBe(videoPath);
  expect(mediaAddressOf(videoPath)).toBe(address);
  expect(videoPathOfMediaAddress(address)).toBe(videoPath);
  // The request carries the address as the browser writes it.
  expect(videoPathOfMediaAddress(new URL(address).href)).toBe(videoPath);
});

// In turn: an empty path, a lone `%` that can't be decoded, which must not throw, and another
// scheme.
test.each(['file-stream://file://', 'file-stream://file:///v/%.mkv', 'https://file//v/a.mkv'])(
  'no media address: %s',
  (address) => expect(videoPathOfMediaAddress(address)).toBeUndefined(),
);
