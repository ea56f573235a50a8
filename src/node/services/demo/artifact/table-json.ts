/*
 * Reads and writes artifact JSON with its number tables handled apart from the rest. The reader
 * moves one shared position through the bytes: the nested functions expect it at the start of what
 * they read and leave it behind that. Lists of numbers are decoded straight from the bytes or kept
 * as text, and other values go through JSON.parse piece by piece. The writer sends columns to a
 * sink as scaled whole numbers, and falls back to JSON.stringify where that wouldn't be exact.
 */
import type { Column } from '../../../../shared/records/artifact.ts';
import { ColumnText } from './column-text.ts';
import { decimalBytes, type DecimalList, readDecimals, writeDecimal } from '../../../../shared/decimal-digits.ts';

export type Table = Record<string, Column | ColumnText>;

const [openBrace, closeBrace, openBracket, closeBracket] = [123, 125, 91, 93];
const [quote, backslash, colon, comma] = [34, 92, 58, 44];

/**
 * Parses a large JSON object. The tables among its values, objects whose every value is a list of numbers, come
 * as typed arrays, or as text: they are most of it, and this way take a fraction of the time and memory.
 */
export function parseWithTables(
  json: Buffer,
  tableNames: readonly string[],
  isPassedOn: (table: string, column: string) => boolean = () => false,
): Record<string, unknown> {
  let at = 0;
  // Reused from column to column, so whatever is returned from it has to be a copy.
  let scratch: Float64Array = new Float64Array(1 << 16);
  const object: Record<string, unknown> = {};
  readObject((name) => {
    object[name] = tableNames.includes(name) && json[at] === openBrace ? readTable(name) : readValue();
  });
  return object;

  function readTable(tableName: string): Table {
    const table: Table = {};
    readObject((name) => {
      table[name] = json[at] === openBracket && isPassedOn(tableName, name) ? readText() : readNumbers();
    });
    return table;
  }

  function readText(): Column | ColumnText {
    const text = ColumnText.read(json, at + 1);
    if (!text) return readNumbers();
    // The text lacks its brackets, so 2 is added for them: [1,2] has a text of 3 bytes and takes
    // 5.
    at += text.json.length + 2;
    return text;
  }

  function readNumbers(): Column {
    const numbers = json[at] === openBracket ? readDecimals(json, at + 1, scratch) : undefined;
    // Lists that `readDecimals` doesn't take are parsed as ordinary JSON, at the cost of a plain
    // array in between. The position hasn't moved yet, so reading starts over at the bracket.
    if (!numbers) return Float64Array.from(readValue() as number[]);
    scratch = numbers.values;
    at = numbers.end;
    return pack(numbers);
  }

  function readObject(readMember: (name: string) => void) {
    take(openBrace);
    while (next() !== closeBrace) {
      const name = readValue() as string;
      take(colon);
      // Skips blanks, because `readMember` looks at the byte at the position to choose how to
      // read.
      next();
      readMember(name);
      if (next() !== closeBrace) take(comma);
    }
    at++;
  }

  function readValue(): unknown {
    const start = at;
    at = endOfValue(json, start);
    return JSON.parse(json.toString('utf8', start, at));
  }

  function next(): number | undefined {
    // Past the end the byte is undefined, which isn't <= 32, so the loop stops there and `take`
    // then throws.
    while (json[at]! <= 32) at++;
    return json[at];
  }

  function take(byte: number) {
    if (next() !== byte) throw new SyntaxError(`Not a JSON object: byte ${at}`);
    at++;
  }
}

/**
 * Finds where a value ends without checking it; JSON.parse does that afterwards. Blanks behind a
 * bare number are included, which JSON.parse allows.
 */
