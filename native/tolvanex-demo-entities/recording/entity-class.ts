import type { BitReader } from './bit-reader.ts';
import {
  boolCodec,
  choiceCodec,
  codecOf,
  codecs,
  readNumber,
  readNumbers,
  unsignedCodec,
  type Codec,
} from './field-codecs.ts';
import type { FieldInfo } from './serializers.ts';

/** One position in a class's tree of fields, and where an entity keeps its value. */
export type FieldNode = {
  codec: Codec;
  store: number;
  slot: number;
  /** First number of this element in its list; for a list, how many numbers an element takes. */
  offset: number;
  children: (FieldNode | undefined)[];
  child(index: number): FieldNode;
  /** For polymorphic fields: takes another serializer for what lies below. */
  choose?(choice: number): void;
};

const stores = { nowhere: 0, number: 1, object: 2, element: 3, listLength: 4 } as const;

export class Entity {
  readonly index: number;
  readonly serial: number;
  readonly cls: EntityClass;
  readonly numbers: Float64Array;
  readonly objects: (string | bigint | undefined)[] = [];
  readonly lists: number[][];
  /** False while the recording player is not told about it. */
  visible = true;
  /** Its watcher has heard of it. A damaged packet can leave entities behind that nobody heard of. */
  announced = false;

  constructor(index: number, serial: number, cls: EntityClass) {
    this.index = index;
    this.serial = serial;
    this.cls = cls;
    this.numbers = new Float64Array(cls.numberCount);
    this.lists = Array.from({ length: cls.listCount }, () => []);
  }

  /** What other entities and messages call it by. */
  get handle(): number {
    return this.serial * 2 ** 14 + this.index;
  }
}

type Kept = { store: number; slot: number };

/**
 * A class knows how its values are stored and which of them anyone reads: the others are only stepped over.
 * `keep…` must be called before the first entity of the class appears.
 */
export class EntityClass {
  readonly id: number;
  readonly name: string;
  readonly root: FieldNode;
  numberCount = 0;
  objectCount = 0;
  listCount = 0;
  private readonly kept = new Map<string, Kept>();
  private readonly serializers: ReadonlyMap<string, FieldInfo[]>;

  constructor(id: number, name: string, serializers: ReadonlyMap<string, FieldInfo[]>) {
    this.id = id;
    this.name = name;
    this.serializers = serializers;
    this.root = this.structNode('', boolCodec, () => this.fieldsOf(name));
  }

  /** Keeps a value in `numbers`; a field that was renamed over the years has several names. */
  keep(names: string | readonly string[], size = 1): number {
    return this.keepAs(names, stores.number, () => (this.numberCount += size) - size);
  }

  /** Keeps a text or a 64-bit id in `objects`. */
  keepObject(names: string | readonly string[]): number {
    return this.keepAs(names, stores.object, () => this.objectCount++);
  }

  /** Keeps an array in `lists`, the parts of each element side by side. */
  keepList(names: string | readonly string[]): number {
    return this.keepAs(names, stores.element, () => this.listCount++);
  }

  hasField(name: string): boolean {
    return this.fieldsOf(this.name).some((field) => field.name === name);
  }

  private keepAs(names: string | readonly string[], store: number, newSlot: () => number): number {
    const all = typeof names === 'string' ? [names] : names;
    const slot = this.kept.get(all[0]!)?.slot ?? newSlot();
    for (const name of all) this.kept.set(name, { store, slot });
    return slot;
  }

  private fieldsOf(serializer: string): FieldInfo[] {
    const fields = this.serializers.get(serializer);
    if (!fields) throw new Error(`no fields are known for ${serializer}`);
    return fields;
  }

  private node(name: string, codec: Codec, child: (index: number) => FieldNode): FieldNode {
    const kept = this.kept.get(name);
    const store = kept && kept.store !== stores.element ? kept.store : stores.nowhere;
    return { codec, store, slot: kept?.slot ?? 0, offset: 0, children: [], child };
  }

  private leaf(name: string, codec: Codec): FieldNode {
    return this.node(name, codec, () => {
      throw new Error(`${this.name}.${name} has no parts`);
    });
  }

