/*
 * Keeps the entities that exist, by applying one packet after another, and tells watchers
 * afterwards what changed. `readPacket` reads the header, walks through the bit data and collects
 * the touched entities in `left` and `changed`; `announce` empties both lists, so watchers see the
 * state after whole packets. Classes, `classBits` and baselines must be in place before a packet
 * creates entities from them. A new entity starts with its baseline, and the packet's own fields
 * go on top.
 */
import { BitReader } from './bit-reader.ts';
import { Entity, readField, type EntityClass } from './entity-class.ts';
import { FieldPathReader, pathStride } from './field-paths.ts';
import { readMessage } from './protobuf.ts';

/** Told about the entities of one class, once a whole packet has been read: first who left, then the rest. */
export type EntityWatcher = {
  created?(entity: Entity): void;
  updated?(entity: Entity): void;
  /** With its last values. */
  removed?(entity: Entity): void;
};

/**
 * The parts are applied in order, later ones over earlier ones. The class is kept because the
 * index may since have passed to an entity of another class.
 */
type OwnBaseline = { classId: number; parts: Uint8Array[] };

const serialBits = 17;
const indexMask = 2 ** 14 - 1;
/**
 * All 14 index bits set means no entity, so the highest usable index is 16382.
 */
const noEntity = indexMask;

const changes = { update: 0, leave: 1, create: 2, remove: 3 } as const;

/** The world as of the last packet. */
export class Entities {
  readonly classes: EntityClass[] = [];
  readonly watchers: (EntityWatcher | undefined)[] = [];
  classBits = 0;
  private readonly list: (Entity | undefined)[] = [];
  private readonly left: Entity[] = [];
  private readonly changed: Entity[] = [];
  private readonly baselines: (Uint8Array | undefined)[] = [];
  /** Baselines that single entities got from packets, in two alternating sets. */
  private readonly ownBaselines: [Map<number, OwnBaseline>, Map<number, OwnBaseline>] = [new Map(), new Map()];
  private readonly bits = new BitReader(1 << 20);
  private readonly baselineBits = new BitReader();
  private readonly paths = new FieldPathReader();
  private readonly baselineRow: (row: number) => Uint8Array | undefined;

  constructor(baselineRow: (row: number) => Uint8Array | undefined) {
    this.baselineRow = baselineRow;
  }

  get isEmpty(): boolean {
    // Turns false with the first entity and stays so: `remove` clears a place but does not shorten
    // the list.
    return this.list.length === 0;
  }

  /** By index, or by the handle that other entities and messages hold. */
  at(handle: number): Entity | undefined {
    // The low 14 bits are the index: 49157 is 3 * 16384 + 5 and leads to entity 5. A plain index
    // passes through unchanged.
    const index = handle & indexMask;
    return index === noEntity ? undefined : this.list[index];
  }

  setBaseline(key: string, value: Uint8Array) {
    const classId = Number(key);
    if (Number.isInteger(classId)) this.baselines[classId] = value;
  }

  readPacket(message: Uint8Array) {
    let count = 0;
    let isDelta = false;
    let updatesBaseline = false;
    let baselineSet = 0;
    let hasVisibility = false;
    let data: Uint8Array | undefined;
    let alternates: Map<number, number> | undefined;
    // The header is read to its end before any entity, since the fields may come in any order and
    // the entity data depends on the others.
    readMessage(message, (field, reader) => {
      if (field === 2) count = reader.varint();
      else if (field === 3) isDelta = reader.bool();
      else if (field === 4) updatesBaseline = reader.bool();
      else if (field === 5) baselineSet = reader.varint() & 1;
      else if (field === 7) data = reader.block();
      else if (field === 15) {
        alternates ??= new Map();
        alternates.set(...readAlternate(reader.block()));
      } else if (field === 16) hasVisibility = reader.varint() > 0;
    });
    if (!data) return;

    if (!isDelta) for (const set of this.ownBaselines) set.clear();
    const bits = this.bits.load(data);
    const { changed } = this;
    let index = -1;
    for (let i = 0; i < count; i++) {
      const before = index;
      // Each number tells how many indexes are skipped: starting from -1, the numbers 0 and 4 lead
      // to entities 0 and 5. Indexes therefore only rise within a packet.
      index += bits.bitVarint() + 1;
      if (index >= noEntity) throw new Error(`entity ${index} cannot exist`);
      // A packet that stands on its own names every entity there is.
      if (!isDelta) for (let gone = before + 1; gone < index; gone++) this.remove(gone);
      const change = bits.bits(2);
      if (change === changes.update) {
        // The two bits must be read whatever they say, or all that follows is out of place. If the
        // low one is set, no fields follow and the entity does not count as changed.
        if (hasVisibility && bits.bits(2) & 1) continue;
        const entity = this.list[index];
        if (!entity) throw new Error(`entity ${index} is updated before it exists`);
        entity.visible = true;
        // The alternate baseline is applied first, so the fields in the packet win over it.
        const alternate = alternates && this.baselineRow(alternates.get(index) ?? -1);
        if (alternate) this.readFields(this.baselineBits.load(alternate), entity);
        this.readFields(bits, entity);
        changed.push(entity);
      } else if (change === changes.create) {
        const old = this.list[index];
        const entity = this.create(bits, index, isDelta, baselineSet, updatesBaseline);
        // The same serial and class mean that this is still the same entity: it keeps `announced`,
        // and watchers hear of an update, not a creation. Otherwise the old one is removed, which
        // must happen before its place is taken because `remove` goes by index.
        if (old?.serial === entity.serial && old.cls === entity.cls) entity.announced = old.announced;
        else this.remove(index);
        this.list[index] = entity;
        changed.push(entity);
      } else {
        const entity = this.list[index];
        // Leaving only hides an entity; it keeps its place and values, and an update makes it
        // visible again.
        if (entity) entity.visible = false;
        if (change === changes.remove) this.remove(index);
      }
    }
    if (!isDelta) for (let gone = index + 1; gone < this.list.length; gone++) this.remove(gone);
  }

