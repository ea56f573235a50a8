/*
 * Turns the description of a field into a `Codec` and reads values from the bit stream by it.
 * `codecOf` chooses the codec when a field's node is built; after that `readField` hands it to
 * `readNumber` or `readNumbers` for each value. `readField` picks between the two by comparing
 * kinds, so the order in `codecs` matters: single numbers below `floats`, several numbers from
 * there up to `text`, the rest after it.
 */
import type { BitReader } from './bit-reader.ts';
import type { FieldInfo } from './serializers.ts';

/**
 * How a value is stored. Plain numbers, one `switch` in `readNumber`: tens of millions of values pass
 * through it in a match.
 */
export const codecs = {
  none: 0,
  bool: 1,
  unsigned: 2,
  signed: 3,
  long: 4,
  float: 5,
  quantized: 6,
  coordinate: 7,
  ticks: 8,
  minusOne: 9,
  fourBits: 10,
  // More than one number:
  floats: 11,
  normal: 12,
  anglesPrecise: 13,
  anglesPitchYaw: 14,
  anglesScaled: 15,
  anglesCoordinate: 16,
  // No numbers:
  text: 17,
  fixed64: 18,
  block: 19,
  choice: 20,
} as const;

export type Codec = {
  kind: number;
  /** Of each part. */
  bitCount: number;
  /**
   * For `quantized`: the value of index 0. Index n stands for `low + step * n`.
   */
  low: number;
  step: number;
  /** Which values have a bit of their own: 1 the lowest, 2 the highest, 4 zero. */
  exact: number;
  /**
   * Needed only when the highest value has its own bit; other quantized values come from `low` and
   * `step`.
   */
  high: number;
  /** For `floats`: how many, and how each is stored. */
  count: number;
  /**
   * Must be a codec that `readNumber` accepts, since `readNumbers` calls that for each part.
   */
  part: Codec | undefined;
};

/**
 * The default `count` of 1 matters to lists: an element starts at its index times `count`, so
 * single numbers lie one apart and a `Vector` three apart.
 */
const codec = (kind: number, rest: Partial<Codec> = {}): Codec => ({
  kind,
  bitCount: 0,
  low: 0,
  step: 0,
  exact: 0,
  high: 0,
  count: 1,
  part: undefined,
  ...rest,
});

/**
 * One object serves many nodes, so it must not be changed after creation.
 */
export const boolCodec = codec(codecs.bool);
export const unsignedCodec = codec(codecs.unsigned);
export const choiceCodec = codec(codecs.choice);

/**
 * No size may exceed 8: `readField` uses a scratch array of that length for values without a slot
 * of their own.
 */
const vectorSizes: Record<string, number> = {
  Vector: 3,
  VectorWS: 3,
  Vector2D: 2,
  Vector4D: 4,
  Quaternion: 4,
  CTransform: 6,
};

/**
 * For list elements `type` is the element's type, while encoder, bit count and range still come
 * from the field. The field's own codec name is tested first and wins over the type.
 */
export function codecOf(field: FieldInfo, type = field.type): Codec {
  if (field.codec?.endsWith('imeSerializer')) return codec(codecs.ticks);
  if (field.codec === 'minusone') return codec(codecs.minusOne);
  // Leaves the bare name: `char[128]` becomes `char`, `CHandle< X >` becomes `CHandle`.
  const plain = type
    .replace(/\[.*\]$/, '')
    .replace(/<.*$/, '')
    .trim();
  const count = vectorSizes[plain];
  if (count) {
    if (field.encoder === 'normal') return codec(codecs.normal, { count: 3 });
    return codec(codecs.floats, { count, part: floatCodec(field) });
  }
  switch (plain) {
    case 'bool':
      return boolCodec;
    case 'char':
    case 'CUtlString':
    case 'CUtlSymbolLarge':
    case 'CGlobalSymbol':
      return codec(codecs.text);
    case 'int8':
    case 'int16':
    case 'int32':
    case 'CEntityIndex':
      return codec(codecs.signed);
    case 'uint8':
    case 'uint16':
    case 'uint32':
    case 'GameTick_t':
    case 'Color':
    case 'CHandle':
    case 'CEntityHandle':
      return unsignedCodec;
    case 'uint64':
      return codec(field.encoder === 'fixed64' ? codecs.fixed64 : codecs.long);
    case 'GameTime_t':
      return codec(codecs.float);
    case 'float32':
    case 'float64':
    case 'CNetworkedQuantizedFloat':
      return floatCodec(field);
    case 'QAngle':
      return anglesCodec(field);
    case 'CUtlBinaryBlock':
      return codec(codecs.block);
    default:
      // Enumerations and ids of many names.
      return codec(codecs.long);
  }
}

