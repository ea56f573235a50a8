/*
 * Turns a map's callout regions into paths, a coloured canvas and a lookup from world point to
 * region. regionCells gives the grid squares a main region, and cellPaths traces those into fills,
 * for the whole map and again for each floor where there are several. A second trace on each floor
 * goes by the full list of regions in a cell, so that overlapping regions get closed outlines. The
 * work pauses between steps, and callers share one promise for a map.
 */
import { noRegion } from '../../../../shared/maps/callout-topology.ts';
import type { NavGrid } from '../../../../shared/maps/nav-grid.ts';
import {
  levelOfHeight,
  type RadarCalibration,
  radarCalibrationOf,
  radarSizePx,
} from '../../../../shared/maps/radar-calibration.ts';
import { type RegionCells, regionCells } from '../../../../shared/maps/region-cells.ts';
import { type CellLayout, cellPaths, type HasCell } from './cell-paths.ts';
import { mapData } from './map-data.ts';
import type { MapPlaces } from './read-map-data.ts';

/** One floor's regions as paths in radar pixels, by region number. */
export type FloorDrawing = {
  fills: Path2D[];
  /** Around the cells where the region is the main one. */
  edges: Path2D[];
  /** Around every cell that has some of the region: where regions overlap, each is closed. */
  outlines: Path2D[];
  /** Everything one can walk on; only on maps with two floors. */
  ground?: Path2D;
};

export type RegionDrawing = {
  /** All regions filled, in the radar picture's size. */
  canvas: HTMLCanvasElement;
  nav: NavGrid;
  membership: Uint8Array;
  /**
   * The main region of each grid square, row by row; below zero for none.
   */
  cellRegion: Int16Array;
  cellsPerRegion: Uint32Array;
  groundCells: Uint8Array[];
  fills: Path2D[];
  /**
   * Around the main cells, like a floor's edges and unlike a floor's outlines.
   */
  outlines: Path2D[];
  floors: FloorDrawing[];
  /** The region at a world point, -1 for none. */
  regionAt(level: number, x: number, y: number): number;
};

const known = new Map<string, Promise<RegionDrawing | undefined>>();

/** A map's callout regions, ready to fill and stroke. Nothing for a map without places. */
export function regionDrawing(map: string): Promise<RegionDrawing | undefined> {
  let drawing = known.get(map);
  if (!drawing) {
    drawing = mapData(map).then(({ places }) => {
      const calibration = radarCalibrationOf(map);
      return places && calibration && drawRegions(places, calibration);
    });
    // Kept before the work is done, so calls made meanwhile wait for the same drawing. A map
    // without places stays known as such; only a failure is tried again.
    known.set(map, drawing);
    drawing.catch(() => known.delete(map));
  }
  return drawing;
}

/** Neighbours in the list get colours far apart. */
export const regionColor = (region: number) => `hsl(${Math.round((region * 137.5) % 360)} 45% 55%)`;

/** Lets the page paint and answer between two steps. */
const breathe = () => new Promise((resolve) => setTimeout(resolve));

