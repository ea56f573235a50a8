/*
 * Lets soldiers notice, aim at, shoot, stab and blind each other. `lookAround` picks the target
 * and sets `aimFrom`, before which `fightOn` does nothing; once the aim is right, `fightOn` goes
 * on to `shoot` or `stab`. Guns, knives and grenades all end in `hurt`, which takes the health,
 * tells of it and, on a death, leaves the belongings and turns the mates to the killer. `flash`
 * sets `blindUntil`, which `canSee` and the search for a helper read.
 */
import type { Vector } from '../../../src/shared/records/basics.ts';
import { guns, isGun, rewardFor } from './arms.ts';
import { tickrate } from './played-match.ts';
import type { Scene } from './scene.ts';
import { type Soldier, turnBetween } from './soldier.ts';

const viewHalfAngle = 50;
const headHeight = 62;
const degrees = 180 / Math.PI;

/**
 * A `duck` of 1 brings the head from 62 down to 44 above `z`, and the chest from 45 to 31.
 */
const headOf = ({ x, y, z, duck }: Soldier): Vector => ({ x, y, z: z + headHeight - 18 * duck });
const chestOf = ({ x, y, z, duck }: Soldier): Vector => ({ x, y, z: z + 45 - 14 * duck });

/** Whether a soldier's look reaches an enemy now: no wall, no smoke, open eyes. */
export function canSee(scene: Scene, soldier: Soldier, enemy: Soldier): boolean {
  if (soldier.blindUntil > scene.tick) return false;
  const { eyes } = soldier;
  const head = headOf(enemy);
  // Smoke is judged by the line to the head alone, while for walls a free line to either head or
  // chest is enough.
  return (
    !scene.clouds.hide(eyes, head, scene.tick) &&
    (scene.arena.sees(eyes, head) || scene.arena.sees(eyes, chestOf(enemy)))
  );
}

/** Notices enemies in view; shots and steps nearby make a soldier turn around. */
export function lookAround(scene: Scene, soldier: Soldier) {
  let nearest: Soldier | undefined;
  let nearestDistance = Infinity;
  for (const enemy of scene.living(soldier.side === 'T' ? 'CT' : 'T')) {
    const distance = soldier.distanceTo(enemy);
    // Only an enemy who is really seen lowers `nearestDistance`, so a near one behind a wall
    // doesn't keep a farther one from being noticed.
    if (distance >= nearestDistance) continue;
    const direction = Math.atan2(enemy.y - soldier.y, enemy.x - soldier.x) * degrees;
    const isInView = Math.abs(turnBetween(soldier.yaw, direction)) < viewHalfAngle;
    // `shoot` and `stab` push `nextShotTick` ahead, which makes it the sign of a recent shot.
    const justFired = enemy.nextShotTick > scene.tick && distance < 1400;
    if (!isInView && !justFired && !(distance < 350 && enemy.speed > 140)) continue;
    if (!canSee(scene, soldier, enemy)) {
      // Heard but not seen: one call in twenty, on average, makes a soldier without a target look
      // there.
      if (justFired && !soldier.target && scene.random() < 0.05) soldier.watch = { ...enemy.eyes };
      continue;
    }
    nearest = enemy;
    nearestDistance = distance;
  }
  // The same target must end here, or each call would push `aimFrom` ahead again and the shooting
  // would never begin.
  if (nearest === soldier.target || (!nearest && keepsFiring(scene, soldier))) return;
  soldier.target = nearest;
  soldier.aimFrom = scene.tick + scene.between(11, 26) / soldier.skill;
  soldier.shotsInBurst = 0;
}

/** Smoke or a flash between two who were just fighting doesn't stop the shooting at once. */
function keepsFiring(scene: Scene, { target, aimFrom, eyes }: Soldier): boolean {
  // The two seconds run from `aimFrom`, not from the loss of sight, so a longer fight stops as
  // soon as the enemy is hidden. Only walls are asked about here, not smoke.
  return (
    target !== undefined &&
    target.alive &&
    scene.tick < aimFrom + 2 * tickrate &&
    scene.arena.sees(eyes, headOf(target))
  );
}

