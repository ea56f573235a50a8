/*
 * Compresses bytes into a raw Snappy block: the unpacked length, then literals and copies. One
 * pass looks up four-byte words in a small hash table; bytes without a match wait in a pending
 * literal, which is written before the next copy.
 */
import { varint } from './protobuf.ts';

const tableBits = 11;
const shortestMatch = 4;
const longestCopy = 64;
const farthest = 0xffff;

/** Packs one raw Snappy block, greedily. */
export function packSnappy(data: Uint8Array): Buffer {
  const out: Uint8Array[] = [varint(data.length)];
  const view = new DataView(data.buffer, data.byteOffset, data.byteLength);
  const seen = new Int32Array(1 << tableBits).fill(-1);
  let literalStart = 0;
  let at = 0;
  const endLiteral = () => {
    if (at > literalStart) out.push(literal(data.subarray(literalStart, at)));
  };
  while (at + shortestMatch <= data.length) {
    const word = view.getUint32(at, true);
    const slot = Math.imul(word, 0x1e35a7bd) >>> (32 - tableBits);
    const match = seen[slot]!;
    seen[slot] = at;
    // Different words can share a slot, so the word itself is compared; the distance must fit the
    // two bytes of a copy.
    if (match < 0 || at - match > farthest || view.getUint32(match, true) !== word) {
      at++;
      continue;
    }
    endLiteral();
    let length = shortestMatch;
    // The match may overlap the bytes it matches: eight equal bytes become one literal byte and a
    // copy of length 7 at distance 1.
    while (length < longestCopy && at + length < data.length && data[match + length] === data[at + length]) length++;
    const distance = at - match;
    out.push(Uint8Array.of(((length - 1) << 2) | 2, distance & 255, distance >> 8));
    at += length;
    literalStart = at;
  }
  at = data.length;
  endLiteral();
  return Buffer.concat(out);
}

function literal(data: Uint8Array): Buffer {
  const last = data.length - 1;
  if (last < 60) return Buffer.concat([Uint8Array.of(last << 2), data]);
  // For 300 bytes, last is 299: two length bytes, tag 244, then 43 and 1.
  const lengthBytes = last < 256 ? 1 : last < 65536 ? 2 : 3;
  const tag = (59 + lengthBytes) << 2;
  return Buffer.concat([
    Uint8Array.of(tag, last & 255, (last >> 8) & 255, last >> 16).subarray(0, 1 + lengthBytes),
    data,
  ]);
}
