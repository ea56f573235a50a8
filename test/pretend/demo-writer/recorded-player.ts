/*
 * Keeps one player's state and mirrors it to two entities of the recording, a controller and a
 * body. Methods update the player's fields and send the matching entity values in the same call,
 * so the two agree. `carry`, `leave` and `hold` all end in `showBag`, which writes the whole
 * inventory. `side` and `flashbangs` are also changed from outside, and then the caller sees to
 * the writing. The functions for places serve other entities too.
 */
import type { Side, Vector } from '../../../src/shared/records/basics.ts';
import { items, type ItemName } from './items.ts';
import type { RecordingWriter, Spawned } from './recording-writer.ts';
import type { Values } from './class-writer.ts';

export type View = { pitch: number; yaw: number };
export type Carried = { name: ItemName; entity: Spawned };

export const teamOf = (side: Side) => (side === 'T' ? 2 : 3);
/**
 * The handle for no entity, used for empty hands and for items without an owner.
 */
export const noHandle = 0xffffff;

const cellUnits = 512;
const worldEdge = 16384;

const placeNames = (node: string) =>
  (['x', 'y', 'z'] as const).map((axis) => {
    const name = `CBodyComponent.${node}.m_vecOrigin`;
    return { axis, cell: `${name}.m_cell${axis.toUpperCase()}`, offset: `${name}.m_vec${axis.toUpperCase()}` };
  });
const onSkeleton = placeNames('m_skeletonInstance');
const onNode = placeNames('m_sceneNode');

/** The fields that place an entity; most classes hang them on a skeleton, a few on a plain node. */
export function placeValues(place: Vector, names = onSkeleton): Values {
  const values: Values = {};
  for (const { axis, cell: cellName, offset } of names) {
    // Counting from the edge keeps the numbers positive inside the world: -100 becomes 16284,
    // which is cell 31 and offset 412.
    const fromEdge = place[axis] + worldEdge;
    const cell = Math.floor(fromEdge / cellUnits);
    values[cellName] = cell;
    values[offset] = fromEdge - cell * cellUnits;
  }
  return values;
}

export const placeOnNode = (place: Vector): Values => placeValues(place, onNode);

type Setup = { name: string; steamId: string; side: Side };

/** A player on the map: what they carry, where they stand and look. */
export class RecordedPlayer {
  readonly slot: number;
  readonly name: string;
  readonly steamId: string;
  side: Side;
  position: Vector = { x: 0, y: 0, z: 0 };
  view: View = { pitch: 0, yaw: 0 };
  health = 100;
  money = 800;
  hasKit = false;
  /**
   * In the order of arrival; the last entry comes to the hand when the held item goes.
   */
  readonly bag: Carried[] = [];
  held: Carried | undefined;
  /** A human who plays this bot. */
  playedBy: RecordedPlayer | undefined;
  /** Two of them are one item in the bag. */
  flashbangs = 0;
  readonly controller: Spawned;
  readonly body: Spawned;
  private readonly writer: RecordingWriter;
  /**
   * The tick of the latest `moveTo`. Ticks start at 1, so -1 can't pass for the tick before, and
   * the first move has no speed.
   */
  private movedTick = -1;

  constructor(writer: RecordingWriter, slot: number, { name, steamId, side }: Setup) {
    this.writer = writer;
    this.slot = slot;
    this.name = name;
    this.steamId = steamId;
    this.side = side;
    this.controller = writer.spawn('CCSPlayerController', slot + 1, {
      m_iTeamNum: teamOf(side),
      m_iszPlayerName: name,
      m_steamID: BigInt(steamId),
      m_bPawnIsAlive: true,
      m_iScore: 0,
      m_iMVPs: 0,
      'm_pInGameMoneyServices.m_iAccount': this.money,
    });
    const controller = writer.handle(this.controller);
    this.body = writer.spawn('CCSPlayerPawn', bodyIndex(slot), {
      ...placeValues(this.position),
      m_hOwnerEntity: noHandle,
      m_iTeamNum: teamOf(side),
      m_hController: controller,
      m_hOriginalController: controller,
      m_iHealth: 100,
      m_lifeState: 0,
      m_ArmorValue: 0,
      m_angEyeAngles: [0, 0, 0],
      m_flFlashDuration: 0,
      m_unCurrentEquipmentValue: 0,
      'm_pWeaponServices.m_iAmmo': Array.from({ length: 32 }, () => 0),
    });
    // Each entity names the other by handle, so this link has to wait until the body exists.
    writer.set(this.controller, { m_hPlayerPawn: writer.handle(this.body) });
  }

  get isAlive(): boolean {
    return this.health > 0;
  }

