/*
 * Links controllers and bodies to one lasting record per player. Controller updates create or
 * refresh the record; body updates attach the body, put its owner in the roster and note who else
 * plays it. A body finds its owner through the controllers, so its update has no effect until that
 * controller is known. The maps and the roster share the same objects, and `finish` closes the
 * spans of control that are still open.
 */
import type { ExtractedPlayer } from '../match-extract.ts';
import type { EntityWatcher } from '../recording/entities.ts';
import type { Entity, EntityClass } from '../recording/entity-class.ts';
import type { RecordingReader } from '../recording/recording-reader.ts';
import { noHandle } from './fields.ts';

export type Player = ExtractedPlayer & {
  controller: Entity;
  /** The player's own body, whoever plays it. */
  body: Entity | undefined;
  /** Position in the roster, −1 until the player first stands on the map. */
  index: number;
};

const terrorists = 2;
const counterTerrorists = 3;
export const onATeam = (teamNum: number) => teamNum === terrorists || teamNum === counterTerrorists;

/** Knows who is who: controllers, bodies, and the slots and handles that the game names players by. */
export class Players {
  /** Everyone who ever had a body, in the order of the artifact. */
  readonly roster: Player[] = [];
  controllerFields = { money: 0, score: 0, mvps: 0 };
  private fields = { steamId: 0, name: 0, team: 0, coaching: 0 };
  private bodyFields = { controller: 0, originalController: 0 };
  /**
   * Keyed by Steam id or bot key, so a player who returns with another controller gets the old
   * record back, with its teams and roster place.
   */
  private readonly known = new Map<string, Player>();
  private readonly byController = new Map<number, Player>();
  private readonly reader: Pick<RecordingReader, 'tick' | 'entities'>;

  constructor(reader: Pick<RecordingReader, 'tick' | 'entities'>) {
    this.reader = reader;
  }

  watchControllers(cls: EntityClass): EntityWatcher {
    this.fields = {
      steamId: cls.keepObject('m_steamID'),
      name: cls.keepObject('m_iszPlayerName'),
      team: cls.keep('m_iTeamNum'),
      coaching: cls.keep('m_iCoachingTeam'),
    };
    this.controllerFields = {
      money: cls.keep('m_pInGameMoneyServices.m_iAccount'),
      score: cls.keep('m_iScore'),
      mvps: cls.keep('m_iMVPs'),
    };
    const follow = (controller: Entity) => this.follow(controller);
    return { created: follow, updated: follow };
  }

  watchBodies(cls: EntityClass): EntityWatcher {
    this.bodyFields = {
      controller: cls.keep('m_hController'),
      originalController: cls.keep('m_hOriginalController'),
    };
    const follow = (body: Entity) => this.followBody(body);
    return {
      created: follow,
      updated: follow,
      removed: (body) => {
        // Compares the entity itself, so removing an old body leaves a player alone who already
        // has a new one.
        const owner = this.roster.find((player) => player.body === body);
        if (owner) owner.body = undefined;
      },
    };
  }

  /** Events name players by slot. */
  ofSlot(slot: unknown): Player | undefined {
    // Controllers have entity index slot plus one: slot 0 is index 1.
    return typeof slot === 'number' ? this.byController.get(slot + 1) : undefined;
  }

  /** Whose body this is. */
  ofBody(handle: number): Player | undefined {
    // Searches the roster only, so the body of someone not in it, such as a coach, gives
    // undefined.
    const body = this.reader.entities.at(handle);
    return body && this.roster.find((player) => player.body === body);
  }

  finish(lastTick: number) {
    for (const { controlledBy } of this.roster) {
      // A negative end marks a span that is still open.
      for (const span of controlledBy) if (span.endTick < 0) span.endTick = lastTick;
    }
  }

  private follow(controller: Entity) {
    const { numbers, objects } = controller;
    const seen = this.byController.get(controller.index);
    // Most fields of a controller do not matter here, so an update that leaves entity, name and
    // team as they were ends early.
    if (
      seen?.controller === controller &&
      seen.name === objects[this.fields.name] &&
      seen.teams.at(-1)?.teamNum === numbers[this.fields.team]
    ) {
      return;
    }
    const steamId = String(objects[this.fields.steamId] ?? 0n);
    const isBot = steamId === '0';
    // All bots share one Steam id.
    const key = isBot ? `BOT-${controller.index - 1}` : steamId;
    const name = String(objects[this.fields.name] ?? '');
    const teamNum = numbers[this.fields.team]!;
    let player = this.known.get(key);
    if (!player) {
      player = {
        steamId: key,
        name,
        isBot,
        teamNum,
        teams: [],
        controlledBy: [],
        controller,
        body: undefined,
        index: -1,
      };
      this.known.set(key, player);
    }
    this.byController.set(controller.index, player);
    player.controller = controller;
    // An empty name does not replace one that is already known.
    if (name) player.name = name;
    if (player.teams.at(-1)?.teamNum === teamNum) return;
    player.teamNum = teamNum;
    // Reached only when the team differs from the last one noted. Ticks below zero, before the
    // recording proper, count as 0.
    player.teams.push({ tick: Math.max(0, this.reader.tick), teamNum });
  }

  private followBody(body: Entity) {
    const current = body.numbers[this.bodyFields.controller]!;
    const original = body.numbers[this.bodyFields.originalController]!;
    // Both 0 and the empty handle mean that nobody has taken the body over. Otherwise the original
    // controller is the owner and the current one only plays it.
    const isTaken = original !== 0 && original !== noHandle;
    const owner = this.ofController(isTaken ? original : current);
    if (!owner) return;
    owner.body = body;
    const isCoach = owner.controller.numbers[this.fields.coaching] !== 0;
    // The index is given once and never changes, since other code finds players by it. Anyone
    // without a team, or coaching, waits until a later body update finds them playing.
    if (owner.index < 0 && onATeam(owner.teamNum) && !isCoach) {
      owner.index = this.roster.length;
      this.roster.push(owner);
    }
    this.followControl(owner, this.ofController(current));
  }

  private followControl(owner: Player, controller: Player | undefined) {
    const open = owner.controlledBy.at(-1);
    const isOpen = open !== undefined && open.endTick < 0;
    const other = controller === owner ? undefined : controller;
    // The same human still plays the body, so the span goes on.
    if (isOpen && open.steamId === other?.steamId) return;
    const { tick } = this.reader;
    // Spans do not overlap: if control passes at tick 140, the old one ends at 139 and a new one
    // may start at 140. When the owner is back, nothing new is opened.
    if (isOpen) open.endTick = tick - 1;
    if (other) owner.controlledBy.push({ steamId: other.steamId, startTick: tick, endTick: -1 });
  }

  private ofController(handle: number): Player | undefined {
    // The low 14 bits of a handle are the entity index by which controllers are kept; the bits
    // above them are cut off.
    return handle === noHandle ? undefined : this.byController.get(handle & 0x3fff);
  }
}
