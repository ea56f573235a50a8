/*
 * Keeps smokes and fires as places with a radius and two ticks between which they count, and tells
 * whether one burns at a spot or hides a line. Running out removes nothing: each question compares
 * the ticks itself. A new smoke also takes away the fires within its radius, and `clear` empties
 * both lists.
 */
import type { Vector } from '../../../src/shared/records/basics.ts';
import { fireSeconds } from '../../../src/shared/game-constants.ts';
import { tickrate } from './played-match.ts';
import type { Soldier } from './soldier.ts';

type Cloud = Vector & { from: number; until: number; thrower: Soldier };

const smokeRadius = 135;
const smokeSeconds = 18;
const bloomTicks = tickrate;
export const fireRadius = 120;

/** The smokes and fires of a round, as far as they bother people. */
export class Clouds {
  private smokes: Cloud[] = [];
  private fires: Cloud[] = [];

  addSmoke(at: Vector, tick: number, thrower: Soldier) {
    const until = tick + smokeSeconds * tickrate;
    // `z` must come after the spread, or the copied one would undo the raise of 60.
    this.smokes.push({ ...at, z: at.z + 60, from: tick + bloomTicks, until, thrower });
    // Smoke puts out fire.
    this.fires = this.fires.filter((fire) => Math.hypot(fire.x - at.x, fire.y - at.y) > smokeRadius);
  }

  addFire(at: Vector, tick: number, thrower: Soldier) {
    this.fires.push({ ...at, from: tick, until: tick + fireSeconds * tickrate, thrower });
  }

  /** The fire that burns at a place. */
  fireAt({ x, y, z }: Vector, tick: number): Cloud | undefined {
    return this.fires.find(
      (fire) => fire.until > tick && Math.hypot(fire.x - x, fire.y - y) < fireRadius && Math.abs(fire.z - z) < 80,
    );
  }

  /** Whether smoke hangs between two points. */
  hide(from: Vector, to: Vector, tick: number): boolean {
    return this.smokes.some((smoke) => {
      if (tick < smoke.from || tick > smoke.until) return false;
      const [dx, dy, dz] = [to.x - from.x, to.y - from.y, to.z - from.z];
      const [sx, sy, sz] = [smoke.x - from.x, smoke.y - from.y, smoke.z - from.z];
      // The point of the line nearest to the cloud, held between its two ends. On a line of 1000
      // with a cloud 300 along and 100 aside, the share is 0.3 and the gap 100, so it hides.
      const share = Math.min(1, Math.max(0, (dx * sx + dy * sy + dz * sz) / (dx * dx + dy * dy + dz * dz)));
      return Math.hypot(dx * share - sx, dy * share - sy, dz * share - sz) < smokeRadius;
    });
  }

  clear() {
    this.smokes = [];
    this.fires = [];
  }
}
