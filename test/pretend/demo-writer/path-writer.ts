/*
 * Encodes the move from one field path to the next as a code from stepCodes plus its operands.
 * writePathStep tries the short moves first: forward at the same depth, one level deeper, or back
 * to a single index. What they can't express goes to jump.
 */
import { stepCodes } from '../../../native/tolvanex-demo-entities/recording/field-paths.ts';
import type { BitWriter } from './bit-writer.ts';

function step(bits: BitWriter, id: number) {
  const { code, length } = stepCodes[id]!;
  bits.bits(length, code);
}

/**
 * Takes the smallest width that holds the value, which must be below 2 ** 17. For 5 that is four
 * bits: size is 1, so a two-bit prefix of 2 comes first.
 */
function pathNumber(bits: BitWriter, value: number) {
  const sizes = [2, 4, 10, 17];
  const size = sizes.findIndex((count) => value < 2 ** count);
  bits.bits(size + 1, 1 << size);
  bits.bits(sizes[size]!, value);
}

export const finishPaths = (bits: BitWriter) => step(bits, 39);

/** Writes the way from one path to the next, with the game's usual steps where they fit. */
export function writePathStep(bits: BitWriter, from: readonly number[], to: readonly number[]) {
  const last = to.length - 1;
  let shared = 0;
  while (shared < from.length && shared <= last && from[shared] === to[shared]) shared++;

  // Only the last index differs here. The distance must be at least 1, so paths have to come in
  // ascending order.
  if (from.length === to.length && shared === last) return forward(bits, to[last]! - from[last]!);
  // From [3] to [4, 2], left is 1 and right is 2, which takes step 8 and then the number 2.
  if (to.length === from.length + 1 && shared >= from.length - 1) {
    if (deeper(bits, to[last - 1]! - from[last - 1]!, to[last]!)) return;
  }
  if (to.length === 1 && from.length > 1) return backToTop(bits, to[0]! - from[0]!);
  jump(bits, from, to);
}

function forward(bits: BitWriter, distance: number) {
  if (distance <= 4) return step(bits, distance - 1);
  step(bits, 4);
  pathNumber(bits, distance - 5);
}

function deeper(bits: BitWriter, left: number, right: number): boolean {
  if (left < 0) return false;
  if (left < 2) {
    step(bits, 5 + left * 2 + (right === 0 ? 0 : 1));
    if (right > 0) pathNumber(bits, right);
  } else if (right === 0) {
    step(bits, 9);
    pathNumber(bits, left);
  } else if (left < 10 && right < 9) {
    step(bits, 11);
    // Left from 2 to 9 and right from 1 to 8 fit three bits each after the subtraction.
    bits.bits(3, left - 2);
    bits.bits(3, right - 1);
  } else {
    step(bits, 10);
    pathNumber(bits, left - 2);
    pathNumber(bits, right - 1);
  }
  return true;
}

function backToTop(bits: BitWriter, distance: number) {
  if (distance === 1) return step(bits, 29);
  const few = distance <= 8;
  step(bits, few ? 31 : 32);
  bits.bits(few ? 3 : 6, distance - 1);
}

/** The two steps that lead anywhere: one to paths no deeper than this one, one to deeper paths. */
function jump(bits: BitWriter, from: readonly number[], to: readonly number[]) {
  const isDeeper = to.length >= from.length;
  step(bits, isDeeper ? 26 : 35);
  if (!isDeeper) pathNumber(bits, from.length - to.length);
  for (let i = 0; i < Math.min(from.length, to.length); i++) {
    const distance = to[i]! - from[i]!;
    bits.bool(distance !== 0);
    // Step 26 stores the distance less one and step 35 stores it as it is, so the two forms can't
    // be swapped.
    if (distance !== 0) bits.signedVarint(isDeeper ? distance - 1 : distance);
  }
  if (!isDeeper) return;
  bits.bitVarint(to.length - from.length);
  for (const index of to.slice(from.length)) pathNumber(bits, index);
}
