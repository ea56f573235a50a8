/*
 * Checks that a notification's address carries the right query, and that an id comes back from its
 * address unchanged.
 */
import { expect, test } from 'vitest';
import { idInAddress, notifiedAddress } from './addresses.ts';

// 95.7 is cut to 95, a recap wins over a time, and 0, undefined and NaN leave no query.
test.each([
  { time: 95.7, recap: false, query: '?time=95' },
  { time: 95, recap: true, query: '?recap=session' },
  { time: 0, recap: false, query: '' },
  { time: undefined, recap: false, query: '' },
  { time: Number.NaN, recap: false, query: '' },
])('a notification with time $time and recap $recap', ({ time, recap, query }) => {
  const address = notifiedAddress('C:\\Käse #1?\\100%2F.mkv', time, recap);
  expect(address).toBe(`/review/C%3A%5CK%C3%A4se%20%231%3F%5C100%252F.mkv${query}`);
  expect(idInAddress(address.split('?')[0]!)).toBe('C:\\Käse #1?\\100%2F.mkv');
});

// `100%` is a broken escape: decoding throws, which counts as no id.
test.each(['/review', '/review/', '/review/100%'])('there is no id in %s', (pathname) => {
  expect(idInAddress(pathname)).toBeUndefined();
});
