/*
 * Moves one player's body over the map and holds what it carries and aims at. A call of move
 * covers one tick: it bends the velocity towards the wanted one, slides along the map, then
 * settles the height and the crouch. Slide may start a jump by setting fallSpeed, which move
 * applies right after, so that order matters. Speeds are per second and are divided by the
 * tickrate where they are used.
 */
import type { Side, Vector } from '../../../src/shared/records/basics.ts';
import { type Arena, crouchedEyeHeight, eyeHeight, stepHeight } from './arena.ts';
import { type GrenadeName, isGrenade, isGun, isPistol, priceOf, speedWith } from './arms.ts';
import { type Item, tickrate } from './played-match.ts';
import type { Spot } from './ways.ts';

const acceleration = 1400;
const braking = 2400;
const gravity = 800;
/**
 * Against this gravity a jump rises about 302² / 1600 = 57 units.
 */
const jumpSpeed = 302;
const crouchedShare = 0.34;

/**
 * The shorter way round, from -180 up to but not including 180: from 170 to -170 gives 20, not
 * -340. The remainder keeps its sign in JavaScript, so the difference must not go below -540.
 */
export const turnBetween = (from: number, to: number) => ((to - from + 540) % 360) - 180;

/** One player: a body that obeys the map, and what it carries. */
export class Soldier implements Vector {
  readonly index: number;
  side: Side;
  x = 0;
  y = 0;
  z = 0;
  yaw = 0;
  pitch = 0;
  /** 0 to 1. */
  duck = 0;
  health = 100;
  armor = 0;
  helmet = false;
  kit = false;
  money = 800;
  items: Item[] = [];
  held: Item | undefined;

  /** Where to, and what to look at once there. */
  goal: Spot | undefined;
  watch: Vector | undefined;
  wantsToDuck = false;
  /** Stands still until this tick: a throw, a plant, a defuse. */
  busyUntil = 0;

  target: Soldier | undefined;
  aimFrom = 0;
  nextShotTick = 0;
  shotsInBurst = 0;
  /** Steadiness and quickness of the hand, around 1. */
  readonly skill: number;
  blindUntil = 0;
  blindedBy: Soldier | undefined;
  hurtBy = new Map<Soldier, number>();

  private velocityX = 0;
  private velocityY = 0;
  private fallSpeed = 0;
  private way: Vector | undefined;
  private wayUntil = 0;

  constructor(index: number, side: Side, skill: number) {
    this.index = index;
    this.side = side;
    this.skill = skill;
  }

  get alive() {
    return this.health > 0;
  }

  get speed() {
    return Math.hypot(this.velocityX, this.velocityY);
  }

  get eyes(): Vector {
    return { x: this.x, y: this.y, z: this.z + eyeHeight + (crouchedEyeHeight - eyeHeight) * this.duck };
  }

  get gun(): Item | undefined {
    // The dearest gun counts. Sorting makes a new list, so the order of the items stays as it was.
    const guns = this.items.filter(({ name }) => isGun(name));
    return guns.toSorted((a, b) => priceOf(b.name) - priceOf(a.name))[0];
  }

  get hasPrimary() {
    return this.items.some(({ name }) => isGun(name) && !isPistol(name));
  }

  item(name: Item['name']): Item | undefined {
    return this.items.find((item) => item.name === name);
  }

  grenades(): (Item & { name: GrenadeName })[] {
    return this.items.filter((item): item is Item & { name: GrenadeName } => isGrenade(item.name));
  }

  distanceTo({ x, y }: { x: number; y: number }) {
    return Math.hypot(x - this.x, y - this.y);
  }

  standAt({ x, y, z }: Vector, yaw: number) {
    // Speed and the remembered way go too, or the body would drift on or head for a point near its
    // old place. Goal, health and items stay.
    Object.assign(this, { x, y, z, yaw, pitch: 0, duck: 0, velocityX: 0, velocityY: 0, fallSpeed: 0, way: undefined });
  }

