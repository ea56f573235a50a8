/** Rows of whole numbers; a column with decimals holds its values times that power of ten. */
export class RowTable {
  readonly columns: readonly Column[];
  rows: Int32Array;
  count = 0;

  constructor(columns: readonly Column[], capacity = 1024) {
    this.columns = columns;
    this.rows = new Int32Array(capacity * columns.length);
  }

  add(source: Int32Array, at = 0) {
    const { length } = this.columns;
    const end = this.count * length;
    if (end + length > this.rows.length) {
      const larger = new Int32Array(this.rows.length * 2);
      larger.set(this.rows);
      this.rows = larger;
    }
    for (let i = 0; i < length; i++) this.rows[end + i] = source[at + i]!;
    this.count++;
  }
}

export type Column = { name: string; decimals: number };
