/*
 * Turns the actions of a scripted match, such as buying, shooting, dying and changing rounds, into
 * entity changes and events of one RecordingWriter. Calls act on the current tick until nextTick
 * lets the grenades advance and has the writer close it. Players keep their entities for the whole
 * match, while startRound clears the ground and replaces doors and props. Most actions go through
 * a RecordedPlayer, which updates its own state and the recording together. Call finish last, as
 * it closes the file.
 */
import type { Side, Vector } from '../../../src/shared/records/basics.ts';
import { messageTypes } from '../../../native/tolvanex-demo-entities/recording/recording-reader.ts';
import { BombInPlay } from './bomb-in-play.ts';
import type { ClassName, EventName } from './game-classes.ts';
import { GrenadesInPlay, type GrenadeName } from './grenades-in-play.ts';
import { armorPrice, helmetPrice, items, kitPrice, type ItemName } from './items.ts';
import { Fixed32, Float, message, type MessageField } from './protobuf.ts';
import { noHandle, placeValues, RecordedPlayer, teamOf, type Carried } from './recorded-player.ts';
import { RecordingWriter, type Spawned } from './recording-writer.ts';

export type MatchSetup = {
  path: string;
  mapName?: string;
  /** `steamId` 0 makes a bot. */
  players: readonly { name: string; steamId: string; side: Side }[];
  doors?: readonly DoorSetup[];
  props?: readonly PropSetup[];
  tickrate?: number;
  /**
   * Events with these names are dropped by the writer, while the entity changes that go with them
   * are still recorded.
   */
  missingEvents?: readonly EventName[];
  /** What is solid, as far as smoke is concerned. */
  isWall?: (at: Vector) => boolean;
};

/** `yaw` is the closed door's. */
export type DoorSetup = { position: Vector; yaw: number };
export type PropSetup = { cls: Extract<ClassName, 'CDynamicProp' | 'CPhysicsPropMultiplayer'>; position: Vector };
/**
 * The object itself is the entry in `ground`, so `pickUp` needs the same object that `drop`
 * returned.
 */
export type GroundItem = { carried: Carried; position: Vector };

/**
 * Only the damage is required. Without a hitgroup the hit counts as 2, so it is no headshot, and
 * the flags fall back to false.
 */
type Hit = {
  damage: number;
  armorDamage?: number;
  /** 1 is the head. */
  hitgroup?: number;
  throughSmoke?: boolean;
  penetrated?: boolean;
  attackerBlind?: boolean;
  assister?: RecordedPlayer;
  assistedFlash?: boolean;
};

/**
 * The keys are the reasons `endRound` accepts; the numbers are what the rules entity gets.
 */
const endReasons = { bomb_exploded: 1, bomb_defused: 7, ct_win: 8, t_win: 9, target_saved: 12 } as const;
/**
 * Indices from here to lastIndex belong to `newIndex`. World, controllers, rules, teams and bodies
 * have fixed ones below, with controllers at slot + 1, which must stay under the rules at 60.
 */
const firstItem = 400;
const lastIndex = 8000;
/**
 * Fills a slot in events when there is nobody to name, such as a death without an assister.
 */
const noSlot = 65535;
const headHitgroup = 1;

/**
 * A match that happens while it is recorded. Tell it what people do, then let time pass with `wait`;
 * grenades fly, smoke spreads and fires burn on their own.
 */
export class RecordedMatch {
  readonly writer: RecordingWriter;
  readonly players: readonly RecordedPlayer[];
  readonly bomb: BombInPlay;
  readonly grenades: GrenadesInPlay;
  /** In the order of the set-up; each round brings new ones. */
  doors: readonly Spawned[] = [];
  props: readonly Spawned[] = [];
  private readonly rules: Spawned;
  private readonly teams: Record<Side, Spawned>;
  private readonly setup: MatchSetup;
  private nextIndex = firstItem;
  readonly ground = new Set<GroundItem>();
  /**
   * `starts` and `ends` only grow and go out as one byte. `played` is the number of rounds in the
   * score, which `restart` can set anew.
   */
  private readonly counts = { starts: 0, ends: 0, played: 0 };

