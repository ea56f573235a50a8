import type { Column } from '../../../../shared/records/artifact.ts';
import { lastRowAt } from '../../../../shared/replay/player-series.ts';

/** The tables of an artifact whose rows are columns; `povTicks` is stored another way. */
export const tableNames = ['ticks', 'fightTicks', 'shots'] as const;

/** Both ends count. */
export type TickWindow = { from: number; to: number };

const part = (column: Column, start: number, end: number): Column =>
  'subarray' in column
    ? (column as unknown as Float64Array).subarray(start, end)
    : (column as unknown as number[]).slice(start, end);

/** The rows of a table, which rise by tick, whose tick lies in the window. */
export function sliceTable<Table extends { tick: Column }>(table: Table, { from, to }: TickWindow): Table {
  const start = lastRowAt(table.tick, from - 1) + 1;
  const end = Math.max(start, lastRowAt(table.tick, to) + 1);
  const columns = Object.entries(table as Record<string, Column | undefined>);
  return Object.fromEntries(columns.map(([name, column]) => [name, column && part(column, start, end)])) as Table;
}