/** Brings the crosshair onto the target, and fires when it is there. */
export function fightOn(scene: Scene, soldier: Soldier, target: Soldier) {
  const { tick } = scene;
  if (tick < soldier.aimFrom) return;
  const distance = soldier.distanceTo(target);
  // Some go for the head, most for what is easier to hit.
  const aimedAt = (soldier.index + target.index) % 3 === 0 ? headOf(target) : chestOf(target);
  soldier.lookAt(aimedAt, 0.16 * soldier.skill);
  soldier.turnTo(soldier.yaw + scene.wobble() * 0.25, soldier.pitch + scene.wobble() * 0.18, 1);

  const weapon = soldier.held?.name;
  if (!weapon) return;
  if (!isGun(weapon)) {
    if ((weapon === 'knife' || weapon === 'knife_t') && distance < 66 && tick >= soldier.nextShotTick)
      stab(scene, soldier, target, weapon);
    return;
  }
  const direction = Math.atan2(target.y - soldier.y, target.x - soldier.x) * degrees;
  // The allowed error in degrees grows when near: 0.9 at a distance of 900, and 2.3 at 60 or less.
  const isOnTarget = Math.abs(turnBetween(soldier.yaw, direction)) < 0.8 + 900 / Math.max(distance, 60) / 10;
  if (!isOnTarget || tick < soldier.nextShotTick || (soldier.speed > 90 && distance > 200)) return;
  shoot(scene, soldier, target, weapon);
}

function shoot(scene: Scene, soldier: Soldier, target: Soldier, weapon: keyof typeof guns) {
  const gun = guns[weapon];
  // The old count is the recoil, the new one is checked against the burst: with a burst of 3 the
  // recoils are 0, 1 and 2, then comes a longer pause.
  const recoil = soldier.shotsInBurst++;
  soldier.nextShotTick = scene.tick + gun.ticksBetweenShots;
  if (soldier.shotsInBurst >= gun.burst) {
    soldier.shotsInBurst = 0;
    soldier.nextShotTick += scene.between(8, 18);
  }
  // In degrees: a speed of 60 doubles the gun's own spread, and each earlier shot of the burst
  // adds 0.12.
  const spread = gun.spread * (1 + soldier.speed / 60) + recoil * 0.12;
  scene.tell({ kind: 'shot', player: soldier.index, weapon, recoil, inaccuracy: spread / degrees });

  const distance = soldier.distanceTo(target);
  const direction = Math.atan2(target.y - soldier.y, target.x - soldier.x) * degrees;
  // How far the shot passes beside the target. One degree off at 500 units is about 8.7, which
  // still hits the chest but misses the head.
  const aside = distance * Math.tan(turnBetween(direction, soldier.yaw + scene.wobble() * spread) / degrees);
  const pitch = soldier.pitch + scene.wobble() * spread;
  // Height above the target's `z` where the shot arrives; a positive pitch looks down. Adding back
  // the duck lets `bodyPart` work with standing heights: a ducked head at 44 counts as 62.
  const height = soldier.eyes.z - distance * Math.tan(pitch / degrees) - target.z + 18 * target.duck;
  const hitgroup = bodyPart(Math.abs(aside), height);
  // The crosshair may have been dragged behind a corner.
  if (!hitgroup || !scene.arena.sees(soldier.eyes, { ...chestOf(target), z: target.z + Math.min(height, headHeight) }))
    return;
  // The keys are the groups that `bodyPart` can answer. `reach` applies once per 500 units, so at
  // 1000 it counts twice.
  const part = { 1: 4, 2: 1, 3: 1.25, 6: 0.75 }[hitgroup];
  hurt(scene, soldier, target, weapon, gun.damage * part * gun.reach ** (distance / 500), gun.throughArmor, hitgroup);
}

function bodyPart(aside: number, height: number) {
  // At head height the narrow limit is final: 8 aside is a miss here, though lower down it would
  // be a hit.
  if (height > 54 && height < 70) return aside < 6 ? 1 : undefined;
  if (aside > 12 || height < 2 || height >= 70) return undefined;
  if (height > 40) return 2;
  return height > 28 ? 3 : 6;
}

function stab(scene: Scene, soldier: Soldier, target: Soldier, weapon: 'knife' | 'knife_t') {
  // Compares where the two look, not where they stand: looking the same way means the back is
  // turned.
  const fromBehind = Math.abs(turnBetween(target.yaw, soldier.yaw)) < 60;
  soldier.nextShotTick = scene.tick + 32;
  scene.tell({ kind: 'shot', player: soldier.index, weapon, recoil: 0, inaccuracy: 0 });
  hurt(scene, soldier, target, weapon, fromBehind ? 90 : 40, 0.85, 2);
}

