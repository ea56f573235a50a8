/*
 * Keeps the game's string tables as rows of key and value, and reports every row it stores through
 * onRow. Creating and updating read rows from a bit stream that leaves out what has not changed,
 * while a full packet brings whole rows; all of them end in setRow. Updates name a table by its
 * number, which is its place in the order of creation, so the list is only ever added to. One
 * BitReader serves all bit streams, so one message's rows are read to the end before the next.
 */
import { BitReader } from './bit-reader.ts';
import { readMessage } from './protobuf.ts';
import { unpackSnappy } from './snappy.ts';

type Table = {
  name: string;
  /**
   * The size of every value in the table, or undefined when each row states its own.
   */
  fixedBits: number | undefined;
  mayPackRows: boolean;
  varintSizes: boolean;
  /**
   * Keys and values share their index, the row number.
   */
  keys: string[];
  values: Uint8Array[];
};

const nothing: Uint8Array = new Uint8Array();
const keysRemembered = 32;

/** The tables that the game fills while it runs; only the entities' baselines are of use here. */
export class StringTables {
  private readonly tables: Table[] = [];
  private readonly bits = new BitReader();
  private readonly onRow: (table: string, key: string, value: Uint8Array) => void;

  constructor(onRow: (table: string, key: string, value: Uint8Array) => void) {
    this.onRow = onRow;
  }

  value(table: string, row: number): Uint8Array | undefined {
    return this.tables.find(({ name }) => name === table)?.values[row];
  }

  create(message: Uint8Array) {
    const table: Table = {
      name: '',
      fixedBits: undefined,
      mayPackRows: false,
      varintSizes: false,
      keys: [],
      values: [],
    };
    let count = 0;
    let fixed = false;
    let fixedBits = 0;
    let packed = false;
    let rows = nothing;
    readMessage(message, (field, reader) => {
      if (field === 1) table.name = reader.text();
      else if (field === 2) count = reader.varint();
      else if (field === 3) fixed = reader.bool();
      else if (field === 5) fixedBits = reader.varint();
      else if (field === 6) table.mayPackRows = (reader.varint() & 1) !== 0;
      else if (field === 7) rows = reader.block();
      else if (field === 9) packed = reader.bool();
      else if (field === 10) table.varintSizes = reader.bool();
    });
    // The flag and the size are separate fields, so they are combined only after the whole message
    // is read.
    if (fixed) table.fixedBits = fixedBits;
    // Added before its rows are read: if they turn out damaged, the table still has its number and
    // later tables keep theirs.
    this.tables.push(table);
    if (rows.length > 0) this.readRows(table, packed ? unpackSnappy(rows) : rows, count);
  }

  update(message: Uint8Array) {
    let id = 0;
    let count = 0;
    let rows = nothing;
    readMessage(message, (field, reader) => {
      if (field === 1) id = reader.varint();
      else if (field === 2) count = reader.varint();
      else if (field === 3) rows = reader.block();
    });
    const table = this.tables[id];
    if (!table) throw new Error(`string table ${id} is unknown`);
    this.readRows(table, rows, count);
  }

  /** Full packets repeat every table, row by row. */
  replaceAll(message: Uint8Array) {
    readMessage(message, (field, reader) => {
      if (field !== 1) return;
      let name = '';
      const rows: { key: string; value: Uint8Array }[] = [];
      readMessage(reader.block(), (tableField, tableReader) => {
        if (tableField === 1) name = tableReader.text();
        else if (tableField === 2) rows.push(readRow(tableReader.block()));
      });
      // Full packets name their tables instead of numbering them; a name not created before is
      // passed over.
      const table = this.tables.find((known) => known.name === name);
      if (table) rows.forEach(({ key, value }, index) => this.setRow(table, index, key, value));
    });
  }

  private readRows(table: Table, data: Uint8Array, count: number) {
    const bits = this.bits.load(data);
    const recentKeys: string[] = [];
    // One before the first row, so that a first step of 1 lands on row 0.
    let index = -1;
    for (let i = 0; i < count; i++) {
      // A set bit means the very next row. Otherwise a number follows, less 2, because a step of 1
      // has its own form: from row 4, a 0 leads to row 6.
      index += bits.bool() ? 1 : bits.varint() + 2;
      let key = table.keys[index] ?? '';
      if (bits.bool()) {
        // A key may borrow its beginning from one of the last 32. Five bits pick the key, five
        // more say how many characters to take, and the rest follows as text. In the row with i =
        // 40 the window starts at 8, so a 3 picks entry 11. The three reads must stay in this
        // order.
        key = bits.bool()
          ? (recentKeys[Math.max(0, i - keysRemembered) + bits.bits(5)] ?? '').slice(0, bits.bits(5)) + bits.text()
          : bits.text();
      }
      // Unchanged keys are remembered too, since the window counts every row of the message.
      recentKeys.push(key);
      // Without a new value the row keeps its old one.
      const value = bits.bool() ? this.readValue(table, bits) : (table.values[index] ?? nothing);
      // Comes before setRow, so that a row failing the check is neither stored nor reported.
      bits.checkEnd();
      this.setRow(table, index, key, value);
    }
  }

  private readValue(table: Table, bits: BitReader): Uint8Array {
    // Values of fixed size carry neither a packed bit nor a size, so nothing else may be read
    // before them.
    if (table.fixedBits !== undefined) return bits.bytesOf(table.fixedBits);
    // The bit is there only if the table may pack rows; reading it regardless would shift
    // everything after it.
    const packed = table.mayPackRows && bits.bool();
    const size = table.varintSizes ? bits.bitVarint() : bits.bits(17);
    const value = bits.bytesOf(size * 8);
    return packed ? unpackSnappy(value) : value;
  }

  private setRow(table: Table, index: number, key: string, value: Uint8Array) {
    table.keys[index] = key;
    table.values[index] = value;
    this.onRow(table.name, key, value);
  }
}

function readRow(message: Uint8Array): { key: string; value: Uint8Array } {
  let key = '';
  let value = nothing;
  readMessage(message, (field, reader) => {
    if (field === 1) key = reader.text();
    // The command's memory is used again; this has to last.
    else if (field === 2) value = reader.block().slice();
  });
  return { key, value };
}