  /** Steps to a place; the game sends how fast that was. */
  moveTo(position: Vector, view: View = this.view) {
    const { tickrate, tick } = this.writer;
    // Speed needs a move in the tick right before; otherwise the move counts as a jump with speed
    // 0. At 64 ticks per second, 4 units in a tick give 256. To stand still, move to the same
    // place once more, as the last speed stays until then.
    const isStep = this.movedTick === tick - 1;
    const speed = (from: number, to: number) => (isStep ? (to - from) * tickrate : 0);
    this.writer.set(this.body, {
      ...placeValues(position),
      m_angEyeAngles: [view.pitch, view.yaw, 0],
      'm_vecVelocity.m_vecX': speed(this.position.x, position.x),
      'm_vecVelocity.m_vecY': speed(this.position.y, position.y),
      'm_vecVelocity.m_vecZ': speed(this.position.z, position.z),
    });
    // The old position is needed for the speeds above, so it is replaced only now.
    this.position = position;
    this.view = view;
    this.movedTick = tick;
  }

  lookAt({ x, y, z }: Vector) {
    const dx = x - this.position.x;
    const dy = y - this.position.y;
    const degrees = 180 / Math.PI;
    // Looking up is a negative pitch: a target 100 units away and 100 higher gives -45.
    this.view = {
      yaw: Math.atan2(dy, dx) * degrees,
      pitch: -Math.atan2(z - this.position.z, Math.hypot(dx, dy)) * degrees,
    };
    this.writer.set(this.body, { m_angEyeAngles: [this.view.pitch, this.view.yaw, 0] });
  }

  /** Duck from 0 to 1. */
  crouch(amount: number) {
    this.writer.set(this.body, { 'm_pMovementServices.m_flDuckAmount': amount });
  }

  /** Zoom level 0, 1 or 2 of the held weapon. */
  scope(level: number) {
    this.writer.set(this.body, { m_bIsScoped: level > 0 });
    // The level belongs to the weapon, so with empty hands only the body's flag changes.
    if (this.held) this.writer.set(this.held.entity, { m_zoomLevel: level });
  }

  setHealth(health: number) {
    this.health = health;
    // Life state and the controller's flag follow from the health, so set health only through
    // here.
    this.writer.set(this.body, { m_iHealth: health, m_lifeState: health > 0 ? 0 : 2 });
    this.writer.set(this.controller, { m_bPawnIsAlive: health > 0 });
  }

  earn(money: number) {
    // Spending is a negative amount.
    this.money += money;
    this.writer.set(this.controller, { 'm_pInGameMoneyServices.m_iAccount': this.money });
  }

  wear({ armor, helmet = false, kit = this.hasKit }: { armor: number; helmet?: boolean; kit?: boolean }) {
    // Leaving out the helmet takes it off, while leaving out the kit keeps what the player has.
    this.hasKit = kit;
    this.writer.set(this.body, {
      m_ArmorValue: armor,
      'm_pItemServices.m_bHasHelmet': helmet,
      'm_pItemServices.m_bHasDefuser': kit,
    });
  }

  carry(carried: Carried) {
    // The item must be in the bag before `hold` writes the list.
    this.bag.push(carried);
    this.writer.set(carried.entity, { m_hOwnerEntity: this.writer.handle(this.body) });
    this.hold(carried);
  }

  leave(carried: Carried) {
    // Needs the very object from the bag: indexOf would give -1 for another one, and splice would
    // then take out the last item.
    this.bag.splice(this.bag.indexOf(carried), 1);
    // The newest remaining item comes to the hand, or nothing if the bag is empty. The entity
    // itself lives on; dropping or removing it is up to the caller.
    if (this.held === carried) this.hold(this.bag.at(-1));
    else this.showBag();
  }

  item(name: ItemName): Carried | undefined {
    return this.bag.find((carried) => carried.name === name);
  }

  hold(carried: Carried | undefined) {
    this.held = carried;
    this.showBag();
  }

  showBag() {
    const { flashbangs } = this;
    // The lists are built anew from the bag, so nothing of an earlier state stays behind. Entry 14
    // of the ammunition is the number of flashbangs.
    this.writer.set(this.body, {
      'm_pWeaponServices.m_hMyWeapons': this.bag.map(({ entity }) => this.writer.handle(entity)),
      'm_pWeaponServices.m_hActiveWeapon': this.held ? this.writer.handle(this.held.entity) : noHandle,
      'm_pWeaponServices.m_iAmmo': Array.from({ length: 32 }, (_, kind) => (kind === 14 ? flashbangs : 0)),
      m_unCurrentEquipmentValue: this.bag.reduce((value, { name }) => value + items[name].price, 0),
    });
  }
}

const firstBody = 100;
/**
 * Slots up to 299 keep bodies below 400, where the match begins to place items.
 */
export const bodyIndex = (slot: number) => firstBody + slot;