/** Takes health, and all that follows when it was the last. */
export function hurt(
  scene: Scene,
  attacker: Soldier | undefined,
  victim: Soldier,
  weapon: string,
  fullDamage: number,
  throughArmor: number,
  hitgroup: number,
) {
  // Without this, a further hit on a dead soldier would pay the reward and leave the belongings
  // again.
  if (!victim.alive) return;
  const isProtected = victim.armor > 0 && hitgroup !== 6 && (hitgroup !== 1 || victim.helmet);
  // At least 1, and no more than is left, so health ends at 0. A full damage of 40 with a
  // `throughArmor` of 0.5 takes 20 health and, from enough armor, 10 armor.
  const damage = Math.min(victim.health, Math.max(1, Math.floor(isProtected ? fullDamage * throughArmor : fullDamage)));
  const armorDamage = isProtected ? Math.min(victim.armor, Math.ceil((fullDamage * (1 - throughArmor)) / 2)) : 0;
  victim.health -= damage;
  victim.armor -= armorDamage;
  // Has to come after the health is lowered: the victim was alive above, so no longer being so
  // means that this hit killed.
  const helper = attacker && !victim.alive ? helperOf(scene, attacker, victim) : undefined;
  scene.tell({
    kind: 'hurt',
    attacker: attacker?.index ?? null,
    victim: victim.index,
    weapon,
    damage,
    armorDamage,
    hitgroup,
    healthAfter: victim.health,
    throughSmoke:
      attacker !== undefined && isGun(weapon) && scene.clouds.hide(attacker.eyes, chestOf(victim), scene.tick),
    attackerBlind: attacker !== undefined && attacker.blindUntil > scene.tick,
    assister: helper?.who.index ?? null,
    assistedFlash: helper?.byFlash ?? false,
  });
  if (victim.alive) {
    if (!attacker) return;
    victim.hurtBy.set(attacker, (victim.hurtBy.get(attacker) ?? 0) + damage);
    // A victim already watching some place keeps to it; the mates of a dead one are turned in any
    // case.
    victim.watch ??= { ...attacker.eyes };
    return;
  }
  leaveBelongings(scene, victim);
  if (!attacker) return;
  if (attacker.side !== victim.side) scene.earn(attacker, rewardFor(weapon));
  // Whoever stands near goes for the killer.
  for (const mate of scene.living(victim.side)) if (mate.distanceTo(victim) < 900) mate.watch = { ...attacker.eyes };
}

function helperOf(scene: Scene, attacker: Soldier, victim: Soldier) {
  const isHelper = (other: Soldier | undefined): other is Soldier =>
    other !== undefined && other !== attacker && other.side === attacker.side;
  // A Map keeps the order of first entry, so the earliest mate with more than 40 damage is named,
  // not the one with the most. A flash counts only when there is no such mate.
  const hitter = [...victim.hurtBy].find(([other, damage]) => isHelper(other) && damage > 40)?.[0];
  if (hitter) return { who: hitter, byFlash: false };
  const { blindedBy } = victim;
  return victim.blindUntil > scene.tick && isHelper(blindedBy) ? { who: blindedBy, byFlash: true } : undefined;
}

function leaveBelongings(scene: Scene, victim: Soldier) {
  const { gun } = victim;
  const bomb = victim.item('c4');
  if (gun) scene.drop(victim, gun, 25);
  if (bomb) scene.drop(victim, bomb, 40);
  // Only gun and bomb are left lying; whatever else was carried is gone with the emptied `items`.
  Object.assign(victim, { items: [], held: undefined, armor: 0, helmet: false, kit: false, target: undefined });
}

/** A flash in the eyes: longer when near and looked at. */
export function flash(scene: Scene, thrower: Soldier, at: Vector) {
  for (const soldier of scene.soldiers) {
    const distance = soldier.distanceTo(at);
    if (!soldier.alive || distance > 1400 || !scene.arena.sees(at, soldier.eyes)) continue;
    const direction = Math.atan2(at.y - soldier.y, at.x - soldier.x) * degrees;
    const turnedAway = Math.abs(turnBetween(soldier.yaw, direction)) / 180;
    // Looking straight at a flash 300 away gives 3.92 seconds, with the back turned 0.59. No side
    // is spared, not even the thrower.
    const seconds = Number((4.9 * (1 - distance / 1500) * (1 - 0.85 * turnedAway)).toFixed(2));
    if (seconds < 0.4) continue;
    scene.tell({ kind: 'blind', attacker: thrower.index, victim: soldier.index, seconds });
    // The eyes recover after 60 percent of the time told, and a weaker second flash doesn't
    // shorten a stronger first.
    soldier.blindUntil = Math.max(soldier.blindUntil, scene.tick + seconds * 0.6 * tickrate);
    soldier.blindedBy = thrower;
  }
}

export function burst(scene: Scene, thrower: Soldier, at: Vector) {
  for (const soldier of scene.soldiers) {
    const distance = soldier.distanceTo(at);
    const isHit =
      soldier.alive && soldier.side !== thrower.side && distance < 350 && scene.arena.sees(at, soldier.eyes);
    // Falls from 98 at the center to 49 at 180 units and about 3 at the edge; 360 instead of 350
    // keeps it above zero.
    if (isHit) hurt(scene, thrower, soldier, 'hegrenade', 98 * (1 - distance / 360), 0.57, 2);
  }
}
