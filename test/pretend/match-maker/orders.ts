/*
 * Decides twice over, once for each side, where every living soldier should go and what to look
 * at, and has grenades thrown on the way. It moves nobody: it sets goal and watch, which the
 * round's loop acts on in every tick, while the orders themselves come only every few ticks.
 * Chosen places are kept in the round's posts, so that a soldier doesn't get a new one with each
 * order. The posts and watches must be cleared when the bomb is planted, or old ones could outlive
 * the change of plan.
 */
import { bombSeconds } from '../../../src/shared/game-constants.ts';
import type { Vector } from '../../../src/shared/records/basics.ts';
import { canSee } from './fight.ts';
import { tickrate } from './played-match.ts';
import type { RoundState } from './round-state.ts';
import type { Scene } from './scene.ts';
import type { Soldier } from './soldier.ts';
import { throwAt } from './utility.ts';
import type { Spot } from './ways.ts';

const siteRegion = { A: 'bombsite-a', B: 'bombsite-b' } as const;

/** Tells the terrorists where to go: gather, storm the site, guard the bomb. */
export function orderTerrorists(scene: Scene, round: RoundState) {
  const { attack, planted, plantSpot } = round;
  const terrorists = scene.living('T');
  const seconds = (scene.tick - round.liveTick) / tickrate;
  // With fewer than three defenders left there is nothing to wait for.
  const storms = seconds > attack.startsAt || scene.living('CT').length < 3;
  const bomb = scene.lying.find(({ item }) => item.name === 'c4');
  const fetcher = bomb && nearestTo(bomb.at, terrorists);
  for (const soldier of terrorists) {
    if (planted) {
      const left = bombSeconds - (scene.tick - planted.tick) / tickrate;
      // In the last 8 seconds they run home from the blast. Until then they guard the bomb from a
      // distance.
      soldier.goal = left < 8 ? scene.ways.spotsIn('tspawn')[0] : postNear(scene, round, soldier, planted.at);
      // Planting clears every watch, so the first order after it turns them to the bomb, and later
      // ones leave that as it is.
      soldier.watch ??= planted.at;
    } else if (bomb && soldier === fetcher) {
      // The spot brings the id that finding a way needs, the bomb's own coordinates replace the
      // spot's. Otherwise the soldier would stop at the spot, perhaps out of reach of the bomb.
      soldier.goal = { ...scene.ways.spotAt(bomb.at), ...bomb.at };
    } else if (soldier.item('c4')) {
      // The carrier keeps back with the others until the storm, then heads for the very spot where
      // planting is allowed.
      soldier.goal = storms ? plantSpot : postIn(scene, round, soldier, attack.lanes);
    } else if (storms) {
      soldier.goal = round.posts.get(soldier);
      // A post from the time of gathering lies outside the site and is exchanged once. After that
      // the region fits and the post stays.
      if (!soldier.goal || soldier.goal.region !== siteRegion[attack.site]) {
        soldier.goal = scene.spotIn(siteRegion[attack.site]);
        round.posts.set(soldier, soldier.goal);
      }
    } else soldier.goal = postIn(scene, round, soldier, attack.lanes);
    if (seconds > attack.startsAt - 3 && !planted) spendUtility(scene, soldier, attack.smokes, plantSpot, attack.fire);
  }
}

/** Tells the counter-terrorists where to go: hold, rotate, retake. */
export function orderDefenders(scene: Scene, round: RoundState) {
  const { planted, tactics, attack } = round;
  const defenders = scene.living('CT');
  if (!round.called && (planted || hasBeenSeen(scene, round))) {
    // Set once in a round: the defenders' delays are counted from this tick.
    round.called = { site: attack.site, tick: scene.tick };
  }
  // Infinity keeps every comparison with the time left false as long as no bomb is planted.
  const left = planted ? bombSeconds - (scene.tick - planted.tick) / tickrate : Infinity;
  const defuser = planted && nearestTo(planted.at, defenders);
  for (const soldier of defenders) {
    // Teammates have five indices in a row, so the remainder gives each a hold of his own.
    const hold = tactics.holds[soldier.index % 5]!;
    // Defenders react after 2, 3 or 4 seconds: index 3 after 2, index 4 after 3.
    const rotates = round.called && scene.tick > round.called.tick + (2 + (soldier.index % 3)) * tickrate;
    // Too late, or too few: the rifle is worth more.
    const isLost = left < (soldier.kit ? 6 : 11) || defenders.length + 1 < scene.living('T').length;
    // Nobody gives up while the bomb is being defused. Two defenders still try against three, but
    // not against four, unless a defuse has begun.
    if (planted && isLost && !round.defusing) {
      soldier.goal = scene.ways.spotsIn('ctspawn')[0];
    } else if (planted && rotates) {
      soldier.goal =
        soldier === defuser
          ? { ...scene.ways.spotAt(planted.at), ...planted.at }
          : postNear(scene, round, soldier, planted.at);
      soldier.watch ??= planted.at;
      spendUtility(scene, soldier, [], planted.at, undefined);
    } else if (rotates && hold.site !== attack.site) {
      // Those who already hold the attacked site stay where they are. The others close in on the
      // place where the plant is expected.
      soldier.goal = postNear(scene, round, soldier, round.plantSpot);
    } else {
      soldier.goal = postIn(scene, round, soldier, [hold.spots]);
      soldier.watch ??= { ...centreOf(scene.ways.spotsIn(hold.watch)) };
      if (round.called) spendUtility(scene, soldier, [], centreOf(scene.ways.spotsIn(hold.watch)), hold.watch);
    }
  }
}

