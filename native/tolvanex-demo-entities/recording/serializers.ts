/*
 * Turns the recording's description of its classes into lists of fields. Serializers point to
 * fields by index, and both point to names by index into a list of symbols. So readSerializers
 * first collects all the raw blocks and only then resolves them: fields with the symbols,
 * serializers with the fields. Serializers that list the same index share one FieldInfo object, so
 * a change to it would show in all of them.
 */
import { FieldReader, readMessage } from './protobuf.ts';

/** One field as the recording describes it. */
export type FieldInfo = {
  type: string;
  /** With the struct it was flattened out of: without that, two fields would share one name. */
  name: string;
  bitCount: number;
  /**
   * Undefined when the recording gives no bound, which is not the same as a bound of 0.
   */
  low?: number;
  high?: number;
  flags: number;
  encoder?: string;
  /** Names the serializer of a nested struct. */
  serializer?: string;
  /** Serializers a polymorphic field can switch between. */
  choices: string[];
  codec?: string;
};

/** Reads the description of all classes: the fields of each serializer, by `name#version`. */
export function readSerializers(data: Uint8Array): Map<string, FieldInfo[]> {
  const symbols: string[] = [];
  const fieldBlocks: Uint8Array[] = [];
  const serializerBlocks: Uint8Array[] = [];
  readMessage(data, (field, reader) => {
    if (field === 1) serializerBlocks.push(reader.block());
    else if (field === 2) symbols.push(reader.text());
    else if (field === 3) fieldBlocks.push(reader.block());
  });

  // Keeps the order of the blocks, since a field's position is the index that serializers use.
  const fields = fieldBlocks.map((block) => readField(block, symbols));
  const serializers = new Map<string, FieldInfo[]>();
  for (const block of serializerBlocks) {
    let name = '';
    let version = 0;
    const indexes: number[] = [];
    readMessage(block, (field, reader, wireType) => {
      if (field === 1) name = symbols[reader.varint()]!;
      else if (field === 2) version = reader.varint();
      else if (field === 3 && wireType === 0) indexes.push(reader.varint());
      else if (field === 3) {
        // Protobuf allows repeated numbers either one to a tag or packed into one block; this is
        // the packed form.
        const packed = new FieldReader(reader.block());
        while (packed.pos < packed.bytes.length) indexes.push(packed.varint());
      }
    });
    const list = indexes.map((index) => fields[index]!);
    // Nested serializers and choices are named in the same form, so those names can be looked up
    // here.
    serializers.set(`${name}#${version}`, list);
    // Classes name no version; the last one holds.
    serializers.set(name, list);
  }
  return serializers;
}

function readField(block: Uint8Array, symbols: readonly string[]): FieldInfo {
  const info: FieldInfo = { type: '', name: '', bitCount: 0, flags: 0, choices: [] };
  let version = 0;
  let outerStruct = '';
  readMessage(block, (field, reader) => {
    // A function, because looking up a symbol consumes a number from the reader. Only a branch
    // whose field holds a symbol may call it.
    const symbol = () => symbols[reader.varint()]!;
    if (field === 1) info.type = symbol();
    else if (field === 2) info.name = symbol();
    else if (field === 3) info.bitCount = reader.int();
    else if (field === 4) info.low = reader.float();
    else if (field === 5) info.high = reader.float();
    else if (field === 6) info.flags = reader.varint();
    else if (field === 7) info.serializer = symbol();
    else if (field === 8) version = reader.varint();
    else if (field === 9) outerStruct = symbol();
    else if (field === 10) info.encoder = symbol();
    else if (field === 11) info.choices.push(readChoice(reader.block(), symbols));
    else if (field === 12) info.codec = symbol();
  });
  // Joined only after the whole block is read, as the struct's name comes in a later field:
  // `m_body` and `m_angle` give `m_body.m_angle`. The version below waits for the same reason.
  if (outerStruct) info.name = `${outerStruct}.${info.name}`;
  if (info.serializer) info.serializer += `#${version}`;
  return info;
}

/**
 * Gives the `name#version` key of one choice; the version stays 0 if the block has none.
 */
function readChoice(block: Uint8Array, symbols: readonly string[]): string {
  let name = '';
  let version = 0;
  readMessage(block, (field, reader) => {
    if (field === 1) name = symbols[reader.varint()]!;
    else if (field === 2) version = reader.varint();
  });
  return `${name}#${version}`;
}
