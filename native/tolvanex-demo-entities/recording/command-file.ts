import { closeSync, openSync, readSync } from 'node:fs';

export type Command = { kind: number; tick: number; packed: boolean; body: Uint8Array };

export const commandKinds = {
  stop: 0,
  header: 1,
  sendTables: 4,
  classInfo: 5,
  packet: 7,
  signonPacket: 8,
  fullPacket: 13,
} as const;

export const headerBytes = 16;
const windowBytes = 4 << 20;
const longestPrefix = 15;
const packedFlag = 64;
/** Far above any real command; a damaged size must not ask for gigabytes. */
const largestCommand = 256 << 20;

/** Reads a recording command by command: real ones pass 2 GiB, more than one buffer holds. */
export class CommandFile {
  private readonly file: number;
  private window = Buffer.allocUnsafe(windowBytes);
  private from = 0;
  private to = 0;
  private readBytes = 0;

  constructor(path: string) {
    this.file = openSync(path, 'r');
    this.fill(headerBytes);
    if (this.window.toString('latin1', 0, 8) !== 'PBDEMS2\0') {
      this.close();
      throw new Error('not a source2 demo');
    }
    this.from = headerBytes;
  }

  close() {
    closeSync(this.file);
  }

  /** Where in the file the last command ended. */
  get position() {
    return this.readBytes - (this.to - this.from);
  }

  /**
   * The next whole command, or nothing at the end. A recording that was cut off ends with its last whole
   * command. The body lies in the window: it is gone with the next call.
   */
  next(): Command | undefined {
    this.fill(longestPrefix);
    const kind = this.varint();
    const tick = this.varint();
    const size = this.varint();
    if (kind === undefined || tick === undefined || size === undefined || size > largestCommand) return undefined;
    if (!this.fill(size)) return undefined;
    this.from += size;
    return {
      kind: kind & ~packedFlag,
      packed: (kind & packedFlag) !== 0,
      tick: tick | 0,
      body: this.window.subarray(this.from - size, this.from),
    };
  }

  private varint(): number | undefined {
    let value = 0;
    for (let shift = 0; shift < 35 && this.from < this.to; shift += 7) {
      const byte = this.window[this.from++]!;
      value += (byte & 127) * 2 ** shift;
      if (byte < 128) return value;
    }
    return undefined;
  }

  /** Makes sure that this many bytes lie ahead, if the file still has them. */
  private fill(needed: number): boolean {
    if (this.to - this.from >= needed) return true;
    const target = needed > this.window.length ? Buffer.allocUnsafe(needed + windowBytes) : this.window;
    this.window.copy(target, 0, this.from, this.to);
    this.window = target;
    this.to -= this.from;
    this.from = 0;
    while (this.to < target.length) {
      const count = readSync(this.file, target, this.to, target.length - this.to, null);
      if (count === 0) break;
      this.to += count;
      this.readBytes += count;
    }
    return this.to >= needed;
  }
}