function anglesCodec({ encoder, bitCount }: FieldInfo): Codec {
  if (encoder === 'qangle_precise') return codec(codecs.anglesPrecise, { count: 3 });
  if (encoder === 'qangle_pitch_yaw') return codec(codecs.anglesPitchYaw, { count: 3, bitCount });
  // With all bits there is nothing to scale: the angles are floats.
  if (bitCount === 32) return codec(codecs.floats, { count: 3, part: codec(codecs.float) });
  // The test for 32 has to come before this one, or full floats would be read as scaled integers.
  if (bitCount > 0) return codec(codecs.anglesScaled, { count: 3, bitCount });
  return codec(codecs.anglesCoordinate, { count: 3 });
}

function floatCodec(field: FieldInfo): Codec {
  if (field.encoder === 'coord') return codec(codecs.coordinate);
  if (field.encoder === 'simtime') return codec(codecs.ticks);
  if (field.encoder === 'runetime') return codec(codecs.fourBits);
  if (field.bitCount <= 0 || field.bitCount >= 32) return codec(codecs.float);
  return quantizedCodec(field);
}

const lowestIsExact = 1;
const highestIsExact = 2;
const zeroIsExact = 4;
const wholeNumbers = 8;

/**
 * Fits the range to the flags before the step is computed. With 8 bits, 0 to 1 and the lowest
 * value exact, `high` drops to 255/256, so the 255 steps are exactly 1/256 each.
 */
function quantizedCodec({ bitCount, low = 0, high = 1, flags }: FieldInfo): Codec {
  let exact = settleFlags(flags, low, high);
  let steps = 2 ** bitCount;
  if (exact & lowestIsExact) high -= (high - low) / steps;
  else if (exact & highestIsExact) low += (high - low) / steps;
  if (exact & wholeNumbers) {
    // Widens the range to a power of two and adds bits if needed, so that steps are 1 or a binary
    // fraction of it. For 0 to 100 in 5 bits: range 128, 7 bits, `high` 127, step 1.
    const range = 2 ** Math.ceil(Math.log2(Math.max(1, high - low)));
    bitCount = Math.max(bitCount, Math.log2(range));
    steps = 2 ** bitCount;
    high = low + range - range / steps;
  }
  const top = steps - 1;
  const valueAt = (index: number) => low + ((high - low) * index) / top;
  // A value that the plain steps hit exactly needs no bit of its own.
  const hit = (value: number) =>
    Math.fround(valueAt(Math.floor(((value - low) * top) / (high - low)))) === Math.fround(value);
  if (exact & lowestIsExact && hit(low)) exact &= ~lowestIsExact;
  if (exact & highestIsExact && hit(high)) exact &= ~highestIsExact;
  // From -1 to 1 in 8 bits, zero falls at index 127.5; index 127 gives about -0.004, so zero keeps
  // its bit.
  if (exact & zeroIsExact && hit(0)) exact &= ~zeroIsExact;
  return codec(codecs.quantized, { bitCount, low, high, step: (high - low) / top, exact: exact & ~wholeNumbers });
}

/**
 * Drops flags that are redundant or impossible, because each one left may cost a bit in the
 * stream. Zero at an end of the range is treated as that end, and zero outside the range is
 * ignored. `wholeNumbers` displaces all the others.
 */
