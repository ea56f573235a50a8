/*
 * Splits a round's table, in which the rows of all players are mixed, into typed arrays for each
 * player, and reads a player's state at any tick from them. The split keeps the order of the
 * table, and the readers find their row by binary search, so a player's ticks must not go down.
 * Positions and angles are blended between two rows, other states are taken from the earlier one.
 */
import type { ArtifactRoundSlice, TickTable } from '../records/artifact.ts';
import type { TickSpan, Vector } from '../records/basics.ts';

type SeriesColumn = Exclude<keyof TickTable, 'tick' | 'playerIdx'>;
type RequiredColumn = 'x' | 'y' | 'z' | 'yaw' | 'health' | 'alive';
type AngleColumn = 'punchPitch' | 'punchYaw' | 'viewPunchPitch' | 'viewPunchYaw' | 'flinchPitch' | 'flinchYaw';

/** One player's rows of a tick table, a column an array, all as long as `ticks`. */
export type PlayerSeries = {
  steamId: string;
  name: string;
  teamNum: number;
  /** Who else played this player, and when. */
  controlledBy?: ({ name: string } & TickSpan)[];
  /**
   * Ascending, since lastRowAt searches it by halves.
   */
  ticks: Float64Array;
} & Record<RequiredColumn, Float64Array> &
  Partial<Record<Exclude<SeriesColumn, RequiredColumn>, Float64Array>>;

/** A player at one tick. */
export type PlayerSample = Vector & {
  /** May lie a little outside -180 to 180. */
  yaw: number;
  pitch: number;
  /** 0 standing, 1 crouched. */
  duck: number;
  health: number;
  alive: boolean;
  /**
   * 0 when the table has no such column, as with money; the indexes and the score values below
   * fall back to -1.
   */
  armor: number;
  money: number;
  weaponIdx: number;
  defuser: boolean;
  helmet: boolean;
  loadoutIdx: number;
  scoped: number;
  score: number;
  mvps: number;
  equipValue: number;
} & Partial<Record<AngleColumn, number>>;

const angleColumns: readonly AngleColumn[] = [
  'punchPitch',
  'punchYaw',
  'viewPunchPitch',
  'viewPunchYaw',
  'flinchPitch',
  'flinchYaw',
];

/** The round's players in their order, without those who have no row. */
export function splitPlayerSeries({ players, ticks }: Pick<ArtifactRoundSlice, 'players' | 'ticks'>): PlayerSeries[] {
  const { tick, playerIdx, ...columns } = ticks;
  const rowCounts = players.map(() => 0);
  // The test is on the index: with three players a row for player 3 is not counted.
  for (const player of playerIdx) if (player in rowCounts) rowCounts[player]!++;

  const splitColumn = (column: ArrayLike<number>) => {
    const parts = rowCounts.map((count) => new Float64Array(count));
    // The next free place in each player's part. Rows for players 0, 1, 0 go to places 0, 0 and 1.
    // Rows without a player are skipped here as in the count, so the parts are filled exactly.
    const next = players.map(() => 0);
    for (let row = 0; row < playerIdx.length; row++) {
      const player = playerIdx[row]!;
      const part = parts[player];
      if (part) part[next[player]!++] = column[row]!;
    }
    return parts;
  };

  const tickParts = splitColumn(tick);
  // A column that the table lacks stays absent from the series, which lets the sampler choose its
  // default.
  const parts = Object.entries(columns)
    .filter(([, column]) => column)
    .map(([name, column]) => [name, splitColumn(column)] as const);
  const names = new Map(players.map(({ steamId, name }) => [steamId, name]));
  return players
    .map(({ steamId, name, teamNum, controlledBy }, i) => {
      // The cast is needed because the columns are only filled in by the loop below. The index is
      // that of the full player list, so players without rows may be removed only after this step.
      const series = { steamId, name, teamNum, ticks: tickParts[i]! } as PlayerSeries;
      for (const [column, split] of parts) series[column as SeriesColumn] = split[i]!;
      if (controlledBy?.length) {
        series.controlledBy = controlledBy.map(({ steamId: controller, startTick, endTick }) => ({
          name: names.get(controller) ?? '',
          startTick,
          endTick,
        }));
      }
      return series;
    })
    .filter((series) => series.ticks.length > 0);
}

