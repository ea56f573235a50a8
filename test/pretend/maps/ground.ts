/*
 * Cuts the floors of a plan into ground cells and works out height, region, door and bombsite for
 * each. Floors are laid from the lowest up, because a storey copies ground from the one below
 * where it has a hole and counts its doors on from there. Within a floor, plan cells are named
 * first, then spread over their ground cells, then ramps are evened out and crates raised. NaN as
 * a height means solid in a finished storey, but not yet known while cells are being named.
 */
import { noRegion, regionNamesOf } from '../../../src/shared/maps/callout-topology.ts';
import { cornerWalls, type Plan, symbols } from './plan.ts';

/** Edge of a ground cell in world units, as in every map's nav grid. */
export const groundCell = 12;

/**
 * With the jump limit of 64 in the nav grid, a crate can be climbed from the floor, while a stack
 * needs a start at least 28 above it, such as a crate.
 */
const crateHeight = 44;
const stackHeight = 92;

/** One storey, row by row. */
export type Storey = {
  /** Where its ceiling and the tops of its walls are. */
  topZ: number;
  /** Height of the ground, crates included; NaN where it is solid. */
  z: Float32Array;
  /** 1 where the ground is the one of the storey below, seen through a hole. */
  below: Uint8Array;
  /**
   * Index into `regionNamesOf` for the map, or `noRegion`, which also marks solid cells and holes.
   */
  region: Uint8Array;
  /** 0 or the number of the door that closes the cell. */
  gate: Uint8Array;
  /** Bombsite: 0 none, 1 A, 2 B. */
  site: Uint8Array;
};

/** A plan cut into the cells that players walk on. */
export type Ground = {
  plan: Plan;
  columns: number;
  rows: number;
  /** Ground cells along the edge of a plan cell. */
  perPlanCell: number;
  /** From the lowest up. */
  storeys: Storey[];
};

/**
 * The order matters: a symbol takes its height from the first known neighbour, looking up, left,
 * right, then down.
 */
const sides = [
  [0, -1],
  [-1, 0],
  [1, 0],
  [0, 1],
] as const;

/**
 * The first floor listed sets the size for all storeys, so floors must be equally large. A plan
 * cell of 72 becomes 6 by 6 ground cells.
 */
export function layGround(plan: Plan): Ground {
  const perPlanCell = plan.cellSize / groundCell;
  if (!Number.isInteger(perPlanCell)) throw new Error(`A cell of ${plan.cellSize} is not a multiple of ${groundCell}`);
  const rows = plan.floors[0]!.rows;
  const ground: Ground = {
    plan,
    columns: rows[0]!.length * perPlanCell,
    rows: rows.length * perPlanCell,
    perPlanCell,
    storeys: [],
  };
  for (const floor of plan.floors.toSorted((a, b) => a.z - b.z)) {
    ground.storeys.push(layStorey(ground, floor, ground.storeys.at(-1)));
  }
  return ground;
}

type Cell = { symbol: string; region: number; site: number; height: number; slope: boolean };

function layStorey(
  { plan, columns, rows, perPlanCell }: Ground,
  floor: Plan['floors'][number],
  below?: Storey,
): Storey {
  const cells = nameCells(plan, floor);
  // Numbering goes on from the highest door of the storey below, so the two never share a number.
  const gatesBelow = below?.gate.reduce((most, gate) => Math.max(most, gate), 0) ?? 0;
  const gates = numberDoors(floor.rows, gatesBelow);
  const storey: Storey = {
    topZ: floor.z + plan.wallHeight,
    z: new Float32Array(columns * rows).fill(Number.NaN),
    region: new Uint8Array(columns * rows).fill(noRegion),
    below: new Uint8Array(columns * rows),
    gate: new Uint8Array(columns * rows),
    site: new Uint8Array(columns * rows),
  };
  const crates: { at: number; height: number }[] = [];
  const slopes: number[] = [];
  for (let i = 0; i < columns * rows; i++) {
    const x = i % columns;
    const y = Math.floor(i / columns);
    const planX = Math.floor(x / perPlanCell);
    const planY = Math.floor(y / perPlanCell);
    const { symbol, region, site, height, slope } = cells[planY]![planX]!;
    // Skipped cells keep what the arrays were filled with: NaN and `noRegion`.
    if (symbol === symbols.wall || behindCornerWall(symbol, x % perPlanCell, y % perPlanCell, perPlanCell)) continue;
    if (symbol === symbols.down) {
      // Needs the finished storey below, ramps and crates included. Region, door and site stay
      // unset here, as they belong to that storey.
      storey.z[i] = below?.z[i] ?? Number.NaN;
      storey.below[i] = 1;
      continue;
    }
    storey.z[i] = floor.z + height;
    storey.region[i] = region;
    storey.site[i] = site;
    storey.gate[i] = gates[planY]![planX]!;
    if (symbol === symbols.crate) crates.push({ at: i, height: crateHeight });
    if (symbol === symbols.stack) crates.push({ at: i, height: stackHeight });
    if (slope) slopes.push(i);
  }
  // Crates are not raised yet, so one beside a ramp counts with the height of the ground under it
  // and does not pull the ramp up.
  layRamps(storey.z, slopes, columns);
  // Ramps pass under what stands on them.
  for (const { at, height } of crates) storey.z[at]! += height;
  return storey;
}

/**
 * `u` runs right and `v` down inside the plan cell. At size 6, u 5 and v 1 are solid for
 * `lowerRight`, as 6 >= 6. The diagonal itself stays open for each of the four.
 */
