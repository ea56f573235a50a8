import type { NavGrid } from '../../../../shared/maps/nav-grid.ts';
import { type RadarCalibration, radarSizePx } from '../../../../shared/maps/radar-calibration.ts';
import type { Side } from '../../../../shared/records/basics.ts';
import { hexToRgb } from '../../../../shared/theme/colors.ts';
import type { ThemePalette } from '../../../../shared/theme/palette.ts';
import { type BoardView, homeView } from '../board-view.ts';

/** Which teams see a cell. */
export const sightClass = { none: 0, ct: 1, t: 2, both: 3 } as const;

export type SeenGround = {
  nav: NavGrid;
  /** The sight class of each nav cell, a list for each floor. */
  classes: readonly Uint8Array[];
  fogMask: Record<Side, boolean>;
  /** Changes whenever the ground that is seen does. */
  key: string;
};

export type LosInput = SeenGround & {
  ctx: CanvasRenderingContext2D;
  /** Canvas pixels a radar pixel, before the view. */
  s: number;
  /** Keeps the raster where the map is. */
  radarImg: CanvasImageSource;
  cal: RadarCalibration;
  level: number;
  palette: ThemePalette;
};

type FogPass = { accepts(seenBy: number): boolean; color: number };

const shownAlpha = 0.5;

/** With one side's fog only its sight counts; else all that anyone sees, in three colours. */
function fogPasses({ CT, T }: Record<Side, boolean>, palette: ThemePalette): FogPass[] {
  const ct = { accepts: (seenBy: number) => (seenBy & sightClass.ct) !== 0, color: colorWord(palette.ct) };
  const t = { accepts: (seenBy: number) => (seenBy & sightClass.t) !== 0, color: colorWord(palette.t) };
  if (CT !== T) return [CT ? ct : t];
  const only = (pass: FogPass, wanted: number) => ({ ...pass, accepts: (seenBy: number) => seenBy === wanted });
  return [
    only(ct, sightClass.ct),
    only(t, sightClass.t),
    { accepts: (seenBy) => seenBy === sightClass.both, color: colorWord(palette.good) },
  ];
}

/** As pixel buffers hold it: alpha, blue, green, red. */
function colorWord(hex: string): number {
  const [red, green, blue] = hexToRgb(hex);
  return ((255 << 24) | (blue << 16) | (green << 8) | red) >>> 0;
}

/** What the teams see, as soft colour over the radar. Built anew only for another key. */
export class LosRaster {
  private board: BoardView = homeView;
  private readonly scratch = document.createElement('canvas');
  private readonly grid = document.createElement('canvas');
  private pixels: ImageData | undefined;
  private rasterKey = '';

  reset() {
    this.rasterKey = '';
  }

  setBoardView(view: BoardView) {
    this.board = view;
  }

  drawLoS(input: LosInput) {
    const { ctx, s, key, level, palette } = input;
    const rasterKey = [key, level, palette.presetId, palette.mode].join('|');
    const side = Math.round(radarSizePx * s);
    if (this.scratch.width !== side) {
      this.scratch.width = this.scratch.height = side;
      this.reset();
    }
    if (rasterKey !== this.rasterKey) {
      this.build(input);
      this.rasterKey = rasterKey;
    }
    ctx.save();
    ctx.setTransform(this.board.scale, 0, 0, this.board.scale, this.board.x, this.board.y);
    ctx.globalAlpha = shownAlpha;
    ctx.drawImage(this.scratch, 0, 0);
    ctx.restore();
  }

  private build({ s, radarImg, classes, nav, cal, level, fogMask, palette }: LosInput) {
    const { gridWidth, gridHeight, gridWorld, originX, originY } = nav;
    if (!this.pixels || this.grid.width !== gridWidth || this.grid.height !== gridHeight) {
      this.grid.width = gridWidth;
      this.grid.height = gridHeight;
      this.pixels = new ImageData(gridWidth, gridHeight);
    }
    const words = new Uint32Array(this.pixels.data.buffer);
    const gridContext = this.grid.getContext('2d')!;
    const ctx = this.scratch.getContext('2d')!;
    const cell = (gridWorld / cal.scale) * s;
    // The grid begins where the map's ground does, not at the radar's corner.
    const left = ((originX - cal.posX) / cal.scale) * s;
    const top = ((cal.posY - originY) / cal.scale) * s;
    ctx.clearRect(0, 0, this.scratch.width, this.scratch.height);
    const seen = classes[Math.min(level, classes.length - 1)];
    for (const { accepts, color } of fogPasses(fogMask, palette)) {
      words.fill(0);
      let isEmpty = true;
      for (let at = 0; at < nav.cellByGrid.length; at++) {
        const seenBy = seen?.[nav.cellByGrid[at]!];
        if (!seenBy || !accepts(seenBy)) continue;
        words[at] = color;
        isEmpty = false;
      }
      if (isEmpty) continue;
      gridContext.putImageData(this.pixels, 0, 0);
      ctx.filter = `blur(${Math.max(1, 0.55 * cell)}px)`;
      ctx.drawImage(this.grid, left, top, gridWidth * cell, gridHeight * cell);
      ctx.filter = 'none';
    }
    ctx.globalCompositeOperation = 'destination-in';
    ctx.drawImage(radarImg, 0, 0, radarSizePx * s, radarSizePx * s);
    ctx.globalCompositeOperation = 'source-over';
  }
}