  constructor(setup: MatchSetup) {
    // Without a test of its own, a set-up treats everything below height 0 as solid.
    const { path, mapName = 'de_mirage', players, tickrate, missingEvents, isWall = ({ z }) => z < 0 } = setup;
    this.setup = setup;
    const people = players.map(({ name, steamId }) => ({ name, steamId: BigInt(steamId) }));
    this.writer = new RecordingWriter({ path, mapName, people, tickrate, missingEvents });
    const { writer } = this;
    // Whatever is spawned before the first `nextTick` becomes part of tick 1, which the writer
    // sends as a whole world instead of as changes.
    writer.spawn('CWorld', 0);
    // The slot is the position in the set-up. The writer numbers its userinfo rows from the same
    // order, so both lists must stay in step.
    this.players = players.map((player, slot) => new RecordedPlayer(writer, slot, player));
    this.rules = writer.spawn('CCSGameRulesProxy', 60, {
      'm_pGameRules.m_bFreezePeriod': false,
      'm_pGameRules.m_bWarmupPeriod': true,
      'm_pGameRules.m_totalRoundsPlayed': 0,
      'm_pGameRules.m_iRoundWinStatus': 0,
      'm_pGameRules.m_nRoundStartCount': 0,
      'm_pGameRules.m_nRoundEndCount': 0,
    });
    const team = (side: Side, index: number) =>
      writer.spawn('CCSTeam', index, { m_iTeamNum: teamOf(side), m_iScore: 0, m_szTeamname: side });
    this.teams = { T: team('T', 61), CT: team('CT', 62) };
    // These two receive the match before its constructor has ended, so they come after writer,
    // players, rules and teams are set.
    this.bomb = new BombInPlay(this);
    this.grenades = new GrenadesInPlay(this, isWall);
  }

  get tick(): number {
    return this.writer.tick;
  }

  /** An index no entity has, as the game would give it out. */
  newIndex(): number {
    // Counts on from the last index instead of taking the lowest free one, so a freed index is not
    // reused at once. The first result is 401; after 8000 the count wraps to 400 and passes over
    // those in use. At least one index in the range has to be free.
    do {
      this.nextIndex = this.nextIndex < lastIndex ? this.nextIndex + 1 : firstItem;
    } while (this.writer.has(this.nextIndex));
    return this.nextIndex;
  }

  nextTick() {
    // The grenades move first, so that their changes still belong to the tick that is closed next.
    this.grenades.advance();
    this.writer.nextTick();
  }

  /** `each` may move people, tick by tick. */
  wait(seconds: number, each?: (tick: number) => void) {
    // Time is rounded to whole ticks: 0.1 seconds at 64 ticks per second is 6.4, so 6 pass. The
    // callback runs before its tick is written, which makes its moves part of that tick.
    for (let left = Math.round(seconds * this.writer.tickrate); left > 0; left--) {
      each?.(this.tick);
      this.nextTick();
    }
  }

  /**
   * What was changed since the last `nextTick` is not written any more, so let a tick pass first.
   */
  finish() {
    this.writer.finish();
  }

  // Rounds

  /** Everyone stands up again and buys; nobody moves before `goLive`. */
  startRound({ warmup = false } = {}) {
    // Carried bombs go as well, so someone must be given a new one each round. Other items, armor
    // and money stay with the players, and buying is left to the caller.
    this.clearMap();
    this.buildMap();
    // The start count is cut to one byte, so the 256th start goes out as 0.
    this.setRules({
      m_bWarmupPeriod: warmup,
      m_bFreezePeriod: !warmup,
      m_iRoundWinStatus: 0,
      m_nRoundStartCount: ++this.counts.starts & 255,
    });
    for (const player of this.players) {
      // Undoes a take-over, so that each controller points at its own body again when the round
      // begins.
      this.giveBack(player);
      player.setHealth(100);
    }
  }

  goLive() {
    // The start time is the server tick in seconds: server tick 1064 at 64 ticks per second gives
    // 16.625.
    this.setRules({ m_bFreezePeriod: false, m_fRoundStartTime: this.writer.serverTick / this.writer.tickrate });
    this.writer.event('round_freeze_end', {});
  }

  endRound(winner: Side, reason: keyof typeof endReasons) {
    // The score is read back from the entity, whose values are current even within a tick. Nothing
    // is cleared here, so people can go on acting until `startRound`.
    const score = Number(this.teams[winner].values.m_iScore) + 1;
    this.writer.set(this.teams[winner], { m_iScore: score });
    this.setRules({
      m_iRoundWinStatus: teamOf(winner),
      m_eRoundWinReason: endReasons[reason],
      m_nRoundEndCount: ++this.counts.ends & 255,
      m_totalRoundsPlayed: ++this.counts.played,
    });
  }

