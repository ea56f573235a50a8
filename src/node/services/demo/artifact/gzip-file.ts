import { type FileHandle, open } from 'node:fs/promises';
import { promisify } from 'node:util';
import { constants, crc32, deflateRaw } from 'node:zlib';

const deflate = promisify<Uint8Array, object, Buffer>(deflateRaw);
const options = { level: 6, finishFlush: constants.Z_SYNC_FLUSH, chunkSize: 1 << 18 };
const chunkBytes = 1 << 20;
/** Node packs four at a time; a few more keep its threads busy. */
const mostPacking = 8;

const gzipHeader = Buffer.from([0x1f, 0x8b, 8, 0, 0, 0, 0, 0, 0, 0xff]);
/** An empty last block. */
const deflateEnd = Buffer.from([3, 0]);

/** Packs what it is given side by side, as one gzip stream: packing takes longer than all the rest. */
export class GzipFile {
  private readonly file: FileHandle;
  private readonly packing: Promise<Buffer>[] = [];
  /** Buffers whose content is packed: fresh memory costs more than most of what is done with it. */
  private readonly spare: Buffer[] = [];
  private chunk: Buffer = Buffer.allocUnsafeSlow(chunkBytes);
  private used = 0;
  private sum = 0;
  private size = 0;

  private constructor(file: FileHandle) {
    this.file = file;
  }

  static async create(path: string): Promise<GzipFile> {
    const file = await open(path, 'w');
    await file.writeFile(gzipHeader);
    return new GzipFile(file);
  }

  write(text: string | Uint8Array) {
    const bytes = typeof text === 'string' ? Buffer.from(text) : text;
    for (let at = 0; at < bytes.length;) {
      if (this.used === chunkBytes) this.pack();
      const piece = bytes.subarray(at, at + chunkBytes - this.used);
      this.chunk.set(piece, this.used);
      this.used += piece.length;
      at += piece.length;
    }
  }

  /** Has bytes written straight into the file's buffer: `put` answers where it ended. */
  writeInto(mostBytes: number, put: (chunk: Buffer, at: number) => number) {
    if (this.used + mostBytes > chunkBytes) this.pack();
    this.used = put(this.chunk, this.used);
  }

  /** Waits while much lies ahead. */
  async room() {
    while (this.packing.length > mostPacking) await this.file.writeFile(await this.packing.shift()!);
  }

  async end() {
    this.pack();
    for (const packed of this.packing) await this.file.writeFile(await packed);
    const trailer = Buffer.alloc(8);
    trailer.writeUInt32LE(this.sum);
    trailer.writeUInt32LE(this.size % 2 ** 32, 4);
    await this.file.writeFile(Buffer.concat([deflateEnd, trailer]));
    await this.file.sync();
  }

  async close() {
    await Promise.allSettled(this.packing);
    await this.file.close();
  }

  private pack() {
    const { chunk, used } = this;
    const content = chunk.subarray(0, used);
    this.sum = crc32(content, this.sum);
    this.size += used;
    this.packing.push(
      deflate(content, options).then((packed) => {
        this.spare.push(chunk);
        return packed;
      }),
    );
    this.chunk = this.spare.pop() ?? Buffer.allocUnsafeSlow(chunkBytes);
    this.used = 0;
  }
}
