/*
 * Runs one round tick by tick, from line-up and buying through the fight to the seconds after its
 * end. In each live tick plans that are due run first, then orders, then each living soldier acts,
 * then the bomb is handled, and only then is the winner decided. RoundState carries the plan, the
 * posts and the bomb's progress between these steps, while the soldiers carry goal, target and
 * busyUntil. A soldier who plants or defuses is held in place by busyUntil, and whoever breaks
 * this off must reset it.
 */
import {
  bombSeconds,
  defuseSeconds,
  defuseWithKitSeconds,
  plantSeconds,
  roundSeconds,
} from '../../../src/shared/game-constants.ts';
import type { Side, Vector } from '../../../src/shared/records/basics.ts';
import { isGun, priceOf } from './arms.ts';
import { buyPhase } from './economy.ts';
import { fightOn, hurt, lookAround } from './fight.ts';
import { orderDefenders, orderTerrorists } from './orders.ts';
import { type EndReason, tickrate } from './played-match.ts';
import type { RoundState } from './round-state.ts';
import type { Scene } from './scene.ts';
import type { Soldier } from './soldier.ts';
import type { Tactics } from './tactics.ts';
import type { Spot } from './ways.ts';

/** Freeze time, the terrorists' patience, and the time after the end. */
const paces = {
  usual: { freezeSeconds: 15, mostWaitSeconds: Infinity, afterSeconds: 7 },
  quick: { freezeSeconds: 4, mostWaitSeconds: 6, afterSeconds: 3 },
};
const orderEveryTicks = 16;
const lookEveryTicks = 4;
const doorSwingTicks = 40;
const blastRadius = 1700;

type RoundKind = { knife: boolean; isPistolRound: boolean; quick: boolean };
type Outcome = { freezeEndTick: number; endEventTick: number; winner: Side; reason: EndReason; plan: string };

/**
 * Every other reason counts for the defenders, running out of time included.
 */
export const winnerOf = (reason: EndReason): Side => (reason === 't_win' || reason === 'bomb_exploded' ? 'T' : 'CT');

/** Plays from the first tick of freeze time to the last before the next round. `passTick` takes notes. */
export function playRound(
  scene: Scene,
  tactics: Tactics,
  { knife, isPistolRound, quick }: RoundKind,
  passTick: () => void,
) {
  const { freezeSeconds, mostWaitSeconds, afterSeconds } = paces[quick ? 'quick' : 'usual'];
  const plan = scene.pick(tactics.attacks);
  // A copy, because the plan belongs to the shared tactics. At the quick pace a start at 20
  // seconds becomes 6, at the usual one Infinity changes nothing.
  const attack = { ...plan, startsAt: Math.min(plan.startsAt, mostWaitSeconds) };
  const sites = scene.ways.spots.filter(({ site }) => site === (attack.site === 'A' ? 1 : 2));
  // The place to plant is fixed for the whole round, and both the carrier and the rotating
  // defenders are sent by it.
  const round: RoundState = { tactics, attack, liveTick: 0, posts: new Map(), plantSpot: scene.pick(sites) };
  lineUp(scene);
  equip(scene, knife);
  if (!knife) buyPhase(scene, isPistolRound);
  const freezeTicks = (knife ? 5 : freezeSeconds) * tickrate;
  // Nobody acts here, so all stay at their spawn and only sway.
  for (let i = 0; i < freezeTicks; i++) {
    for (const soldier of scene.soldiers) sway(scene, soldier);
    scene.runPlans();
    passTick();
  }

  round.liveTick = scene.tick;
  scene.tell({ kind: 'live' });
  while (!round.outcome) {
    scene.runPlans();
    if (knife) hunt(scene, tactics.mid);
    else if (scene.tick % orderEveryTicks === 0) {
      orderTerrorists(scene, round);
      orderDefenders(scene, round);
    }
    // Asked for each one anew, because a soldier earlier in the list may just have killed him.
    for (const soldier of scene.soldiers) if (soldier.alive) act(scene, soldier);
    if (!knife) handleBomb(scene, round);
    // An outcome set by the bomb stands. If the blast kills the last defender, the reason remains
    // bomb_exploded and not t_win.
    round.outcome ??= decide(scene, round, knife);
    // The deciding tick isn't passed here. The loop after the end notes it, so endEventTick is
    // still the current tick when roundEnd is told.
    if (!round.outcome) passTick();
  }

  const outcome: Outcome = {
    freezeEndTick: round.liveTick,
    endEventTick: scene.tick,
    winner: winnerOf(round.outcome),
    reason: round.outcome,
    plan: knife ? 'knives in the middle' : attack.name,
  };
  scene.tell({ kind: 'roundEnd', winner: outcome.winner, reason: outcome.reason });
  // No more orders are given: the living go on with their last goals and may still fight.
  for (let i = 0; i < afterSeconds * tickrate; i++) {
    for (const soldier of scene.soldiers) if (soldier.alive) act(scene, soldier);
    scene.runPlans();
    passTick();
  }
  return outcome;
}

