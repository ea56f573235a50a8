/*
 * Checks unpackSnappy with round trips through packSnappy, with handwritten blocks for each form
 * of copy, and with damaged blocks that it must refuse. In most handwritten blocks the first
 * number is the unpacked size, and 0, 97 is a literal of the single letter a.
 */
import { expect, test } from 'vitest';
import { packSnappy } from '../../../test/pretend/demo-writer/pack-snappy.ts';
import { unpackSnappy } from './snappy.ts';

/**
 * Computed, not random, so every run packs the same bytes.
 */
const noise = Buffer.from(Array.from({ length: 70_000 }, (_, i) => (Math.imul(i, 2654435761) >>> 13) & 255));

test.each([
  ['nothing', Buffer.alloc(0)],
  ['a word', Buffer.from('smoke')],
  ['a repeated letter', Buffer.alloc(1000, 'a')],
  ['repeated phrases', Buffer.from('go B, go B! '.repeat(40) + 'no, go A')],
  ['noise', noise],
  ['noise that comes twice', Buffer.concat([noise.subarray(0, 3000), noise.subarray(0, 3000)])],
])('unpacks %s', (_, data) => {
  expect(Buffer.from(unpackSnappy(packSnappy(data))).equals(data)).toBe(true);
});

// The byte before the copy says which of its three forms follows.
test.each([
  ['short', [8, 0, 97, 0b000_011_01, 1]],
  ['long', [8, 0, 97, (6 << 2) | 2, 1, 0]],
  ['far', [8, 0, 97, (6 << 2) | 3, 1, 0, 0, 0]],
])('reads the %s form of a copy', (_, packed) => {
  // Each form copies 7 bytes from distance 1, which makes 8 letters out of the first.
  expect(Buffer.from(unpackSnappy(Uint8Array.from(packed))).toString()).toBe('aaaaaaaa');
});

// The message is checked too, so that a failed allocation would not pass as a refusal. The last
// case claims 4294967295 bytes, while 7 packed bytes may claim 512 at most.
test.each([
  ['is empty', []],
  ['copies from before the start', [8, 0, 97, (6 << 2) | 2, 5, 0]],
  ['holds more than it says', [1, (4 << 2) | 0, 1, 2, 3, 4, 5]],
  ['holds less than it says', [9, 0, 97]],
  ['asks for gigabytes', [255, 255, 255, 255, 15, 0, 97]],
])('refuses data that %s', (_, packed) => expect(() => unpackSnappy(Uint8Array.from(packed))).toThrow(/packed data/));