function behindCornerWall(symbol: string, u: number, v: number, size: number): boolean {
  if (symbol === cornerWalls.lowerRight) return u + v >= size;
  if (symbol === cornerWalls.upperLeft) return u + v < size - 1;
  if (symbol === cornerWalls.lowerLeft) return v > u;
  return symbol === cornerWalls.upperRight && u > v;
}

/** Gives every open cell region and height: letters have theirs, symbols take them from beside. */
function nameCells(plan: Plan, floor: Plan['floors'][number]): Cell[][] {
  const regionIds = regionNamesOf(plan.map).map(({ id }) => id);
  let open: [x: number, y: number][] = [];
  const cells = floor.rows.map((row, y) =>
    row.map((symbol, x): Cell => {
      const letter = plan.letters.get(symbol);
      if (!letter) {
        if (symbol !== symbols.wall) open.push([x, y]);
        return { symbol, region: noRegion, site: 0, height: Number.NaN, slope: symbol === symbols.stairs };
      }
      const region = regionIds.indexOf(letter.region);
      if (region < 0) throw new Error(`${plan.map} has no region "${letter.region}"`);
      const slope = letter.height === 'slope';
      return { symbol, region, site: letter.site, height: slope ? 0 : (letter.height as number), slope };
    }),
  );
  // Heights spread inwards one ring a round. Each round looks up all its neighbours before it
  // writes, so the scan order does not carry a value further than one cell. Walls keep NaN and are
  // not in `open`, so nothing spreads through them, and a round without progress throws instead of
  // looping on.
  while (open.length) {
    const found = open.flatMap(([x, y]) => {
      const beside = sides
        .map(([dx, dy]) => cells[y + dy]?.[x + dx])
        .find((cell) => cell && !Number.isNaN(cell.height));
      return beside ? [{ x, y, beside }] : [];
    });
    if (!found.length) throw new Error(`${plan.map} has cells without a region around them, at ${open[0]!.join(', ')}`);
    for (const { x, y, beside } of found) {
      const cell = cells[y]![x]!;
      cell.height = beside.height;
      // A plain cell takes the height but stays without region or site. A symbol that is named
      // from it inherits that lack.
      if (cell.symbol !== symbols.plain) Object.assign(cell, { region: beside.region, site: beside.site });
    }
    open = open.filter(([x, y]) => Number.isNaN(cells[y]![x]!.height));
  }
  return cells;
}

/** Touching doors are the leaves of one gate. */
function numberDoors(rows: string[][], knownGates: number): number[][] {
  const numbers = rows.map((row) => row.map(() => 0));
  let gates = knownGates;
  rows.forEach((row, y) =>
    row.forEach((symbol, x) => {
      // Looks left, then up, and counts on if neither is a door: two doors side by side after gate
      // 3 both become 4.
      if (symbol === symbols.door) numbers[y]![x] = numbers[y]![x - 1] || numbers[y - 1]?.[x] || ++gates;
    }),
  );
  return numbers;
}

/** Each ramp rises evenly from the lowest ground beside it to the highest. */
function layRamps(z: Float32Array, slopes: number[], columns: number) {
  const unlaid = new Set(slopes);
  const beside = (i: number) => [i - columns, i - 1, i + 1, i + columns];
  while (unlaid.size) {
    const ramp: number[] = [];
    const edge: { cell: number; height: number }[] = [];
    const reached = [unlaid.values().next().value!];
    unlaid.delete(reached[0]!);
    // Collects one connected ramp, so that separate ramps get their own lowest and highest ends.
    for (let cell = reached.pop(); cell !== undefined; cell = reached.pop()) {
      ramp.push(cell);
      for (const next of beside(cell)) {
        // `delete` is true just for a slope not reached before, so it tests and marks in one go.
        if (unlaid.delete(next)) reached.push(next);
      }
    }
    const own = new Set(ramp);
    // The comparison is false for NaN and undefined, which leaves out walls and places outside the
    // grid.
    for (const cell of ramp) {
      for (const next of beside(cell))
        if (!own.has(next) && z[next]! > -Infinity) edge.push({ cell, height: z[next]! });
    }
    const heights = edge.map(({ height }) => height);
    const [low, high] = [Math.min(...heights), Math.max(...heights)];
    const stepsFrom = (ends: typeof edge) => {
      const steps = new Map(ends.map(({ cell }) => [cell, 1]));
      // A Map also visits entries added during the loop, so this spreads outwards and the first
      // count a cell gets is its smallest.
      for (const [cell, count] of steps) {
        for (const next of beside(cell)) if (own.has(next) && !steps.has(next)) steps.set(next, count + 1);
      }
      return steps;
    };
    // Ends at the middle height or under it count as low. If all ends are equally high, `down`
    // stays empty and the ramp comes out flat.
    const middle = (low + high) / 2;
    const up = stepsFrom(edge.filter(({ height }) => height <= middle));
    const down = stepsFrom(edge.filter(({ height }) => height > middle));
    for (const cell of ramp) {
      const fromLow = up.get(cell) ?? 0;
      const fromHigh = down.get(cell) ?? 1;
      // Three cells in a row between 0 and 64 have 1, 2, 3 steps from the low end and 3, 2, 1 from
      // the high one, which gives 16, 32 and 48.
      z[cell] = low + ((high - low) * fromLow) / (fromLow + fromHigh);
    }
  }
}