export function lineUp(scene: Scene) {
  for (const side of ['T', 'CT'] as const) {
    const spots = scene.ways.spotsIn(side === 'T' ? 'tspawn' : 'ctspawn');
    // Takes the spot in the middle of the list, then fills the places nearest to it, one for each
    // soldier. A spawn needs at least as many spots as the team has players.
    const [middle] = spots.slice(spots.length >> 1);
    const near = spots.toSorted(
      (a, b) => Math.hypot(a.x - middle!.x, a.y - middle!.y) - Math.hypot(b.x - middle!.x, b.y - middle!.y),
    );
    const [target] = scene.ways.spotsIn('middle', 'outside');
    const team = scene.soldiers.filter((soldier) => soldier.side === side);
    for (const [i, soldier] of team.entries()) {
      const spot = near[i]!;
      soldier.standAt(spot, (Math.atan2(target!.y - spot.y, target!.x - spot.x) * 180) / Math.PI);
    }
  }
}

function equip(scene: Scene, knife: boolean) {
  for (const soldier of scene.soldiers) {
    const blade = soldier.side === 'T' ? 'knife_t' : 'knife';
    // Health comes back here, which the choice of the bomb carrier below depends on, as it picks
    // among the living.
    Object.assign(soldier, { health: 100, goal: undefined, watch: undefined, target: undefined, wantsToDuck: false });
    Object.assign(soldier, { busyUntil: 0, nextShotTick: 0, blindUntil: 0, blindedBy: undefined });
    soldier.hurtBy.clear();
    // Who kept the bomb hands it in: there is a new one.
    soldier.items = soldier.items.filter(({ name }) => name !== 'c4');
    // Equipment may be left from the round before, so only what is missing is given.
    if (!soldier.item(blade)) scene.give(soldier, blade);
    if (!knife && !soldier.gun) scene.give(soldier, soldier.side === 'T' ? 'glock' : 'hkp2000');
    scene.hold(soldier, soldier.gun ?? soldier.item(blade));
  }
  if (!knife) scene.give(scene.pick(scene.living('T')), 'c4');
}

/** Even who waits is never quite still. */
function sway(scene: Scene, soldier: Soldier) {
  // The index shifts the phase, so that the players don't sway in step.
  const phase = scene.tick / 90 + soldier.index;
  soldier.turnTo(soldier.yaw + Math.sin(phase) * 0.35, soldier.pitch, 1);
  soldier.pitch = Math.sin(phase * 0.7) * 3;
}

/** With knives all meet in the middle, then look for whoever is left. */
function hunt(scene: Scene, region: string) {
  const spots = scene.ways.spotsIn(region);
  for (const soldier of scene.soldiers) {
    // Spreads the players over the region: with 20 spots, index 3 goes to spot 1.
    soldier.goal ??= spots[(soldier.index * 7) % spots.length]!;
    if (!soldier.alive || soldier.distanceTo(soldier.goal) > 60) continue;
    // Takes the first living enemy in the list, not the nearest. The goal is where he stands now
    // and is renewed only on arrival.
    const [enemy] = scene.living(soldier.side === 'T' ? 'CT' : 'T');
    if (enemy) soldier.goal = scene.ways.spotAt(enemy);
  }
}

/** One tick of a life: see, shoot, walk. */
function act(scene: Scene, soldier: Soldier) {
  const { tick, arena, clouds } = scene;
  // Looking around is spread over the ticks: indices 0, 4 and 8 look in the same tick, 1, 5 and 9
  // in another.
  if ((tick + soldier.index) % lookEveryTicks === 0) lookAround(scene, soldier);
  const { target } = soldier;
  if (target?.alive && soldier.busyUntil <= tick) {
    fightOn(scene, soldier, target);
    const hasGun = soldier.held !== undefined && isGun(soldier.held.name);
    // Strafes between two bursts, stands to shoot.
    const strafes = hasGun && soldier.shotsInBurst === 0 && soldier.nextShotTick > tick;
    // With a gun he steps aside or stands still, with a knife he runs at the target.
    soldier.move(arena, hasGun ? (strafes ? besides(soldier, target, tick) : undefined) : target);
    return;
  }
  const fire = clouds.fireAt(soldier, tick);
  if (fire && tick % 13 === 0) hurt(scene, fire.thrower, soldier, 'inferno', 8, 1, 6);
  // The fire may just have killed him.
  if (!soldier.alive) return;
  if (fire) {
    // Runs straight away from the centre of the fire. Exactly on the centre atan2 gives 0, so he
    // runs along x.
    const away = Math.atan2(soldier.y - fire.y, soldier.x - fire.x);
    soldier.move(arena, { x: soldier.x + Math.cos(away) * 200, y: soldier.y + Math.sin(away) * 200, z: soldier.z });
    return;
  }
  if (soldier.busyUntil > tick || !soldier.goal) {
    soldier.move(arena, undefined);
    if (soldier.watch) soldier.lookAt(soldier.watch, 0.15);
    return;
  }
  walk(scene, soldier, soldier.goal);
}

