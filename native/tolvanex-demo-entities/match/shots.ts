/*
 * Turns bullet messages and weapon-fire events into rows of whole numbers. During a tick,
 * `message` and `event` only queue what arrives; `tickEnded` then joins both queues with the state
 * of players, bodies and weapons, writes the rows and empties the queues. Bullets take precedence:
 * an event yields a row only if its shooter has no bullet in that tick. Within a row, a bullet's
 * own values win over those of the body. The functions at the end decode a bullet by field number
 * and leave a default where a field does not occur.
 */
import type { Entity } from '../recording/entity-class.ts';
import type { GameEvent } from '../recording/game-events.ts';
import { readMessage, type FieldReader } from '../recording/protobuf.ts';
import type { RecordingReader } from '../recording/recording-reader.ts';
import type { Angles } from './aim-punch.ts';
import type { Bodies } from './bodies.ts';
import type { Player, Players } from './players.ts';
import { RowTable } from './row-table.ts';
import type { Weapons } from './weapons.ts';

/**
 * The order must match `values` in `add`, which pairs the two by position. An x of 103.26 with one
 * decimal is stored as 1033.
 */
const shotColumns = [
  { name: 'tick', decimals: 0 },
  { name: 'playerIdx', decimals: 0 },
  { name: 'x', decimals: 1 },
  { name: 'y', decimals: 1 },
  { name: 'z', decimals: 1 },
  { name: 'yaw', decimals: 2 },
  { name: 'pitch', decimals: 2 },
  { name: 'weaponIdx', decimals: 0 },
  { name: 'punchPitch', decimals: 2 },
  { name: 'punchYaw', decimals: 2 },
  { name: 'inaccuracy', decimals: 5 },
  { name: 'spread', decimals: 5 },
  { name: 'recoilIndex', decimals: 2 },
  { name: 'subtick', decimals: 3 },
] as const;

/**
 * The defaults tell `add` what is missing: undefined feet, punch or tick are taken from the body
 * instead, item 0 falls back to the held weapon, and -1 goes into the row as it is.
 */
type Bullet = {
  shooter: number;
  feet: number[] | undefined;
  angles: Angles;
  itemDefIndex: number;
  inaccuracy: number;
  spread: number;
  recoilIndex: number;
  punch: Angles | undefined;
  /** On the server's clock. */
  firedTick: number | undefined;
};

/** What `weapon_fire` names that fires no bullet. */
const thrownOrSwung = /knife|bayonet|grenade|flashbang|molotov|decoy|c4|healthshot|fists|snowball/;

/** The shots that were fired, each as its bullet left. */
export class Shots {
  readonly table = new RowTable(shotColumns, 1 << 12);
  private readonly bullets: Bullet[] = [];
  private readonly fired: { slot: unknown; weapon: string }[] = [];
  /**
   * Reused for each shot. `RowTable.add` copies the numbers out, so the next shot may overwrite
   * them.
   */
  private readonly row = new Int32Array(shotColumns.length);
  private readonly reader: Pick<RecordingReader, 'serverTick'>;
  private readonly players: Players;
  private readonly bodies: Bodies;
  private readonly weapons: Weapons;
  private readonly onShot: (shooter: Player, tick: number) => void;

  constructor(
    reader: Pick<RecordingReader, 'serverTick'>,
    { players, bodies, weapons }: { players: Players; bodies: Bodies; weapons: Weapons },
    onShot: (shooter: Player, tick: number) => void,
  ) {
    this.reader = reader;
    this.players = players;
    this.bodies = bodies;
    this.weapons = weapons;
    this.onShot = onShot;
  }

  message(message: Uint8Array) {
    this.bullets.push(readBullet(message));
  }

  event({ values }: GameEvent) {
    const weapon = String(values.weapon);
    // The pattern has no anchors, so a name counts as thrown or swung if one of the words occurs
    // anywhere in it.
    if (!thrownOrSwung.test(weapon)) this.fired.push({ slot: values.userid, weapon });
  }

  /** The shooter's new state comes after the shot. */
  tickEnded(tick: number) {
    // Filled by the bullets and asked by the events, so the bullets must go first. A player with
    // two bullets and two events gets two rows; without bullets, the two events give the two rows.
    const shooters = new Set<Player>();
    for (const bullet of this.bullets) {
      const player = this.players.ofBody(bullet.shooter);
      if (!player) continue;
      shooters.add(player);
      this.add(tick, player, bullet);
    }
    // Not every recording holds the bullets.
    for (const { slot } of this.fired) {
      const player = this.players.ofSlot(slot);
      // `add` takes the body for granted, so an event from a player without one is dropped here.
      if (player?.body && !shooters.has(player)) this.add(tick, player, undefined);
    }
    // Both queues are emptied in place; what stayed in them would be written again at the next
    // tick.
    this.bullets.length = 0;
    this.fired.length = 0;
  }