  /** Turns towards an angle, the quicker the farther. */
  turnTo(yaw: number, pitch: number, quickness: number) {
    // The outer call brings the sum back into range: half way from 170 to -170 is 180, kept as
    // -180.
    this.yaw = turnBetween(0, this.yaw + turnBetween(this.yaw, yaw) * quickness);
    this.pitch += (pitch - this.pitch) * quickness;
  }

  lookAt(point: Vector, quickness: number) {
    const { x, y, z } = this.eyes;
    const degrees = 180 / Math.PI;
    const flat = Math.hypot(point.x - x, point.y - y);
    // Pitch is negative when looking up.
    this.turnTo(Math.atan2(point.y - y, point.x - x) * degrees, -Math.atan2(point.z - z, flat) * degrees, quickness);
  }

  /** Goes a tick towards a point, or comes to a stop. */
  move(arena: Arena, to: Vector | undefined, share = 1) {
    const top = speedWith(this.held?.name) * share * (1 + (crouchedShare - 1) * this.duck);
    const distance = to ? this.distanceTo(to) : 0;
    // Slows down near the end: 10 units away it wants at most 80 per second, and within 4 it wants
    // to stop. This also keeps a distance of 0 out of the divisions below.
    const wanted = distance > 4 ? Math.min(top, distance * 8) : 0;
    const wantedX = to && wanted ? ((to.x - this.x) / distance) * wanted : 0;
    const wantedY = to && wanted ? ((to.y - this.y) / distance) * wanted : 0;
    const change = Math.hypot(wantedX - this.velocityX, wantedY - this.velocityY);
    const most = (wanted ? acceleration : braking) / tickrate;
    // Limits the change of velocity as a whole, to about 21.9 a tick when going and 37.5 when
    // stopping.
    const part = change > most ? most / change : 1;
    this.velocityX += (wantedX - this.velocityX) * part;
    this.velocityY += (wantedY - this.velocityY) * part;

    this.slide(arena, this.velocityX / tickrate, this.velocityY / tickrate);
    const ground = arena.groundAt(this.x, this.y, this.z);
    this.z += this.fallSpeed / tickrate;
    // A positive fallSpeed means rising, and a rising body is not pulled down to the ground. Back
    // at 0, it may jump again.
    if (this.z <= ground + 2 && this.fallSpeed <= 0) {
      this.z = ground;
      this.fallSpeed = 0;
    } else this.fallSpeed -= gravity / tickrate;
    this.duck = Math.min(1, Math.max(0, this.duck + (this.wantsToDuck ? 0.12 : -0.12)));
  }

  /** The next point of the way, asked for again now and then. */
  follow(tick: number, find: () => Vector): Vector {
    // The point is kept for at most 16 ticks, a quarter of a second, or until it is less than 20
    // units away.
    if (!this.way || tick >= this.wayUntil || this.distanceTo(this.way) < 20) {
      this.way = find();
      this.wayUntil = tick + 16;
    }
    return this.way;
  }

  /** Along the wall where there is one; up where a jump reaches. */
  private slide(arena: Arena, dx: number, dy: number) {
    // Tries the full step, then each axis alone, and takes the first that is free. If none is, the
    // speed is halved.
    for (const [stepX, stepY] of [
      [dx, dy],
      [dx, 0],
      [0, dy],
    ] as const) {
      if (!stepX && !stepY) continue;
      const x = this.x + stepX;
      const y = this.y + stepY;
      if (arena.groundAt(x, y, this.z) > -Infinity && arena.isOpen(x, y, this.z + stepHeight + 1)) {
        this.x = x;
        this.y = y;
        return;
      }
      const ledge = arena.ledgeAt(x, y, this.z);
      // Jumps only when not already rising or falling, so there is no second jump in the air.
      if (ledge - this.z < 64 && this.fallSpeed === 0) this.fallSpeed = jumpSpeed;
    }
    this.velocityX *= 0.5;
    this.velocityY *= 0.5;
  }
}
