/*
 * Unpacks one ZIP archive in a single pass over its entries: demos are counted, checked by their
 * stated size and streamed to disk, and other entries are skipped. The folder is made at the first
 * demo to be taken, so an archive without one leaves no trace. Each demo is written under a
 * partial name and gets its real one once its checksum agrees. An error at one demo fails the
 * whole archive and removes the demos unpacked before it.
 */
import { randomUUID } from 'node:crypto';
import { createWriteStream } from 'node:fs';
import { mkdir, rm, utimes } from 'node:fs/promises';
import { join } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { crc32 } from 'node:zlib';
import { type Entry, openPromise, type ZipFile } from 'yauzl';
import { replaceFile } from '../../storage/files/write-file.ts';
import { largestDemoBytes } from '../tuning.ts';
import type { ImportedArchive } from './import-archives.ts';
import { SafeNames } from './safe-name.ts';

export const mostDemos = 10_000;
const largestTotalBytes = 20 * 2 ** 30;

export type Destination = {
  root: string;
  maxDemos: number;
  /** Told of each new folder, so that it can go when the work is given up. */
  onFolder(folder: string): void;
};

const isDemo = ({ fileName }: Entry) => /\.dem$/i.test(fileName);

/** Unpacks an archive's demos into a folder of their own; a failure leaves nothing behind. */
export async function unpackArchive(archivePath: string, destination: Destination): Promise<ImportedArchive> {
  // With validateEntrySizes the stream fails when an entry holds more or less than it states. The
  // limits in checkSize rest on that, for they see only the stated size.
  const zip = await openPromise(archivePath, { lazyEntries: true, validateEntrySizes: true }).catch(() => {
    throw new Error("Couldn't open that ZIP file");
  });
  const archive: ImportedArchive = { archivePath, demoPaths: [], entryNames: [], demoEntryCount: 0, extractedBytes: 0 };
  const names = new SafeNames();
  let folder: string | undefined;
  try {
    for await (const entry of zip.eachEntry()) {
      if (!isDemo(entry)) continue;
      archive.demoEntryCount++;
      if (archive.demoEntryCount > mostDemos) throw new Error(`Archive contains more than ${mostDemos} demo files`);
      // The loop goes on for the sake of demoEntryCount, so demos beyond the limit are counted but
      // not unpacked.
      if (archive.demoPaths.length >= destination.maxDemos) continue;
      checkSize(entry, archive.extractedBytes);
      if (!folder) {
        folder = join(destination.root, `${new SafeNames().next(archivePath)}-${randomUUID()}`);
        // Told before the folder is made, so there is no moment in which it exists and nobody
        // knows of it.
        destination.onFolder(folder);
        await mkdir(folder, { recursive: true });
      }
      const demoPath = join(folder, `${names.next(entry.fileName)}.dem`);
      await unpackEntry(zip, entry, demoPath);
      archive.demoPaths.push(demoPath);
      archive.entryNames.push(entry.fileName);
      archive.extractedBytes += entry.uncompressedSize;
    }
    return archive;
  } catch (error) {
    if (folder) await rm(folder, { recursive: true, force: true, maxRetries: 3 }).catch(() => {});
    throw error;
  } finally {
    if (zip.isOpen) zip.close();
  }
}

/** By what the archive says; that it keeps to it is checked while unpacking. */
function checkSize(entry: Entry, extractedBytes: number) {
  const { fileName, uncompressedSize } = entry;
  if (entry.isEncrypted()) throw new Error(`Password-protected demos aren't supported (${fileName})`);
  const isSize = Number.isSafeInteger(uncompressedSize) && uncompressedSize >= 0;
  if (!isSize || uncompressedSize > largestDemoBytes) throw new Error(`${fileName} is too large to extract`);
  if (extractedBytes + uncompressedSize > largestTotalBytes) {
    throw new Error('The demos in this ZIP go over the 20 GB limit');
  }
}

async function unpackEntry(zip: ZipFile, entry: Entry, demoPath: string) {
  const partialPath = `${demoPath}.partial`;
  try {
    const packed = await zip.openReadStreamPromise(entry);
    let sum = 0;
    async function* summed(chunks: AsyncIterable<Buffer>) {
      for await (const chunk of chunks) {
        // Each call goes on from the last sum, which gives the checksum of the whole demo without
        // holding it in memory.
        sum = crc32(chunk, sum);
        yield chunk;
      }
    }
    // 'wx' refuses to write over an existing file, and flush brings the data to the disk before
    // the rename.
    await pipeline(packed, summed, createWriteStream(partialPath, { flags: 'wx', flush: true }));
    if (sum !== entry.crc32) throw new Error('The checksum differs');
    await replaceFile(partialPath, demoPath);
    const modified = entry.getLastModDate();
    await utimes(demoPath, modified, modified);
  } catch (cause) {
    // After the rename nothing has this name any more, which force lets pass; the demo itself then
    // goes with the folder.
    await rm(partialPath, { force: true }).catch(() => {});
    // A full disk is no fault of the archive.
    const isSystemError = cause instanceof Error && 'syscall' in cause;
    throw isSystemError ? cause : new Error(`Couldn't read ${entry.fileName}`, { cause });
  }
}
