import { open, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { chunkName, initName, type Stream } from './clip-name.ts';

/** The content of the first box at a path such as `moof`, `traf`, `tfdt`; as much of it as was read. */
function boxAt(data: Buffer, [type, ...inner]: readonly string[]): Buffer | undefined {
  for (let at = 0; at + 16 <= data.length;) {
    const shortSize = data.readUInt32BE(at);
    const headerSize = shortSize === 1 ? 16 : 8;
    const size = shortSize === 1 ? Number(data.readBigUInt64BE(at + 8)) : shortSize || data.length - at;
    if (size < headerSize) return undefined;
    if (data.toString('latin1', at + 4, at + 8) === type) {
      const content = data.subarray(at + headerSize, at + size);
      return inner.length > 0 ? boxAt(content, inner) : content;
    }
    at += size;
  }
  return undefined;
}

/** Ticks a second of a stream, from its initialisation segment. */
export async function readTimescale(folder: string, stream: Stream): Promise<number | undefined> {
  const header = boxAt(await readFile(join(folder, initName(stream))), ['moov', 'trak', 'mdia', 'mdhd']);
  return header?.readUInt32BE(header[0] === 1 ? 20 : 12);
}

/** Where a chunk begins on its stream's own time, in ticks. */
export async function readChunkStart(folder: string, stream: Stream, number: number): Promise<number | undefined> {
  const file = await open(join(folder, chunkName(stream, number)));
  try {
    // The time stands at the front, before the list of samples.
    const { buffer, bytesRead } = await file.read(Buffer.alloc(4096), 0, 4096, 0);
    const time = boxAt(buffer.subarray(0, bytesRead), ['moof', 'traf', 'tfdt']);
    return time && (time[0] === 1 ? Number(time.readBigUInt64BE(4)) : time.readUInt32BE(4));
  } finally {
    await file.close();
  }
}
