import type { Vector } from '../../../src/shared/records/basics.ts';
import type { Entity, EntityClass } from '../recording/entity-class.ts';
import type { RecordingReader } from '../recording/recording-reader.ts';
import { AimPunch, viewPunchLeft, type Angles } from './aim-punch.ts';
import { keepInOrder, PositionFields, vectorOf } from './fields.ts';
import type { Player, Players } from './players.ts';
import { RowTable, type Column } from './row-table.ts';
import { Bag, type Weapons } from './weapons.ts';

const column = (name: string, decimals = 0): Column => ({ name, decimals });

export const rowColumns: readonly Column[] = [
  column('tick'),
  column('roster'),
  column('x', 1),
  column('y', 1),
  column('z', 1),
  column('yaw', 2),
  column('pitch', 2),
  column('duck'),
  column('alive'),
  column('health'),
  column('isScoped'),
  column('zoomLvl'),
  column('weapon'),
  column('punchPitch', 2),
  column('punchYaw', 2),
  column('viewPunchPitch', 2),
  column('viewPunchYaw', 2),
  column('flinchPitch', 2),
  column('flinchYaw', 2),
  column('armor'),
  column('money'),
  column('defuser'),
  column('helmet'),
  column('loadout'),
  column('score'),
  column('mvps'),
  column('equipValue'),
];
const aliveColumn = rowColumns.findIndex(({ name }) => name === 'alive');

/** Seconds kept at every tick before and after a shot or a hit. */
const fightLeadS = 2.5;
const fightTailS = 1;

/** Where the count of flashbangs stands among the kinds of ammunition. */
const flashbangAmmo = 14;

type BodyFields = Record<
  | 'eyes'
  | 'health'
  | 'lifeState'
  | 'armor'
  | 'duck'
  | 'scoped'
  | 'activeWeapon'
  | 'weapons'
  | 'ammo'
  | 'defuser'
  | 'helmet'
  | 'equipValue'
  | 'punch'
  | 'punchVelocity'
  | 'punchTick'
  | 'punchFraction'
  | 'flinch'
  | 'flinchTick'
  | 'viewPunch'
  | 'viewPunchTick'
  | 'viewPunchFraction'
  | 'velocity'
  | 'flashDuration',
  number
>;

type Track = {
  player: Player;
  /** The last ticks' rows: that a fight began is known only once the first shot falls. */
  recent: Int32Array;
  lastFightTick: number;
  punch: AimPunch;
  flinch: AimPunch;
  bag: Bag;
  wasAlive: boolean;
  hasDefuser: boolean;
  hadDefuser: boolean;
};

type Options = { tickStep: number; povSteamId: string | undefined };

const width = rowColumns.length;
const noRow = -1;

/** Writes down where everyone is: at every step, near fights at every tick, and the recorded player always. */
export class PlayerRows {
  readonly ticks = new RowTable(rowColumns, 1 << 16);
  readonly fightTicks = new RowTable(rowColumns, 1 << 16);
  readonly povTicks = new RowTable(rowColumns);
  body!: BodyFields;
  position!: PositionFields;
  private tickrate = 64;
  private leadTicks = 0;
  private readonly tracks: Track[] = [];
  private readonly reader: Pick<RecordingReader, 'serverTick'>;
  private readonly players: Players;
  private readonly weapons: Weapons;
  private readonly options: Options;
  private lastStep = -1;
  private seenTicks = 0;

  constructor(reader: Pick<RecordingReader, 'serverTick'>, players: Players, weapons: Weapons, options: Options) {
    this.reader = reader;
    this.players = players;
    this.weapons = weapons;
    this.options = options;
  }

  setTickrate(tickrate: number) {
    this.tickrate = tickrate;
    // One more: what happened in a tick is told after its rows were written.
    this.leadTicks = Math.round(fightLeadS * tickrate) + 1;
  }

  /** Everything around this moment will be kept. */
  markFight(player: Player | undefined, tick: number) {
    const track = player && this.tracks[player.index];
    if (track) track.lastFightTick = tick;
  }

  /** On this tick or the one before: dying takes it away. */
  hadDefuser(player: Player): boolean {
    const track = this.tracks[player.index];
    return track !== undefined && (track.hasDefuser || track.hadDefuser);
  }

  viewOf({ numbers }: Entity): Angles {
    return { pitch: numbers[this.body.eyes]!, yaw: numbers[this.body.eyes + 1]! };
  }

