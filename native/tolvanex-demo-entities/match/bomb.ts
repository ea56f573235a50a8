/*
 * Builds the list of bomb events from two directions that share one record of what has been told.
 * Game events go in as they come; at the end of a tick the state of the planted bomb, or else of
 * the carried one, is offered as events as well. Both pass through the same check, which updates
 * the record and drops what it already holds. Events of a tick therefore have to arrive before its
 * end is handled, or the derived event takes their place.
 */
import type { MatchExtract } from '../match-extract.ts';
import type { EntityWatcher } from '../recording/entities.ts';
import type { Entity, EntityClass } from '../recording/entity-class.ts';
import type { GameEvent } from '../recording/game-events.ts';
import type { Bodies } from './bodies.ts';
import { noHandle, PositionFields } from './fields.ts';
import type { PlayerRows } from './player-rows.ts';
import type { Player, Players } from './players.ts';

type BombEvent = MatchExtract['bomb'][number];
type Kind = BombEvent['kind'];

const kindOfEvent: Record<string, Kind> = {
  bomb_pickup: 'pickup',
  bomb_dropped: 'dropped',
  bomb_beginplant: 'plant_begin',
  bomb_abortplant: 'plant_abort',
  bomb_planted: 'planted',
  bomb_begindefuse: 'defuse_begin',
  bomb_abortdefuse: 'defuse_abort',
  bomb_defused: 'defused',
  bomb_exploded: 'exploded',
};
/**
 * Names to listen for; event looks its kind up without a check, so it must be given no others.
 */
export const bombEvents = Object.keys(kindOfEvent);

/** What has been told so far. */
type Told = {
  carrier: Player | undefined;
  planter: Player | undefined;
  defuser: Player | undefined;
  dropped: boolean;
  planted: boolean;
  over: boolean;
};

const nothingTold = (): Told => ({
  carrier: undefined,
  planter: undefined,
  defuser: undefined,
  dropped: false,
  planted: false,
  over: false,
});

/**
 * The bomb's story. Events tell most of it, but not all recordings hold them all: whatever the bomb itself
 * shows at the end of a tick and no event told is added.
 */
export class Bomb {
  readonly events: BombEvent[] = [];
  /**
   * Changed in place by changes and replaced as a whole when a new story starts.
   */
  private told = nothingTold();
  /** What the bomb showed a tick ago: only what it showed can end. */
  private seen: { carrier: Player | undefined; isArming: boolean; isDefusing: boolean } = {
    carrier: undefined,
    isArming: false,
    isDefusing: false,
  };
  private carried: Entity | undefined;
  private planted: Entity | undefined;
  private fields = { owner: 0, arming: 0 };
  private plantedFields = { beingDefused: 0, defuser: 0, defused: 0, exploded: 0 };
  private position!: PositionFields;
  private plantedPosition!: PositionFields;
  private readonly players: Players;
  private readonly bodies: Bodies;
  private readonly rows: PlayerRows;

  constructor(players: Players, bodies: Bodies, rows: PlayerRows) {
    this.players = players;
    this.bodies = bodies;
    this.rows = rows;
  }

  watchCarried(cls: EntityClass): EntityWatcher {
    this.position = new PositionFields(cls);
    this.fields = { owner: cls.keep('m_hOwnerEntity'), arming: cls.keep('m_bStartedArming') };
    const follow = (bomb: Entity) => {
      this.carried = bomb;
    };
    return {
      created: (bomb) => {
        follow(bomb);
        // A new carried bomb starts a new story, so its first carrier is told as a pickup again.
        this.told = nothingTold();
      },
      updated: follow,
      removed: (bomb) => {
        // The handle is compared so that the end of an older bomb does not clear a newer one that
        // is already followed.
        if (this.carried?.handle === bomb.handle) this.carried = undefined;
      },
    };
  }

  watchPlanted(cls: EntityClass): EntityWatcher {
    this.plantedPosition = new PositionFields(cls);
    this.plantedFields = {
      beingDefused: cls.keep('m_bBeingDefused'),
      defuser: cls.keep('m_hBombDefuser'),
      defused: cls.keep('m_bBombDefused'),
      exploded: cls.keep('m_bHasExploded'),
    };
    const follow = (bomb: Entity) => {
      this.planted = bomb;
    };
    return {
      created: follow,
      updated: follow,
      removed: () => {
        this.planted = undefined;
      },
    };
  }

  /** Whoever still carries the bomb from the round before starts this one with it. */
  roundStarted() {
    // With the record cleared, the end of the next tick tells the pickup again for whoever holds
    // the bomb. While a planted bomb is still there the record must stay, or followPlanted would
    // tell its planting a second time.
    if (!this.planted) this.told = nothingTold();
  }

