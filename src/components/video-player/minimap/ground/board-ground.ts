/*
 * Paints the backdrop of the board: a background colour, the radar picture, the outlines and
 * letters of the sites, and the names of places. The result is kept on a canvas of its own and
 * copied until something in the view changes. Drawing happens in radar pixels under the view's
 * transform, so sizes meant for the screen are divided by the scale. Sites come before names,
 * because the boxes of their letters are handed on as space already taken.
 */
import { type NavGrid, walkableFlag } from '../../../../shared/maps/nav-grid.ts';
import { levelOfHeight, type RadarCalibration, worldToRadar } from '../../../../shared/maps/radar-calibration.ts';
import type { ThemePalette } from '../../../../shared/theme/palette.ts';
import type { Region } from '../board-view.ts';
import type { BoardFrame, BoardTransform } from '../layers/layer-context.ts';
import { boxAround, boxesMeet, isInside, type LabelBox } from '../labels/label-placement.ts';
import type { MapData, MapPlaces } from './read-map-data.ts';
import { measureText } from '../labels/text-sprites.ts';

export type GroundView = BoardTransform & {
  /** The radar as it is to be seen; clear around the map. */
  radar: HTMLCanvasElement | undefined;
  cal: RadarCalibration;
  map: MapData | undefined;
  level: number;
  frame: BoardFrame;
  pixelRatio: number;
  /** Over a recording the board lets some of it through. */
  backgroundAlpha: number;
  /** Letters and names, for boards large enough. */
  hasWords: boolean;
  palette: ThemePalette;
};

const letterPx = 15;
const namePx = 11;
/** Regions of fewer cells get no name. */
const leastCells = 60;

/** All that lies under the match: drawn once a view, and copied for each painting. */
export class BoardGround {
  private readonly canvas = document.createElement('canvas');
  private drawn: unknown[] = [];

  /** Covers the whole canvas. */
  draw(ctx: CanvasRenderingContext2D, view: GroundView) {
    const { width, height } = ctx.canvas;
    const { radar, cal, map, level, scale, left, top, backgroundAlpha, hasWords, palette } = view;
    // Values are compared by identity, so a radar canvas or palette must be replaced, not altered
    // in place, for the change to show.
    const state = [width, height, radar, cal, map, level, scale, left, top, backgroundAlpha, hasWords, palette];
    if (state.some((value, i) => value !== this.drawn[i])) {
      // Setting a canvas's size clears it and resets its state even when the number is the same.
      if (this.canvas.width !== width || this.canvas.height !== height) {
        this.canvas.width = width;
        this.canvas.height = height;
      }
      drawGround(this.canvas.getContext('2d')!, view);
      this.drawn = state;
    }
    // Copying replaces the target's pixels, clear ones included, so a translucent ground doesn't
    // build up from frame to frame and nothing needs clearing first. The image still passes
    // through the context's current transform.
    ctx.globalCompositeOperation = 'copy';
    ctx.drawImage(this.canvas, 0, 0);
    ctx.globalCompositeOperation = 'source-over';
  }

  /** After fonts arrived. */
  forget() {
    // An empty list matches no width, so the next draw paints everything again.
    this.drawn = [];
  }
}

/** For a single painting: to make a canvas takes longer than to draw on it. */
export function drawGround(ctx: CanvasRenderingContext2D, view: GroundView) {
  const { radar, scale, left, top, backgroundAlpha, palette, map, hasWords } = view;
  // The clearing and the fill are in canvas pixels, while an earlier painting left the map's
  // transform on the context.
  ctx.resetTransform();
  ctx.clearRect(0, 0, ctx.canvas.width, ctx.canvas.height);
  ctx.globalAlpha = backgroundAlpha;
  ctx.fillStyle = palette.boardBg;
  ctx.fillRect(0, 0, ctx.canvas.width, ctx.canvas.height);
  ctx.globalAlpha = 1;
  ctx.setTransform(scale, 0, 0, scale, left, top);
  ctx.imageSmoothingQuality = 'high';
  if (radar) ctx.drawImage(radar, 0, 0);
  if (!map) return;
  const letters = drawSites(ctx, view, map);
  if (hasWords && map.places) drawPlaceNames(ctx, view, map.places, letters);
}

