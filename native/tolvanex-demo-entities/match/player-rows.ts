/*
 * Writes one row of whole numbers for each rostered player with a visible body at every tick it is
 * given, and copies it into up to three tables. Each player has a ring of recent rows: the newest
 * is written into it while the oldest is kept for the fight table or dropped, which lets
 * `markFight` reach back in time. `setTickrate` must come before the first `tickEnded`, because
 * the rings get their size from it when they are made. `finish` decides on the rows still waiting
 * in the rings.
 */
import type { Entity } from '../recording/entity-class.ts';
import type { RecordingReader } from '../recording/recording-reader.ts';
import { Shaking, type Bodies } from './bodies.ts';
import type { Player, Players } from './players.ts';
import { RowTable, type Column } from './row-table.ts';
import { Bag, type Weapons } from './weapons.ts';

/**
 * `decimals` goes with the factor used in `write`: one decimal is stored times 10, so 12.3 becomes
 * 123, and two are stored times 100. The `duck` column has none and holds 0 to 100.
 */
const column = (name: string, decimals = 0): Column => ({ name, decimals });

/** `write` fills a row in this order. */
const rowColumns: readonly Column[] = [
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
/**
 * Looked up by name, so it stays right when columns are added or moved.
 */
const aliveColumn = rowColumns.findIndex(({ name }) => name === 'alive');

/** Seconds kept at every tick before and after a shot or a hit. */
const fightLeadS = 2.5;
const fightTailS = 1;

/** Where the count of flashbangs stands among the kinds of ammunition. */
const flashbangAmmo = 14;

type Track = {
  player: Player;
  /** The last ticks' rows: that a fight began is known only once the first shot falls. */
  recent: Int32Array;
  /**
   * Starts at -Infinity, so no row counts as part of a fight until `markFight` sets it.
   */
  lastFightTick: number;
  shaking: Shaking;
  bag: Bag;
  wasAlive: boolean;
  hasDefuser: boolean;
  hadDefuser: boolean;
};

type Options = { tickStep: number; povSteamId: string | undefined };

const width = rowColumns.length;
/**
 * Stands in the tick column, the first of a row, and marks a slot of the ring as empty.
 */
const noRow = -1;

/** Writes down where everyone is: at every step, near fights at every tick, and the recorded player always. */
export class PlayerRows {
  readonly ticks = new RowTable(rowColumns, 1 << 16);
  readonly fightTicks = new RowTable(rowColumns, 1 << 16);
  readonly povTicks = new RowTable(rowColumns);
  private tickrate = 64;
  private leadTicks = 0;
  private readonly tracks: Track[] = [];
  private readonly reader: Pick<RecordingReader, 'serverTick'>;
  private readonly players: Players;
  private readonly bodies: Bodies;
  private readonly weapons: Weapons;
  private readonly options: Options;
  /**
   * Starts below step 0, so the first tick is always a step.
   */
  private lastStep = -1;
  private seenTicks = 0;

  constructor(
    reader: Pick<RecordingReader, 'serverTick'>,
    { players, bodies, weapons }: { players: Players; bodies: Bodies; weapons: Weapons },
    options: Options,
  ) {
    this.reader = reader;
    this.players = players;
    this.bodies = bodies;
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
    // A player who is not in the roster has index −1, which finds no track, so the mark is
    // dropped.
    const track = player && this.tracks[player.index];
    if (track) track.lastFightTick = tick;
  }

  /** On this tick or the one before: dying takes it away. */
  hadDefuser(player: Player): boolean {
    const track = this.tracks[player.index];
    return track !== undefined && (track.hasDefuser || track.hadDefuser);
  }

  tickEnded(tick: number) {
    // The roster only grows at its end, so the new tracks line up with it and
    // `tracks[player.index]` is that player's own.
    for (const player of this.players.roster.slice(this.tracks.length)) this.tracks.push(this.newTrack(player));
    // Some recordings hold only every other tick, and not always the even ones.
    const step = Math.floor(tick / this.options.tickStep);
    // The first tick seen in each step counts, whatever its number. With steps of 8 and only odd
    // ticks, 9 is written for step 1 and 11 is not.
    const isStep = step !== this.lastStep;
    this.lastStep = step;

    // At 64 ticks a second the lead is 161 ticks and the ring has 162 rows. The slot after the
    // current one then holds the row from 161 ticks ago; the next call writes over it, so it must
    // be decided in this one.
    const now = (this.seenTicks % (this.leadTicks + 1)) * width;
    const lead = ((this.seenTicks + 1) % (this.leadTicks + 1)) * width;
    this.seenTicks++;
    for (const track of this.tracks) {
      const { recent, player } = track;
      const { body } = player;
      if (body?.visible) {
        this.write(track, body, tick, recent, now);
        const isAlive = recent[now + aliveColumn] === 1;
        // This must come before the slot is emptied below, which overwrites the row's tick. So the
        // step table goes on getting rows for the dead, unlike the other two.
        if (isStep) this.ticks.add(recent, now);
        // Of the dead, one row says that they died.
        if (!isAlive && !track.wasAlive) recent[now] = noRow;
        else if (player.steamId === this.options.povSteamId) this.povTicks.add(recent, now);
        track.wasAlive = isAlive;
      } else recent[now] = noRow;
      // Runs for players without a visible body too, so that their earlier rows are still decided.
      this.keepIfFighting(track, lead);
    }
  }

  /** Decides on the ticks after the last one's lead. */
  finish() {
    // The last `tickEnded` has already decided the slot at `seenTicks`. The loop walks the other
    // slots of the ring, oldest first.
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
      shaking: new Shaking(this.bodies),
      bag: new Bag(this.weapons),
      wasAlive: false,
      hasDefuser: false,
      hadDefuser: false,
    };
  }

  private keepIfFighting({ recent, lastFightTick }: Track, at: number) {
    const tick = recent[at]!;
    if (tick === noRow) return;
    // With every tick present at 64 a second, a shot at tick 1000 keeps the rows from 840 to 1064.
    // No lower limit is tested, as older rows have left the ring by then.
    if (tick <= lastFightTick + fightTailS * this.tickrate) this.fightTicks.add(recent, at);
    // Emptied at once, so that no row is added twice.
    recent[at] = noRow;
  }

  private write(track: Track, body: Entity, tick: number, out: Int32Array, start: number) {
    const { fields, position } = this.bodies;
    const { bag, player, shaking } = track;
    const { numbers, lists } = body;
    const { numbers: controller } = player.controller;
    const { money, score, mvps } = this.players.controllerFields;
    const health = numbers[fields.health]!;
    const isAlive = numbers[fields.lifeState] === 0 && health > 0;
    const held = numbers[fields.activeWeapon]!;
    const isScoped = isAlive && numbers[fields.scoped] !== 0;

    // The old value must be saved before the new one is read. When a death clears the field,
    // `hadDefuser` still answers true for that tick.
    track.hadDefuser = track.hasDefuser;
    track.hasDefuser = numbers[fields.defuser] !== 0;

    let at = start;
    out[at++] = tick;
    out[at++] = player.index;
    for (let axis = 0; axis < 3; axis++) out[at++] = Math.round(position.along(body, axis) * 10);
    // The angles hold pitch before yaw, but the columns want yaw first.
    out[at++] = Math.round(numbers[fields.eyes + 1]! * 100);
    out[at++] = Math.round(numbers[fields.eyes]! * 100);
    // The crouch is limited to 0 to 1 and stored in hundredths, so 0.5 becomes 50. The dead get 0.
    out[at++] = isAlive ? Math.round(Math.min(1, Math.max(0, numbers[fields.duck]!)) * 100) : 0;
    out[at++] = isAlive ? 1 : 0;
    out[at++] = Math.max(0, health);
    out[at++] = isScoped ? 1 : 0;
    out[at++] = isScoped ? this.weapons.zoomOf(held) : 0;
    out[at++] = bag.weaponIndex(held);
    if (isAlive) {
      // Asked only for the living; for the dead six zeros fill the same columns, so those after
      // them stay in place.
      const { aim, view, flinch } = shaking.at(body, this.reader.serverTick, this.tickrate);
      for (const { pitch, yaw } of [aim, view, flinch]) {
        out[at++] = Math.round(pitch * 100);
        out[at++] = Math.round(yaw * 100);
      }
    } else for (let i = 0; i < 6; i++) out[at++] = 0;
    out[at++] = numbers[fields.armor]!;
    out[at++] = controller[money]!;
    out[at++] = numbers[fields.defuser]!;
    out[at++] = numbers[fields.helmet]!;
    // A list of ammunition too short to reach this kind counts as no flashbangs.
    out[at++] = bag.loadout(lists[fields.weapons]!, lists[fields.ammo]![flashbangAmmo] ?? 0);
    out[at++] = controller[score]!;
    out[at++] = controller[mvps]!;
    out[at++] = numbers[fields.equipValue]!;
  }
}
