/*
 * Gathers the history of doors and props across entities that come and go. `watch` chooses by
 * class name how an entity is followed; both ways enter it under a key made from its place at
 * creation and leave it at removal. A trace outlives its entity, so a later one with the same key
 * continues the same history. Doors collect samples of their changing state, props only the ticks
 * at which they came and went.
 */
import type { Door, Prop } from '../../../src/shared/records/artifact.ts';
import type { Vector } from '../../../src/shared/records/basics.ts';
import type { EntityWatcher } from '../recording/entities.ts';
import type { Entity, EntityClass } from '../recording/entity-class.ts';
import type { RecordingReader } from '../recording/recording-reader.ts';
import { PositionFields, sceneNames, vectorOf } from './fields.ts';

/**
 * Only the beginning of the name is compared, so longer class names that start this way count as
 * well.
 */
const propClass = /^C(DynamicProp|PhysicsProp|Breakable)/;

/** Door states; artifacts know nothing between open and closed that does not move. */
const open = 2;
const ajar = 4;

type Trace = { key: string; removedTicks: number[] };

/**
 * The map's own doors and props. Each round makes them anew, so they are known by their place; two that
 * share one place are told apart by a number.
 */
class Places<T extends Trace> {
  /**
   * Traces stay here for good, while `present` holds only those whose entity exists now, by entity
   * index.
   */
  readonly traces = new Map<string, T>();
  private readonly present = new Map<number, T>();

  at(index: number): T | undefined {
    return this.present.get(index);
  }

  /** `isNew` is false when the thing was only exchanged for another of its kind, and was never away. */
  enter(index: number, place: string, tick: number, create: (key: string) => T): { trace: T; isNew: boolean } {
    // Only things present now block a key. A second thing at `1,2,3` becomes `1,2,3#2`; once the
    // first has left, the next newcomer there gets the plain key again.
    const taken = new Set([...this.present.values()].map(({ key }) => key));
    let key = place;
    for (let copy = 2; taken.has(key); copy++) key = `${place}#${copy}`;
    const trace = this.traces.get(key) ?? create(key);
    this.traces.set(key, trace);
    this.present.set(index, trace);
    // A removal in this same tick means an exchange, so its tick is taken back and the trace shows
    // no gap. This needs the old entity to leave before the new one enters; otherwise the key is
    // still taken and the newcomer gets a copy number.
    const isNew = trace.removedTicks.at(-1) !== tick;
    if (!isNew) trace.removedTicks.pop();
    return { trace, isNew };
  }

  leave(index: number, tick: number) {
    this.present.get(index)?.removedTicks.push(tick);
    this.present.delete(index);
  }
}

const placeText = ({ x, y, z }: Vector) => `${x},${y},${z}`;

export class MapEntities {
  private readonly doorPlaces = new Places<Door & Trace>();
  private readonly propPlaces = new Places<Prop>();
  private readonly reader: Pick<RecordingReader, 'tick'>;

  constructor(reader: Pick<RecordingReader, 'tick'>) {
    this.reader = reader;
  }

  get doors(): Door[] {
    return [...this.doorPlaces.traces.values()];
  }

  get props(): Prop[] {
    return [...this.propPlaces.traces.values()];
  }

  /**
   * Classes that are neither doors nor props get no watcher.
   */
  watch(cls: EntityClass): EntityWatcher | undefined {
    if (cls.name === 'CPropDoorRotating') return this.watchDoors(cls);
    return propClass.test(cls.name) ? this.watchProps(cls) : undefined;
  }

  private watchDoors(cls: EntityClass): EntityWatcher {
    const position = new PositionFields(cls);
    const fields = {
      state: cls.keep('m_eDoorState'),
      locked: cls.keep('m_bLocked'),
      angles: cls.keep(sceneNames('m_angRotation'), 3),
      closedPosition: cls.keep('m_closedPosition', 3),
      closedAngles: cls.keep('m_closedAngles', 3),
      mins: cls.keep('m_Collision.m_vecMins', 3),
      maxs: cls.keep('m_Collision.m_vecMaxs', 3),
    };
    const addSample = (samples: Door['samples'], entity: Entity, isNew: boolean) => {
      // State 4 is written as 2, so a change between these two alone adds no sample.
      const sample = {
        tick: this.reader.tick,
        state: entity.numbers[fields.state] === ajar ? open : entity.numbers[fields.state]!,
        locked: entity.numbers[fields.locked] !== 0,
        position: position.at(entity),
        angles: vectorOf(entity.numbers, fields.angles),
      };
      // With the tick made equal, the comparison below sees only real changes. It compares text,
      // so the keys must keep their order; the spread leaves `tick` in front. Before the first
      // sample only a tick is left here, which differs from any full sample.
      const before = { ...samples.at(-1), tick: sample.tick };
      // A door that comes back after a while shows by a sample that it is there again.
      if (isNew || JSON.stringify(before) !== JSON.stringify(sample)) samples.push(sample);
    };
    return {
      created: (entity) => {
        const { index, numbers } = entity;
        const closedPosition = vectorOf(numbers, fields.closedPosition);
        const closedAngles = vectorOf(numbers, fields.closedAngles);
        // The key uses the closed pose, not the current one, so a door that is created while open
        // still finds its trace. The yaw tells apart doors that share a closed position.
        const place = `door:${placeText(closedPosition)}:${closedAngles.y}`;
        const { trace, isNew } = this.doorPlaces.enter(index, place, this.reader.tick, (key) => ({
          key,
          closedPosition,
          closedAngles,
          mins: vectorOf(numbers, fields.mins),
          maxs: vectorOf(numbers, fields.maxs),
          samples: [],
          removedTicks: [],
        }));
        addSample(trace.samples, entity, isNew);
      },
      updated: (entity) => {
        const door = this.doorPlaces.at(entity.index);
        if (door) addSample(door.samples, entity, false);
      },
      removed: ({ index }) => this.doorPlaces.leave(index, this.reader.tick),
    };
  }

  private watchProps(cls: EntityClass): EntityWatcher {
    const position = new PositionFields(cls);
    // There is no `updated` here: a prop that is moved keeps the place at which it was created, in
    // its key as in its record.
    return {
      created: (entity) => {
        const { tick } = this.reader;
        const place = position.at(entity);
        const key = `${cls.name}:${placeText(place)}`;
        const { trace, isNew } = this.propPlaces.enter(entity.index, key, tick, (unique) => ({
          key: unique,
          className: cls.name,
          position: place,
          createdTicks: [],
          removedTicks: [],
        }));
        // An exchange took back its removal tick, so no creation is added either. Created at 100,
        // then removed and created at 500, leaves 100 as the only creation and no removal.
        if (isNew) trace.createdTicks.push(tick);
      },
      removed: ({ index }) => this.propPlaces.leave(index, this.reader.tick),
    };
  }
}
