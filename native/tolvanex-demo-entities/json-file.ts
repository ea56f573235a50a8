import { closeSync, openSync, writeSync } from 'node:fs';
import type { RowTable } from './match/row-table.ts';

const bufferBytes = 1 << 20;
/** The longest number with its comma. */
const numberBytes = 16;
const comma = 44;
const minus = 45;
const point = 46;
const zero = 48;

/** Writes one large JSON object, its tables straight from their numbers: they are most of it. */
export class JsonFile {
  private readonly file: number;
  private readonly buffer = Buffer.allocUnsafe(bufferBytes);
  private used = 0;
  private isFirst = true;

  constructor(path: string) {
    this.file = openSync(path, 'w');
  }

  add(name: string, value: unknown) {
    this.key(name);
    this.text(JSON.stringify(value));
  }

  addTable(name: string, { columns, rows, count }: RowTable) {
    this.key(name);
    columns.forEach((column, index) => {
      this.text(`${index === 0 ? '{' : ','}${JSON.stringify(column.name)}:[`);
      for (let row = 0, at = index; row < count; row++, at += columns.length) {
        if (this.used + numberBytes > bufferBytes) this.flush();
        if (row > 0) this.buffer[this.used++] = comma;
        this.used = writeNumber(this.buffer, this.used, rows[at]!, column.decimals);
      }
      this.text(']');
    });
    this.text('}');
  }

  close() {
    this.text('}');
    this.flush();
    closeSync(this.file);
  }

  private key(name: string) {
    this.text(`${this.isFirst ? '{' : ','}${JSON.stringify(name)}:`);
    this.isFirst = false;
  }

  private text(text: string) {
    const bytes = Buffer.from(text);
    if (this.used + bytes.length > bufferBytes) this.flush();
    if (bytes.length > bufferBytes) return this.write(bytes);
    this.used += bytes.copy(this.buffer, this.used);
  }

  private flush() {
    this.write(this.buffer.subarray(0, this.used));
    this.used = 0;
  }

  private write(bytes: Buffer) {
    for (let written = 0; written < bytes.length;) written += writeSync(this.file, bytes, written);
  }
}

/** `value` stands for itself divided by that power of ten; zeros at its end are left out. */
function writeNumber(out: Buffer, at: number, value: number, decimals: number): number {
  if (value < 0) {
    out[at++] = minus;
    value = -value;
  }
  while (decimals > 0 && value % 10 === 0) {
    value /= 10;
    decimals--;
  }
  let digits = decimals + 1;
  for (let limit = 10 ** digits; value >= limit; limit *= 10) digits++;
  const end = at + digits + (decimals > 0 ? 1 : 0);
  for (let place = end - 1; place >= at; place--) {
    if (decimals > 0 && place === end - 1 - decimals) {
      out[place] = point;
      continue;
    }
    out[place] = zero + (value % 10);
    value = (value / 10) | 0;
  }
  return end;
}