/** The index of the last row at or before the tick, -1 before the first. */
export function lastRowAt(ticks: ArrayLike<number>, tick: number): number {
  let low = 0;
  let high = ticks.length;
  // Rows below `low` are at or before the tick, rows from `high` on are after it. For ticks 8 and
  // 16, tick 12 ends with `low` at 1 and gives row 0. Of equal ticks the last one is found.
  while (low < high) {
    const middle = (low + high) >> 1;
    if (ticks[middle]! <= tick) low = middle + 1;
    else high = middle;
  }
  return low - 1;
}

type Bracket = { lower: number; upper: number; share: number };

/** The rows around a tick; beyond either end both are the end row. */
function bracketAt(ticks: ArrayLike<number>, tick: number): Bracket {
  const last = ticks.length - 1;
  const lower = Math.max(0, lastRowAt(ticks, tick));
  // Without this exit the last row would have no upper neighbour, and a tick before the first row
  // would get a negative share.
  if (lower === last || tick <= ticks[0]!) return { lower, upper: lower, share: 0 };
  const from = ticks[lower]!;
  // The upper row is strictly later than the tick, so the divisor is above zero. Tick 10 between 8
  // and 16 gives 0.25.
  return { lower, upper: lower + 1, share: (tick - from) / (ticks[lower + 1]! - from) };
}

const between = (column: ArrayLike<number>, { lower, upper, share }: Bracket) => {
  const from = column[lower]!;
  return from + (column[upper]! - from) * share;
};

export function samplePlayerAt(series: PlayerSeries, tick: number): PlayerSample | null {
  if (!series.ticks.length) return null;
  const rows = bracketAt(series.ticks, tick);
  const { lower, upper, share } = rows;
  const fromYaw = series.yaw[lower]!;
  // The shorter way round, from -180 up to 180. From 179 to -179 it is (-358 + 540) % 360 - 180 =
  // 2. The 540 keeps the left side of the remainder positive, as a negative one would give a
  // negative result.
  const turn = ((series.yaw[upper]! - fromYaw + 540) % 360) - 180;
  const sample: PlayerSample = {
    x: between(series.x, rows),
    y: between(series.y, rows),
    z: between(series.z, rows),
    yaw: fromYaw + turn * share,
    pitch: series.pitch ? between(series.pitch, rows) : 0,
    duck: series.duck ? between(series.duck, rows) / 100 : 0,
    health: series.health[lower]!,
    alive: series.alive[lower] === 1,
    armor: series.armor?.[lower] ?? 0,
    money: series.money?.[lower] ?? 0,
    weaponIdx: series.weaponIdx?.[lower] ?? -1,
    defuser: series.defuser?.[lower] === 1,
    helmet: series.helmet?.[lower] === 1,
    loadoutIdx: series.loadoutIdx?.[lower] ?? -1,
    scoped: series.scoped?.[lower] ?? 0,
    score: series.score?.[lower] ?? -1,
    mvps: series.mvps?.[lower] ?? -1,
    equipValue: series.equipValue?.[lower] ?? -1,
  };
  for (const name of angleColumns) {
    // A missing angle is left out of the sample, not set to 0.
    const column = series[name];
    if (column) sample[name] = between(column, rows);
  }
  return sample;
}

/** Null before the player's first row and after the last. */
export function seriesPositionAt({ ticks, x, y, z }: PlayerSeries, tick: number): Vector | null {
  // Written as a negation so that an empty series, whose ends are undefined, gives null too.
  if (!(tick >= ticks[0]! && tick <= ticks.at(-1)!)) return null;
  const rows = bracketAt(ticks, tick);
  return { x: between(x, rows), y: between(y, rows), z: between(z, rows) };
}
