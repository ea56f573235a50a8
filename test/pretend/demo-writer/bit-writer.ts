/**
 * Packs numbers, flags and text into a byte buffer at any bit position. The writing methods all
 * end in `bits`, which gathers bits in `held` and moves full bytes on; `take` pads the last byte
 * and hands out a copy, so the buffer can be reused. All writers share `scratch`, which works
 * because each use fills and reads it within one synchronous method.
 */
const scratch = new DataView(new ArrayBuffer(8));

/** Writes values that start at any bit, lowest bit first. */
export class BitWriter {
  private bytes = new Uint8Array(1 << 12);
  private size = 0;
  /** Bits that do not fill a byte yet. */
  private held = 0;
  private heldCount = 0;

  /** At most 24 bits. */
  bits(count: number, value: number) {
    // `value` must have no bits above `count`, or they would mix with the next write. At most 7
    // bits are waiting, so 24 more still fit a 32-bit integer.
    this.held |= value << this.heldCount;
    this.heldCount += count;
    if (this.size + 4 > this.bytes.length) this.grow();
    while (this.heldCount >= 8) {
      this.bytes[this.size++] = this.held;
      this.held >>>= 8;
      this.heldCount -= 8;
    }
  }

  word(value: number) {
    this.bits(16, value & 0xffff);
    this.bits(16, value >>> 16);
  }

  bool(value: boolean) {
    this.bits(1, value ? 1 : 0);
  }

  block(bytes: Uint8Array) {
    for (const byte of bytes) this.bits(8, byte);
  }

  text(text: string) {
    this.block(Buffer.from(`${text}\0`));
  }

  varint(value: number) {
    let rest = value >>> 0;
    for (; rest > 127; rest >>>= 7) this.bits(8, (rest & 127) | 128);
    this.bits(8, rest);
  }

  signedVarint(value: number) {
    this.varint((value << 1) ^ (value >> 31));
  }

  bitVarint(value: number) {
    // Two flag bits tell how many bits follow the low four: 100 becomes 0x14 in 6 bits, then 6 in
    // 4 bits.
    const [flag, more] = value < 16 ? [0, 0] : value < 256 ? [0x10, 4] : value < 4096 ? [0x20, 8] : [0x30, 28];
    this.bits(6, (value & 15) | flag!);
    if (more === 28) {
      this.bits(14, (value >>> 4) & 0x3fff);
      this.bits(14, value >>> 18);
    } else this.bits(more!, value >>> 4);
  }

  float(value: number) {
    scratch.setFloat32(0, value);
    this.word(scratch.getUint32(0));
  }

  /** To 1/32. */
  coordinate(value: number) {
    // For -5.25 this gives 168 parts: whole 5, stored as 4, and fraction 8. What rounds to zero
    // gets no sign bit.
    const parts = Math.round(Math.abs(value) * 32);
    const whole = parts >> 5;
    const fraction = parts & 31;
    this.bool(whole > 0);
    this.bool(fraction > 0);
    if (parts === 0) return;
    this.bool(value < 0);
    if (whole > 0) this.bits(14, whole - 1);
    if (fraction > 0) this.bits(5, fraction);
  }

  fixed64(value: bigint) {
    scratch.setBigUint64(0, value);
    this.word(scratch.getUint32(4));
    this.word(scratch.getUint32(0));
  }

  /** All that was written, filled up to whole bytes; the writer starts anew. */
  take(): Uint8Array {
    if (this.heldCount > 0) this.bits(8 - this.heldCount, 0);
    const taken = this.bytes.slice(0, this.size);
    this.size = 0;
    return taken;
  }

  private grow() {
    const larger = new Uint8Array(this.bytes.length * 2);
    larger.set(this.bytes);
    this.bytes = larger;
  }
}
