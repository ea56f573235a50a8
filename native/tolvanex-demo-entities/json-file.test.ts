/*
 * Writes tables and a long text with `JsonFile` and checks that `JSON.parse` returns the same
 * values.
 */
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { JsonFile } from './json-file.ts';
import { RowTable } from './match/row-table.ts';

test('tables come back as they were, in any number of rows', () => {
  // Zero, both signs, trailing zeros and values near the 32-bit limits are the cases where placing
  // a decimal point can go wrong.
  const values = [0, 5, -5, 10, -10, 105, -1995, 1000, 2 ** 31 - 1, -(2 ** 31) + 1];
  const table = new RowTable([
    { name: 'whole', decimals: 0 },
    { name: 'tenths', decimals: 1 },
    { name: 'thousandths', decimals: 3 },
  ]);
  const rows = 40_000;
  for (let i = 0; i < rows; i++) {
    const value = values[i % values.length]!;
    table.add(Int32Array.of(value, value, value));
  }

  const folder = mkdtempSync(join(tmpdir(), 'tolvanex-json-'));
  const path = join(folder, 'x.json');
  const file = new JsonFile(path);
  // Each `ä` takes two bytes, so 1,400,000 bytes exceed the buffer although the 700,000 characters
  // would not.
  file.add('text', 'ä'.repeat(700_000));
  file.addTable('table', table);
  file.addTable('empty', new RowTable([{ name: 'tick', decimals: 0 }]));
  file.close();
  const read = JSON.parse(readFileSync(path, 'utf8'));
  rmSync(folder, { recursive: true });

  // Rows hold scaled integers: 105 with one decimal reads back as 10.5.
  const column = (scale: number) => Array.from({ length: rows }, (_, i) => values[i % values.length]! / scale);
  expect(read.text).toHaveLength(700_000);
  expect(read.table).toEqual({ whole: column(1), tenths: column(10), thousandths: column(1000) });
  expect(read.empty).toEqual({ tick: [] });
});
