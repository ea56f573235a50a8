import { open, rm } from 'node:fs/promises';
import { promisify } from 'node:util';
import { constants, crc32, deflateRaw } from 'node:zlib';
import type { Artifact } from '../../../../shared/records/artifact.ts';
import { replaceFile } from '../../storage/files/write-file.ts';
import { tableNames } from './slice-table.ts';
import { columnToJson, type Table } from './table-json.ts';

const deflate = promisify<Uint8Array, object, Buffer>(deflateRaw);
const level = 6;
const chunkBytes = 1 << 20;
/** Node packs four at a time; a few more keep its threads busy. */
const mostPacking = 8;

const gzipHeader = Buffer.from([0x1f, 0x8b, 8, 0, 0, 0, 0, 0, 0, 0xff]);
/** An empty last block. */
const deflateEnd = Buffer.from([3, 0]);

/** Writes the artifact whole or not at all. */
export async function writeArtifact(path: string, artifact: Artifact) {
  const temporaryPath = `${path}.tmp`;
  try {
    await writeGzip(temporaryPath, jsonOf(artifact));
    await replaceFile(temporaryPath, path);
  } catch (error) {
    await rm(temporaryPath, { force: true }).catch(() => {});
    throw error;
  }
}

/** Packs the parts side by side, as one gzip stream: packing takes longer than all the rest. */
async function writeGzip(path: string, parts: Iterable<Buffer>) {
  const file = await open(path, 'w');
  try {
    await file.write(gzipHeader);
    const packing: Promise<Buffer>[] = [];
    let sum = 0;
    let size = 0;
    for (const part of parts) {
      for (let at = 0; at < part.length; at += chunkBytes) {
        const chunk = part.subarray(at, at + chunkBytes);
        packing.push(deflate(chunk, { level, finishFlush: constants.Z_SYNC_FLUSH }));
        if (packing.length > mostPacking) await file.writeFile(await packing.shift()!);
      }
      sum = crc32(part, sum);
      size += part.length;
    }
    for (const chunk of packing) await file.writeFile(await chunk);
    const trailer = Buffer.alloc(8);
    trailer.writeUInt32LE(sum);
    trailer.writeUInt32LE(size % 2 ** 32, 4);
    await file.writeFile(Buffer.concat([deflateEnd, trailer]));
    await file.sync();
  } finally {
    await file.close();
  }
}

function* jsonOf(artifact: Artifact): Generator<Buffer> {
  let separator = '{';
  for (const [name, value] of Object.entries(artifact)) {
    if (value === undefined) continue;
    yield Buffer.from(`${separator}"${name}":`);
    separator = ',';
    if (tableNames.some((table) => table === name)) yield* jsonOfTable(value as Partial<Table>);
    else yield Buffer.from(JSON.stringify(value));
  }
  yield Buffer.from('}');
}

function* jsonOfTable(table: Partial<Table>): Generator<Buffer> {
  let separator = '{';
  for (const [name, column] of Object.entries(table)) {
    if (!column) continue;
    yield Buffer.from(`${separator}"${name}":`);
    yield columnToJson(column);
    separator = ',';
  }
  yield Buffer.from('}');
}
