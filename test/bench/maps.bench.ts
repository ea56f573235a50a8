/*
 * Measures the work on a map's grid and then the work on the players' rows of a round. The first
 * half makes a map, loads its file again and looks up places in it. The second half plays a match,
 * cuts out its longest round, splits that into one series for each player and samples them. Inputs
 * are made outside the timed functions, so the figures hold just the step they name.
 */
import type { TickTable } from '../../src/shared/records/artifact.ts';
import { MapCallouts } from '../../src/shared/maps/map-callouts.ts';
import { parseNavGrid } from '../../src/shared/maps/nav-grid-file.ts';
import { samplePlayerAt, splitPlayerSeries } from '../../src/shared/replay/player-series.ts';
import { makeMap, planOf } from '../pretend/maps/map-maker.ts';
import { playMatch } from '../pretend/match-maker/play-match.ts';
import { artifactOf } from '../pretend/match-maker/to-artifact.ts';
import { seededRandom } from '../pretend/random.ts';
import { figure, median } from './figure.ts';

/**
 * For synchronous work only: a promise returned by run would not be waited for.
 */
function medianMs(run: () => void, times = 15) {
  const measured = Array.from({ length: times }, () => {
    const start = performance.now();
    run();
    return performance.now() - start;
  });
  return median(measured);
}

const { grid, membership, navFile, facts } = makeMap(planOf('de_mirage'));
figure({ name: 'slots of the grid', value: grid.slotCount, unit: 'slots' });
figure({ name: 'edges of the grid', value: grid.edgeCount, unit: 'edges' });
figure({ name: 'load a grid', value: medianMs(() => parseNavGrid(navFile)), unit: 'ms' });

/**
 * A region may have no centre; both coordinates are then null.
 */
const regions = Object.entries(facts.regions).map(([label, { center }]) => ({
  label,
  centerX: center?.[0] ?? null,
  centerY: center?.[1] ?? null,
}));
const callouts = new MapCallouts(grid, membership, regions);
/**
 * A fixed seed, so that every run of the benchmark looks up the same places.
 */
const random = seededRandom(1);
/**
 * Two million numbers are one million places: x at the even indices, y at the odd ones. The grid
 * extends from its origin towards larger x but smaller y, hence the minus.
 */
const points = Float64Array.from({ length: 2_000_000 }, (_, i) =>
  i % 2 ? grid.originY - random() * grid.gridHeight * 12 : grid.originX + random() * grid.gridWidth * 12,
);
const lookUpAll = () => {
  for (let i = 0; i < points.length; i += 2) callouts.labelAt(points[i]!, points[i + 1]!, 0);
};
figure({ name: 'look up a million places', value: medianMs(lookUpAll, 5), unit: 'ms' });

const played = playMatch({ rounds: 6 });
const artifact = artifactOf(played, { clouds: false });
/**
 * Sorted by length with the longest first, so the first entry is the round wanted.
 */
const { startTick, endTick } = played.rounds.toSorted(
  (a, b) => b.endTick - b.startTick - (a.endTick - a.startTick),
)[0]!;
const tickOfRow = Array.from(artifact.ticks.tick);
/**
 * Row numbers, not ticks: the columns run in parallel, so the same numbers cut the round out of
 * each of them. Both the first and the last tick of the round belong to it.
 */
const rows = [...tickOfRow.keys()].filter((row) => tickOfRow[row]! >= startTick && tickOfRow[row]! <= endTick);
const ticks = Object.fromEntries(
  Object.entries(artifact.ticks).map(([name, column]) => [name, rows.map((row) => column[row]!)]),
) as unknown as TickTable;
const { players } = artifact;
figure({ name: 'rows of the longest round', value: rows.length, unit: 'rows' });
figure({
  name: 'split a round into series',
  value: medianMs(() => splitPlayerSeries({ players, ticks }), 50),
  unit: 'ms',
});

const series = splitPlayerSeries({ players, ticks });
const sampleAll = () => {
  // A thousand ticks for all players in one go, since a single one is too short to time. That also
  // sets the unit below: 2 ms for 1000 ticks are 2 µs for one.
  for (let tick = startTick; tick < startTick + 1000; tick++) for (const each of series) samplePlayerAt(each, tick);
};
figure({ name: 'sample ten players', value: medianMs(sampleAll, 20), unit: 'µs' });