  event({ name, values }: GameEvent, tick: number) {
    const kind = kindOfEvent[name]!;
    const body = values.userid_pawn;
    // The body comes first, as it may be played by someone else than its owner; the slot serves
    // when the event names no known body.
    const player = (typeof body === 'number' && this.players.ofBody(body)) || this.players.ofSlot(values.userid);
    this.tell(tick, kind, player, typeof values.haskit === 'boolean' ? values.haskit : undefined);
  }

  tickEnded(tick: number) {
    const { told, carried, planted, seen } = this;
    // A planted bomb hides the carried one, whose missing owner would otherwise be told as a drop.
    if (planted) this.followPlanted(tick, planted);
    else if (carried) {
      const carrier = this.playerAt(carried.numbers[this.fields.owner]!);
      const isArming = carrier !== undefined && carried.numbers[this.fields.arming] !== 0;
      if (carrier && carrier !== told.carrier) this.tell(tick, 'pickup', carrier);
      if (isArming) this.tell(tick, 'plant_begin', carrier);
      else if (seen.isArming) this.tell(tick, 'plant_abort', told.planter);
      if (!carrier && seen.carrier) this.tell(tick, 'dropped', seen.carrier);
      this.seen = { carrier, isArming, isDefusing: false };
    }
  }

  private followPlanted(tick: number, { numbers }: Entity) {
    const { plantedFields: fields, told, seen } = this;
    // Offered on every tick the planted bomb is there; after the first time it changes nothing. It
    // comes first so that the planter is known if the bomb explodes.
    this.tell(tick, 'planted', told.planter ?? told.carrier);
    const isDefusing = numbers[fields.beingDefused] !== 0;
    // The outcome is checked before the defusing flag, so a defuse that succeeded is not told as
    // aborted once that flag falls.
    if (numbers[fields.defused] !== 0) this.tell(tick, 'defused', told.defuser);
    else if (numbers[fields.exploded] !== 0) this.tell(tick, 'exploded', told.planter);
    else if (isDefusing) this.tell(tick, 'defuse_begin', this.playerAt(numbers[fields.defuser]!));
    else if (seen.isDefusing) this.tell(tick, 'defuse_abort', told.defuser);
    this.seen = { carrier: undefined, isArming: false, isDefusing };
  }

  private playerAt(handle: number): Player | undefined {
    return handle === noHandle ? undefined : this.players.ofBody(handle);
  }

  /** Adds the event unless it was told before. */
  private tell(tick: number, kind: Kind, player: Player | undefined, hasKit?: boolean) {
    // The check also writes the new state, so it has to run exactly once for each call, even when
    // no event is added.
    if (!this.changes(kind, player)) return;
    const event: BombEvent = { kind, tick, playerSteamId: player?.steamId ?? null };
    const place = this.placeOf(kind, player);
    if (place) Object.assign(event, place);
    // The event's own word on the kit wins, even when it is false; without it the player's rows
    // decide.
    if (kind === 'defuse_begin') event.haskit = hasKit ?? (player !== undefined && this.rows.hadDefuser(player));
    if (kind === 'dropped' && this.carried) event.droppedItemId = this.carried.handle;
    this.events.push(event);
  }

  /**
   * Prefers the bomb's own position for events that happen at the bomb, and otherwise falls back
   * to the player's. With neither known, the event is added without a place.
   */
  private placeOf(kind: Kind, player: Player | undefined) {
    if (this.planted && (kind === 'planted' || kind === 'defused' || kind === 'exploded')) {
      return this.plantedPosition.at(this.planted);
    }
    if (kind === 'dropped' && this.carried) return this.position.at(this.carried);
    return this.bodies.positionOf(player);
  }

  /**
   * Records the new state whether or not it returns true, and judges by the copy made beforehand.
   * If the record has A as carrier and B picks up, that is told without a drop between; a second
   * pickup by B is not.
   */
  private changes(kind: Kind, player: Player | undefined): boolean {
    const { told } = this;
    const before = { ...told };
    switch (kind) {
      case 'pickup':
        Object.assign(told, { carrier: player, dropped: false });
        return before.carrier !== player;
      case 'dropped':
        Object.assign(told, { carrier: undefined, dropped: true });
        return !before.dropped;
      case 'plant_begin':
        told.planter = player;
        return !before.planter;
      case 'plant_abort':
        told.planter = undefined;
        return before.planter !== undefined && !before.planted;
      case 'planted':
        Object.assign(told, { planter: player, carrier: undefined, dropped: false, planted: true });
        return !before.planted;
      case 'defuse_begin':
        told.defuser = player;
        return !before.defuser && !before.over;
      case 'defuse_abort':
        told.defuser = undefined;
        return before.defuser !== undefined && !before.over;
      case 'defused':
      case 'exploded':
        Object.assign(told, { over: true });
        // Both outcomes share one flag, so whichever comes first shuts out the other, along with
        // any later start or abort of a defuse.
        return !before.over;
    }
  }
}