function drawSites(ctx: CanvasRenderingContext2D, view: GroundView, { facts }: MapData): LabelBox[] {
  const { cal, level, scale, pixelRatio, palette, hasWords } = view;
  const letters: LabelBox[] = [];
  // One CSS pixel in radar units. With a pixel ratio of 2 and a scale of 4 it is 0.5, so a letter
  // of 15 px is 7.5 units, or 30 canvas pixels.
  const pixel = pixelRatio / scale;
  for (const { letter, polygon, zMin } of facts?.sites ?? []) {
    // A map with a single level shows all its sites; otherwise the height zMin decides on which
    // level a site appears.
    if (cal.levels.length > 1 && levelOfHeight(cal, zMin) !== level) continue;
    const points = polygon.map(([x, y]) => worldToRadar(cal, x, y));
    ctx.beginPath();
    // On an empty path the first lineTo only sets the starting point.
    for (const { x, y } of points) ctx.lineTo(x, y);
    ctx.closePath();
    ctx.strokeStyle = palette.siteBorder;
    ctx.lineWidth = pixel;
    ctx.lineJoin = 'round';
    ctx.stroke();
    const size = letterPx * pixel * (hasWords ? 1 : 0.8);
    // The letter sits inside the upper right corner of the polygon's bounding box; y grows
    // downwards here.
    const x = Math.max(...points.map((point) => point.x)) - 0.75 * size;
    const y = Math.min(...points.map((point) => point.y)) + 0.85 * size;
    ctx.font = `600 ${size}px ${palette.fontSans}`;
    ctx.textAlign = 'center';
    ctx.textBaseline = 'middle';
    ctx.globalAlpha = 0.5;
    ctx.fillStyle = palette.foreground;
    ctx.fillText(letter, x, y);
    ctx.globalAlpha = 1;
    letters.push(boxAround(x, y, size, size));
  }
  return letters;
}

type RegionSpan = {
  cells: number;
  level: number;
  x0: number;
  y0: number;
  x1: number;
  y1: number;
  sumX: number;
  sumY: number;
};

/**
 * Counting goes through every slot of the grid, so it is done once for each places object. The
 * calibration is no part of the key: one places object must stay with one calibration.
 */
const spans = new WeakMap<MapPlaces, RegionSpan[]>();

/** Where each region's ground lies, in cells of the grid. */
function regionSpansOf(places: MapPlaces, cal: RadarCalibration): RegionSpan[] {
  let known = spans.get(places);
  if (known) return known;
  const { grid, membership, regions } = places;
  known = regions.map(() => ({
    cells: 0,
    level: 0,
    x0: Infinity,
    y0: Infinity,
    x1: -Infinity,
    y1: -Infinity,
    sumX: 0,
    sumY: 0,
  }));
  for (let slot = 0; slot < grid.slotCount; slot++) {
    // A slot whose membership points at no region finds no span and is skipped.
    const span = known[membership[slot]!];
    if (!span || !isGround(grid, slot)) continue;
    const x = grid.cellIx[grid.slotCell[slot]!]!;
    const y = grid.cellIy[grid.slotCell[slot]!]!;
    span.cells++;
    span.level += levelOfHeight(cal, grid.slotZ[slot]!);
    span.x0 = Math.min(span.x0, x);
    // A cell reaches from its index to the next one, hence the 1 here and the half for its centre
    // below.
    span.x1 = Math.max(span.x1, x + 1);
    span.y0 = Math.min(span.y0, y);
    span.y1 = Math.max(span.y1, y + 1);
    span.sumX += x + 0.5;
    span.sumY += y + 0.5;
  }
  // The level on which most of a region lies, when there are two: 70 cells on level 1 and 30 on
  // level 0 average 0.7 and give 1. A region without ground gets NaN, which equals no level.
  for (const span of known) span.level = Math.round(span.level / span.cells);
  spans.set(places, known);
  return known;
}

/** In the game's own maps most slots can't be walked on. */
const isGround = (grid: NavGrid, slot: number) => Boolean(grid.slotFlags[slot]! & walkableFlag);

