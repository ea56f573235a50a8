/*
 * Lets a soldier throw a grenade and brings about its effect where it ends. A throw runs over
 * scene time: the checks and the aim happen at once, the release after `throwTicks`, and the
 * effect when the path is used up. Success therefore means that the throw has begun, not that
 * anything has landed.
 */
import type { Vector } from '../../../src/shared/records/basics.ts';
import type { GrenadeName } from './arms.ts';
import { burst, flash } from './fight.ts';
import type { Scene } from './scene.ts';
import type { Soldier } from './soldier.ts';
import { findThrow } from './throws.ts';

/** From pulling the pin to letting go. */
const throwTicks = 44;

/** Throws a grenade at a place, when one can from here. Answers whether one does. */
export function throwAt(scene: Scene, soldier: Soldier, name: GrenadeName, target: Vector): boolean {
  const item = soldier.item(name);
  if (!item || soldier.busyUntil > scene.tick) return false;
  const found = findThrow(scene.arena, soldier.eyes, target, name);
  if (!found) return false;
  scene.hold(soldier, item);
  // Busy for 44 + 12 = 56 ticks, which outlasts the change back to the gun at 44 + 10 = 54.
  soldier.busyUntil = scene.tick + throwTicks + 12;
  const { yaw, pitch } = found;
  const far = 1000;
  // A point far along the line of the throw; a positive pitch looks down, hence the minus for z.
  soldier.watch = {
    x: soldier.x + Math.cos((yaw * Math.PI) / 180) * far,
    y: soldier.y + Math.sin((yaw * Math.PI) / 180) * far,
    z: soldier.eyes.z - Math.tan((pitch * Math.PI) / 180) * far,
  };
  scene.later(throwTicks, () => {
    // The item can be gone by the time of release, and then nothing flies.
    if (!soldier.items.includes(item)) return;
    soldier.items = soldier.items.filter((own) => own !== item);
    soldier.held = undefined;
    // Braking took a step or two: the path starts where the hand is now.
    const { eyes } = soldier;
    const [start] = found.path;
    const path = found.path.map((place, i) => {
      // The shift fades out over 20 points: whole at 0, half at 10, none from 20 on, so a longer
      // path still ends where it was planned.
      const share = Math.max(0, 1 - i / 20);
      return {
        x: place.x + (eyes.x - start!.x) * share,
        y: place.y + (eyes.y - start!.y) * share,
        z: place.z + (eyes.z - start!.z) * share,
      };
    });
    scene.tell({ kind: 'throw', player: soldier.index, item, grenade: name, path });
    // The path has one point per tick, so its last index is the flight time.
    scene.later(path.length - 1, () => goOff(scene, soldier, name, path.at(-1)!));
    scene.later(10, () => scene.hold(soldier, soldier.gun));
  });
  return true;
}

function goOff(scene: Scene, thrower: Soldier, name: GrenadeName, at: Vector) {
  // A decoy has no effect here; a name that matches none of these starts a fire.
  if (name === 'smokegrenade') scene.clouds.addSmoke(at, scene.tick, thrower);
  else if (name === 'flashbang') flash(scene, thrower, at);
  else if (name === 'hegrenade') burst(scene, thrower, at);
  else if (name !== 'decoy') scene.clouds.addFire(at, scene.tick, thrower);
}