  /** As after a knife round, when nothing has been played yet, or from a backup. */
  restart(score = { CT: 0, T: 0 }) {
    // Rounds played follow from the score: 3 to 2 means 5. The start and end counts run on.
    this.counts.played = score.CT + score.T;
    for (const side of ['CT', 'T'] as const) this.writer.set(this.teams[side], { m_iScore: score[side] });
    this.setRules({ m_totalRoundsPlayed: this.counts.played });
  }

  switchSides() {
    // Controller and body both carry the team and change together. The score on each team entity
    // stays where it is.
    for (const player of this.players) {
      player.side = player.side === 'T' ? 'CT' : 'T';
      this.writer.set(player.controller, { m_iTeamNum: teamOf(player.side) });
      this.writer.set(player.body, { m_iTeamNum: teamOf(player.side) });
    }
  }

  /** Fields of the game rules. */
  setRules(values: Record<string, number | boolean>) {
    this.writer.set(this.rules, prefixed('m_pGameRules', values));
  }

  // What people carry

  give(player: RecordedPlayer, name: ItemName) {
    // Two flashbangs share one entity, so the second only raises the count and has the bag written
    // again; nothing is spawned for it.
    if (name === 'flashbang' && ++player.flashbangs > 1) return player.showBag();
    const { cls, itemDefIndex, clip, reserve } = items[name];
    // The id has 64 bits and the entity keeps it in two halves of 32, which numbers can hold
    // exactly.
    const steamId = BigInt(player.steamId);
    const entity = this.writer.spawn(cls, this.newIndex(), {
      m_hPrevOwner: noHandle,
      m_iClip1: clip,
      m_pReserveAmmo: [reserve, 0],
      m_iOriginalTeamNumber: teamOf(player.side),
      m_OriginalOwnerXuidLow: Number(steamId & 0xffffffffn),
      m_OriginalOwnerXuidHigh: Number(steamId >> 32n),
      'm_AttributeManager.m_Item.m_iItemDefinitionIndex': itemDefIndex,
      ...(name === 'c4' && { m_bStartedArming: false }),
    });
    // Sets the owner and puts the item in the hand, so the item spawned last is the one held.
    player.carry({ name, entity });
    if (name === 'c4') this.writer.event('bomb_pickup', { userid: player.slot });
  }

  buy(player: RecordedPlayer, ...names: readonly ItemName[]) {
    // For a player with 800 and no flashbang yet, a glock and then a flashbang leave 400 and the
    // flashbang in hand.
    for (const name of names) {
      player.earn(-items[name].price);
      this.give(player, name);
    }
  }

  buyArmor(player: RecordedPlayer, { helmet = true, kit = false } = {}) {
    // Armor with helmet and kit costs 650 + 350 + 400 = 1400. The price does not depend on what is
    // already worn.
    player.earn(-(armorPrice + (helmet ? helmetPrice : 0) + (kit ? kitPrice : 0)));
    // A kit from earlier has to be passed on, because an explicit false would take it away.
    player.wear({ armor: 100, helmet, kit: kit || player.hasKit });
  }

  /** Throws an item down; where it comes to rest is up to `slideItem`. */
  drop(player: RecordedPlayer, carried: Carried, position: Vector = player.position): GroundItem {
    // Must be read before `leave`, which puts another item in the hand.
    const wasActive = player.held === carried;
    player.leave(carried);
    this.writer.set(carried.entity, {
      ...placeValues(position),
      m_hOwnerEntity: noHandle,
      m_hPrevOwner: this.writer.handle(player.body),
      m_bWasActiveWeaponWhenDropped: wasActive,
    });
    if (carried.name === 'c4') {
      this.writer.event('bomb_dropped', { userid: player.slot, entindex: carried.entity.index });
    }
    const item = { carried, position };
    this.ground.add(item);
    return item;
  }

  slideItem(item: GroundItem, position: Vector) {
    // Changed in place, so the entry in `ground` keeps its identity.
    item.position = position;
    this.writer.set(item.carried.entity, placeValues(position));
  }

  pickUp(player: RecordedPlayer, item: GroundItem) {
    this.ground.delete(item);
    // The entity is the one that was dropped, so its handle stays the same.
    player.carry(item.carried);
    if (item.carried.name === 'c4') this.writer.event('bomb_pickup', { userid: player.slot });
  }

  // Fights

