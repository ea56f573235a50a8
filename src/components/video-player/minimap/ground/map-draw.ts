/*
 * Prepares dimmed radar pictures and the paths of places found from play, and paints shapes and
 * markers straight onto a context. Pictures and places are made on first request and then shared.
 * A picture goes from mapData's address through the radar cache to a canvas of its own; places go
 * through cellPaths into the per-floor form that callout regions use too. The two painting
 * functions keep nothing, but leave their styles set on the context.
 */
import { type RadarCalibration, radarSizePx } from '../../../../shared/maps/radar-calibration.ts';
import { type CellLayout, cellPaths } from './cell-paths.ts';
import { mapData } from './map-data.ts';
import { radarBitmap, retainRadarBitmap } from './radar-cache.ts';
import type { FloorDrawing } from './region-drawing.ts';

const levelPictures = new Map<string, Promise<HTMLCanvasElement | undefined>>();

/** A floor's radar picture, dimmed to lie under data. Nothing when there is none; then the next call tries again. */
export function levelPicture(map: string, level: number): Promise<HTMLCanvasElement | undefined> {
  const key = `${map}:${level}`;
  let picture = levelPictures.get(key);
  if (!picture) {
    // A rejection becomes undefined, so callers needn't catch, and a failure is dropped below just
    // like a missing picture.
    picture = drawLevel(map, level).catch(() => undefined);
    levelPictures.set(key, picture);
    void picture.then((canvas) => canvas ?? levelPictures.delete(key));
  }
  return picture;
}

async function drawLevel(map: string, level: number): Promise<HTMLCanvasElement | undefined> {
  const address = (await mapData(map)).radars[level];
  if (!address) return undefined;
  // Screens ask for many maps at once, more than stay decoded unused.
  const release = retainRadarBitmap(address);
  try {
    const bitmap = await radarBitmap(address);
    return bitmap && dimmed(bitmap);
  } finally {
    // The pixels have been copied by now, so the cache may close the bitmap.
    release();
  }
}

function dimmed(bitmap: ImageBitmap): HTMLCanvasElement {
  const canvas = document.createElement('canvas');
  canvas.width = canvas.height = radarSizePx;
  const context = canvas.getContext('2d')!;
  context.fillStyle = '#0b0e13';
  context.fillRect(0, 0, radarSizePx, radarSizePx);
  // Set after the fill, so only the picture is dimmed and the ground colour shows unchanged
  // through its clear parts.
  context.filter = 'saturate(0.55) brightness(0.62)';
  context.drawImage(bitmap, 0, 0, radarSizePx, radarSizePx);
  return canvas;
}

/** Places found from play, for maps without callouts. */
export type PlaceSet = {
  /** Edge of a place's cells in world units; they are counted from world (0, 0), upwards and to the right. */
  cellU: number;
  /** `cells` lists column and row in turn. */
  places: readonly { index: number; floor: number; cells: readonly number[] }[];
};

export type PlaceFloors = {
  floors: FloorDrawing[];
  /** The index of the place at a world point, -1 for none. */
  regionAt(level: number, x: number, y: number): number;
};

/**
 * Kept by the set alone: the same set gets its first drawing again, whatever calibration comes
 * with it.
 */
const knownPlaces = new WeakMap<PlaceSet, PlaceFloors>();

export function placeFloors(set: PlaceSet, calibration: RadarCalibration): PlaceFloors {
  let drawn = knownPlaces.get(set);
  if (!drawn) {
    drawn = drawPlaces(set, calibration);
    knownPlaces.set(set, drawn);
  }
  return drawn;
}

/**
 * One number for a cell, to serve as a key; both parts may be negative. Keys stay distinct while
 * rows lie within -32768 to 32767: (-1, -3) gives -65539.
 */
const cellKey = (column: number, row: number) => column * 65536 + row;