function hasBeenSeen(scene: Scene, { attack, liveTick }: RoundState): boolean {
  if (scene.tick < liveTick + attack.startsAt * tickrate) return false;
  const terrorists = scene.living('T');
  // One defender must see two terrorists at once: a single one could be a lurker.
  return scene.living('CT').some((soldier) => terrorists.filter((enemy) => canSee(scene, soldier, enemy)).length > 1);
}

function nearestTo(place: Vector, soldiers: readonly Soldier[]): Soldier | undefined {
  // Sorts a copy, so the caller's order stays. Without soldiers the result is undefined.
  return soldiers.toSorted((a, b) => a.distanceTo(place) - b.distanceTo(place))[0];
}

const centreOf = (spots: readonly Spot[]): Vector => {
  // The middle of the list, not of the area: of 5 spots the one at index 2. The list must not be
  // empty.
  const { x, y, z } = spots[spots.length >> 1]!;
  return { x, y, z: z + 60 };
};

/** A place of one's own in a region, the same until the round changes its course. */
function postIn(scene: Scene, round: RoundState, soldier: Soldier, lanes: readonly (string | string[])[]): Spot {
  // Teammates are spread over the lanes: with three lanes, index 7 gets lane 1. A lane may be one
  // region or several, and flat makes a list of both.
  const regions = [lanes[soldier.index % lanes.length]!].flat();
  let post = round.posts.get(soldier);
  if (!post || !regions.includes(post.region ?? '')) {
    post = scene.spotIn(...regions);
    round.posts.set(soldier, post);
  }
  return post;
}

/** A place from which one sees another, not too near. */
function postNear(scene: Scene, round: RoundState, soldier: Soldier, place: Vector): Spot {
  const isGood = (spot: Spot) => {
    const distance = Math.hypot(spot.x - place.x, spot.y - place.y);
    return distance > 150 && distance < 900 && Math.abs(spot.z - place.z) < 200;
  };
  let post = round.posts.get(soldier);
  if (!post || !isGood(post)) {
    const eyes = { ...place, z: place.z + 40 };
    const candidates = scene.ways.spots.filter(isGood);
    post = scene.pick(candidates);
    // Up to 13 picks in all. If none of them sees the place, the last is taken anyway, so the
    // search comes to an end.
    for (let tries = 0; tries < 12 && !scene.arena.sees({ ...post, z: post.z + 60 }, eyes); tries++)
      post = scene.pick(candidates);
    round.posts.set(soldier, post);
  }
  return post;
}

/** Throws what the moment asks for, one thing at a time. */
function spendUtility(
  scene: Scene,
  soldier: Soldier,
  smokes: readonly string[],
  focus: Vector,
  fire: string | undefined,
) {
  // Half of the chances are let go, so that a team's grenades don't all fly at the same moment.
  if (soldier.target || soldier.busyUntil > scene.tick || scene.random() < 0.5) return;
  // The remainder by zero would be NaN. With no smokes this reads index 0 and gets undefined.
  const region = smokes[soldier.index % Math.max(1, smokes.length)];
  // If the smoke can't be thrown, another grenade may still go in the same order.
  if (region && soldier.item('smokegrenade') && throwAt(scene, soldier, 'smokegrenade', scene.spotIn(region))) return;
  const [grenade] = soldier.grenades().filter(({ name }) => name !== 'smokegrenade');
  if (!grenade) return;
  const burns = grenade.name === 'molotov' || grenade.name === 'incgrenade';
  const place = burns && fire ? scene.spotIn(fire) : focus;
  // What would land within 350 units is kept, as it would hit the thrower too.
  if (soldier.distanceTo(place) > 350) throwAt(scene, soldier, grenade.name, place);
}
