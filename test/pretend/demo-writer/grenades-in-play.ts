/*
 * Plays thrown grenades as entity changes and events on the match's writer. `release` puts a
 * grenade into `flying`; each `advance` stands for one tick and moves it one place on, until
 * `goOff` ends it or hands an entity over to `going`. What is in `going` then runs by its own tick
 * counter until its time is up, or until `clear` empties both sets.
 */
import type { Vector } from '../../../src/shared/records/basics.ts';
import type { ClassName } from './game-classes.ts';
import { noHandle, placeOnNode, placeValues, type RecordedPlayer } from './recorded-player.ts';
import type { RecordedMatch } from './recorded-match.ts';
import type { Spawned } from './recording-writer.ts';
import { journalStepTicks, writeSmokeJournal } from './smoke-journal.ts';

/**
 * Both fire grenades fly as the same class; `release` tells them apart with `m_bIsIncGrenade`.
 */
const projectiles = {
  flashbang: 'CFlashbangProjectile',
  hegrenade: 'CHEGrenadeProjectile',
  smokegrenade: 'CSmokeGrenadeProjectile',
  molotov: 'CMolotovProjectile',
  incgrenade: 'CMolotovProjectile',
  decoy: 'CDecoyProjectile',
} as const satisfies Record<string, ClassName>;

export type GrenadeName = keyof typeof projectiles;

type Flying = {
  name: GrenadeName;
  thrower: RecordedPlayer;
  entity: Spawned;
  path: readonly Vector[];
  /**
   * Index of the next place in `path` to write.
   */
  step: number;
};

/** Something that goes on by itself, tick by tick, until it returns false. */
type Going = { entity: Spawned; next(): boolean };

const smokeSeconds = 18;
const fireSeconds = 7;
const decoySeconds = 15;
const flameEveryTicks = 8;
const mostFlames = 16;
const flameUnits = 40;

/** Grenades from the hand to the end of what they do. */
export class GrenadesInPlay {
  private readonly flying = new Set<Flying>();
  private readonly going = new Set<Going>();
  private readonly match: RecordedMatch;
  private readonly isWall: (at: Vector) => boolean;

  constructor(match: RecordedMatch, isWall: (at: Vector) => boolean) {
    this.match = match;
    this.isWall = isWall;
  }

  /** `path` has one place for each tick of the flight; the grenade goes off at the last. */
  release(thrower: RecordedPlayer, name: GrenadeName, path: readonly Vector[]): Spawned {
    const { writer } = this.match;
    // Needs at least one place in `path`, as the entity appears at the first.
    const entity = writer.spawn(projectiles[name], this.match.newIndex(), {
      ...placeValues(path[0]!),
      m_hThrower: writer.handle(thrower.body),
      m_hOwnerEntity: writer.handle(thrower.body),
      ...(projectiles[name] === 'CMolotovProjectile' && { m_bIsIncGrenade: name === 'incgrenade' }),
    });
    this.flying.add({ name, thrower, entity, path, step: 0 });
    return entity;
  }

  advance() {
    for (const grenade of this.flying) {
      // The first call writes the place of the spawn again, so a path of 3 places goes off in the
      // third call.
      const place = grenade.path[grenade.step++];
      if (place) this.match.writer.set(grenade.entity, placeValues(place));
      if (grenade.step < grenade.path.length) continue;
      this.flying.delete(grenade);
      this.goOff(grenade, grenade.path.at(-1)!);
    }
    // Runs after the flights, so what went off in this call has its tick 0 at once. Deleting the
    // current element while looping over a `Set` skips no other.
    for (const going of this.going) if (!going.next()) this.going.delete(going);
  }

  /** The next round begins with a clean map. */
  clear() {
    for (const { entity } of [...this.flying, ...this.going]) this.match.writer.remove(entity);
    this.flying.clear();
    this.going.clear();
  }

  private goOff({ name, thrower, entity }: Flying, place: Vector) {
    const { writer } = this.match;
    const details = { userid: thrower.slot, entityid: entity.index, ...place };
    if (name === 'flashbang' || name === 'hegrenade') {
      writer.event(`${name}_detonate`, details);
      writer.remove(entity);
    } else if (name === 'decoy') {
      writer.event('decoy_started', details);
      this.goOn(
        entity,
        decoySeconds,
        () => {},
        () => writer.event('decoy_detonate', details),
      );
    } else if (name === 'smokegrenade') this.smoke(entity, place, details);
    else this.burn(thrower, entity, place, name === 'incgrenade');
  }