function drawPlaces({ cellU, places }: PlaceSet, { posX, posY, scale, splitZ }: RadarCalibration): PlaceFloors {
  const floorCount = splitZ !== null || places.some(({ floor }) => floor === 1) ? 2 : 1;
  const placeByCell = Array.from({ length: floorCount }, () => new Map<number, number>());
  const floors = placeByCell.map((): FloorDrawing => ({ fills: [], edges: [], outlines: [] }));
  for (const { index, floor, cells } of places) {
    const columns = cells.filter((_, i) => i % 2 === 0);
    const rows = cells.filter((_, i) => i % 2 === 1);
    const own = new Set(columns.map((column, i) => cellKey(column, rows[i]!)));
    // A cell that two places share on one floor goes to the later place.
    for (const key of own) placeByCell[floor]?.set(key, index);
    // The box around the place's cells. Rows count upwards in the world but downwards in the
    // picture, so the highest row comes first: cells (1, 2) and (2, 2) give left 1, top 2, 2
    // columns and 1 row, and position 1 is cell (2, 2).
    const left = Math.min(...columns);
    const top = Math.max(...rows);
    const layout: CellLayout = {
      left: (left * cellU - posX) / scale,
      top: (posY - (top + 1) * cellU) / scale,
      cell: cellU / scale,
      columns: Math.max(...columns) - left + 1,
      rows: top - Math.min(...rows) + 1,
    };
    // A place gets a path on each floor, empty where it doesn't lie, so its index can be used on
    // all of them.
    for (const [level, drawing] of floors.entries()) {
      const has = (at: number) =>
        level === floor && own.has(cellKey(left + (at % layout.columns), top - Math.floor(at / layout.columns)));
      // Without cells, left and top are infinite and there is no layout to trace.
      const { fill, outline } = cells.length ? cellPaths(layout, has) : { fill: new Path2D(), outline: new Path2D() };
      drawing.fills[index] = fill;
      drawing.edges[index] = drawing.outlines[index] = outline;
    }
  }
  return {
    floors,
    // A level past the last floor asks the last one, so a map with one floor answers for level 1
    // as well.
    regionAt: (level, x, y) =>
      placeByCell[Math.min(level, floorCount - 1)]!.get(cellKey(Math.floor(x / cellU), Math.floor(y / cellU))) ?? -1,
  };
}

type Point = { x: number; y: number };

/** In radar pixels. */
export type RadarShape =
  | { kind: 'box'; from: Point; to: Point }
  | { kind: 'circle'; center: Point; radius: number }
  | { kind: 'polygon'; points: readonly Point[] };

export type ShapeStyle = { dash: number[]; lineWidth: number; stroke: string; fill: string };

export function drawShape(context: CanvasRenderingContext2D, shape: RadarShape, style: ShapeStyle) {
  context.setLineDash(style.dash);
  context.lineWidth = style.lineWidth;
  context.lineJoin = 'round';
  context.strokeStyle = style.stroke;
  context.fillStyle = style.fill;
  context.beginPath();
  if (shape.kind === 'box') {
    const { from, to } = shape;
    context.rect(Math.min(from.x, to.x), Math.min(from.y, to.y), Math.abs(to.x - from.x), Math.abs(to.y - from.y));
  } else if (shape.kind === 'circle') {
    context.arc(shape.center.x, shape.center.y, Math.max(0.5, shape.radius), 0, 2 * Math.PI);
  } else {
    // On an empty path the first lineTo only sets the start, so no moveTo is needed.
    for (const { x, y } of shape.points) context.lineTo(x, y);
    context.closePath();
  }
  context.fill();
  context.stroke();
}

export function drawMarkers<Item extends { at: Point }>(
  context: CanvasRenderingContext2D,
  items: readonly Item[],
  selected?: Item | null,
) {
  // A shape drawn before may have left its dash on the context.
  context.setLineDash([]);
  context.lineWidth = 1.5;
  context.strokeStyle = 'rgba(255, 255, 255, 0.95)';
  for (const { at } of items) {
    // Compared by position, so a copy of the selected item counts too, as does another item at the
    // same point.
    const isSelected = at.x === selected?.at.x && at.y === selected.at.y;
    const half = isSelected ? 5 : 4;
    context.fillStyle = isSelected ? 'rgb(255, 107, 0)' : 'rgba(11, 14, 19, 0.95)';
    context.beginPath();
    context.rect(at.x - half, at.y - half, 2 * half, 2 * half);
    context.fill();
    context.stroke();
  }
}