function besides(soldier: Soldier, target: Soldier, tick: number): Vector {
  // Changes direction every 64 ticks. Index 0 goes one way in ticks 0 to 63 and the other way in
  // 64 to 127, and the rest are shifted by their index.
  const side = (tick + soldier.index * 37) % 128 < 64 ? 1 : -1;
  // At least 1, so that two players on the same point don't cause a division by zero.
  const distance = Math.max(1, soldier.distanceTo(target));
  return {
    x: soldier.x - ((target.y - soldier.y) / distance) * 60 * side,
    y: soldier.y + ((target.x - soldier.x) / distance) * 60 * side,
    z: soldier.z,
  };
}

function walk(scene: Scene, soldier: Soldier, goal: Spot) {
  const { arena, ways, tick } = scene;
  // 30 is within the 32 units allowed for planting and the 50 for defusing, so whoever stops here
  // is near enough to begin.
  if (soldier.distanceTo(goal) < 30) {
    soldier.move(arena, undefined);
    if (soldier.watch) soldier.lookAt(soldier.watch, 0.08);
    sway(scene, soldier);
    return;
  }
  // The goal may carry the bomb's own coordinates, so the way is sought to the spot of the same
  // id. Within 60 units of that spot he walks straight to the goal.
  const spot = ways.spots[goal.id]!;
  const next = soldier.follow(tick, () => (soldier.distanceTo(spot) < 60 ? goal : ways.nextPoint(soldier, spot)));
  // Burning ground is worth waiting for.
  const isBurning = scene.clouds.fireAt(next, tick);
  soldier.move(arena, isBurning ? undefined : next);
  soldier.lookAt({ ...next, z: next.z + 60 }, 0.1);
  if (tick % 4 === 0) {
    openDoor(scene, soldier);
    takeWhatLies(scene, soldier);
  }
}

function openDoor(scene: Scene, soldier: Soldier) {
  const { arena } = scene;
  const angle = (soldier.yaw * Math.PI) / 180;
  const door = arena.doorAt(soldier.x + Math.cos(angle) * 45, soldier.y + Math.sin(angle) * 45, soldier.z);
  // A door in openDoors is left alone, so those who follow don't start its swing again.
  if (!door || arena.openDoors.has(door)) return;
  arena.openDoors.add(door);
  scene.tell({ kind: 'door', door, state: 1, yaw: 0 });
  // The swing is told in parts: 22.5, 45 and 67.5 degrees after 10, 20 and 30 ticks, then 90 with
  // state 2 after 40.
  for (let part = 1; part < 4; part++) {
    scene.later((doorSwingTicks * part) / 4, () => scene.tell({ kind: 'door', door, state: 1, yaw: part * 22.5 }));
  }
  scene.later(doorSwingTicks, () => scene.tell({ kind: 'door', door, state: 2, yaw: 90 }));
}

function takeWhatLies(scene: Scene, soldier: Soldier) {
  const near = scene.lying.find(({ item, at }) => {
    if (soldier.distanceTo(at) > 45 || Math.abs(at.z - soldier.z) > 60) return false;
    if (item.name === 'c4') return soldier.side === 'T';
    // A gun must cost over 900 more than his own. So he won't turn back for the one he drops in
    // exchange.
    return isGun(item.name) && priceOf(item.name) > priceOf(soldier.gun?.name ?? 'knife') + 900;
  });
  if (!near) return;
  // Only another gun replaces the primary: whoever takes the bomb keeps what he has.
  const old = soldier.hasPrimary && isGun(near.item.name) ? soldier.gun : undefined;
  if (old) scene.drop(soldier, old);
  scene.pickUp(soldier, near);
  scene.hold(soldier, soldier.gun);
}

