import type { ArtifactRoundSlice, TickTable } from '../../src/shared/records/artifact.ts';
import { MapCallouts } from '../../src/shared/maps/map-callouts.ts';
import { parseNavGrid } from '../../src/shared/maps/nav-grid-file.ts';
import { splitPlayerSeries } from '../../src/shared/replay/player-series.ts';
import { makeMap, planOf } from '../pretend/maps/map-maker.ts';
import { seededRandom } from '../pretend/random.ts';
import { figure, median } from './figure.ts';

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

const regions = Object.entries(facts.regions).map(([label, { center }]) => ({
  label,
  centerX: center?.[0] ?? null,
  centerY: center?.[1] ?? null,
}));
const callouts = new MapCallouts(grid, membership, regions);
const random = seededRandom(1);
const points = Float64Array.from({ length: 2_000_000 }, (_, i) =>
  i % 2 ? grid.originY - random() * grid.gridHeight * 12 : grid.originX + random() * grid.gridWidth * 12,
);
const lookUpAll = () => {
  for (let i = 0; i < points.length; i += 2) callouts.labelAt(points[i]!, points[i + 1]!, 0);
};
figure({ name: 'look up a million places', value: medianMs(lookUpAll, 5), unit: 'ms' });

// A long round: two minutes and a half at every eighth tick, with every column there is.
const rowCount = (150 * 64 * 10) / 8;
const column = (valueOf: (row: number) => number) => Array.from({ length: rowCount }, (_, row) => valueOf(row));
const filled = column((row) => row * 0.1);
const required = { x: filled, y: filled, z: filled, yaw: filled, health: filled, alive: filled };
const optional = `pitch armor money weaponIdx defuser helmet loadoutIdx scoped duck score mvps equipValue
  punchPitch punchYaw viewPunchPitch viewPunchYaw flinchPitch flinchYaw`;
const ticks: TickTable = {
  tick: column((row) => Math.floor(row / 10) * 8),
  playerIdx: column((row) => row % 10),
  ...required,
  ...Object.fromEntries(optional.split(/\s+/).map((name) => [name, filled])),
};
const round: Pick<ArtifactRoundSlice, 'players' | 'ticks'> = {
  players: Array.from({ length: 10 }, (_, i) => ({ steamId: `${i}`, name: `${i}`, teamNum: i < 5 ? 2 : 3 })),
  ticks,
};
figure({ name: 'split a round into series', value: medianMs(() => splitPlayerSeries(round), 50), unit: 'ms' });
