/*
 * Builds a Huffman lookup table once, when the module loads, and uses it to turn bits into field
 * paths. `read` keeps one current path in `at`, with `last` as the position of its deepest index;
 * each step edits that path, and the result is copied to `paths` as a row of `pathStride` numbers.
 * The simplest steps are applied in `read` itself, the others in `take`, which goes deeper or back
 * up through `push` and `pop`. A step is known by its position in `steps`, so the order of that
 * table and the case numbers in `take` must agree.
 */
import type { BitReader } from './bit-reader.ts';

/**
 * An update starts with the list of changed fields: paths into nested structures, each told as a step from
 * the one before. The steps are Huffman-coded with these fixed weights.
 */
const steps: readonly { weight: number; name: string }[] = [
  { weight: 36271, name: 'plusOne' },
  { weight: 10334, name: 'plusTwo' },
  { weight: 1375, name: 'plusThree' },
  { weight: 646, name: 'plusFour' },
  { weight: 4128, name: 'plusN' },
  { weight: 35, name: 'pushLeft0Right0' },
  { weight: 3, name: 'pushLeft0RightN' },
  { weight: 521, name: 'pushLeft1Right0' },
  { weight: 2942, name: 'pushLeft1RightN' },
  { weight: 560, name: 'pushLeftNRight0' },
  { weight: 471, name: 'pushLeftNRightN' },
  { weight: 10530, name: 'pushLeftNRightN6Bits' },
  { weight: 251, name: 'pushLeftNRightN8Bits' },
  { weight: 0, name: 'pushTwoLeft0' },
  { weight: 0, name: 'pushTwoPack5Left0' },
  { weight: 0, name: 'pushThreeLeft0' },
  { weight: 0, name: 'pushThreePack5Left0' },
  { weight: 0, name: 'pushTwoLeft1' },
  { weight: 0, name: 'pushTwoPack5Left1' },
  { weight: 0, name: 'pushThreeLeft1' },
  { weight: 0, name: 'pushThreePack5Left1' },
  { weight: 0, name: 'pushTwoLeftN' },
  { weight: 0, name: 'pushTwoPack5LeftN' },
  { weight: 0, name: 'pushThreeLeftN' },
  { weight: 0, name: 'pushThreePack5LeftN' },
  { weight: 0, name: 'pushN' },
  { weight: 310, name: 'pushNAndNonTopological' },
  { weight: 2, name: 'popOnePlusOne' },
  { weight: 0, name: 'popOnePlusN' },
  { weight: 1837, name: 'popAllButOnePlusOne' },
  { weight: 149, name: 'popAllButOnePlusN' },
  { weight: 300, name: 'popAllButOnePlusN3Bits' },
  { weight: 634, name: 'popAllButOnePlusN6Bits' },
  { weight: 0, name: 'popNPlusOne' },
  { weight: 0, name: 'popNPlusN' },
  { weight: 1, name: 'popNAndNonTopological' },
  { weight: 76, name: 'nonTopological' },
  { weight: 271, name: 'nonTopologicalPenultimatePlusOne' },
  { weight: 99, name: 'nonTopologicalPack4Bits' },
  { weight: 25474, name: 'finish' },
];
const finish = steps.length - 1;

export type StepCode = { code: number; length: number };

/** For each step its bits, first bit lowest. */
export const stepCodes: readonly StepCode[] = buildCodes();

/**
 * Repeatedly joins the two lightest trees; the first one taken gets bit 0, the second bit 1.
 * `plusOne` ends up as the single bit 0, and `finish` as 1 then 0, which is code 1 with length 2.
 */