  private structNode(name: string, codec: Codec, fields: () => readonly FieldInfo[]): FieldNode {
    return this.node(name, codec, (index) => {
      const field = fields()[index];
      if (!field) throw new Error(`${this.name}.${name} has no field ${index}`);
      return this.fieldNode(name ? `${name}.${field.name}` : field.name, field);
    });
  }

  private fieldNode(name: string, field: FieldInfo): FieldNode {
    const fixedArray = /^(.*)\[[^\]]+\]$/.exec(field.type);
    const vector = /^(?:CNetworkUtlVectorBase|CUtlVectorEmbeddedNetworkVar|CUtlVector)< (.*) >$/.exec(field.type);
    if (vector) return this.listNode(name, field, vector[1]!, stores.listLength);
    if (fixedArray && fixedArray[1] !== 'char') return this.listNode(name, field, fixedArray[1]!, stores.nowhere);
    if (field.choices.length > 0) return this.choiceNode(name, field);
    if (field.serializer) return this.structNode(name, boolCodec, () => this.fieldsOf(field.serializer!));
    return this.leaf(name, codecOf(field));
  }

  private listNode(name: string, field: FieldInfo, elementType: string, lengthStore: number): FieldNode {
    const kept = this.kept.get(name);
    const node = this.node(name, unsignedCodec, (index) => {
      const elementName = `${name}.${index}`;
      if (field.serializer) return this.structNode(elementName, boolCodec, () => this.fieldsOf(field.serializer!));
      const element = this.leaf(elementName, codecOf(field, elementType));
      if (kept) Object.assign(element, { ...kept, offset: index * element.codec.count });
      return element;
    });
    if (kept) Object.assign(node, { store: lengthStore, offset: codecOf(field, elementType).count });
    return node;
  }

  private choiceNode(name: string, field: FieldInfo): FieldNode {
    let chosen = field.serializer ?? field.choices[0]!;
    const node = this.structNode(name, choiceCodec, () => this.fieldsOf(chosen));
    node.choose = (choice) => {
      const next = field.choices[choice - 1] ?? chosen;
      if (next === chosen) return;
      chosen = next;
      node.children.length = 0;
    };
    return node;
  }
}

const unread = new Float64Array(8);

/** Reads one value and puts it where the entity keeps it. */
export function readField(bits: BitReader, node: FieldNode, entity: Entity) {
  const { codec, slot } = node;
  const { kind } = codec;
  if (kind < codecs.floats) {
    const value = readNumber(bits, codec);
    if (node.store === stores.nowhere) return;
    if (node.store === stores.number) entity.numbers[slot] = value;
    else if (node.store === stores.element) putElement(entity.lists[slot]!, node.offset, value);
    else if (node.store === stores.listLength) resizeList(entity.lists[slot]!, value * node.offset);
    return;
  }
  if (kind < codecs.text) {
    if (node.store === stores.number) return readNumbers(bits, codec, entity.numbers, slot);
    readNumbers(bits, codec, unread, 0);
    if (node.store !== stores.element) return;
    for (let i = 0; i < codec.count; i++) putElement(entity.lists[slot]!, node.offset + i, unread[i]!);
    return;
  }
  if (kind === codecs.choice) {
    bits.bool();
    node.choose?.(bits.bitVarint());
  } else if (kind === codecs.block) {
    const bitCount = bits.varint() * 8;
    bits.pos += bitCount;
  } else if (kind === codecs.fixed64) {
    if (node.store === stores.object) entity.objects[slot] = bits.fixed64();
    else bits.pos += 64;
  } else if (node.store === stores.object) entity.objects[slot] = bits.text();
  else bits.skipText();
}

/** Damaged data must not ask for gigabytes. */
const longestList = 1 << 20;

function putElement(list: number[], at: number, value: number) {
  if (at >= list.length) resizeList(list, at + 1);
  list[at] = value;
}

/** New elements that are zero may not be sent. */
function resizeList(list: number[], length: number) {
  if (length > longestList) throw new Error(`a list cannot have ${length} elements`);
  while (list.length < length) list.push(0);
  list.length = length;
}