  /** Units per second. */
  velocityOf({ body }: Player): Vector | null {
    return body ? vectorOf(body.numbers, this.body.velocity) : null;
  }

  weaponOf({ numbers }: Entity): Entity | undefined {
    return this.weapons.at(numbers[this.body.activeWeapon]!);
  }

  /** The kick that a shot of this tick left with. */
  punchOf({ numbers }: Entity): Angles {
    return { pitch: numbers[this.body.punch]!, yaw: numbers[this.body.punch + 1]! };
  }

  /** When the last shot of this body fell, on the server's clock with its fraction. */
  punchTickOf({ numbers }: Entity): number {
    return numbers[this.body.punchTick]! + numbers[this.body.punchFraction]!;
  }

  tickEnded(tick: number) {
    for (const player of this.players.roster.slice(this.tracks.length)) this.tracks.push(this.newTrack(player));
    // Some recordings hold only every other tick, and not always the even ones.
    const step = Math.floor(tick / this.options.tickStep);
    const isStep = step !== this.lastStep;
    this.lastStep = step;

    const now = (this.seenTicks % (this.leadTicks + 1)) * width;
    const lead = ((this.seenTicks + 1) % (this.leadTicks + 1)) * width;
    this.seenTicks++;
    for (const track of this.tracks) {
      const { recent, player } = track;
      const { body } = player;
      if (body?.visible) {
        this.write(track, body, tick, recent, now);
        const isAlive = recent[now + aliveColumn] === 1;
        if (isStep) this.ticks.add(recent, now);
        // Of the dead, one row says that they died.
        if (!isAlive && !track.wasAlive) recent[now] = noRow;
        else if (player.steamId === this.options.povSteamId) this.povTicks.add(recent, now);
        track.wasAlive = isAlive;
      } else recent[now] = noRow;
      this.keepIfFighting(track, lead);
    }
  }

  /** Decides on the ticks after the last one's lead. */
  finish() {
    for (let i = 0; i < this.leadTicks; i++) {
      this.seenTicks++;
      const lead = (this.seenTicks % (this.leadTicks + 1)) * width;
      for (const track of this.tracks) this.keepIfFighting(track, lead);
    }
  }

  private newTrack(player: Player): Track {
    return {
      player,
      recent: new Int32Array((this.leadTicks + 1) * width).fill(noRow),
      lastFightTick: -Infinity,
      punch: new AimPunch(),
      flinch: new AimPunch(),
      bag: new Bag(this.weapons),
      wasAlive: false,
      hasDefuser: false,
      hadDefuser: false,
    };
  }

  private keepIfFighting({ recent, lastFightTick }: Track, at: number) {
    const tick = recent[at]!;
    if (tick === noRow) return;
    if (tick <= lastFightTick + fightTailS * this.tickrate) this.fightTicks.add(recent, at);
    recent[at] = noRow;
  }

  keepFields(cls: EntityClass) {
    this.position = new PositionFields(cls);
    this.body = {
      eyes: cls.keep('m_angEyeAngles', 3),
      health: cls.keep('m_iHealth'),
      lifeState: cls.keep('m_lifeState'),
      armor: cls.keep('m_ArmorValue'),
      duck: cls.keep('m_pMovementServices.m_flDuckAmount'),
      scoped: cls.keep('m_bIsScoped'),
      activeWeapon: cls.keep('m_pWeaponServices.m_hActiveWeapon'),
      weapons: cls.keepList('m_pWeaponServices.m_hMyWeapons'),
      ammo: cls.keepList('m_pWeaponServices.m_iAmmo'),
      defuser: cls.keep('m_pItemServices.m_bHasDefuser'),
      helmet: cls.keep('m_pItemServices.m_bHasHelmet'),
      equipValue: cls.keep('m_unCurrentEquipmentValue'),
      punch: cls.keep(['m_pAimPunchServices.m_predictableBaseAngle', 'm_aimPunchAngle'], 3),
      punchVelocity: cls.keep(['m_pAimPunchServices.m_predictableBaseAngleVel', 'm_aimPunchAngleVel'], 3),
      punchTick: cls.keep(['m_pAimPunchServices.m_predictableBaseTick', 'm_aimPunchTickBase']),
      punchFraction: cls.keep(['m_pAimPunchServices.m_predictableBaseTickInterpAmount', 'm_aimPunchTickFraction']),
      flinch: cls.keep('m_pAimPunchServices.m_unpredictableBaseAngle', 3),
      flinchTick: cls.keep('m_pAimPunchServices.m_unpredictableBaseTick'),
      viewPunch: cls.keep('m_pCameraServices.m_vecCsViewPunchAngle', 3),
      viewPunchTick: cls.keep('m_pCameraServices.m_nCsViewPunchAngleTick'),
      viewPunchFraction: cls.keep('m_pCameraServices.m_flCsViewPunchAngleTickRatio'),
      flashDuration: cls.keep('m_flFlashDuration'),
      velocity: keepInOrder(cls, ['m_vecVelocity.m_vecX', 'm_vecVelocity.m_vecY', 'm_vecVelocity.m_vecZ']),
    };
  }

