import type { BitWriter } from './bit-writer.ts';
import { serializers, type ClassName, type FieldSpec } from './game-classes.ts';
import { message, varint, type MessageField } from './protobuf.ts';
import { finishPaths, writePathStep } from './path-writer.ts';

export type Value = number | bigint | boolean | string | readonly number[] | readonly (readonly number[])[];
/** Values by field name, as recordings name them; a list is given whole. */
export type Values = Record<string, Value>;

type Place = { path: number[]; order: number; spec: FieldSpec; elementType: string | undefined };
type Change = { path: number[]; order: number; type: string; spec: FieldSpec; value: unknown };

const orderOf = (path: readonly number[]) =>
  path.reduce((order, index) => order * 65536 + index + 1, 0) * 65536 ** (3 - path.length);

/** Writes the fields of one class's entities. */
export class ClassWriter {
  readonly name: ClassName;
  private readonly places = new Map<string, Place>();
  /** Structs that a new entity announces. */
  private readonly structs: Change[];

  constructor(name: ClassName) {
    this.name = name;
    this.structs = serializers[name]!.flatMap((spec, index) =>
      spec.of ? [{ path: [index], order: orderOf([index]), type: 'bool', spec, value: true }] : [],
    );
  }

  /** `before` holds the values that the reader knows already; without it the entity is new. */
  write(bits: BitWriter, values: Values, before: Values | undefined) {
    const changes = before ? [] : [...this.structs];
    for (const name in values) this.collect(changes, this.place(name), values[name]!, before?.[name]);
    changes.sort((a, b) => a.order - b.order);
    let path: readonly number[] = [-1];
    for (const change of changes) {
      writePathStep(bits, path, change.path);
      path = change.path;
    }
    finishPaths(bits);
    for (const { type, spec, value } of changes) writeValue(bits, type, spec, value);
  }

  private collect(
    changes: Change[],
    { path, order, spec, elementType }: Place,
    value: Value,
    before: Value | undefined,
  ) {
    if (elementType === undefined) {
      changes.push({ path, order, type: spec.type, spec, value });
      return;
    }
    const list = value as readonly unknown[];
    const known = (before ?? []) as readonly unknown[];
    if (spec.type.startsWith('CNetworkUtlVector') && (list.length !== known.length || !before)) {
      changes.push({ path, order, type: 'uint32', spec, value: list.length });
    }
    list.forEach((element, index) => {
      if (element === known[index]) return;
      const elementPath = [...path, index];
      changes.push({ path: elementPath, order: orderOf(elementPath), type: elementType, spec, value: element });
    });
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
  const index = fields.findIndex((spec) => name === spec.name || name.startsWith(`${spec.name}.`));
  const spec = fields[index];
  if (!spec) throw new Error(`${serializer} has no field ${name}`);
  if (name !== spec.name) {
    const inner = findPlace(spec.of!, name.slice(spec.name.length + 1));
    const path = [index, ...inner.path];
    return { ...inner, path, order: orderOf(path) };
  }
  const [, vectorOf, arrayOf] = /^CNetworkUtlVectorBase< (.*) >$|^(?!char)(\w+)\[\d+\]$/.exec(spec.type) ?? [];
  return { path: [index], order: orderOf([index]), spec, elementType: vectorOf ?? arrayOf };
}

function writeValue(bits: BitWriter, type: string, spec: FieldSpec, value: unknown) {
  const { encoder, codec } = spec;
  const number = Number(value);
  if (codec === 'minusone') return bits.varint(number + 1);
  if (codec) return bits.varint(number);
  switch (type.replace(/[[<].*/, '').trim()) {
    case 'bool':
      return bits.bool(value === true || value === 1);
    case 'char':
      return bits.text(String(value));
    case 'int32':
      return bits.signedVarint(number);
    case 'float32':
    case 'GameTime_t':
    case 'CNetworkedQuantizedFloat':
      return bits.float(number);
    case 'Vector':
      for (const part of value as readonly number[]) bits.float(part);
      return;
    case 'QAngle':
      return writeAngles(bits, spec, value as readonly number[]);
    case 'uint64':
      return encoder === 'fixed64' ? bits.fixed64(BigInt(value as bigint)) : bits.varint(number);
    default:
      return bits.varint(number);
  }
}

function writeAngles(bits: BitWriter, { encoder, bits: size }: FieldSpec, angles: readonly number[]) {
  if (size === 32) {
    for (const angle of angles) bits.float(angle);
    return;
  }
  for (const angle of angles) bits.bool(angle !== 0);
  for (const angle of angles.filter((sent) => sent !== 0)) {
    if (encoder !== 'qangle_precise') bits.coordinate(angle);
    else {
      const turns = (angle + 180) / 360;
      bits.bits(20, Math.round((turns - Math.floor(turns)) * 2 ** 20) % 2 ** 20);
    }
  }
}

/** The description of all classes that every recording begins with. */
export function describeClasses(): Buffer {
  const symbols: string[] = [];
  const fields: Buffer[] = [];
  const known = new Map<string, number>();
  const symbol = (text: string | undefined) => {
    if (text === undefined) return undefined;
    if (!known.has(text)) known.set(text, symbols.push(text) - 1);
    return known.get(text);
  };
  const tables = Object.entries(serializers).map(([name, specs]) =>
    message(
      [1, symbol(name)],
      [2, 0],
      ...specs.map((spec): MessageField => {
        // The game keeps the struct that a field was flattened out of apart from its name.
        const dot = spec.name.lastIndexOf('.');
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
