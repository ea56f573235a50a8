/*
 * Encodes the field values of entities: first the paths of all changed fields, then their values
 * in the same order. `write` looks up each name in `serializers`, collects what has to be sent and
 * sorts it by path. `describeClasses` encodes the same table as the description that readers start
 * from, so the field indexes in paths and description agree as long as both come from that table.
 */
import type { BitWriter } from './bit-writer.ts';
import { serializers, type ClassName, type FieldSpec } from './game-classes.ts';
import { message, varint, type MessageField } from './protobuf.ts';
import { finishPaths, writePathStep } from './path-writer.ts';

export type Value = number | bigint | boolean | string | readonly number[] | readonly (readonly number[])[];
/** Values by field name, as recordings name them; a list is given whole. */
export type Values = Record<string, Value>;

type WriteValue = (bits: BitWriter, value: never) => void;
/**
 * `path` leads to the field by index, one level for each nested struct. For a list it leads to the
 * list itself, and `collect` appends the index of the element.
 */
type Place = { path: number[]; order: number; write: WriteValue; list: 'fixed' | 'growing' | undefined };
type Change = { path: number[]; order: number; write: WriteValue; value: unknown };

/**
 * Packs a path of up to three levels into one sortable number, 16 bits a level, which a double
 * holds exactly. Adding 1 to each index puts a parent before its children: [2] gives 3 * 65536 **
 * 2, and [2, 0] gives 65536 more.
 */
const orderOf = (path: readonly number[]) =>
  path.reduce((order, index) => order * 65536 + index + 1, 0) * 65536 ** (3 - path.length);

/** Writes the fields of one class's entities. */
export class ClassWriter {
  readonly name: ClassName;
  /**
   * Filled on first use, so that each name is searched and its type parsed once.
   */
  private readonly places = new Map<string, Place>();
  /** Structs that a new entity announces. */
  private readonly structs: Change[];

  constructor(name: ClassName) {
    this.name = name;
    this.structs = serializers[name]!.flatMap((spec, index) =>
      spec.of ? [{ path: [index], order: orderOf([index]), write: writeBool, value: true }] : [],
    );
  }

  /** `before` holds the values that the reader knows already; without it the entity is new. */
  write(bits: BitWriter, values: Values, before: Values | undefined) {
    // A copy, because `collect` pushes to it and `structs` must serve the next new entity too.
    const changes = before ? [] : [...this.structs];
    for (const name in values) this.collect(changes, this.place(name), values[name]!, before?.[name]);
    changes.sort((a, b) => a.order - b.order);
    // Stands just before the first field, so that a step to [0] goes forward like the others.
    let path: readonly number[] = [-1];
    for (const change of changes) {
      writePathStep(bits, path, change.path);
      path = change.path;
    }
    finishPaths(bits);
    // Values carry no path of their own; only their order ties them to the paths above.
    for (const { write, value } of changes) write(bits, value as never);
  }

  private collect(changes: Change[], { path, order, write, list }: Place, value: Value, before: Value | undefined) {
    // A plain field is written even if it equals `before`; only lists are compared, element by
    // element.
    if (!list) {
      changes.push({ path, order, write, value });
      return;
    }
    const elements = value as readonly unknown[];
    const known = (before ?? []) as readonly unknown[];
    // The length goes out under the path of the list, also for a new empty one. From [5, 7] to [5,
    // 7, 9] this sends length 3 and then only element 2; a list that only loses its tail sends
    // just the length.
    if (list === 'growing' && (elements.length !== known.length || !before)) {
      changes.push({ path, order, write: writeUnsigned, value: elements.length });
    }
    // Elements are compared by identity, so a vector inside a list counts as unchanged only if it
    // is the same array as before.
    for (let i = 0; i < elements.length; i++) {
      // New elements of a growing list start as zero.
      if (elements[i] === (known[i] ?? (list === 'growing' ? 0 : undefined))) continue;
      // Sorting keeps what is equal in order: elements stay right behind their list.
      changes.push({ path: [...path, i], order, write, value: elements[i] });
    }
  }

  private place(name: string): Place {
    let place = this.places.get(name);
    if (!place) {
      place = findPlace(this.name, name);
      this.places.set(name, place);
    }
    return place;
  }
}

function findPlace(serializer: string, name: string): Place {
  const fields = serializers[serializer]!;
  // Takes a whole name or the part before a dot. In `CWorld`,
  // `CBodyComponent.m_sceneNode.m_angRotation` matches field 2, and the rest is looked up as one
  // flattened name in the struct, where it is field 6: path [2, 6].
  const index = fields.findIndex((spec) => name === spec.name || name.startsWith(`${spec.name}.`));
  const spec = fields[index];
  if (!spec) throw new Error(`${serializer} has no field ${name}`);
  if (name !== spec.name) {
    const inner = findPlace(spec.of!, name.slice(spec.name.length + 1));
    const path = [index, ...inner.path];
    return { ...inner, path, order: orderOf(path) };
  }
  // `CNetworkUtlVectorBase< uint8 >` is a growing list of `uint8`, and `uint16[32]` a fixed list
  // of `uint16`. `char[128]` is kept out because it is written as one text.
  const [, growing, fixed] = /^CNetworkUtlVectorBase< (.*) >$|^(?!char)(\w+)\[\d+\]$/.exec(spec.type) ?? [];
  const write = valueWriter(growing ?? fixed ?? spec.type, spec);
  return { path: [index], order: orderOf([index]), write, list: growing ? 'growing' : fixed ? 'fixed' : undefined };
}