function buildCodes(): StepCode[] {
  type Tree = { weight: number; id: number; children?: [Tree, Tree] };
  // A weight of 0 counts as 1, so steps that never occurred still get a code.
  const open: Tree[] = steps.map(({ weight }, id) => ({ weight: weight || 1, id }));
  // Among equal weights the later one is taken first.
  const takeLightest = () => {
    // The tie rule is part of the format: another choice among equal weights gives other codes,
    // and the stream would be misread.
    const lightest = open.reduce((a, b) => (b.weight < a.weight || (b.weight === a.weight && b.id > a.id) ? b : a));
    open.splice(open.indexOf(lightest), 1);
    return lightest;
  };
  // Joined trees get ids above those of the steps, so in a tie they are taken before any single
  // step.
  for (let id = steps.length; open.length > 1; id++) {
    const children: [Tree, Tree] = [takeLightest(), takeLightest()];
    open.push({ weight: children[0].weight + children[1].weight, id, children });
  }
  const codes: StepCode[] = [];
  const walk = ({ id, children }: Tree, code: number, length: number) => {
    if (!children) codes[id] = { code, length };
    else {
      walk(children[0], code, length + 1);
      walk(children[1], code | (1 << length), length + 1);
    }
  };
  walk(open[0]!, 0, 0);
  return codes;
}

const longestCode = Math.max(...stepCodes.map(({ length }) => length));
/** For every run of bits of the longest code's length: the step it starts with, and above 6 bits its length. */
const stepByPrefix = new Uint16Array(1 << longestCode);
stepCodes.forEach(({ code, length }, step) => {
  // Fills every entry whose low bits are this code, whatever bits follow. `finish` is stored as 39
  // | 2 << 6, or 167, at 1, 5, 9 and so on.
  for (let prefix = code; prefix < stepByPrefix.length; prefix += 1 << length) {
    stepByPrefix[prefix] = step | (length << 6);
  }
});

/** Numbers a path takes in the list: its depth, then up to seven indexes. */
export const pathStride = 8;
/**
 * Highest value of `last`: one number of the row holds the depth, which leaves indexes 0 to 6.
 */
const deepest = pathStride - 2;

/**
 * Up to four leading bits choose the width, so small numbers stay short: 3 can be sent as 1 and
 * two bits, while four zeros announce 31 bits.
 */
function pathNumber(bits: BitReader): number {
  if (bits.bool()) return bits.bits(2);
  if (bits.bool()) return bits.bits(4);
  if (bits.bool()) return bits.bits(10);
  if (bits.bool()) return bits.bits(17);
  return bits.bits(31);
}

/** Reads lists of paths; the last list stays in `paths` until the next is read. */
export class FieldPathReader {
  /**
   * Replaced by a larger array when a list outgrows it, so take it from the reader after `read`,
   * not before.
   */
  paths = new Int32Array(1024 * pathStride);
  private readonly at = new Int32Array(pathStride);
  private last = 0;

  /** Returns how many numbers of `paths` the list takes. */
  read(bits: BitReader): number {
    const { at } = this;
    let { paths } = this;
    let used = 0;
    at.fill(0);
    // Starts one before the first field, so that a first `plusOne` leads to field 0. Another
    // `plusOne` gives 1, and `pushLeft1Right0` then gives 2, 0, stored as depth 1 followed by 2
    // and 0.
    at[0] = -1;
    this.last = 0;
    for (;;) {
      const hit = stepByPrefix[bits.peek(longestCode)]!;
      bits.pos += hit >> 6;
      const step = hit & 63;
      // Steps 0 to 3 move the deepest index by 1 to 4. `finish` leaves the loop before a row is
      // written.
      if (step < 4) at[this.last]! += step + 1;
      else if (step === finish) break;
      else this.take(step, bits);

      if (used + pathStride > paths.length) {
        // The end of the data is checked before each doubling, not at every step.
        bits.checkEnd();
        paths = new Int32Array(this.paths.length * 2);
        paths.set(this.paths);
        this.paths = paths;
      }
      const { last } = this;
      paths[used] = last;
      paths[used + 1] = at[0]!;
      // Numbers of the row beyond the depth are left over from earlier lists and mean nothing.
      for (let i = 1; i <= last; i++) paths[used + 1 + i] = at[i]!;
      used += pathStride;
    }
    bits.checkEnd();
    return used;
  }

