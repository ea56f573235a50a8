/** A number that is stored as such, not as a varint. */
export class Float {
  readonly value: number;
  constructor(value: number) {
    this.value = value;
  }
}

/**
 * Shares wire type 5 with Float, but goes out as an unsigned whole number of four bytes.
 */
export class Fixed32 {
  readonly value: number;
  constructor(value: number) {
    this.value = value;
  }
}

/**
 * Holds a bigint because a number can't keep every whole value above 2 ** 53.
 */
export class Fixed64 {
  readonly value: bigint;
  constructor(value: bigint) {
    this.value = value;
  }
}

type Value = number | bigint | boolean | string | Uint8Array | Float | Fixed32 | Fixed64;
/**
 * Only undefined drops the field; 0, false and an empty string are written.
 */
export type MessageField = [field: number, value: Value | undefined];

/**
 * Seven bits go into each byte, lowest first, and the high bit says that more follow: 300 becomes
 * 172, 2.
 */
export function varint(value: number | bigint): Buffer {
  const bytes: number[] = [];
  // A negative value wraps to 64 bits and takes ten bytes. BigInt throws on fractions, so those
  // need Float.
  let rest = BigInt.asUintN(64, BigInt(value));
  for (; rest > 127n; rest >>= 7n) bytes.push(Number(rest & 127n) | 128);
  bytes.push(Number(rest));
  return Buffer.from(bytes);
}

/** One protobuf message; fields without a value are left out. */
export function message(...fields: readonly MessageField[]): Buffer {
  const parts: Uint8Array[] = [];
  for (const [field, value] of fields) {
    // The key has the wire type in its low three bits: field 7 with bytes gives 58.
    const add = (wireType: number, ...data: Uint8Array[]) => parts.push(varint((field << 3) | wireType), ...data);
    if (value === undefined) continue;
    if (value instanceof Float || value instanceof Fixed32) {
      const data = Buffer.alloc(4);
      if (value instanceof Float) data.writeFloatLE(value.value);
      else data.writeUInt32LE(value.value >>> 0);
      add(5, data);
    } else if (value instanceof Fixed64) {
      const data = Buffer.alloc(8);
      data.writeBigUInt64LE(value.value);
      add(1, data);
    } else if (typeof value === 'string' || value instanceof Uint8Array) {
      // The length counts UTF-8 bytes, not characters, so text is converted first.
      const data = typeof value === 'string' ? Buffer.from(value) : value;
      add(2, varint(data.length), data);
    } else add(0, varint(typeof value === 'boolean' ? Number(value) : value));
  }
  return Buffer.concat(parts);
}
