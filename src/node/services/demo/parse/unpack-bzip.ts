import { once } from 'node:events';
import { open } from 'node:fs/promises';
import { availableParallelism } from 'node:os';
import { extname, join } from 'node:path';
import { Worker } from 'node:worker_threads';

/** One block of a packed file: these bytes, from that bit on. */
export type BzipBlock = { path: string; fromByte: number; toByte: number; bit: number };

const blockMark = 0x314159265359n;
const markBytes = 6;
const windowBytes = 4 << 20;
const mostThreads = 4;
const blocksAtOnce = 4;

/** Unpacks the blocks side by side: one after another, a match of half an hour takes a minute. */
export async function unpackBzip(fromPath: string, toPath: string) {
  const blocks = await findBlocks(fromPath);
  const entry = join(import.meta.dirname, `bzip-block-worker${extname(import.meta.filename)}`);
  const count = Math.min(mostThreads, availableParallelism(), blocks.length);
  const threads = Array.from({ length: count }, () => new Worker(entry));
  const output = await open(toPath, 'w');
  try {
    const batchSize = threads.length * blocksAtOnce;
    for (let start = 0; start < blocks.length; start += batchSize) {
      const batch = blocks.slice(start, start + batchSize);
      const unpacked: Uint8Array[] = [];
      const work = async (thread: Worker, lane: number) => {
        for (let i = lane; i < batch.length; i += threads.length) {
          thread.postMessage(batch[i]);
          [unpacked[i]] = (await once(thread, 'message')) as [Uint8Array];
        }
      };
      await Promise.all(threads.map(work));
      for (const bytes of unpacked) await output.writeFile(bytes);
    }
    await output.sync();
  } finally {
    await output.close();
    await Promise.all(threads.map((thread) => thread.terminate()));
  }
}

/** Blocks begin at any bit, each with the same mark. */
async function findBlocks(path: string): Promise<BzipBlock[]> {
  const file = await open(path);
  try {
    const { size } = await file.stat();
    const window = Buffer.alloc(windowBytes + markBytes);
    if ((await file.read(window, 0, 4, 0)).bytesRead < 4 || window.toString('latin1', 0, 3) !== 'BZh') {
      throw new Error('The compressed demo is damaged');
    }
    const starts: number[] = [];
    for (let from = 0; from < size; from += windowBytes) {
      const { bytesRead } = await file.read(window, 0, window.length, from);
      findMarks(window, Math.min(windowBytes, bytesRead - markBytes), (byte, bit) =>
        starts.push(8 * (from + byte) + bit),
      );
    }
    return starts.map((start, i) => ({
      path,
      fromByte: Math.floor(start / 8),
      // The next block's first byte may hold this one's last bits.
      toByte: i + 1 < starts.length ? Math.floor(starts[i + 1]! / 8) + 1 : size,
      bit: start % 8,
    }));
  } finally {
    await file.close();
  }
}

/** For every bit a mark may begin at: the two bytes after the one it begins in. */
const afterStart = Array.from({ length: 8 }, (_, bit) => Number((blockMark >> BigInt(24 + bit)) & 0xffffn));
const mayFollow = Uint8Array.from({ length: 256 }, (_, byte) => Number(afterStart.some((two) => two >> 8 === byte)));

function findMarks(bytes: Buffer, count: number, found: (byte: number, bit: number) => void) {
  for (let at = 0; at < count; at++) {
    if (mayFollow[bytes[at + 1]!] === 0) continue;
    const bit = afterStart.indexOf((bytes[at + 1]! << 8) | bytes[at + 2]!);
    if (bit < 0) continue;
    const seven = (BigInt(bytes.readUIntBE(at, markBytes)) << 8n) | BigInt(bytes[at + markBytes] ?? 0);
    if (((seven >> BigInt(8 - bit)) & 0xffffffffffffn) === blockMark) found(at, bit);
  }
}
