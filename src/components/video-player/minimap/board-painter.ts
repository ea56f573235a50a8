import { type RadarCalibration, radarSizePx } from '../../../shared/maps/radar-calibration.ts';
import { BoardGround, drawGround } from './ground/board-ground.ts';
import type { LabelBox } from './labels/label-placement.ts';
import type { BoardFrame, BoardTransform } from './layers/layer-context.ts';
import { LosRaster } from './ground/los-raster.ts';
import { paintRound } from './layers/paint-round.ts';
import type { PlayerDot } from './layers/player-dots.ts';
import { loadedRadarBitmap } from './ground/radar-cache.ts';
import { radarGround } from './ground/radar-tints.ts';
import type { BoardInputs } from './replay-board.ts';
import type { RoundData } from './round-data.ts';
import { playersLevel } from './shown-level.ts';
import { SmokeLayer } from './layers/smoke-layer.ts';
import { createTagMemory } from './labels/tag-memory.ts';

/** One moment, and how it lies on the canvas. */
export type BoardLook = BoardTransform & {
  cal: RadarCalibration;
  /** Without it only the map is painted. */
  round: RoundData | undefined;
  tick: number;
  frame: BoardFrame;
  cssSide: number;
  tagAvoid?: LabelBox[];
  animationSeconds: number;
  clockSeconds: number;
};

/** Paints the map and what happens on it, and remembers what makes the next painting quick and steady. */
export class BoardPainter {
  private readonly ground = new BoardGround();
  private readonly los = new LosRaster();
  private readonly smokes = new SmokeLayer();
  private readonly tagMemory = createTagMemory();
  private level = 0;
  /** Nothing of its ground is needed again. */
  private readonly paintsOnce: boolean;

  constructor({ paintsOnce = false } = {}) {
    this.paintsOnce = paintsOnce;
  }

  /** Some smoke isn't as large yet as at the painted tick. */
  get isGrowing() {
    return this.smokes.isGrowing;
  }

  /** After fonts arrived. */
  forgetGround() {
    this.ground.forget();
  }

  /** Answers the players, unless there is no round to show. */
  paint(ctx: CanvasRenderingContext2D, inputs: BoardInputs, look: BoardLook): readonly PlayerDot[] | undefined {
    const { mode, map, palette, povSteamId, mapControl, trail, reducedMotion } = inputs;
    const { cal, round, tick, frame, cssSide, scale, left, top } = look;
    const isFull = mode === 'full';
    const level = inputs.levelPin ?? playersLevel(cal, { round, tick, povSteamId }) ?? this.level;
    this.level = level;
    const address = map?.radars[level];
    const bitmap = address ? loadedRadarBitmap(address) : undefined;
    const radar = address && bitmap ? radarGround(address, bitmap, palette) : undefined;
    const place = { cal, level, frame, scale, left, top, palette };
    const backgroundAlpha = isFull ? 1 : 0.88;
    const pixelRatio = frame.side / cssSide;
    const ground = { ...place, radar, map, pixelRatio, backgroundAlpha, hasWords: isFull };
    if (this.paintsOnce) drawGround(ctx, ground);
    else this.ground.draw(ctx, ground);
    if (radar && mapControl.seen) {
      const s = frame.side / radarSizePx;
      this.los.setBoardView({ scale: scale / s, x: left, y: top });
      this.los.drawLoS({ ...mapControl.seen, ctx, s, radarImg: radar, cal, level, palette });
    }
    if (!round) return undefined;
    const { tagMemory } = this;
    const scene = {
      ...look,
      ...place,
      ctx,
      round,
      povSteamId,
      trail,
      sight: mapControl.sight,
      tagMemory,
      reducedMotion,
    };
    return paintRound({ ...scene, hasNames: isFull }, this.smokes);
  }
}
