/*
 * Checks that columns survive writing and reading, that columns kept as text are cut to the right
 * rows, and that foreign or broken JSON is read or refused as expected. The helpers stand in for a
 * real sink with one shared buffer and turn typed arrays into plain lists for comparison.
 */
import { expect, test } from 'vitest';
import type { Column } from '../../../../shared/records/artifact.ts';
import type { ColumnText } from './column-text.ts';
import { sliceTable } from './slice-table.ts';
import { parseWithTables, writeColumn } from './table-json.ts';

const parse = (json: string) => parseWithTables(Buffer.from(json), ['ticks', 'shots']);
const bytes = Buffer.alloc(1 << 20);
/**
 * `copy` answers how many bytes it copied and `put` where it ended, hence the sum in one and the
 * plain assignment in the other. Starting `used` at 0 lets each call overwrite the last one's
 * bytes.
 */
function columnToJson(column: Column | ColumnText) {
  let used = 0;
  writeColumn(
    {
      write: (text) => (used += Buffer.from(text as string).copy(bytes, used)),
      writeInto: (_most, put) => (used = put(bytes, used)),
    },
    column,
  );
  return bytes.toString('utf8', 0, used);
}
const plain = (table: unknown) =>
  Object.fromEntries(
    Object.entries(table as Record<string, Column>).map(([name, column]) => [name, Array.from(column)]),
  );

test.each([
  { name: 'whole numbers of every size', column: [0, -128, 127, 32_767, -32_769, 2 ** 31 - 1, 2 ** 40] },
  { name: 'decimals', column: [0.1, -0.05, 1234.5, 179.99, -179.99, 0.00001, 0.07] },
  { name: 'more decimals than are kept apart', column: [0.123456789, 1e-9, 1e21] },
  { name: 'many numbers', column: Array.from({ length: 10_000 }, (_, i) => (i % 7) / 10) },
  { name: 'nothing', column: [] },
])('a column of $name comes back exactly', ({ column }) => {
  for (const source of [column, Float64Array.from(column)]) {
    const json = columnToJson(source);
    expect(JSON.parse(json)).toEqual(column);
    // The column is read twice in one table, so the second reading would spoil the first if they
    // shared memory.
    expect(plain(parse(`{"ticks":{"x":${json},"y":${json}}}`).ticks)).toEqual({ x: column, y: column });
  }
});

test.each([
  { from: 0, to: 9, x: '[0.5,-1,22,3]' },
  { from: 2, to: 3, x: '[-1,22]' },
  { from: 3, to: 9, x: '[22,3]' },
  { from: 5, to: 9, x: '[]' },
])('a column that is only passed on is cut to its rows from $from to $to', ({ from, to, x }) => {
  const json = '{"ticks":{"tick":[1,2,3,4],"x":[0.5,-1,22,3],"y":[1,null,2,3]}}';
  // `tick` must be parsed, because cutting looks up its rows by value.
  const isPassedOn = (_table: string, column: string) => column !== 'tick';
  const { ticks } = parseWithTables(Buffer.from(json), ['ticks'], isPassedOn);
  const { x: cut, y } = sliceTable(ticks as { tick: Column; x: ColumnText; y: Column }, { from, to });
  expect(columnToJson(cut)).toBe(x);
  // `y` holds a null, so it can't stay text and is cut as a typed array. Both ways must give the
  // same number of rows.
  expect(cut.length).toBe(y.length);
});

test('reads what any other program may have written', () => {
  const json = `
    { "players": [{ "name": "Zoë \\"}]\\\\", "id": null }],
      "ticks": { "tick": [1, 2], "x": [1e3,-2.5], "y" : [3,null] },
      "version": 24, "shots": null, "text": "[1,2" }`;
  const { ticks, ...rest } = parse(json);
  const { ticks: _ticks, ...expected } = JSON.parse(json) as Record<string, unknown>;
  expect(rest).toEqual(expected);
  // A null within a column becomes 0, as typed arrays can't hold it.
  expect(plain(ticks)).toEqual({ tick: [1, 2], x: [1000, -2.5], y: [3, 0] });
  expect(parse('{}')).toEqual({});
});

// The last case fails late: the value is taken to run from 1 through "b", and JSON.parse then
// refuses that piece.
test.each(['', '[1]', '{"ticks":{"x":[1,2', '{"a":1', '{"a" 1}', '{"a":1 "b":2}'])('%j is refused', (json) => {
  expect(() => parse(json)).toThrow(SyntaxError);
});