  private write(track: Track, entity: Entity, tick: number, out: Int32Array, start: number) {
    const { body, position } = this;
    const { bag } = track;
    const { numbers, lists } = entity;
    const { numbers: controller } = track.player.controller;
    const { money, score, mvps } = this.players.controllerFields;
    const health = numbers[body.health]!;
    const isAlive = numbers[body.lifeState] === 0 && health > 0;
    const held = numbers[body.activeWeapon]!;
    const isScoped = isAlive && numbers[body.scoped] !== 0;

    track.hadDefuser = track.hasDefuser;
    track.hasDefuser = numbers[body.defuser] !== 0;

    let at = start;
    out[at++] = tick;
    out[at++] = track.player.index;
    for (let axis = 0; axis < 3; axis++) out[at++] = Math.round(position.along(entity, axis) * 10);
    out[at++] = Math.round(numbers[body.eyes + 1]! * 100);
    out[at++] = Math.round(numbers[body.eyes]! * 100);
    out[at++] = isAlive ? Math.round(Math.min(1, Math.max(0, numbers[body.duck]!)) * 100) : 0;
    out[at++] = isAlive ? 1 : 0;
    out[at++] = Math.max(0, health);
    out[at++] = isScoped ? 1 : 0;
    out[at++] = isScoped ? this.weapons.zoomOf(held) : 0;
    out[at++] = bag.weaponIndex(held);
    at = isAlive ? this.writePunches(track, numbers, out, at) : out.fill(0, at, at + 6) && at + 6;
    out[at++] = numbers[body.armor]!;
    out[at++] = controller[money]!;
    out[at++] = numbers[body.defuser]!;
    out[at++] = numbers[body.helmet]!;
    out[at++] = bag.loadout(lists[body.weapons]!, lists[body.ammo]![flashbangAmmo] ?? 0);
    out[at++] = controller[score]!;
    out[at++] = controller[mvps]!;
    out[at++] = numbers[body.equipValue]!;
  }

  private writePunches({ punch, flinch }: Track, numbers: Float64Array, out: Int32Array, at: number): number {
    const { body, tickrate } = this;
    const { serverTick } = this.reader;
    punch.set(
      numbers[body.punchTick]! + numbers[body.punchFraction]!,
      numbers[body.punch]!,
      numbers[body.punch + 1]!,
      numbers[body.punchVelocity]!,
      numbers[body.punchVelocity + 1]!,
    );
    flinch.set(numbers[body.flinchTick]!, numbers[body.flinch]!, numbers[body.flinch + 1]!, 0, 0);
    const aim = punch.at(serverTick, tickrate);
    out[at++] = Math.round(aim.pitch * 100);
    out[at++] = Math.round(aim.yaw * 100);
    const view = this.viewPunchShare(numbers);
    out[at++] = Math.round(numbers[body.viewPunch]! * view * 100);
    out[at++] = Math.round(numbers[body.viewPunch + 1]! * view * 100);
    const hit = flinch.at(serverTick, tickrate);
    out[at++] = Math.round(hit.pitch * 100);
    out[at++] = Math.round(hit.yaw * 100);
    return at;
  }

  private viewPunchShare(numbers: Float64Array): number {
    const { serverTick } = this.reader;
    const written = numbers[this.body.viewPunchTick]!;
    // This one clock counts in half ticks.
    const punched = (written > serverTick + 1 ? written / 2 : written) + numbers[this.body.viewPunchFraction]!;
    return viewPunchLeft(serverTick - punched, this.tickrate);
  }
}
