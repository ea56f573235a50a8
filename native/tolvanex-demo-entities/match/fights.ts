/*
 * Turns game events into rows of kills, hits, broken objects and defuser pickups. An event is
 * sorted by its name, the people in it are looked up by body and slot, and their positions and
 * view are read from the bodies as they stand at that moment. Hits also mark both sides as
 * fighting in the player rows, and kills ask those rows whether the victim had a defuser.
 */
import type { MatchExtract } from '../match-extract.ts';
import type { GameEvent } from '../recording/game-events.ts';
import type { Bodies } from './bodies.ts';
import { tenth } from './fields.ts';
import type { PlayerRows } from './player-rows.ts';
import type { Player, Players } from './players.ts';

type Values = GameEvent['values'];

/**
 * Flags come as booleans or as counts: 2 and true are both set, while 0, a string or a missing
 * value is not.
 */
const isSet = (value: unknown) => value === true || (typeof value === 'number' && value > 0);
const text = (value: unknown) => (typeof value === 'string' ? value : '');
const number = (value: unknown) => (typeof value === 'number' ? value : 0);
const idOf = (player: Player | undefined) => player?.steamId ?? null;

/** Someone in an event: whose body it was, and who played it. */
type Actor = { player: Player | undefined; controllerSteamId: string | null };

/** Kills, hits, blinds and what people broke, from the game's events. */
export class Fights {
  readonly kills: MatchExtract['kills'] = [];
  readonly hurts: MatchExtract['hurts'] = [];
  readonly breakables: MatchExtract['breakables'] = [];
  readonly defuserPickups: MatchExtract['defuserPickups'] = [];
  private readonly players: Players;
  private readonly bodies: Bodies;
  private readonly rows: PlayerRows;

  constructor(players: Players, bodies: Bodies, rows: PlayerRows) {
    this.players = players;
    this.bodies = bodies;
    this.rows = rows;
  }

  event({ name, values }: GameEvent, tick: number) {
    if (name === 'player_death') this.kill(values, tick);
    else if (name === 'player_hurt') this.hurt(values, tick);
    else if (name === 'other_death') this.broken(values, tick);
    else if (name === 'defuser_pickup' || (name === 'item_pickup' && values.item === 'defuser')) {
      this.defuserPickup(values, tick);
    }
  }

  /**
   * The key names two values, such as attacker for the slot and attacker_pawn for the body. If the
   * slot belongs to A but the body to B, the player is B and the controller's id is A's; if both
   * lead to the same player, that id is null.
   */
  private actor(values: Values, key: string): Actor {
    const controller = this.players.ofSlot(values[key]);
    const body = values[`${key}_pawn`];
    const player = (typeof body === 'number' && this.players.ofBody(body)) || controller;
    return { player, controllerSteamId: controller === player ? null : idOf(controller) };
  }

  private kill(values: Values, tick: number) {
    const victim = this.actor(values, 'userid');
    // A kill needs a known victim, but not a known attacker: those fields become null, as for a
    // death that nobody caused.
    if (!victim.player) return;
    const attacker = this.actor(values, 'attacker');
    const assister = this.actor(values, 'assister').player;
    // Unknown positions are left out of the row altogether rather than written as null.
    const attackerPos = this.bodies.positionOf(attacker.player);
    const victimPos = this.bodies.positionOf(victim.player);
    this.kills.push({
      tick,
      attackerSteamId: idOf(attacker.player),
      attackerName: attacker.player?.name ?? null,
      attackerControllerSteamId: attacker.controllerSteamId,
      victimSteamId: victim.player.steamId,
      victimName: victim.player.name,
      victimControllerSteamId: victim.controllerSteamId,
      assisterSteamId: idOf(assister),
      assisterName: assister?.name ?? null,
      assistedFlash: isSet(values.assistedflash),
      weapon: text(values.weapon),
      headshot: isSet(values.headshot),
      noscope: isSet(values.noscope),
      throughSmoke: isSet(values.thrusmoke),
      penetrated: isSet(values.penetrated),
      attackerBlind: isSet(values.attackerblind),
      ...(attackerPos && { attackerPos }),
      ...(victimPos && { victimPos }),
      victimHadDefuser: this.rows.hadDefuser(victim.player),
    });
  }

  private hurt(values: Values, tick: number) {
    const victim = this.actor(values, 'userid').player;
    if (!victim) return;
    const attacker = this.actor(values, 'attacker').player;
    this.hurts.push({
      tick,
      attackerSteamId: idOf(attacker),
      victimSteamId: victim.steamId,
      weapon: text(values.weapon),
      dmgHealth: number(values.dmg_health),
      dmgArmor: number(values.dmg_armor),
      healthAfter: number(values.health),
      hitgroup: number(values.hitgroup),
    });
    // Marked only after the victim is known; the attacker may still be undefined at this point.
    this.rows.markFight(victim, tick);
    this.rows.markFight(attacker, tick);
  }

  private broken(values: Values, tick: number) {
    // The id is the one value a row cannot do without; an unknown attacker, position or view is
    // written as null.
    if (typeof values.otherid !== 'number') return;
    const attacker = this.actor(values, 'attacker').player;
    // The angles come from the attacker's body when the event is handled, so they tell where the
    // attacker looked as the object broke.
    const view = attacker?.body && this.bodies.viewOf(attacker.body);
    this.breakables.push({
      tick,
      otherId: values.otherid,
      otherType: text(values.othertype),
      attackerSteamId: idOf(attacker),
      attackerName: attacker?.name ?? null,
      weapon: text(values.weapon),
      position: this.bodies.positionOf(attacker) ?? null,
      yaw: view ? tenth(view.yaw) : null,
      pitch: view ? tenth(view.pitch) : null,
    });
  }

  private defuserPickup(values: Values, tick: number) {
    const { player } = this.actor(values, 'userid');
    const position = this.bodies.positionOf(player);
    // Both are required, so a pickup while positions cannot be read leaves no row.
    if (player && position) this.defuserPickups.push({ tick, playerSteamId: player.steamId, position });
  }
}