/** Where the map has ground, on any floor. */
export function groundRegion(grid: NavGrid, cal: RadarCalibration): Region {
  // The grid needs at least one walkable slot, or the box stays infinite.
  const region = { x0: Infinity, y0: Infinity, x1: -Infinity, y1: -Infinity };
  for (const [slot, cell] of grid.slotCell.entries()) {
    if (!isGround(grid, slot)) continue;
    region.x0 = Math.min(region.x0, grid.cellIx[cell]!);
    region.x1 = Math.max(region.x1, grid.cellIx[cell]! + 1);
    region.y0 = Math.min(region.y0, grid.cellIy[cell]!);
    region.y1 = Math.max(region.y1, grid.cellIy[cell]! + 1);
  }
  const { left, top, cell } = gridOnRadar(grid, cal);
  return {
    x0: left + region.x0 * cell,
    y0: top + region.y0 * cell,
    x1: left + region.x1 * cell,
    y1: top + region.y1 * cell,
  };
}

/**
 * World y grows upwards and radar y downwards, which is why the subtraction for the top is the
 * other way round. With posY 3000, originY 2500 and a scale of 5, the grid's top lies at 100.
 */
const gridOnRadar = ({ gridWorld, originX, originY }: NavGrid, cal: RadarCalibration) => ({
  cell: gridWorld / cal.scale,
  left: (originX - cal.posX) / cal.scale,
  top: (cal.posY - originY) / cal.scale,
});

/** Names where they have room, along narrow ways turned on their side; the larger place goes first. */
function drawPlaceNames(ctx: CanvasRenderingContext2D, view: GroundView, places: MapPlaces, taken: LabelBox[]) {
  const { cal, scale, pixelRatio, palette, level } = view;
  const { grid, regions } = places;
  const size = (namePx * pixelRatio) / scale;
  const { cell, left, top } = gridOnRadar(grid, cal);
  ctx.font = `400 ${size}px ${palette.fontSans}`;
  ctx.textAlign = 'center';
  ctx.textBaseline = 'middle';
  // A light board's map is grey, where muted words would drown.
  ctx.fillStyle = palette.mode === 'light' ? palette.foreground : palette.mutedForeground;
  ctx.globalAlpha = 0.8;
  // Labels are joined by index, so this must come before filtering and sorting disturb the order
  // of the regions.
  const inOrder = regionSpansOf(places, cal)
    .map((span, i) => ({ ...span, label: regions[i]!.label, id: regions[i]!.id }))
    .filter((span) => span.cells >= leastCells && span.level === level && !span.id.startsWith('bombsite'))
    .toSorted((a, b) => b.cells - a.cells);
  for (const { label, cells, x0, y0, x1, y1, sumX, sumY } of inOrder) {
    // Measured at a fixed 100 px and scaled, so the measured font is the same at any zoom.
    const width = measureText(label, `400 100px ${palette.fontSans}`).width * (size / 100);
    const x = left + (sumX / cells) * cell;
    const y = top + (sumY / cells) * cell;
    const room = { x0: left + x0 * cell, y0: top + y0 * cell, x1: left + x1 * cell, y1: top + y1 * cell };
    const flat = boxAround(x, y, width, size);
    const upright = boxAround(x, y, size, width);
    // The name is centred on the mean of the region's cells and must fit the region's bounding
    // box. For a text of 60 × 10 in a box of 20 × 80 around the same centre, flat fails and
    // upright fits; if neither does, the name is left out.
    const box = [flat, upright].find((each) => isInside(room, each));
    if (!box || taken.some((other) => boxesMeet(other, box, size / 3))) continue;
    // Later, smaller places must keep clear of this name as well as of the site letters.
    taken.push(box);
    if (box === flat) ctx.fillText(label, x, y);
    else {
      ctx.save();
      ctx.translate(x, y);
      // A quarter turn anticlockwise, so the name reads from bottom to top.
      ctx.rotate(-Math.PI / 2);
      ctx.fillText(label, 0, 0);
      ctx.restore();
    }
  }
  ctx.globalAlpha = 1;
}
