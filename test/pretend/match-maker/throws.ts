/*
 * Finds a grenade throw by trying it out. For a fixed direction towards the target, findThrow lets
 * fly simulate 15 pairs of pitch and strength tick by tick, and keeps the path that ends nearest.
 */
import type { Vector } from '../../../src/shared/records/basics.ts';
import type { Arena } from './arena.ts';
import type { GrenadeName } from './arms.ts';
import { tickrate } from './played-match.ts';

const gravity = 320;
const handSpeed = 675;
const bounce = 0.45;
const restSpeed = 25;
/**
 * 96 ticks; the longest flight is 384.
 */
const fuseTicks = 1.5 * tickrate;
const longestTicks = 6 * tickrate;

const degrees = Math.PI / 180;

export type Throw = { path: Vector[]; yaw: number; pitch: number };

/** Where a grenade is at each tick, from the hand to where it goes off. Nothing when it never does. */
function fly(arena: Arena, from: Vector, yaw: number, pitch: number, speed: number, name: GrenadeName) {
  let { x, y, z } = from;
  let vx = Math.cos(yaw * degrees) * Math.cos(pitch * degrees) * speed;
  let vy = Math.sin(yaw * degrees) * Math.cos(pitch * degrees) * speed;
  // A negative pitch throws upwards.
  let vz = -Math.sin(pitch * degrees) * speed;
  const path: Vector[] = [{ x, y, z }];
  const explodes = name === 'flashbang' || name === 'hegrenade';
  const burns = name === 'molotov' || name === 'incgrenade';
  while (path.length < longestTicks) {
    // Flashes and high explosives go off by time, wherever they are.
    if (explodes && path.length >= fuseTicks) return path;
    vz -= gravity / tickrate;
    const [dx, dy, dz] = [vx / tickrate, vy / tickrate, vz / tickrate];
    // Each axis is tested alone, to learn which part of the speed to turn round.
    const hitsX = !arena.isOpen(x + dx, y, z);
    const hitsY = !arena.isOpen(x, y + dy, z);
    const hitsZ = !arena.isOpen(x, y, z + dz);
    if (hitsX || hitsY || hitsZ) {
      // Fire grenades end on the floor; walls and ceilings only bounce them.
      if (burns && hitsZ && vz < 0) return path;
      // In a tick with a hit the place stays and only the speed changes: falling at 200 becomes
      // rising at 90, while 300 sideways becomes 210.
      [vx, vy, vz] = [vx * (hitsX ? -bounce : 0.7), vy * (hitsY ? -bounce : 0.7), vz * (hitsZ ? -bounce : 0.7)];
      if (Math.hypot(vx, vy, vz) < restSpeed) {
        // Lies still until the fuse ends. Other grenades finish here, their path filled up to 96
        // places if they settled sooner.
        if (explodes) [vx, vy, vz] = [0, 0, 0];
        else
          return path.length >= fuseTicks
            ? path
            : [...path, ...Array.from({ length: fuseTicks - path.length }, () => ({ x, y, z }))];
      }
    } else {
      x += dx;
      y += dy;
      z += dz;
    }
    path.push({ x, y, z });
  }
  return undefined;
}

const pitches = [5, -10, -25, -40, -55];
const strengths = [1, 0.7, 0.45];

/** The throw that comes closest to a place, if any comes close. */
export function findThrow(
  arena: Arena,
  from: Vector,
  target: Vector,
  name: GrenadeName,
  within = 110,
): Throw | undefined {
  const yaw = Math.atan2(target.y - from.y, target.x - from.x) / degrees;
  let best: Throw | undefined;
  // A gap has to be smaller than this, so one of exactly the limit does not count.
  let bestGap = within;
  for (const pitch of pitches) {
    for (const strength of strengths) {
      const path = fly(arena, from, yaw, pitch, handSpeed * strength, name);
      const end = path?.at(-1);
      if (!end) continue;
      // A flash has to burst over the place, not on its floor.
      const gap =
        Math.hypot(end.x - target.x, end.y - target.y) + (name === 'flashbang' ? 0 : Math.abs(end.z - target.z) / 2);
      // Ending 30 units aside and 40 too high makes 30 + 20 = 50, or 30 for a flash. On a tie the
      // earlier throw stays.
      if (gap >= bestGap) continue;
      best = { path: path!, yaw, pitch };
      bestGap = gap;
    }
  }
  return best;
}