function endOfValue(json: Buffer, start: number): number {
  let depth = 0;
  for (let at = start; at < json.length; at++) {
    const byte = json[at]!;
    if (byte === quote) {
      // Brackets and commas within a string must not count. The byte after a backslash is skipped,
      // so an escaped quote doesn't end the string.
      for (at++; json[at] !== quote && at < json.length; at++) if (json[at] === backslash) at++;
      if (depth === 0) return at + 1;
    } else if (byte === openBrace || byte === openBracket) depth++;
    else if (byte === closeBrace || byte === closeBracket) {
      // At depth 0 a closing bracket belongs to the surrounding object, as after the 1 in {"a":1},
      // and is left for the caller.
      if (depth === 0) return at;
      if (--depth === 0) return at + 1;
    } else if (depth === 0 && byte === comma) return at;
  }
  return json.length;
}

const wholeTypes = [Int8Array, Int16Array, Int32Array] as const;

/** Copies the numbers into the smallest array that holds each exactly. */
function pack({ values, count, isWhole, low, high }: DecimalList): Column {
  const fits = ({ BYTES_PER_ELEMENT: bytes }: { BYTES_PER_ELEMENT: number }) => {
    // For one byte the limit is 128, so −128 to 127 fit. A column from −3 to 200 gets an
    // Int16Array.
    const limit = 2 ** (8 * bytes - 1);
    return low >= -limit && high < limit;
  };
  const Whole = isWhole && wholeTypes.find(fits);
  // `slice` copies; a `subarray` would be overwritten when the next column is read into the same
  // memory.
  if (!Whole) return values.slice(0, count);
  const packed = new Whole(count);
  for (let i = 0; i < count; i++) packed[i] = values[i]!;
  return packed;
}

const mostDecimals = 5;

/** Where JSON goes piece by piece. */
export type JsonSink = {
  write(text: string | Uint8Array): void;
  /**
   * `put` starts at `at`, writes at most `mostBytes` and must answer the position after its last
   * byte.
   */
  writeInto(mostBytes: number, put: (bytes: Uint8Array, at: number) => number): void;
};

/** Rows written at a time. */
const stride = 4096;

/** Writes the column as a JSON list. */
export function writeColumn(sink: JsonSink, column: Column | ColumnText) {
  if (column instanceof ColumnText) {
    sink.write('[');
    sink.write(column.json);
    return sink.write(']');
  }
  // Found for the whole column before anything is written, since all rows share one scale.
  const decimals = decimalsOf(column);
  // A typed array would become an object.
  if (decimals === undefined) return sink.write(JSON.stringify(Array.from(column)));
  const scale = 10 ** decimals;
  sink.write('[');
  for (let start = 0; start < column.length; start += stride) {
    const end = Math.min(start + stride, column.length);
    sink.writeInto(stride * decimalBytes, (bytes, at) => {
      for (let row = start; row < end; row++) {
        // Checked against the column's first row, not the stride's, so the comma between two
        // strides isn't lost.
        if (row > 0) bytes[at++] = comma;
        // Rounding removes what multiplying adds: 1.15 * 100 gives 114.99999999999999 and is
        // written from 115.
        at = writeDecimal(bytes, at, Math.round(column[row]! * scale), decimals);
      }
      return at;
    });
  }
  sink.write(']');
}

/** How many decimals tell every value exactly, as long as it's a few. */
function decimalsOf(column: Column): number | undefined {
  let decimals = 0;
  let scale = 1;
  for (let row = 0; row < column.length; row++) {
    const value = column[row]!;
    // For 0.07, scales 1 and 10 give 0 and 0.1, and 100 gives 0.07 back, so two decimals are
    // needed. The count carries over to the next rows and can just grow. NaN equals nothing, so it
    // runs into the limit and the column goes to JSON.stringify.
    while (Math.round(value * scale) / scale !== value) {
      if (decimals === mostDecimals) return undefined;
      decimals++;
      scale *= 10;
    }
    // Larger numbers are left to JSON.stringify too: a single 2 ** 40 sends the whole column
    // there.
    if (Math.abs(value * scale) >= 2 ** 31) return undefined;
  }
  return decimals;
}
