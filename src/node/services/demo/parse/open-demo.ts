/*
 * Turns packed demos into plain ones on disk. While openLocalDemo leaves the packed file alone and
 * writes a copy that the caller has to clean up, unpackDownload puts the demo beside the packed
 * file and deletes the latter. Both try to remove what was half written when unpacking fails.
 */
import { createReadStream, createWriteStream, existsSync } from 'node:fs';
import { mkdir, mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { pipeline } from 'node:stream/promises';
import * as zlib from 'node:zlib';
import { replaceFile } from '../../storage/files/write-file.ts';
import { largestDemoBytes } from '../tuning.ts';
import { unpackBzip } from './unpack-bzip.ts';

export type OpenedDemo = {
  demoPath: string;
  /** Whether the file is a copy of ours. */
  isCopy: boolean;
  cleanup(): Promise<void>;
};

const missingZstandard = "This version can't open .dem.zst files. Update Tolvanex or extract the .dem first.";

/** A demo as a plain `.dem`. What is packed is unpacked into `folder`, or into a temporary one. */
export async function openLocalDemo(path: string, folder?: string, mostBytes = largestDemoBytes): Promise<OpenedDemo> {
  const [, packing] = /\.dem\.(gz|zst)$/i.exec(path) ?? [];
  if (!packing) return { demoPath: path, isCopy: false, cleanup: async () => {} };
  const isZstandard = packing.toLowerCase() === 'zst';
  // Older runtimes lack it.
  if (isZstandard && !zlib.createZstdDecompress) throw new Error(missingZstandard);
  if (folder) await mkdir(folder, { recursive: true });
  const target = folder ?? (await mkdtemp(join(tmpdir(), 'tolvanex-local-demo-')));
  // Removes the folder with everything in it, even one that the caller passed in.
  const cleanup = () => rm(target, { recursive: true, force: true, maxRetries: 3, retryDelay: 100 });
  const demoPath = join(target, 'download.dem');
  try {
    await pipeline(
      createReadStream(path),
      isZstandard ? zlib.createZstdDecompress() : zlib.createGunzip(),
      async function* (chunks: AsyncIterable<Buffer>) {
        // Counted after unpacking, chunk by chunk, since a small packed file can become a huge
        // one. The error below ends the whole pipeline.
        let bytes = 0;
        for await (const chunk of chunks) {
          bytes += chunk.length;
          if (bytes > mostBytes) throw new Error('The compressed demo is too large to unpack');
          yield chunk;
        }
      },
      createWriteStream(demoPath, { flags: 'wx' }),
    );
  } catch (error) {
    await cleanup().catch(() => {});
    throw error;
  }
  return { demoPath, isCopy: true, cleanup };
}

/** Puts the demo of a downloaded `.bz2` in its place. Another path is answered as it is. */
export async function unpackDownload(path: string): Promise<string> {
  if (!/\.bz2$/i.test(path)) return path;
  const demoPath = path.slice(0, -'.bz2'.length);
  // If the demo is already there, nothing is unpacked again and only the packed file is left to
  // delete.
  if (!existsSync(demoPath)) {
    if (!existsSync(path)) throw new Error(`demo file missing: ${path}`);
    // The demo gets its final name only after unpacking has succeeded, so a half-written one is
    // not mistaken for it on the next call.
    const partPath = `${demoPath}.part`;
    try {
      await unpackBzip(path, partPath);
      await replaceFile(partPath, demoPath);
    } catch (error) {
      await rm(partPath, { force: true }).catch(() => {});
      throw error;
    }
  }
  await rm(path, { force: true });
  return demoPath;
}