function handleBomb(scene: Scene, round: RoundState) {
  const { tick } = scene;
  const { planting, planted, defusing, plantSpot } = round;
  if (planted) {
    if (defusing && !defusing.by.alive) round.defusing = undefined;
    else if (defusing && tick >= defusing.until) {
      scene.tell({ kind: 'defused', player: defusing.by.index });
      round.outcome = 'bomb_defused';
    } else if (defusing?.by.target && scene.random() < 0.06) {
      scene.tell({ kind: 'defuseAbort', player: defusing.by.index });
      defusing.by.busyUntil = 0;
      round.defusing = undefined;
    } else if (!defusing) beginDefuse(scene, round, planted.at);
    if (!round.outcome && tick >= planted.tick + bombSeconds * tickrate) explode(scene, round, planted);
    return;
  }
  if (planting) {
    if (!planting.by.alive) round.planting = undefined;
    else if (planting.by.target && scene.random() < 0.1) {
      scene.tell({ kind: 'plantAbort', player: planting.by.index });
      planting.by.busyUntil = 0;
      round.planting = undefined;
    } else if (tick >= planting.until) plant(scene, round, planting.by);
    return;
  }
  const carrier = scene.living('T').find((soldier) => soldier.item('c4'));
  if (!carrier || carrier.target || carrier.busyUntil > tick || carrier.distanceTo(plantSpot) > 32) return;
  round.planting = { by: carrier, until: tick + plantSeconds * tickrate };
  // Lasts one tick beyond the plant, as soldiers act before the bomb is handled and he would
  // otherwise walk off in the last tick.
  carrier.busyUntil = round.planting.until + 1;
  scene.hold(carrier, carrier.item('c4'));
  scene.tell({ kind: 'plantBegin', player: carrier.index });
}

function plant(scene: Scene, round: RoundState, by: Soldier) {
  by.items = by.items.filter(({ name }) => name !== 'c4');
  // The bomb is no longer his, so it must not stay in his hand.
  by.held = undefined;
  scene.tell({ kind: 'planted', player: by.index });
  scene.hold(by, by.gun);
  scene.earn(by, 300);
  round.planting = undefined;
  // Copies the coordinates, since the planter walks on while the bomb stays.
  round.planted = { at: { x: by.x, y: by.y, z: by.z }, by, tick: scene.tick };
  // Old posts and watches belong to the attack. With both cleared, the next orders choose places
  // around the bomb and turn everyone towards it.
  round.posts.clear();
  for (const soldier of scene.soldiers) soldier.watch = undefined;
}

function beginDefuse(scene: Scene, round: RoundState, at: Vector) {
  // The first free defender within reach begins, whether or not the orders sent him. Anyone with a
  // target has to fight first.
  const soldier = scene
    .living('CT')
    .find((each) => !each.target && each.busyUntil <= scene.tick && each.distanceTo(at) < 50);
  if (!soldier) return;
  const seconds = soldier.kit ? defuseWithKitSeconds : defuseSeconds;
  round.defusing = { by: soldier, until: scene.tick + seconds * tickrate };
  soldier.busyUntil = round.defusing.until + 1;
  scene.tell({ kind: 'defuseBegin', player: soldier.index, kit: soldier.kit });
}

function explode(scene: Scene, round: RoundState, { at, by }: NonNullable<RoundState['planted']>) {
  scene.tell({ kind: 'exploded', player: by.index });
  round.outcome = 'bomb_exploded';
  for (const soldier of scene.soldiers) {
    const distance = soldier.distanceTo(at);
    // The damage falls evenly with distance: 500 at the bomb, 250 at 850 units, nothing from 1700
    // on. It has no attacker, so nobody is credited with these deaths.
    if (soldier.alive && distance < blastRadius)
      hurt(scene, undefined, soldier, 'planted_c4', 500 * (1 - distance / blastRadius), 0.5, 2);
  }
}

function decide(scene: Scene, { planted, liveTick }: RoundState, knife: boolean): EndReason | undefined {
  // Asked first, so if both teams are dead and the bomb has set no outcome, the terrorists win.
  if (!scene.living('CT').length) return 't_win';
  // With the bomb planted the round goes on without terrorists, as it can still explode.
  if (!scene.living('T').length && !planted) return 'ct_win';
  const seconds = (scene.tick - liveTick) / tickrate;
  // A planted bomb also suspends the time limit: then it ends by blast, defuse or the death of all
  // defenders. In a knife round that runs out of time, equal teams count as a win for CT.
  if (planted || seconds < roundSeconds) return undefined;
  // Without a bomb the larger team has won.
  if (knife) return scene.living('T').length > scene.living('CT').length ? 't_win' : 'ct_win';
  return 'target_saved';
}