async function drawRegions(places: MapPlaces, calibration: RadarCalibration): Promise<RegionDrawing> {
  const { grid, membership, regions } = places;
  const layout: CellLayout = {
    left: (grid.originX - calibration.posX) / calibration.scale,
    top: (calibration.posY - grid.originY) / calibration.scale,
    cell: grid.gridWorld / calibration.scale,
    columns: grid.gridWidth,
    rows: grid.gridHeight,
  };
  // Over all floors together; the canvas and the counts by region come from this.
  const { cellRegion, ...whole } = regionCells(grid, membership);
  await breathe();
  const main = pathsOfMain(cellRegion, regions.length, layout);
  await breathe();

  const groundCells: Uint8Array[] = [];
  const floors: FloorDrawing[] = [];
  const floorRegions: Int16Array[] = [];
  // A map with one level reuses the result for the whole map. With several, a slot counts for one
  // level only, and the paths are traced anew.
  for (const level of calibration.levels.keys()) {
    const cells =
      calibration.levels.length > 1
        ? regionCells(grid, membership, (slot) => floorOfSlot(places, calibration, slot) === level)
        : { cellRegion, ...whole };
    const { fills, outlines: edges } =
      calibration.levels.length > 1 ? pathsOfMain(cells.cellRegion, regions.length, layout) : main;
    await breathe();
    const outlines: Path2D[] = [];
    for (const region of regions.keys()) {
      outlines.push(cellPaths(layout, hasRegion(grid, cells, region)).outline);
      // Each outline takes a scan of the whole grid, so the page gets a turn after every eighth.
      if (region % 8 === 7) await breathe();
    }
    const ground = calibration.levels.length > 1 ? cellPaths(layout, (at) => cells.ground[at] === 1).fill : undefined;
    floors.push({ fills, edges, outlines, ground });
    groundCells.push(cells.ground);
    floorRegions.push(cells.cellRegion);
    await breathe();
  }

  const cellsPerRegion = new Uint32Array(regions.length);
  for (const region of cellRegion) if (region >= 0) cellsPerRegion[region]!++;
  return {
    canvas: drawFills(main.fills, cellRegion, layout),
    nav: grid,
    membership,
    cellRegion,
    cellsPerRegion,
    groundCells,
    ...main,
    floors,
    regionAt(level, x, y) {
      const column = Math.floor((x - grid.originX) / grid.gridWorld);
      const row = Math.floor((grid.originY - y) / grid.gridWorld);
      // Written so that NaN ends here too: a plain test for being outside would let it through.
      if (!(column >= 0 && row >= 0 && column < grid.gridWidth && row < grid.gridHeight)) return -1;
      // A level past the last floor asks the last one; with no floors the answer is -1.
      const cells = floorRegions[Math.min(level, floorRegions.length - 1)];
      return cells?.[row * grid.gridWidth + column] ?? -1;
    },
  };
}

/** A region that lies on one floor takes all its slots there; else their height tells. */
function floorOfSlot({ grid, membership, topology }: MapPlaces, calibration: RadarCalibration, slot: number) {
  const region = topology.regions[membership[slot] ?? noRegion];
  // A level of 0 is an answer that ?? keeps, where || would go on to the height.
  return region?.level ?? levelOfHeight(calibration, grid.slotZ[slot]!);
}

const hasRegion =
  (grid: NavGrid, { start, regions }: RegionCells, region: number): HasCell =>
  (at) => {
    // Grid squares and nav cells are numbered apart; a square without a nav cell has no regions.
    const cell = grid.cellByGrid[at] ?? -1;
    if (cell < 0) return false;
    // The regions of all cells lie in one list, and start tells where each cell's begin: with
    // start [0, 2, 3], cell 0 has entries 0 and 1, and cell 1 has entry 2.
    for (let i = start[cell]!; i < start[cell + 1]!; i++) if (regions[i] === region) return true;
    return false;
  };

function pathsOfMain(cellRegion: Int16Array, regionCount: number, layout: CellLayout) {
  const paths = Array.from({ length: regionCount }, (_, region) =>
    cellPaths(layout, (at) => cellRegion[at] === region),
  );
  return { fills: paths.map(({ fill }) => fill), outlines: paths.map(({ outline }) => outline) };
}

function drawFills(fills: Path2D[], cellRegion: Int16Array, layout: CellLayout): HTMLCanvasElement {
  const canvas = document.createElement('canvas');
  canvas.width = canvas.height = radarSizePx;
  const context = canvas.getContext('2d')!;
  fills.forEach((fill, region) => {
    context.fillStyle = regionColor(region);
    context.fill(fill);
  });
  context.strokeStyle = 'rgba(255, 255, 255, 0.1)';
  context.lineWidth = 1;
  // All borders go into one path, as a single stroke doesn't grow brighter where lines meet.
  context.beginPath();
  const { left, top, cell, columns, rows } = layout;
  cellRegion.forEach((region, at) => {
    if (region < 0) return;
    const column = at % columns;
    // x and y are the square's lower right corner. Only right and lower sides are drawn, so two
    // neighbours don't both draw the border between them.
    const x = left + (column + 1) * cell;
    const y = top + (Math.floor(at / columns) + 1) * cell;
    // In the last column at + 1 is the next row's first square: with 10 columns, 9 + 1 is row 1,
    // column 0.
    if (column + 1 === columns || cellRegion[at + 1] !== region) {
      context.moveTo(x, y - cell);
      context.lineTo(x, y);
    }
    if (at + columns >= columns * rows || cellRegion[at + columns] !== region) {
      context.moveTo(x - cell, y);
      context.lineTo(x, y);
    }
  });
  context.stroke();
  return canvas;
}