  /** One bullet from where the shooter stands and looks. */
  fire(shooter: RecordedPlayer, { recoilIndex = 0, inaccuracy = 0.006 } = {}) {
    const { held, body, position, view } = shooter;
    // Empty hands record nothing. An item with clip -1, such as the knife, still sends its event
    // below but no bullet message.
    if (!held) return;
    this.writer.event('weapon_fire', { userid: shooter.slot, weapon: `weapon_${held.name}` });
    if (items[held.name].clip < 0) return;
    const vector = (x: number, y: number, z: number) =>
      message([1, new Float(x)], [2, new Float(y)], [3, new Float(z)]);
    const { x, y, z } = position;
    // Field 1 lies 64 units above the shooter's position, while field 13 is the position itself.
    const fields: MessageField[] = [
      [1, vector(x, y, z + 64)],
      [2, vector(view.pitch, view.yaw, 0)],
      [6, new Fixed32(this.writer.handle(body))],
      [7, new Float(inaccuracy)],
      [8, new Float(recoilIndex)],
      [9, new Float(0.0006)],
      [11, items[held.name].itemDefIndex],
      [13, vector(x, y, z)],
    ];
    this.writer.message(messageTypes.fireBullets, message(...fields));
    // The base tick counts server ticks, which run 1000 ahead of the recording's own.
    const kick = { m_predictableBaseTick: this.writer.serverTick, m_predictableBaseAngleVel: [-20, 4, 0] };
    this.writer.set(body, prefixed('m_pAimPunchServices', kick));
  }

  hit(attacker: RecordedPlayer | undefined, victim: RecordedPlayer, weapon: string, hit: Hit) {
    const { damage, armorDamage = 0, hitgroup = 2 } = hit;
    // Health stops at 0, but the event reports the full damage: 100 damage at 30 health leaves 0
    // and sends dmg_health 100. The victim should be alive, as any hit that leaves 0 records a
    // death.
    const health = Math.max(0, victim.health - damage);
    const people = { ...this.actor('userid', victim), ...this.actor('attacker', attacker) };
    this.writer.event('player_hurt', {
      ...people,
      health,
      armor: 100 - armorDamage,
      weapon,
      dmg_health: damage,
      dmg_armor: armorDamage,
      hitgroup,
    });
    victim.setHealth(health);
    if (health > 0) return;
    this.writer.event('player_death', {
      ...people,
      assister: hit.assister?.slot ?? noSlot,
      assistedflash: hit.assistedFlash ?? false,
      attackerblind: hit.attackerBlind ?? false,
      weapon,
      headshot: hitgroup === headHitgroup,
      thrusmoke: hit.throughSmoke ?? false,
      penetrated: hit.penetrated ? 1 : 0,
    });
    // A death without an attacker scores for nobody.
    if (attacker) this.writer.set(attacker.controller, { m_iScore: Number(attacker.controller.values.m_iScore) + 2 });
    // Comes after the death event, so that a dropped bomb is reported after the death that caused
    // it.
    this.leaveBelongings(victim);
  }

  /** A dead human goes on as a bot, until the next round. */
  takeOver(human: RecordedPlayer, bot: RecordedPlayer) {
    // This link makes events name the human while the body stays the bot's, and `giveBack` needs
    // it to undo the change.
    bot.playedBy = human;
    this.writer.set(bot.body, { m_hController: this.writer.handle(human.controller) });
    this.writer.set(human.controller, { m_hPlayerPawn: this.writer.handle(bot.body) });
  }

  /** A shot that hits. */
  shoot(shooter: RecordedPlayer, victim: RecordedPlayer, hit: Hit) {
    // Turns first, because `fire` copies the view into the bullet. With empty hands there is no
    // shot, and the hit counts as a knife's.
    shooter.lookAt(victim.position);
    this.fire(shooter);
    this.hit(shooter, victim, shooter.held?.name ?? 'knife', hit);
  }

  breakThing(breaker: RecordedPlayer, entity: Spawned, type: string) {
    const weapon = breaker.held?.name ?? 'knife';
    this.writer.event('other_death', { otherid: entity.index, othertype: type, attacker: breaker.slot, weapon });
    this.writer.remove(entity);
    // A broken prop must leave the list. The next `buildMap` removes whatever is in it by index,
    // and that index may belong to another entity by then.
    this.props = this.props.filter((prop) => prop !== entity);
  }

