import { open } from 'node:fs/promises';

/**
 * Whether a chunk was written to its end. After a full drive or a crash one may be cut short or hold only
 * zeros, and the video tool finds nothing of what follows it.
 */
export async function isWholeChunk(path: string): Promise<boolean> {
  await using file = await open(path);
  const { size: fileSize } = await file.stat();
  // Mostly holds the headers of all boxes but the last.
  const start = Buffer.alloc(4096);
  const { bytesRead: startLength } = await file.read(start, 0, start.length, 0);
  let hasMedia = false;
  let at = 0;
  while (at < fileSize) {
    let header = start.subarray(at, Math.max(at, startLength));
    if (header.length < 16) {
      const { buffer, bytesRead } = await file.read(Buffer.alloc(16), 0, 16, at);
      header = buffer.subarray(0, bytesRead);
    }
    if (header.length < 8) return false;
    const shortSize = header.readUInt32BE(0);
    const size = shortSize === 1 && header.length >= 16 ? Number(header.readBigUInt64BE(8)) : shortSize;
    if (size < 8) return false;
    hasMedia ||= header.toString('latin1', 4, 8) === 'mdat';
    at += size;
  }
  return hasMedia && at === fileSize;
}