  private add(tick: number, player: Player, bullet: Bullet | undefined) {
    const { bodies } = this;
    const body = player.body!;
    // The row is not written yet, so during this call `table.count` is still the row number that
    // this shot will get.
    this.onShot(player, tick);
    const punch = bullet?.punch ?? bodies.punchOf(body);
    const view = bodies.viewOf(body);
    if (bullet) {
      // A bullet leaves twice the punch above where the player looks, and the look may be between two ticks.
      view.yaw = wrapDegrees(bullet.angles.yaw - 2 * punch.yaw);
      // With a bullet pitch of 5 and a punch of -1.5, the player looks at 5 + 3 = 8. Only the yaw
      // is wrapped, since only it runs round a full circle.
      view.pitch = bullet.angles.pitch - 2 * punch.pitch;
    }
    const position = bullet?.feet ?? [0, 1, 2].map((axis) => bodies.position.along(body, axis));
    const firedTick = bullet?.firedTick ?? bodies.firedTickOf(body);
    // A bullet fired at 1000.25 while the server tick is 1000 gives 0.25, stored as 250. A
    // distance of more than one tick either way is stored as 0.
    const subtick = bullet ? firedTick - this.reader.serverTick : 0;
    const values = [
      tick,
      player.index,
      ...position,
      view.yaw,
      view.pitch,
      this.weaponOf(body, bullet),
      punch.pitch,
      punch.yaw,
      bullet?.inaccuracy ?? -1,
      bullet?.spread ?? 0,
      bullet?.recoilIndex ?? -1,
      Math.abs(subtick) > 1 ? 0 : subtick,
    ];
    shotColumns.forEach(({ decimals }, i) => {
      // Markers are scaled like other values: an inaccuracy of -1 becomes -100000 and a recoil
      // index of -1 becomes -100.
      this.row[i] = Math.round(values[i]! * 10 ** decimals);
    });
    this.table.add(this.row);
  }

  private weaponOf(body: Entity, bullet: Bullet | undefined): number {
    // The bullet's item number decides if it has one, but the class name still comes from the
    // weapon in hand. With neither a number nor a held weapon the result is -1.
    const held = this.weapons.at(body.numbers[this.bodies.fields.activeWeapon]!);
    if (!bullet?.itemDefIndex) return this.weapons.indexOf(held);
    return this.weapons.indexOfItem(bullet.itemDefIndex, held?.cls.name);
  }
}

/**
 * Brings an angle into -180 up to, but not including, 180: -181 becomes 179, and 180 becomes -180.
 */
const wrapDegrees = (angle: number) => angle - 360 * Math.round(angle / 360);

function readBullet(message: Uint8Array): Bullet {
  const bullet: Bullet = {
    shooter: 0,
    feet: undefined,
    angles: { pitch: 0, yaw: 0 },
    itemDefIndex: 0,
    inaccuracy: -1,
    spread: 0,
    recoilIndex: -1,
    punch: undefined,
    firedTick: undefined,
  };
  readMessage(message, (field, reader) => {
    if (field === 2) bullet.angles = readAngles(reader);
    else if (field === 6) bullet.shooter = reader.fixed32();
    else if (field === 7) bullet.inaccuracy = reader.float();
    else if (field === 8) bullet.recoilIndex = reader.float();
    else if (field === 9) bullet.spread = reader.float();
    else if (field === 11) bullet.itemDefIndex = reader.varint();
    else if (field === 13) bullet.feet = readVector(reader);
    else if (field === 16) readExtra(reader.block(), bullet);
  });
  return bullet;
}

function readExtra(message: Uint8Array, bullet: Bullet) {
  let tick = 0;
  let fraction = 0;
  readMessage(message, (field, reader) => {
    if (field === 1) bullet.punch = readAngles(reader);
    else if (field === 2) tick = reader.varint();
    else if (field === 3) fraction = reader.float();
  });
  // Tick and fraction are joined only after the whole message is read, as either may come first.
  // Without a tick the fraction is dropped and `add` asks the body.
  if (tick > 0) bullet.firedTick = tick + fraction;
}

function readVector(reader: FieldReader): number[] {
  // An axis that the message leaves out stays 0. Fields 1 to 3 land at places 0 to 2.
  const vector = [0, 0, 0];
  readMessage(reader.block(), (field, axis) => {
    if (field <= 3) vector[field - 1] = axis.float();
  });
  return vector;
}

function readAngles(reader: FieldReader): Angles {
  const [pitch = 0, yaw = 0] = readVector(reader);
  return { pitch, yaw };
}
