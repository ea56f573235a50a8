/*
 * Streams a JSON object to disk through one buffer of 1 MiB. Call `add` and `addTable` in the
 * order the keys should have, then `close` once: only that writes the last brace and the rest of
 * the buffer.
 */
import { closeSync, openSync, writeSync } from 'node:fs';
import { decimalBytes, writeDecimal } from '../../src/shared/decimal-digits.ts';
import type { RowTable } from './match/row-table.ts';

const bufferBytes = 1 << 20;
const comma = 44;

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
      // Rows lie one after another in a flat array, so a column is read in strides: with three
      // columns, the second is at 1, 4, 7.
      for (let row = 0, at = index; row < count; row++, at += columns.length) {
        if (this.used + decimalBytes > bufferBytes) this.flush();
        if (row > 0) this.buffer[this.used++] = comma;
        this.used = writeDecimal(this.buffer, this.used, rows[at]!, column.decimals);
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
    // Flushing first also keeps the order when the text is too big for the buffer and is written
    // directly.
    if (this.used + bytes.length > bufferBytes) this.flush();
    if (bytes.length > bufferBytes) return this.write(bytes);
    this.used += bytes.copy(this.buffer, this.used);
  }

  private flush() {
    this.write(this.buffer.subarray(0, this.used));
    this.used = 0;
  }

  private write(bytes: Buffer) {
    // `writeSync` may take fewer bytes than it is given, so it goes on from where it stopped.
    for (let written = 0; written < bytes.length;) written += writeSync(this.file, bytes, written);
  }
}
