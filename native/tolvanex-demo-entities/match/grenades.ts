/*
 * Follows thrown grenades by their projectile entities and records their paths, their bursts and
 * the flights of fire grenades. Creation opens a flight, the end of a tick adds a sample, and
 * landing closes it; removal, rest, smoke, a burst or the end of the recording can each bring that
 * about. A burst can be seen in an event or in the projectile's own fields, and the first sighting
 * counts. Whatever is still open has to be closed by a final call.
 */
import type { Vector } from '../../../src/shared/records/basics.ts';
import { sideOfTeamNum } from '../../../src/shared/replay/players.ts';
import type { FireProjectile, MatchExtract } from '../match-extract.ts';
import type { EntityWatcher } from '../recording/entities.ts';
import type { Entity, EntityClass } from '../recording/entity-class.ts';
import type { GameEvent } from '../recording/game-events.ts';
import type { RecordingReader } from '../recording/recording-reader.ts';
import type { Bodies } from './bodies.ts';
import { PositionFields, vectorOf } from './fields.ts';
import type { Player, Players } from './players.ts';

type Flight = MatchExtract['grenades'][number] & { ticks: number[]; x: number[]; y: number[]; z: number[] };
type Effect = MatchExtract['effects'][number];

/**
 * Classes that are not listed get no watcher.
 */
const kindOfClass: Record<string, Flight['kind']> = {
  CSmokeGrenadeProjectile: 'smoke',
  CFlashbangProjectile: 'flash',
  CHEGrenadeProjectile: 'he',
  CMolotovProjectile: 'molotov',
  CDecoyProjectile: 'decoy',
};

/**
 * Smoke and fire have no event in this list: their flights end by the projectile's own state or
 * its removal.
 */
export const grenadeEvents = ['hegrenade_detonate', 'flashbang_detonate', 'decoy_started', 'decoy_detonate'];

type Thrown = {
  projectile: Entity;
  fields: ProjectileFields;
  flight: Flight;
  thrower: Player | undefined;
  team: number | null;
  effect: Effect | undefined;
};

type ProjectileFields = {
  position: PositionFields;
  thrower: number;
  burstTick: number;
  burstPosition: number;
  smoked: number;
  incendiary: number;
};

/** A decoy lies still this long before its flight counts as over. */
const restingTicks = 8;

/** Follows every grenade from the hand to where it bursts. */
export class Grenades {
  readonly flights: Flight[] = [];
  readonly effects: Effect[] = [];
  readonly fireProjectiles: FireProjectile[] = [];
  /** By entity index; the last one stays, for events that come after the grenade is gone. */
  private readonly thrown = new Map<number, Thrown>();
  /**
   * Being in this set means that the flight is still open; land takes it out.
   */
  private readonly flying = new Set<Thrown>();
  private readonly reader: Pick<RecordingReader, 'tick'>;
  private readonly players: Players;
  private readonly bodies: Bodies;

  constructor(reader: Pick<RecordingReader, 'tick'>, players: Players, bodies: Bodies) {
    this.reader = reader;
    this.players = players;
    this.bodies = bodies;
  }

  watch(cls: EntityClass): EntityWatcher | undefined {
    const kind = kindOfClass[cls.name];
    if (!kind) return undefined;
    const fields: ProjectileFields = {
      position: new PositionFields(cls),
      thrower: cls.keep('m_hThrower'),
      burstTick: cls.keep('m_nExplodeEffectTickBegin'),
      burstPosition: cls.keep('m_vecExplodeEffectOrigin', 3),
      smoked: cls.keep('m_bDidSmokeEffect'),
      incendiary: cls.keep('m_bIsIncGrenade'),
    };
    return {
      created: (projectile) => this.release(kind, projectile, fields),
      updated: (projectile) => {
        const thrown = this.thrown.get(projectile.index);
        // An index can be used again by another entity, so the serial must match before the stored
        // projectile is replaced.
        if (thrown?.projectile.serial === projectile.serial) thrown.projectile = projectile;
      },
      removed: (projectile) => {
        const thrown = this.thrown.get(projectile.index);
        if (!thrown) return;
        const { tick } = this.reader;
        // Does nothing if the flight has ended already, as for a decoy that came to rest before.
        this.land(thrown, tick, fields.position.at(projectile));
        // A decoy's effect lasts at least until its projectile goes, even if no event told its
        // end.
        if (thrown.effect?.kind === 'decoy') thrown.effect.endTick = tick;
      },
    };
  }

  event({ name, values }: GameEvent, tick: number) {
    // A missing entity id becomes NaN, which finds nothing in the map.
    const thrown = this.thrown.get(Number(values.entityid));
    if (!thrown) return;
    if (name !== 'decoy_detonate') {
      this.burst(thrown, tick, vectorOf([Number(values.x), Number(values.y), Number(values.z)]));
    } else if (thrown.effect) thrown.effect.endTick = tick;
  }