const writeBool = (bits: BitWriter, value: boolean | number) => bits.bool(value === true || value === 1);
const writeUnsigned = (bits: BitWriter, value: number) => bits.varint(value);
const writeFloats = (bits: BitWriter, values: readonly number[]) => {
  for (const value of values) bits.float(value);
};

function valueWriter(type: string, spec: FieldSpec): WriteValue {
  // Shifts by one so that -1 becomes 0 and fits an unsigned varint.
  if (spec.codec === 'minusone') return (bits, value: number) => bits.varint(value + 1);
  // Has to come before the look at the type: `m_flSimulationTime` is a `float32` by type but goes
  // out as an unsigned whole number.
  if (spec.codec) return writeUnsigned;
  // Cuts off a size or type argument: `char[128]` becomes `char`, and a `CHandle< ... >` becomes
  // `CHandle`, which falls to the unsigned default.
  switch (type.replace(/[[<].*/, '').trim()) {
    case 'bool':
      return writeBool;
    case 'char':
      return (bits, value: string) => bits.text(value);
    case 'int32':
      return (bits, value: number) => bits.signedVarint(value);
    case 'float32':
    case 'GameTime_t':
    case 'CNetworkedQuantizedFloat':
      return (bits, value: number) => bits.float(value);
    case 'Vector':
      return writeFloats;
    case 'QAngle':
      return anglesWriter(spec);
    case 'uint64':
      return spec.encoder === 'fixed64' ? (bits, value: bigint) => bits.fixed64(value) : writeUnsigned;
    default:
      return writeUnsigned;
  }
}

function anglesWriter({ encoder, bits: size }: FieldSpec): WriteValue {
  if (size === 32) return writeFloats;
  const writeAngle =
    encoder === 'qangle_precise'
      ? (bits: BitWriter, angle: number) => {
          const turns = (angle + 180) / 360;
          // Maps a full turn to 20 bits: -180 gives 0 and 0 gives 524288. The last remainder is
          // for angles just short of a full turn, which can round up to 2 ** 20 and would need a
          // 21st bit.
          bits.bits(20, Math.round((turns - Math.floor(turns)) * 2 ** 20) % 2 ** 20);
        }
      : (bits: BitWriter, angle: number) => bits.coordinate(angle);
  return (bits, angles: readonly number[]) => {
    // All the flags come before the first angle; an angle of zero costs only its flag.
    for (const angle of angles) bits.bool(angle !== 0);
    for (const angle of angles) if (angle !== 0) writeAngle(bits, angle);
  };
}

/** The description of all classes that every recording begins with. */
export function describeClasses(): Buffer {
  const symbols: string[] = [];
  const fields: Buffer[] = [];
  const known = new Map<string, number>();
  const symbol = (text: string | undefined) => {
    if (text === undefined) return undefined;
    // `push` returns the new length, so one less is the index of the text. Repeated texts share
    // one entry.
    if (!known.has(text)) known.set(text, symbols.push(text) - 1);
    return known.get(text);
  };
  // Fills `symbols` and `fields` along the way, so it has to run to its end before the description
  // below reads them.
  const tables = Object.entries(serializers).map(([name, specs]) =>
    message(
      [1, symbol(name)],
      [2, 0],
      ...specs.map((spec): MessageField => {
        // The game keeps the struct that a field was flattened out of apart from its name.
        const dot = spec.name.lastIndexOf('.');
        // `m_skeletonInstance.m_vecOrigin.m_cellX` is described as `m_cellX` with
        // `m_skeletonInstance.m_vecOrigin` beside it.
        const described = message(
          [1, symbol(spec.type)],
          [2, symbol(spec.name.slice(dot + 1))],
          [3, spec.bits ?? 0],
          [7, symbol(spec.of)],
          [8, spec.of ? 0 : undefined],
          [9, symbol(dot < 0 ? '' : spec.name.slice(0, dot))],
          [10, symbol(spec.encoder)],
          [12, symbol(spec.codec)],
        );
        return [3, fields.push(described) - 1];
      }),
    ),
  );
  const description = message(
    ...tables.map((table): MessageField => [1, table]),
    ...symbols.map((text): MessageField => [2, text]),
    ...fields.map((described): MessageField => [3, described]),
  );
  return Buffer.concat([varint(description.length), description]);
}
