import { fstatSync, readSync } from 'node:fs';

const headerBytes = 512;
const stretchBytes = 64 * 1024;

/** Reads numbers anywhere in a file, touching as little of it as it can. */
export class FileWindow {
  readonly size: number;
  private readonly file: number;
  private readonly bytes = new Uint8Array(stretchBytes);
  private start = 0;
  private end = 0;

  constructor(file: number) {
    this.file = file;
    this.size = fstatSync(file).size;
  }

  /** The byte at a position; 0 past the end of the file. */
  byteAt(position: number): number {
    if (position < this.start || position >= this.end) this.moveTo(position);
    return position < this.end ? this.bytes[position - this.start]! : 0;
  }

  /** Big-endian and unsigned. */
  numberAt(position: number, length: number): number {
    let value = 0;
    for (let i = 0; i < length; i++) value = value * 256 + this.byteAt(position + i);
    return value;
  }

  private moveTo(position: number) {
    // A short way on, what lies between is small: then one long read beats many. After a picture, only headers count.
    const isNear = position >= this.end && position - this.end < headerBytes * 8;
    const length = readSync(this.file, this.bytes, 0, isNear ? stretchBytes : headerBytes, position);
    this.start = position;
    this.end = position + length;
  }
}