  tickEnded(tick: number) {
    // Landing deletes from the set during this loop, which a JavaScript Set allows without
    // skipping the others.
    for (const thrown of this.flying) {
      const { projectile, fields, flight } = thrown;
      // A projectile out of sight gets no sample, which leaves a gap in its ticks.
      if (!projectile.visible) continue;
      const { numbers } = projectile;
      const place = fields.position.at(projectile);
      if (numbers[fields.burstTick]! > 0) {
        const burstAt = vectorOf(numbers, fields.burstPosition);
        // A burst position of zero on all three axes is taken as not written, and the projectile's
        // own place is used.
        this.burst(thrown, tick, burstAt.x || burstAt.y || burstAt.z ? burstAt : place);
        continue;
      }
      addSample(flight, tick, place);
      const hasLanded = flight.kind === 'decoy' ? isResting(flight) : numbers[fields.smoked] !== 0;
      if (hasLanded) this.land(thrown, tick, place);
    }
  }

  finish(lastTick: number) {
    for (const thrown of this.flying) this.land(thrown, lastTick, thrown.fields.position.at(thrown.projectile));
  }

  private release(kind: Flight['kind'], projectile: Entity, fields: ProjectileFields) {
    const thrower = this.players.ofBody(projectile.numbers[fields.thrower]!);
    const isIncendiary = projectile.numbers[fields.incendiary] !== 0;
    // Side, team and velocity are taken at the throw, so later changes to the thrower do not alter
    // them.
    const flight: Flight = {
      kind,
      entityId: projectile.index,
      throwerSteamId: thrower?.steamId ?? null,
      throwerSide: sideOfTeamNum(thrower?.teamNum),
      ...(kind === 'molotov' && { fireType: isIncendiary ? ('incendiary' as const) : ('molotov' as const) }),
      throwerVelocity: thrower ? this.bodies.velocityOf(thrower) : null,
      ticks: [],
      x: [],
      y: [],
      z: [],
    };
    const thrown: Thrown = {
      projectile,
      fields,
      flight,
      thrower,
      team: thrower?.teamNum ?? null,
      effect: undefined,
    };
    this.flights.push(flight);
    this.thrown.set(projectile.index, thrown);
    this.flying.add(thrown);
  }

  private land(thrown: Thrown, tick: number, place: Vector) {
    // The first landing wins: deleting returns false for a flight that is already closed, so
    // neither a sample nor a fire is added twice.
    if (!this.flying.delete(thrown)) return;
    const { flight, projectile, team, thrower } = thrown;
    // This must come before the fire is built, which reads the first sample: a molotov without any
    // earlier one then starts and ends at the same place.
    addSample(flight, tick, place);
    if (flight.kind !== 'molotov') return;
    this.fireProjectiles.push({
      entityId: projectile.handle,
      entityIndex: projectile.index,
      startTick: flight.ticks[0]!,
      endTick: tick,
      team,
      throwerSteamId: thrower?.steamId ?? null,
      isIncendiary: flight.fireType === 'incendiary',
      startPosition: { x: flight.x[0]!, y: flight.y[0]!, z: flight.z[0]! },
      endPosition: place,
    });
  }

  /** The flight ends exactly where and when the grenade goes off: measures tie the two by that. */
  private burst(thrown: Thrown, tick: number, place: Vector) {
    const { flight, effect } = thrown;
    // An event and the projectile's fields may both report one burst; the effect made by the first
    // keeps out the second.
    if (effect || flight.kind === 'smoke' || flight.kind === 'molotov') return;
    this.land(thrown, tick, place);
    // A decoy has been lying for a while before it starts to fire.
    if (flight.kind !== 'decoy') moveLastSample(flight, tick, place);
    // Start and end are the same tick at first; for a decoy, its detonation or removal moves the
    // end later.
    thrown.effect = {
      kind: flight.kind,
      startTick: tick,
      endTick: tick,
      ...place,
      throwerSteamId: flight.throwerSteamId,
      throwerSide: flight.throwerSide ?? null,
      entityId: flight.entityId,
    };
    this.effects.push(thrown.effect);
  }
}

function addSample(flight: Flight, tick: number, { x, y, z }: Vector) {
  // Keeps one sample per tick. If a flight is sampled on tick 700 and then lands on 700, the
  // landing place replaces the sample.
  if (flight.ticks.at(-1) === tick) return moveLastSample(flight, tick, { x, y, z });
  flight.ticks.push(tick);
  flight.x.push(x);
  flight.y.push(y);
  flight.z.push(z);
}

function moveLastSample(flight: Flight, tick: number, { x, y, z }: Vector) {
  const last = flight.ticks.length - 1;
  flight.ticks[last] = tick;
  flight.x[last] = x;
  flight.y[last] = y;
  flight.z[last] = z;
}

/**
 * Compares the newest sample with the one eight before it, axis by axis. Nine samples are needed:
 * with 9, the index is 9 - 1 - 8 = 0, while with 8 it is -1 and the decoy cannot rest yet. Exact
 * comparison works because positions are rounded to a tenth.
 */
function isResting({ x, y, z }: Flight): boolean {
  const before = x.length - 1 - restingTicks;
  return before >= 0 && x[before] === x.at(-1) && y[before] === y.at(-1) && z[before] === z.at(-1);
}