  /** Tells the watchers what has changed since the last call. */
  announce() {
    // Those who left go first, so a watcher that keeps state by index can let go before a newcomer
    // takes the same index.
    for (const entity of this.left) this.watchers[entity.cls.id]?.removed?.(entity);
    for (const entity of this.changed) {
      // Skips an entity that was removed or replaced after it was noted. One noted twice is told
      // twice: if new, first as created, then as updated.
      if (this.list[entity.index] !== entity) continue;
      const watcher = this.watchers[entity.cls.id];
      if (entity.announced) watcher?.updated?.(entity);
      else {
        entity.announced = true;
        watcher?.created?.(entity);
      }
    }
    this.left.length = 0;
    this.changed.length = 0;
  }

  private create(
    bits: BitReader,
    index: number,
    isDelta: boolean,
    baselineSet: number,
    updatesBaseline: boolean,
  ): Entity {
    const classId = bits.bits(this.classBits);
    const serial = bits.bits(serialBits);
    // Read only to get past it to the fields.
    bits.varint();
    const cls = this.classes[classId];
    if (!cls) throw new Error(`class ${classId} is unknown`);
    const entity = new Entity(index, serial, cls);

    const own = isDelta ? this.ownBaselines[baselineSet as 0 | 1].get(index) : undefined;
    const shared = this.baselines[classId];
    // An own baseline counts only if it was stored for the same class; otherwise the shared one of
    // the class is used, or none.
    const parts = own?.classId === classId ? own.parts : shared ? [shared] : [];
    for (const part of parts) this.readFields(this.baselineBits.load(part), entity);

    // How long the fields are is known only once they are read. To keep them, the reader goes back
    // and copies the same bits: from 100 to 163, that is 63 bits in 8 bytes.
    const start = bits.pos;
    this.readFields(bits, entity);
    if (updatesBaseline) {
      const end = bits.pos;
      bits.pos = start;
      // Stored in the set that this packet does not read from, so its later creations still find
      // the old baselines.
      this.ownBaselines[baselineSet === 0 ? 1 : 0].set(index, {
        classId,
        parts: [...parts, bits.bytesOf(end - start)],
      });
      bits.pos = end;
    }
    return entity;
  }

  private remove(index: number) {
    const entity = this.list[index];
    if (!entity) return;
    // An entity that came and went between two announcements was never told to watchers, so its
    // removal is not told either.
    if (entity.announced) this.left.push(entity);
    this.list[index] = undefined;
  }

  /**
   * All paths come first, then the values in the same order. A path is resolved only when its value is due:
   * a polymorphic field's value decides what lies below it.
   */
  private readFields(bits: BitReader, entity: Entity) {
    const used = this.paths.read(bits);
    const { paths } = this.paths;
    const { root } = entity.cls;
    for (let at = 0; at < used; at += pathStride) {
      let node = root;
      // The first number is one less than the length of the path: a 2 means that three indexes
      // follow.
      for (let i = at + 1, last = i + paths[at]!; i <= last; i++) {
        const index = paths[i]!;
        // A child is made when first needed and then kept in the class's tree, where other
        // entities of the class find it.
        node = node.children[index] ??= node.child(index);
      }
      readField(bits, node, entity);
    }
    bits.checkEnd();
  }
}

function readAlternate(message: Uint8Array): [number, number] {
  let entityIndex = 0;
  let row = 0;
  readMessage(message, (field, reader) => {
    if (field === 1) entityIndex = reader.varint();
    else if (field === 2) row = reader.varint();
  });
  return [entityIndex, row];
}
