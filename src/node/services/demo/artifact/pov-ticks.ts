/*
 * Turns a recorded view into compact lists of whole numbers and back. Ticks become runs of
 * consecutive numbers, and each column becomes scaled, rounded differences from row to row.
 * Decoding adds the differences up again, so values come back rounded to their column's scale.
 * Both directions refuse columns whose length differs from the tick count. Slices are cut from a
 * decoded view that is kept for as long as its encoded object lives.
 */
import type { EncodedPovTicks, PovColumnName, PovTicks } from '../../../../shared/records/artifact.ts';
import { sliceTable, type TickWindow } from './slice-table.ts';

/** The columns of a recorded view, each with what its values are multiplied by before they are stored. */
const povColumnScales: Readonly<Record<PovColumnName, number>> = {
  x: 10,
  y: 10,
  z: 10,
  yaw: 100,
  pitch: 100,
  health: 1,
  alive: 1,
  armor: 1,
  money: 1,
  weaponIdx: 1,
  defuser: 1,
  helmet: 1,
  loadoutIdx: 1,
  scoped: 1,
  duck: 1,
  score: 1,
  mvps: 1,
  equipValue: 1,
  punchPitch: 100,
  punchYaw: 100,
  viewPunchPitch: 100,
  viewPunchYaw: 100,
  flinchPitch: 100,
  flinchYaw: 100,
};
export const povColumnNames = Object.keys(povColumnScales) as PovColumnName[];

/**
 * In stored units: 180 degrees times 100 is 18000, so a full turn is 36000.
 */
const halfTurn = 180 * povColumnScales.yaw;
/** Half a turn either way: a view that passes from 179.99 to −179.99 has moved by 0.02. */
const wrapYaw = (scaled: number) => scaled - 2 * halfTurn * Math.round(scaled / (2 * halfTurn));

/**
 * Adds up the second number of each pair: runs of [100, 3, 200, 2] hold 5 rows.
 */
export const rowCountOf = ({ runs }: Pick<EncodedPovTicks, 'runs'>) =>
  runs.reduce((sum, value, i) => (i % 2 ? sum + value : sum), 0);

export function encodePovTicks(povTicks: PovTicks): EncodedPovTicks {
  const { playerIdx, tick } = povTicks;
  const runs: number[] = [];
  for (let row = 0; row < tick.length; row++) {
    const at = tick[row]!;
    if (!Number.isInteger(at)) throw new Error(`povTicks tick ${at} is not an integer`);
    const before = tick[row - 1];
    if (before !== undefined && at <= before) {
      throw new Error(`povTicks ticks must ascend strictly (${before} then ${at})`);
    }
    // Ticks 100, 101, 102, 200 become [100, 3, 200, 1]. On the first row `before` is undefined,
    // which equals no number, so a run is opened before one is lengthened.
    if (before === at - 1) runs[runs.length - 1]!++;
    else runs.push(at, 1);
  }
  const encoded: EncodedPovTicks = { format: 1, playerIdx, runs };
  for (const name of povColumnNames) {
    // A missing column counts as empty and fails the row check, unless there are no ticks at all.
    const column = povTicks[name] ?? [];
    checkRows(name, column.length, tick.length);
    encoded[name] = encodeColumn(name, column);
  }
  return encoded;
}

/**
 * Differences are taken between rounded values, so rounding errors don't add up along the column.
 * For x, 1.04 and 1.26 scale to 10 and 13 and are stored as 10 and 3.
 */
function encodeColumn(name: PovColumnName, column: ArrayLike<number>): number[] {
  const scale = povColumnScales[name];
  const deltas = Array.from<number>({ length: column.length });
  let last = 0;
  for (let row = 0; row < column.length; row++) {
    const value = column[row]!;
    if (!Number.isFinite(value)) throw new Error(`povTicks ${name}[${row}] is not finite`);
    const scaled = Math.round(value * scale);
    // From 179.99 to −179.99 the plain difference is −35998; a full turn added makes it 2.
    const delta = name === 'yaw' ? wrapYaw(scaled - last) : scaled - last;
    // Adding 0 turns a negative zero into a plain one.
    deltas[row] = delta + 0;
    last = scaled;
  }
  return deltas;
}

export function decodePovTicks(encoded: EncodedPovTicks): PovTicks {
  const { format, playerIdx, runs } = encoded;
  if (format !== 1) throw new Error(`povTicks format ${String(format)} is not supported`);
  if (runs.length % 2 !== 0) throw new Error('povTicks runs must come in [start, count] pairs');
  const tick = new Int32Array(rowCountOf(encoded));
  let row = 0;
  for (let i = 0; i < runs.length; i += 2) {
    for (let step = 0; step < runs[i + 1]!; step++) tick[row++] = runs[i]! + step;
  }
  const decoded: PovTicks = { playerIdx, tick };
  for (const name of povColumnNames) {
    const deltas = encoded[name] ?? [];
    checkRows(name, deltas.length, tick.length);
    decoded[name] = decodeColumn(name, deltas);
  }
  return decoded;
}

/**
 * Keeps the running sum in whole scaled units and divides just for the output, so no fraction
 * builds up. Columns with scale 1 fit an Int32Array, as their sums are whole.
 */
function decodeColumn(name: PovColumnName, deltas: readonly number[]): Float64Array | Int32Array {
  const scale = povColumnScales[name];
  const values = scale === 1 ? new Int32Array(deltas.length) : new Float64Array(deltas.length);
  let sum = 0;
  for (let row = 0; row < deltas.length; row++) {
    sum += deltas[row]!;
    // Brings the sum back into half a turn: 17999 plus 2 is 18001, which becomes −17999, or
    // −179.99 degrees.
    if (name === 'yaw') sum = wrapYaw(sum);
    values[row] = sum / scale;
  }
  return values;
}

function checkRows(name: string, rows: number, expected: number) {
  if (rows !== expected) throw new Error(`povTicks column ${name} has ${rows} rows, expected ${expected}`);
}

/**
 * Keyed by the encoded object itself, so an entry can go when its artifact does. Changing an
 * encoded view in place would still give the slices decoded earlier.
 */
const decodedTicks = new WeakMap<EncodedPovTicks, PovTicks>();

/** Decodes an artifact's view once, whatever the number of its slices. */
export function slicePovTicks(encoded: EncodedPovTicks, window: TickWindow): PovTicks {
  let decoded = decodedTicks.get(encoded);
  if (!decoded) {
    decoded = decodePovTicks(encoded);
    decodedTicks.set(encoded, decoded);
  }
  // `playerIdx` is a single number and not a column, so it is set aside before the table is cut.
  const { playerIdx, ...columns } = decoded;
  return { playerIdx, ...sliceTable(columns, window) };
}