  private take(step: number, bits: BitReader) {
    const { at } = this;
    switch (step) {
      case 4:
        // Moves of 1 to 4 have steps of their own, so the number sent starts at 5.
        at[this.last]! += pathNumber(bits) + 5;
        return;
      case 5:
        return this.push(0);
      case 6:
        return this.push(pathNumber(bits));
      case 7:
        at[this.last]! += 1;
        return this.push(0);
      case 8:
        at[this.last]! += 1;
        return this.push(pathNumber(bits));
      case 9:
        at[this.last]! += pathNumber(bits);
        return this.push(0);
      case 10:
        at[this.last]! += pathNumber(bits) + 2;
        return this.push(pathNumber(bits) + 1);
      case 11:
        // The left move is read before the new index: 2 to 9 for the one, 1 to 8 for the other.
        at[this.last]! += bits.bits(3) + 2;
        return this.push(bits.bits(3) + 1);
      case 12:
        at[this.last]! += bits.bits(4) + 2;
        return this.push(bits.bits(4) + 1);
      case 25: {
        // The count comes first in the stream, then the move, then the indexes themselves.
        const count = bits.bitVarint();
        at[this.last]! += bits.bitVarint();
        return this.pushMany(count, bits);
      }
      case 26:
        for (let i = 0; i <= this.last; i++) if (bits.bool()) at[i]! += bits.signedVarint() + 1;
        return this.pushMany(bits.bitVarint(), bits);
      case 27:
        this.pop(1);
        at[this.last]! += 1;
        return;
      case 28:
        this.pop(1);
        at[this.last]! += pathNumber(bits) + 1;
        return;
      case 29:
        // Drops everything but the first index, so the move applies to the top level.
        this.pop(this.last);
        at[0]! += 1;
        return;
      case 30:
        this.pop(this.last);
        at[0]! += pathNumber(bits) + 1;
        return;
      case 31:
        this.pop(this.last);
        at[0]! += bits.bits(3) + 1;
        return;
      case 32:
        this.pop(this.last);
        at[0]! += bits.bits(6) + 1;
        return;
      case 33:
        this.pop(pathNumber(bits));
        at[this.last]! += 1;
        return;
      case 34:
        this.pop(pathNumber(bits));
        at[this.last]! += bits.signedVarint();
        return;
      case 35:
        this.pop(pathNumber(bits));
        return this.moveAny(bits);
      case 36:
        return this.moveAny(bits);
      case 37:
        // At the top level there is no index above the last one to move.
        if (this.last === 0) throw new Error('damaged field path');
        at[this.last - 1]! += 1;
        return;
      case 38:
        for (let i = 0; i <= this.last; i++) if (bits.bool()) at[i]! += bits.bits(4) - 7;
        // Four bits cover moves from -7 to 8.
        return;
      default:
        return this.pushSeveral(step - 13, bits);
    }
  }

  /** The twelve steps 13 to 24: two or three levels deeper, each index as a number or in five bits. */
  private pushSeveral(variant: number, bits: BitReader) {
    // The variant packs three choices: bit 0 for five-bit indexes, bit 1 for three levels instead
    // of two, the rest for the left move. Step 20 is variant 7: move by 1, then three indexes of
    // five bits.
    const left = variant >> 2;
    this.at[this.last]! += left === 2 ? bits.bitVarint() + 2 : left;
    const count = variant & 2 ? 3 : 2;
    for (let i = 0; i < count; i++) this.push(variant & 1 ? bits.bits(5) : pathNumber(bits));
  }

  private moveAny(bits: BitReader) {
    for (let i = 0; i <= this.last; i++) if (bits.bool()) this.at[i]! += bits.signedVarint();
  }

  private pushMany(count: number, bits: BitReader) {
    // A damaged count cannot run on for long, because `push` throws once the path is full.
    for (let i = 0; i < count; i++) this.push(pathNumber(bits));
  }

  private push(index: number) {
    if (this.last >= deepest) throw new Error('damaged field path');
    this.at[++this.last] = index;
  }

  private pop(count: number) {
    // The first index can never be dropped, so `last` stays at 0 or above.
    if (count > this.last) throw new Error('damaged field path');
    for (let i = 0; i < count; i++) this.at[this.last--] = 0;
  }
}
