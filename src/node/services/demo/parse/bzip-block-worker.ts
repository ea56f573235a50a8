/*
 * Unpacks single bzip2 blocks on a worker thread: each message names a byte range of a file, and
 * the answer is the block's unpacked bytes.
 */
import { closeSync, openSync, readSync } from 'node:fs';
import { parentPort } from 'node:worker_threads';
import bzip from 'seek-bzip';
import type { BzipBlock } from './unpack-bzip.ts';

/** Opens the largest blocks there are. */
const header = Buffer.from('BZh9');
const usualBytes = 1 << 20;

function unpack({ path, fromByte, toByte, bit }: BzipBlock): Uint8Array<ArrayBuffer> {
  // The decoder expects the beginning of a stream, so the header goes before the block's bytes,
  // which moves the block's first bit on by 32.
  const input = Buffer.alloc(header.length + toByte - fromByte);
  header.copy(input);
  const file = openSync(path, 'r');
  try {
    readSync(file, input, header.length, toByte - fromByte, fromByte);
  } finally {
    closeSync(file);
  }
  let next = 0;
  let output = new Uint8Array(usualBytes);
  let used = 0;
  const source = {
    readByte() {
      if (next >= input.length) throw new Error('The compressed demo ends too early');
      return input[next++]!;
    },
    seek(position: number) {
      next = position;
    },
  };
  const target = {
    writeByte(byte: number) {
      if (used === output.length) {
        // Doubles when full: 1 MiB, then 2, then 4.
        const larger = new Uint8Array(2 * used);
        larger.set(output);
        output = larger;
      }
      output[used++] = byte;
    },
  };
  bzip.decodeBlock(
    Object.assign(new bzip.Stream(), source),
    8 * header.length + bit,
    Object.assign(new bzip.Stream(), target),
  );
  return output.subarray(0, used);
}

parentPort!.on('message', (block: BzipBlock) => {
  const bytes = unpack(block);
  // The buffer is moved, not copied, and can't be used here afterwards; each call allocates its
  // own.
  parentPort!.postMessage(bytes, [bytes.buffer]);
});