  private smoke(entity: Spawned, place: Vector, details: Record<string, number>) {
    const { writer } = this.match;
    const steps = Math.floor((smokeSeconds * writer.tickrate) / journalStepTicks);
    const journal = writeSmokeJournal([place.x, place.y, place.z], steps, ([x, y, z]) => this.isWall({ x, y, z }));
    const sent: number[] = [];
    writer.event('smokegrenade_detonate', details);
    writer.set(entity, { m_bDidSmokeEffect: true, m_vSmokeDetonationPos: [place.x, place.y, place.z] });
    // This tick is reached only because `goOn` below gets one second more: its ticks end one short
    // of the full time.
    const lastTick = smokeSeconds * writer.tickrate;
    // The canister lies there for a while after its smoke has gone.
    this.goOn(entity, smokeSeconds + 1, (tick) => {
      writer.set(entity, { m_nVoxelUpdate: tick });
      if (tick === lastTick) writer.event('smokegrenade_expired', details);
      // Record 0 goes out on tick 0 and the next one every `journalStepTicks`. Past the end of the
      // journal there is nothing left to send.
      const record = tick % journalStepTicks === 0 ? journal[tick / journalStepTicks] : undefined;
      if (!record) return;
      sent.push(...record);
      // The field holds all bytes so far, not just the new record. It gets a copy because `sent`
      // goes on growing, which would also change an array still held as the earlier value.
      writer.set(entity, { m_VoxelFrameData: [...sent], m_nVoxelFrameDataSize: sent.length });
    });
  }

  /** The fire spreads around where it fell; walls keep flames out. */
  private burn(thrower: RecordedPlayer, bottle: Spawned, place: Vector, isIncendiary: boolean) {
    const { writer } = this.match;
    writer.remove(bottle);
    // Looks 10 units above each flame, so that the ground it lies on need not count as a wall.
    // Even the middle flame can drop out here.
    const flames = flamePlaces(place).filter((flame) => !this.isWall({ ...flame, z: flame.z + 10 }));
    const vectors = flames.map(({ x, y, z }) => [x, y, z] as const);
    const fire = writer.spawn('CInferno', this.match.newIndex(), {
      ...placeOnNode(place),
      m_hOwnerEntity: thrower.isAlive ? writer.handle(thrower.body) : noHandle,
      m_nInfernoType: isIncendiary ? 1 : 0,
      m_firePositions: vectors.slice(0, 1),
      m_fireParentPositions: vectors.slice(0, 1),
      m_bFireIsBurning: [1],
    });
    this.goOn(fire, fireSeconds, (tick) => {
      // One more flame every 8 ticks: 1 on tick 0, 2 on tick 8, and all 16 on tick 120 if no wall
      // took any.
      const count = Math.min(vectors.length, 1 + Math.floor(tick / flameEveryTicks));
      // Once the last flame burns, the count stays the same and nothing more is written.
      if (tick % flameEveryTicks !== 0 || Number(fire.values.m_fireCount) === count) return;
      // The slices reuse the same inner arrays, so `ClassWriter` sees the earlier flames as
      // unchanged and sends only the new ones.
      writer.set(fire, {
        m_fireCount: count,
        m_firePositions: vectors.slice(0, count),
        m_fireParentPositions: vectors.slice(0, count).map(() => vectors[0]!),
        m_bFireIsBurning: Array.from({ length: count }, () => 1),
      });
    });
  }

  /**
   * `each` gets the ticks from 0 to one less than `ticks`. `atEnd` runs in the same call as the
   * last of them, while the entity is still there.
   */
  private goOn(entity: Spawned, seconds: number, each: (tick: number) => void, atEnd?: () => void) {
    const { writer } = this.match;
    const ticks = seconds * writer.tickrate;
    let tick = 0;
    const next = () => {
      each(tick++);
      if (tick < ticks) return true;
      atEnd?.();
      writer.remove(entity);
      return false;
    };
    this.going.add({ entity, next });
  }
}

/** Rings of flames, the innermost first. */
export function flamePlaces({ x, y, z }: Vector): Vector[] {
  const places: Vector[] = [{ x, y, z }];
  for (let ring = 1; places.length < mostFlames; ring++) {
    // With 5 and 10 flames the first two rings and the middle make exactly 16. They lie 40 and 80
    // units out.
    const count = ring * 5;
    for (let i = 0; i < count && places.length < mostFlames; i++) {
      // Adding `ring` turns each ring by another angle, so the flames do not line up.
      const angle = (i / count) * 2 * Math.PI + ring;
      places.push({ x: x + Math.cos(angle) * ring * flameUnits, y: y + Math.sin(angle) * ring * flameUnits, z });
    }
  }
  return places;
}

/** A throw from the hand to where it lands, one place a tick. */
export function arc(from: Vector, to: Vector, ticks: number, heightUnits = 150): Vector[] {
  return Array.from({ length: ticks }, (_, i) => {
    // A single tick would divide zero by zero, so it goes straight to the end. With 5 ticks the
    // shares are 0, 0.25, 0.5, 0.75 and 1, and the default height adds 0, 112.5, 150, 112.5 and 0
    // units.
    const share = ticks === 1 ? 1 : i / (ticks - 1);
    const between = (a: number, b: number) => a + (b - a) * share;
    return {
      x: between(from.x, to.x),
      y: between(from.y, to.y),
      z: between(from.z, to.z) + 4 * heightUnits * share * (1 - share),
    };
  });
}
