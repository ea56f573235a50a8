/** Spare bytes after the data: a 32-bit load near the end must not leave the buffer. */
const paddingBytes = 16;
const scratch = new DataView(new ArrayBuffer(8));

/** Reads values that start at any bit, lowest bit first. */
export class BitReader {
  pos = 0;
  end = 0;
  private bytes: Uint8Array;
  private view: DataView;

  constructor(capacity = 1 << 16) {
    this.bytes = new Uint8Array(capacity + paddingBytes);
    this.view = new DataView(this.bytes.buffer);
  }

  load(source: Uint8Array): this {
    if (source.length + paddingBytes > this.bytes.length) {
      this.bytes = new Uint8Array(source.length * 2 + paddingBytes);
      this.view = new DataView(this.bytes.buffer);
    }
    this.bytes.set(source);
    this.bytes.fill(0, source.length, source.length + paddingBytes);
    this.pos = 0;
    this.end = source.length * 8;
    return this;
  }

  /** Damaged data reads on into the padding; whoever finishes a list asks here. */
  checkEnd() {
    if (this.pos > this.end) throw new Error('data ends inside a value');
  }

  /** The next bits, at most 25, without moving on. */
  peek(count: number): number {
    return (this.view.getUint32(this.pos >>> 3, true) >>> (this.pos & 7)) & ((1 << count) - 1);
  }

  bits(count: number): number {
    if (count <= 25) {
      const value = (this.view.getUint32(this.pos >>> 3, true) >>> (this.pos & 7)) & ((1 << count) - 1);
      this.pos += count;
      return value;
    }
    const low = this.bits(16);
    return (low | (this.bits(count - 16) << 16)) >>> 0;
  }

  bool(): boolean {
    const pos = this.pos++;
    return ((this.bytes[pos >>> 3]! >>> (pos & 7)) & 1) === 1;
  }

  /** Six bits, of which two say how many more follow. */
  bitVarint(): number {
    const first = this.bits(6);
    switch (first & 0x30) {
      case 0x10:
        return (first & 15) | (this.bits(4) << 4);
      case 0x20:
        return (first & 15) | (this.bits(8) << 4);
      case 0x30:
        return ((first & 15) | (this.bits(28) << 4)) >>> 0;
      default:
        return first;
    }
  }

  varint(): number {
    let value = 0;
    for (let shift = 0; ; shift += 7) {
      const byte = this.bits(8);
      if (shift < 32) value |= (byte & 127) << shift;
      if (byte < 128) return value >>> 0;
      if (this.pos > this.end) throw new Error('data ends inside a number');
    }
  }

  signedVarint(): number {
    const value = this.varint();
    return (value >>> 1) ^ -(value & 1);
  }

  /** Exact up to 2^53, which ids and masks that matter here never pass. */
  longVarint(): number {
    let value = 0;
    for (let scale = 1; ; scale *= 128) {
      const byte = this.bits(8);
      value += (byte & 127) * scale;
      if (byte < 128) return value;
      if (this.pos > this.end) throw new Error('data ends inside a number');
    }
  }

  float(): number {
    scratch.setUint32(0, this.bits(32));
    return scratch.getFloat32(0);
  }

  fixed64(): bigint {
    scratch.setUint32(4, this.bits(32));
    scratch.setUint32(0, this.bits(32));
    return scratch.getBigUint64(0);
  }

  text(): string {
    const bytes: number[] = [];
    for (let byte = this.bits(8); byte !== 0; byte = this.bits(8)) bytes.push(byte);
    return Buffer.from(bytes).toString('utf8');
  }

  skipText() {
    while (this.bits(8) !== 0);
  }

  /** The next bits as bytes of their own; a last part byte is filled up with zeros. */
  bytesOf(bitCount: number): Uint8Array {
    const out = new Uint8Array((bitCount + 7) >> 3);
    this.copyTo(out, bitCount);
    return out;
  }

  copyTo(out: Uint8Array, bitCount: number) {
    if (this.pos + bitCount > this.end) throw new Error('data ends inside a block');
    const { view } = this;
    const shift = this.pos & 7;
    const from = this.pos >>> 3;
    const size = (bitCount + 7) >> 3;
    if (shift === 0) out.set(this.bytes.subarray(from, from + size));
    else for (let i = 0; i < size; i++) out[i] = view.getUint16(from + i, true) >>> shift;
    if (bitCount & 7) out[size - 1]! &= (1 << (bitCount & 7)) - 1;
    this.pos += bitCount;
  }

  coordinate(): number {
    const hasWhole = this.bool();
    const hasFraction = this.bool();
    if (!hasWhole && !hasFraction) return 0;
    const negative = this.bool();
    const value = (hasWhole ? this.bits(14) + 1 : 0) + (hasFraction ? this.bits(5) / 32 : 0);
    return negative ? -value : value;
  }

  normal(): number {
    const negative = this.bool();
    const value = this.bits(11) / 2047;
    return negative ? -value : value;
  }
}
