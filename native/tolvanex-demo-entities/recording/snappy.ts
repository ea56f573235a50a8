/**
 * Unpacks raw Snappy blocks: a varint with the unpacked size, then literals and copies of earlier
 * output. Both exported functions run the same loop and differ only in the memory they give it.
 * unpackSnappyOnce lends out the spare block, so its result holds only until its next call;
 * unpackSnappy makes a new array each time.
 */
const spareSize = 1 << 16;
let spare = new Uint8Array(spareSize);

/** Unpacks one raw Snappy block into memory that the next call uses again. */
export function unpackSnappyOnce(packed: Uint8Array): Uint8Array {
  return unpack(packed, (size) => {
    // Twice the size, so that slightly larger blocks after this one find room without a new array.
    if (size > spare.length) spare = new Uint8Array(size * 2);
    return spare.subarray(0, size);
  });
}

/** Unpacks one raw Snappy block. */
export const unpackSnappy = (packed: Uint8Array): Uint8Array => unpack(packed, (size) => new Uint8Array(size));

function unpack(packed: Uint8Array, newBlock: (size: number) => Uint8Array): Uint8Array {
  let from = 0;
  let size = 0;
  for (let scale = 1; ; scale *= 128) {
    const byte = packed[from++];
    if (byte === undefined) throw new Error('packed data is empty');
    size += (byte & 127) * scale;
    if (byte < 128) break;
  }
  // The format cannot pack tighter than this; a damaged size must not ask for gigabytes.
  if (size > packed.length * 64 + 64) throw new Error('packed data has an impossible size');

  const out = newBlock(size);
  let to = 0;
  while (from < packed.length) {
    const tag = packed[from++]!;
    let length = (tag >> 2) + 1;
    let distance: number;
    switch (tag & 3) {
      case 0: {
        // 61 to 64 mean that the length, less one, follows in 1 to 4 bytes: tag 240 gives 61, and
        // a next byte of 99 makes the length 100.
        if (length > 60) {
          const lengthBytes = length - 60;
          length = 1;
          for (let i = 0; i < lengthBytes; i++) length += packed[from + i]! * 2 ** (8 * i);
          from += lengthBytes;
        }
        if (from + length > packed.length || to + length > size) throw new Error('packed data is damaged');
        if (length > 32) out.set(packed.subarray(from, from + length), to);
        else for (let i = 0; i < length; i++) out[to + i] = packed[from + i]!;
        from += length;
        to += length;
        continue;
      }
      case 1:
        // The short form copies 4 to 11 bytes, and the tag's top three bits extend the distance to
        // 2047.
        length = ((tag >> 2) & 7) + 4;
        distance = ((tag >> 5) << 8) | packed[from++]!;
        break;
      case 2:
        distance = packed[from]! | (packed[from + 1]! << 8);
        from += 2;
        break;
      default:
        // Kept unsigned: a negative distance would slip past the check below.
        distance =
          (packed[from]! | (packed[from + 1]! << 8) | (packed[from + 2]! << 16) | (packed[from + 3]! << 24)) >>> 0;
        from += 4;
    }
    if (distance === 0 || distance > to || to + length > size) throw new Error('packed data is damaged');
    // Source and target may overlap: a short distance repeats itself.
    for (const end = to + length; to < end; to++) out[to] = out[to - distance]!;
  }
  // The spare block still holds bytes of earlier calls, which a short result would otherwise
  // expose as data.
  if (to !== size) throw new Error('packed data is incomplete');
  return out;
}