  throwGrenade(thrower: RecordedPlayer, name: GrenadeName, path: readonly Vector[]) {
    const carried = thrower.item(name);
    // The grenade has to be in the bag, but it need not be in the hand.
    if (!carried) throw new Error(`${thrower.name} has no ${name}`);
    this.writer.event('weapon_fire', { userid: thrower.slot, weapon: `weapon_${name}` });
    // With two flashbangs the entity stays in the bag and only the count falls; the last one takes
    // the entity with it.
    if (name === 'flashbang' && --thrower.flashbangs > 0) thrower.showBag();
    else {
      thrower.leave(carried);
      this.writer.remove(carried.entity);
    }
    return this.grenades.release(thrower, name, path);
  }

  // The map

  /** States: 0 closed, 1 opening, 2 open, 3 closing. */
  turnDoor(door: Spawned, state: 0 | 1 | 2 | 3, yaw: number) {
    // The yaw is the door's absolute angle, not the turn away from its closed one.
    this.writer.set(door, { m_eDoorState: state, 'CBodyComponent.m_skeletonInstance.m_angRotation': [0, yaw, 0] });
  }

  private buildMap() {
    // Both lists are empty before the first round. Props that broke are already out, and the
    // set-up brings them back.
    for (const old of [...this.doors, ...this.props]) this.writer.remove(old);
    const { doors = [], props = [] } = this.setup;
    this.doors = doors.map(({ position, yaw }) =>
      this.writer.spawn('CPropDoorRotating', this.newIndex(), {
        ...placeValues(position),
        'CBodyComponent.m_skeletonInstance.m_angRotation': [0, yaw, 0],
        'm_Collision.m_vecMins': [-1, 0, 0],
        'm_Collision.m_vecMaxs': [1, 60, 110],
        m_eDoorState: 0,
        m_bLocked: false,
        m_closedPosition: [position.x, position.y, position.z],
        m_closedAngles: [0, yaw, 0],
      }),
    );
    this.props = props.map(({ cls, position }) => this.writer.spawn(cls, this.newIndex(), placeValues(position)));
  }

  /** Events name who plays and, apart from that, whose body it is. */
  private actor(key: 'userid' | 'attacker', player: RecordedPlayer | undefined) {
    // For a bot that is played by a human, the slot is the human's and the handle is that of the
    // bot's body. Without a player the pair is 65535 and -1.
    const slot = (player?.playedBy ?? player)?.slot ?? noSlot;
    return { [key]: slot, [`${key}_pawn`]: player ? this.writer.handle(player.body) : -1 };
  }

  private giveBack(bot: RecordedPlayer) {
    const human = bot.playedBy;
    if (!human) return;
    bot.playedBy = undefined;
    // Links both pairs anew in both directions, whichever of them `takeOver` changed.
    for (const player of [bot, human]) {
      this.writer.set(player.body, { m_hController: this.writer.handle(player.controller) });
      this.writer.set(player.controller, { m_hPlayerPawn: this.writer.handle(player.body) });
    }
  }

  /** The dead drop their best gun and the bomb; the rest is gone. */
  private leaveBelongings(player: RecordedPlayer) {
    const bomb = player.item('c4');
    // Of an awp and a glock, the awp is dropped. At equal prices the sort keeps the order of the
    // bag, so the item carried longer wins.
    const best = player.bag
      .filter(({ name }) => items[name].clip > 0)
      .toSorted((a, b) => items[b.name].price - items[a.name].price)[0];
    if (best) this.drop(player, best);
    if (bomb) this.drop(player, bomb);
    // `drop` has already taken the gun and the bomb out of the bag, so they stay in the world.
    // Emptying the bag here keeps the removed entities from being listed again.
    for (const { entity } of player.bag.splice(0)) this.writer.remove(entity);
    player.flashbangs = 0;
    player.wear({ armor: 0, kit: false });
    // Comes last, because it writes the bag, which now has to show no items and no flashbangs.
    player.hold(undefined);
  }

  private clearMap() {
    for (const { carried } of this.ground) this.writer.remove(carried.entity);
    this.ground.clear();
    for (const player of this.players) {
      const bomb = player.item('c4');
      if (!bomb) continue;
      // The bomb leaves the bag before its entity goes, so that the body no longer lists its
      // handle.
      player.leave(bomb);
      this.writer.remove(bomb.entity);
    }
    this.bomb.clear();
    this.grenades.clear();
  }
}

/**
 * Names are joined with a dot: m_bFreezePeriod under m_pGameRules becomes
 * m_pGameRules.m_bFreezePeriod.
 */
const prefixed = <Value>(prefix: string, values: Record<string, Value>) =>
  Object.fromEntries(Object.entries(values).map(([name, value]) => [`${prefix}.${name}`, value]));
