/**
 * Decodes protobuf's wire format from a byte array, without a schema. readMessage reads a tag,
 * hands field number and wire type to a callback, and the callback pulls the value from the same
 * reader, so the reader's position is what links the two. Nested messages come out as blocks and
 * go through readMessage again. The scratch view is shared by all readers; float fills it and
 * reads it back at once.
 */
const scratch = new DataView(new ArrayBuffer(4));

/** Reads the fields of one protobuf message. Only what recordings need. */
export class FieldReader {
  pos = 0;
  readonly bytes: Uint8Array;

  constructor(bytes: Uint8Array) {
    this.bytes = bytes;
  }

  varint(): number {
    let value = 0;
    // Multiplies instead of shifting, because shifts work on 32 bits only. The bytes 172, 2 give
    // 44 + 2 * 128 = 300.
    for (let scale = 1; ; scale *= 128) {
      const byte = this.bytes[this.pos++];
      if (byte === undefined) throw new Error('message ends inside a number');
      value += (byte & 127) * scale;
      if (byte < 128) return value;
    }
  }

  /** Negative numbers are written with all 64 bits. */
  int(): number {
    return Number(BigInt.asIntN(32, this.bigint()));
  }

  bigint(): bigint {
    let value = 0n;
    for (let shift = 0n; ; shift += 7n) {
      const byte = this.bytes[this.pos++];
      if (byte === undefined) throw new Error('message ends inside a number');
      value |= BigInt(byte & 127) << shift;
      if (byte < 128) return value;
    }
  }

  bool(): boolean {
    return this.varint() !== 0;
  }

  float(): number {
    // Both calls on the view use the same byte order, so only the bits change their meaning.
    scratch.setUint32(0, this.fixed32());
    return scratch.getFloat32(0);
  }

  fixed32(): number {
    const { bytes, pos } = this;
    this.pos += 4;
    return (bytes[pos]! | (bytes[pos + 1]! << 8) | (bytes[pos + 2]! << 16) | (bytes[pos + 3]! << 24)) >>> 0;
  }

  block(): Uint8Array {
    const length = this.varint();
    if (this.pos + length > this.bytes.length) throw new Error('message ends inside a block');
    this.pos += length;
    // A view, not a copy: it holds only as long as the memory beneath it does.
    return this.bytes.subarray(this.pos - length, this.pos);
  }

  text(): string {
    return Buffer.from(this.block()).toString('utf8');
  }

  skip(wireType: number) {
    if (wireType === 0) this.varint();
    else if (wireType === 1) this.pos += 8;
    else if (wireType === 2) this.block();
    else if (wireType === 5) this.pos += 4;
    else throw new Error(`wire type ${wireType} is not supported`);
  }
}

/** `on` reads the field's value, or leaves it alone to have it skipped. */
export function readMessage(bytes: Uint8Array, on: (field: number, reader: FieldReader, wireType: number) => void) {
  const reader = new FieldReader(bytes);
  while (reader.pos < bytes.length) {
    const tag = reader.varint();
    // Every read moves the position by at least one byte, so an unmoved one means the callback
    // left the field alone.
    const start = reader.pos;
    on(tag >>> 3, reader, tag & 7);
    if (reader.pos === start) reader.skip(tag & 7);
  }
}
