import type { UtilityEffect } from '../records/artifact.ts';
import type { Vector } from '../records/basics.ts';
import { gridSide, voxelSizeUnits } from './voxel-grid.ts';

const cubeUnits = gridSide * voxelSizeUnits;
/** A grenade farther from the smoke's origin than this leaves it alone. */
const blastSearchUnits = 0.87 * cubeUnits + 250;
const blastReachUnits = 250;
const blastSeconds = 5;
const blastLeadSeconds = 0.4;
const mostBlasts = 5;

/** From 0 at `from` to 1 at `to`, without a corner at either end. */
export function smoothStep(from: number, to: number, value: number): number {
  const share = Math.min(1, Math.max(0, (value - from) / (to - from)));
  return share * share * (3 - 2 * share);
}

export const smokeBloomClamp = (seconds: number) => Math.min(1, Math.max(0, seconds));

/** How much of the cloud a blooming smoke already has at an offset from its origin: it grows outwards. */
export function smokeBloomRadial(bloom: number, { x, y, z }: Vector): number {
  if (bloom >= 1) return 1;
  const outer = smoothStep(0, 0.8, bloom);
  const inner = smoothStep(0.2, 1, bloom);
  if (outer === inner) return bloom;
  return 1 - smoothStep(inner, outer, Math.hypot(x, y, 1.2 * z) / cubeUnits);
}

export type Blast = Vector & { seconds: number };

type SmokeSpan = Pick<UtilityEffect, 'x' | 'y' | 'z' | 'startTick' | 'endTick'>;

/** The grenades that hold a hole open in a smoke at a tick. */
export function heInSmoke(
  smoke: SmokeSpan,
  utility: readonly UtilityEffect[],
  tick: number,
  tickrate: number,
): Blast[] {
  const blasts: Blast[] = [];
  for (const { kind, startTick, x, y, z } of utility) {
    if (kind !== 'he' || blasts.length === mostBlasts) continue;
    const seconds = (tick - startTick) / tickrate;
    if (seconds < 0 || seconds >= blastSeconds) continue;
    if (startTick < smoke.startTick + blastLeadSeconds * tickrate || startTick > smoke.endTick) continue;
    if (Math.hypot(x - smoke.x, y - smoke.y, z - smoke.z) > blastSearchUnits) continue;
    blasts.push({ x, y, z, seconds });
  }
  return blasts;
}

/** 0 where a blast has just cleared the smoke, 1 where it didn't or where the smoke is back. */
export function heClearing(distance: number, seconds: number): number {
  if (seconds < 0 || distance >= blastReachUnits) return 1;
  const push = (1 - smoothStep(0, 2, seconds)) ** 128 * blastReachUnits;
  return Math.min(1, smoothStep(200, 240, distance + push) + smoothStep(0.5, 5, seconds) ** 1.8);
}

export const applyClearing = (value: number, clearing: number) => value * (0.02 + 0.98 * clearing);