function settleFlags(flags: number, low: number, high: number): number {
  if (flags === 0) return 0;
  if ((low === 0 && flags & lowestIsExact) || (high === 0 && flags & highestIsExact)) flags &= ~zeroIsExact;
  if (low === 0 && flags & zeroIsExact) flags = (flags | lowestIsExact) & ~zeroIsExact;
  if (high === 0 && flags & zeroIsExact) flags = (flags | highestIsExact) & ~zeroIsExact;
  if (low > 0 || high < 0) flags &= ~zeroIsExact;
  return flags & wholeNumbers ? wholeNumbers : flags;
}

/** Reads a value that is one number. */
export function readNumber(bits: BitReader, codec: Codec): number {
  switch (codec.kind) {
    case codecs.bool:
      return bits.bool() ? 1 : 0;
    case codecs.unsigned:
      return bits.varint();
    case codecs.signed:
      return bits.signedVarint();
    case codecs.long:
      return bits.longVarint();
    case codecs.float:
      return bits.float();
    case codecs.quantized:
      // The order of these tests is the order of the bits. A set bit ends the value at once; the
      // index follows only when every flagged bit was clear.
      if (codec.exact & lowestIsExact && bits.bool()) return codec.low;
      if (codec.exact & highestIsExact && bits.bool()) return codec.high;
      if (codec.exact & zeroIsExact && bits.bool()) return 0;
      return codec.low + codec.step * bits.bits(codec.bitCount);
    case codecs.coordinate:
      return bits.coordinate();
    case codecs.ticks:
      return bits.varint();
    case codecs.minusOne:
      return bits.varint() - 1;
    case codecs.fourBits:
      return bits.bits(4);
    default:
      throw new Error(`value of kind ${codec.kind} is not a number`);
  }
}

/** Reads a value of several numbers into `out`. */
export function readNumbers(bits: BitReader, codec: Codec, out: Float64Array, at: number) {
  switch (codec.kind) {
    case codecs.floats:
      for (let i = 0; i < codec.count; i++) out[at + i] = readNumber(bits, codec.part!);
      return;
    case codecs.normal: {
      const hasX = bits.bool();
      const hasY = bits.bool();
      const x = hasX ? bits.normal() : 0;
      const y = hasY ? bits.normal() : 0;
      const downward = bits.bool();
      // The third part follows from unit length: x 0.6 and y 0 give 0.8. Rounded parts can push
      // the sum of squares above 1, and without the `max` the root would be NaN.
      const z = Math.sqrt(Math.max(0, 1 - x * x - y * y));
      out[at] = x;
      out[at + 1] = y;
      out[at + 2] = downward ? -z : z;
      return;
    }
    case codecs.anglesPitchYaw:
      out[at] = scaledAngle(bits, codec.bitCount);
      out[at + 1] = scaledAngle(bits, codec.bitCount);
      // Written although nothing is sent for it, since `out` may still hold an earlier value.
      out[at + 2] = 0;
      return;
    case codecs.anglesScaled:
      for (let i = 0; i < 3; i++) out[at + i] = scaledAngle(bits, codec.bitCount);
      return;
    case codecs.anglesPrecise:
    case codecs.anglesCoordinate: {
      const sent = bits.bits(3);
      const precise = codec.kind === codecs.anglesPrecise;
      for (let i = 0; i < 3; i++) {
        // A missing angle means zero, not unchanged. In the precise form 0 stands for -180 and 2
        // ** 19 for 0; 180 itself is never reached.
        if (!(sent & (1 << i))) out[at + i] = 0;
        else out[at + i] = precise ? (bits.bits(20) * 360) / 2 ** 20 - 180 : bits.coordinate();
      }
      return;
    }
    default:
      throw new Error(`value of kind ${codec.kind} is not a list of numbers`);
  }
}

/**
 * The largest index gives a full 360 degrees: with 8 bits, 255 * 360 / 255.
 */
const scaledAngle = (bits: BitReader, count: number) => (bits.bits(count) * 360) / (2 ** count - 1);
