/*
 * Keeps the running state of a pretend match and writes down what changes in it. Give, earn, hold,
 * drop and pickUp alter a soldier or the lying items and then call tell, which stamps the action
 * with the current tick, so state and notes stay in step. The tick is not advanced here: whoever
 * drives the match moves it on and calls runPlans to fire what later has queued. Chance in this
 * class comes from the one random function handed in, so a changed number or order of draws
 * changes all that follows.
 */
import type { Side, Vector } from '../../../src/shared/records/basics.ts';
import { Arena } from './arena.ts';
import type { ItemName } from './arms.ts';
import { Clouds } from './clouds.ts';
import type { Item, MatchAction } from './played-match.ts';
import type { Soldier } from './soldier.ts';
import { type Spot, Ways } from './ways.ts';
import type { MadeMap } from '../maps/map-maker.ts';

/**
 * The conditional type goes through the union kind by kind. A plain Omit on the whole union would
 * keep only the fields that the kinds share.
 */
type Told = MatchAction extends infer Action ? (Action extends MatchAction ? Omit<Action, 'tick'> : never) : never;

export type LyingItem = { item: Item; at: Vector };

/** All that is going on, and the notes taken of it. */
export class Scene {
  readonly arena: Arena;
  readonly ways: Ways;
  readonly random: () => number;
  readonly clouds = new Clouds();
  readonly actions: MatchAction[] = [];
  soldiers: Soldier[] = [];
  lying: LyingItem[] = [];
  tick = 0;
  /**
   * Not reset by clear, so ids stay unique for the life of the scene. The first item gets 1.
   */
  private lastItem = 0;
  private plans: { tick: number; run: () => void }[] = [];

  constructor(map: MadeMap, random: () => number) {
    this.arena = new Arena(map);
    this.ways = new Ways(this.arena);
    this.random = random;
  }

  tell(action: Told) {
    this.actions.push({ tick: this.tick, ...action } as MatchAction);
  }

  /** Runs something so many ticks from now, unless the round is over by then. */
  later(ticks: number, run: () => void) {
    // At least one tick ahead: 0.3 rounds to 0 and becomes 1.
    this.plans.push({ tick: this.tick + Math.max(1, Math.round(ticks)), run });
  }

  runPlans() {
    // Due plans leave the list before they run, so whatever they add through later waits for its
    // own tick. Several due at once run in the order they were added.
    const due = this.plans.filter(({ tick }) => tick <= this.tick);
    if (!due.length) return;
    this.plans = this.plans.filter(({ tick }) => tick > this.tick);
    for (const { run } of due) run();
  }

  clear() {
    this.plans = [];
    this.lying = [];
    this.clouds.clear();
    this.arena.openDoors.clear();
  }

  living(side: Side): Soldier[] {
    return this.soldiers.filter((soldier) => soldier.alive && soldier.side === side);
  }

  newItem(name: ItemName): Item {
    return { id: ++this.lastItem, name };
  }

  pick<Value>(list: readonly Value[]): Value {
    // The list must not be empty.
    return list[Math.floor(this.random() * list.length)]!;
  }

  between(low: number, high: number) {
    return low + this.random() * (high - low);
  }

  /** Around 0, seldom far from it. */
  wobble() {
    return this.random() + this.random() + this.random() - 1.5;
  }

  spotIn(...regions: readonly string[]): Spot {
    return this.pick(this.ways.spotsIn(...regions));
  }

  give(soldier: Soldier, name: ItemName, price = 0) {
    const item = this.newItem(name);
    soldier.items.push(item);
    soldier.money -= price;
    this.tell({ kind: 'get', player: soldier.index, item, price });
    return item;
  }

  earn(soldier: Soldier, amount: number) {
    // Money stops at 16,000: with 15,000 in hand, 3,400 earns 1,000. At the limit nothing is
    // noted.
    const earned = Math.min(amount, 16_000 - soldier.money);
    soldier.money += earned;
    if (earned) this.tell({ kind: 'money', player: soldier.index, amount: earned });
  }

  hold(soldier: Soldier, item: Item | undefined) {
    if (!item || soldier.held === item) return;
    soldier.held = item;
    this.tell({ kind: 'hold', player: soldier.index, item });
  }

  /** Throws an item down in front of the feet. */
  drop(soldier: Soldier, item: Item, reach = 60) {
    soldier.items = soldier.items.filter((own) => own !== item);
    if (soldier.held === item) soldier.held = undefined;
    const path = this.fallPath(soldier, reach);
    this.lying.push({ item, at: path.at(-1)! });
    this.tell({ kind: 'drop', player: soldier.index, item, path });
  }

  pickUp(soldier: Soldier, lying: LyingItem) {
    this.lying = this.lying.filter((other) => other !== lying);
    soldier.items.push(lying.item);
    this.tell({ kind: 'pickUp', player: soldier.index, item: lying.item });
  }

  private fallPath({ x, y, z, yaw }: Soldier, reach: number): Vector[] {
    const angle = (yaw * Math.PI) / 180;
    const path: Vector[] = [];
    let place = { x, y, z: z + 40 };
    for (let i = 1; i <= 24; i++) {
      const next = { x: x + (Math.cos(angle) * reach * i) / 24, y: y + (Math.sin(angle) * reach * i) / 24 };
      const ground = this.arena.groundAt(next.x, next.y, z);
      const isFree = ground > -Infinity && this.arena.isOpen(next.x, next.y, ground + 20);
      // A blocked step repeats the last place, as a copy, because the height written next must not
      // alter the place already in the path.
      place = isFree ? { ...next, z: 0 } : { ...place };
      // Falls from 40 above the feet: step 12 is at 40 - 24 = 16, and level ground is reached at
      // step 16.
      place.z = Math.max(this.arena.groundAt(place.x, place.y, z), z + 40 - (i * i) / 6);
      path.push(place);
    }
    return path;
  }
}
