import { gravity } from '../../../../shared/game-constants.ts';
import type { GrenadeFlight } from '../../../../shared/records/artifact.ts';
import type { Vector } from '../../../../shared/records/basics.ts';

/** Grenades fall more slowly than people do. */
const grenadeGravity = 0.4 * gravity;
/** Units per second; below it a direction means nothing. */
const leastSpeed = 1;
/** Cosine of the largest turn, and the largest change of speed, between two steps without a bounce. */
const leastAlignment = 0.99;
const largestRatio = 1.25;

type Flight = Pick<GrenadeFlight, 'ticks' | 'x' | 'y' | 'z'>;

/**
 * How fast a grenade left the hand, in units per second, without the thrower's own motion where that is known.
 * Null when its first steps don't tell: it bounced at once, or they weren't recorded.
 */
export function launchSpeedOf({ ticks, x, y, z }: Flight, thrower: Vector | null, tickrate: number): number | null {
  const step = ticks[1]! - ticks[0]!;
  if (ticks.length < 3 || ticks[2]! - ticks[1]! !== step) return null;
  const seconds = step / tickrate;
  const speedAlong = (axis: ArrayLike<number>, from: number) => (axis[from + 1]! - axis[from]!) / seconds;
  const [first, second] = [0, 1].map((from) => ({ x: speedAlong(x, from), y: speedAlong(y, from) })) as [
    Pick<Vector, 'x' | 'y'>,
    Pick<Vector, 'x' | 'y'>,
  ];
  const [speed, nextSpeed] = [Math.hypot(first.x, first.y), Math.hypot(second.x, second.y)];
  if (speed < leastSpeed || nextSpeed < leastSpeed) return null;
  const alignment = (first.x * second.x + first.y * second.y) / (speed * nextSpeed);
  const ratio = Math.max(speed, nextSpeed) / Math.min(speed, nextSpeed);
  if (alignment < leastAlignment || ratio > largestRatio) return null;
  // Over the first step it has lost half a step's fall already.
  const rise = speedAlong(z, 0) + (grenadeGravity * seconds) / 2;
  const own = thrower ?? { x: 0, y: 0, z: 0 };
  return Math.round(Math.hypot(first.x - own.x, first.y - own.y, rise - own.z) * 10) / 10;
}
