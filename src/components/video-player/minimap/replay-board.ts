import { tickrateOf } from '../../../shared/game-constants.ts';
import {
  type RadarCalibration,
  type RadarPoint,
  radarCalibrationOf,
  radarSizePx,
  worldToRadar,
} from '../../../shared/maps/radar-calibration.ts';
import type { ArtifactRound } from '../../../shared/records/artifact.ts';
import { tickAtWallMs } from '../../../shared/replay/demo-clock.ts';
import { roundLabel } from '../../../shared/replay/match-rounds.ts';
import { clockDisplayAt } from '../../../shared/replay/round-clock.ts';
import type { ThemePalette } from '../../../shared/theme/palette.ts';
import type { VideoClock } from '../clock/video-clock.ts';
import { actionRegion, followAction } from './auto-camera.ts';
import { BoardCamera } from './board-camera.ts';
import { type BoardView, freeArea, type MapCamera, type Region } from './board-view.ts';
import { groundRegion } from './ground/board-ground.ts';
import { BoardLoop } from './board-loop.ts';
import { BoardPainter } from './board-painter.ts';
import { drawMessage, loadingMessage, missingMessage } from './board-message.ts';
import { drawClockCard, layoutClockCard } from './labels/clock-card.ts';
import { fallbackCalibration } from './ground/fallback-calibration.ts';
import {
  type BoardLayout,
  type BoardMode,
  type ControlInsets,
  frameGeometry,
  measureLayout,
} from './frame-geometry.ts';
import type { BoardTransform, LayerContext } from './layers/layer-context.ts';
import type { MapData } from './ground/read-map-data.ts';
import type { MapControl } from './map-control.ts';
import type { PlayerDot } from './layers/player-dots.ts';
import { drawPinMark } from './pin-mark.ts';
import { prepareJumps } from './prepare-jumps.ts';
import type { RoundData, RoundStore } from './round-data.ts';

/** What the board is told; a running loop always sees the latest. */
export type BoardInputs = {
  video: HTMLVideoElement | null;
  /** The moment on screen, in seconds of the video. */
  now(): number;
  clock: VideoClock;
  mapName: string | undefined;
  map: MapData | undefined;
  rounds: readonly ArtifactRound[] | undefined;
  /** There won't be any. */
  roundsFailed: boolean;
  store: RoundStore;
  isGameRunning: boolean;
  mode: BoardMode;
  povSteamId: string | undefined;
  levelPin: number | null;
  trail: LayerContext['trail'];
  /** The view follows the players who fight. */
  autoCamera: boolean;
  mapControl: MapControl;
  insets?: ControlInsets;
  palette: ThemePalette;
  reducedMotion: boolean;
  /** A few times a second of the match. */
  onMoment?(round: RoundData, tick: number): void;
  /** The user moved the map. */
  onCamera?(camera: MapCamera): void;
};

/** Marks and names in a picture are as large as on a board of this side: it is mostly looked at small. */
const pictureSidePx = 400;
const pinPx = 24;
/** Names stand beside players at the edge. */
const aroundGroundPx = 40;
/** Between two moves that follow the action. */
const followMs = 900;
const momentsPerSecond = 8;
const longestStepSeconds = 0.25;
/** Tags glide for a moment after anything changed. */
const settleMs = 400;
const clockPx = 17;

/** One picture to paint elsewhere than on the page. */
export type BoardFrameRequest = {
  /** None between two rounds. */
  round: RoundData | undefined;
  tick: number;
  /** Moves what is animated. */
  videoSeconds: number;
  /** In the canvas's shape. */
  region: Region;
  /** A spot to mark, in radar pixels. */
  pin?: RadarPoint;
};

type Painted = {
  tick: number;
  round: RoundData;
  dots: readonly PlayerDot[];
  palette: ThemePalette;
};

/** Owns the canvas: its size, its view, and when it is painted. The layers only draw. */
export class ReplayBoard {
  readonly canvas: HTMLCanvasElement;
  readonly camera: BoardCamera;
  /** The last painting that showed a round. */
  painted: Painted | undefined;
  /** Where the map lies on the canvas. */
  mapPlace: (BoardTransform & { cal: RadarCalibration }) | undefined;
  private inputs: BoardInputs | undefined;
  private readonly loop: BoardLoop;
  private readonly painter = new BoardPainter();
  private layout: BoardLayout | undefined;
  private isGone = false;
  private lastPaintMs = 0;
  private busyUntilMs = 0;
  private animationSeconds = 0;
  /** 0 while the match runs at its own speed, 1 when it stands. */
  private still = 1;
  private prepared: RoundData | undefined;
  private lastFollowMs = 0;
  private moment = '';

  constructor(canvas: HTMLCanvasElement) {
    this.canvas = canvas;
    canvas.ariaLabel = '2D replay';
    this.loop = new BoardLoop((timestampMs) => this.paint(timestampMs));
    this.camera = new BoardCamera({
      square: () => this.measure().square,
      reducedMotion: () => this.inputs?.reducedMotion ?? false,
      onChange: (byHand) => {
        if (byHand) this.inputs?.onCamera?.(this.camera.mapCamera);
        this.wake();
      },
    });
  }

  get isResting() {
    return !this.loop.isRunning;
  }

  update(inputs: BoardInputs) {
    this.inputs = inputs;
    this.layout = undefined;
    this.wake();
  }

  readonly wake = () => {
    this.busyUntilMs = performance.now() + settleMs;
    this.loop.wake();
  };

  /** After fonts arrived. */
  redrawGround() {
    this.painter.forgetGround();
    this.wake();
  }

  /** The last picture stays, fitted in, until the next one is painted. */
  resize(width: number, height: number) {
    this.layout = undefined;
    const ratio = window.devicePixelRatio || 1;
    const [widthPx, heightPx] = [Math.round(width * ratio), Math.round(height * ratio)];
    const { canvas } = this;
    if (widthPx <= 0 || heightPx <= 0) return;
    if (canvas.width !== widthPx || canvas.height !== heightPx) {
      const old = this.painted && new OffscreenCanvas(canvas.width, canvas.height);
      old?.getContext('2d')?.drawImage(canvas, 0, 0);
      canvas.width = widthPx;
      canvas.height = heightPx;
      if (old) {
        const scale = Math.min(widthPx / old.width, heightPx / old.height);
        const [fitWidth, fitHeight] = [old.width * scale, old.height * scale];
        canvas
          .getContext('2d')
          ?.drawImage(old, (widthPx - fitWidth) / 2, (heightPx - fitHeight) / 2, fitWidth, fitHeight);
      }
    }
    this.wake();
  }

  /** Until something wakes it. */
  rest() {
    this.loop.stop();
  }

  dispose() {
    this.isGone = true;
    this.loop.dispose();
  }

  /** Measured once, until something moves. */
  private measure(): BoardLayout {
    this.layout ??= measureLayout(this.canvas, this.inputs?.mode ?? 'full');
    return this.layout;
  }

  /** Answers whether there is more to paint. */
  paint(nowMs: number): boolean {
    const { inputs, canvas } = this;
    const ctx = canvas.width ? canvas.getContext('2d') : null;
    if (!inputs || !ctx) return false;
    const { video, palette } = inputs;
    const elapsed = Math.min(longestStepSeconds, Math.max(0, (nowMs - this.lastPaintMs) / 1000));
    this.lastPaintMs = nowMs;
    const isMoving = Boolean(video && !video.paused && !video.ended);
    const target = isMoving && !video!.seeking && video!.playbackRate <= 1 ? 0 : 1;
    this.still += Math.sign(target - this.still) * Math.min(elapsed * 4, Math.abs(target - this.still));
    this.animationSeconds += elapsed * (1 - this.still);

    const { rounds, roundsFailed, store, mode } = inputs;
    const tick = this.tickNow(inputs);
    if (tick === undefined || !rounds) {
      const geometry = frameGeometry(this.measure(), canvas, { mode });
      drawMessage(ctx, roundsFailed ? missingMessage : loadingMessage, geometry, palette);
      return isMoving;
    }
    const shown = this.roundAt(tick);
    this.drawRound(ctx, inputs, shown, tick, nowMs);
    if (shown && shown !== this.prepared) {
      this.prepared = shown;
      canvas.ariaLabel = `2D replay, ${roundLabel(shown.data.round.round)}`;
      const { isGameRunning } = inputs;
      prepareJumps({ round: shown, rounds, store, isGameRunning, isShown: () => this.prepared === shown });
    }
    return (
      isMoving || Boolean(video?.seeking) || this.camera.isMoving || this.painter.isGrowing || nowMs < this.busyUntilMs
    );
  }

  /** Undefined between rounds, and while it is on its way. */
  roundAt(tick: number): RoundData | undefined {
    const round = this.inputs?.rounds?.find(({ startTick, endTick }) => startTick <= tick && tick < endTick + 1);
    return round && this.inputs?.store.get(round.round);
  }

  /** What there is to see of the map, in radar pixels; all of it while its ground isn't known. */
  get mapRegion(): Region {
    const grid = this.inputs?.map?.grid;
    if (!grid || !this.mapPlace) return { x0: 0, y0: 0, x1: radarSizePx, y1: radarSizePx };
    const { x0, y0, x1, y1 } = groundRegion(grid, this.mapPlace.cal);
    return {
      x0: Math.max(0, x0 - aroundGroundPx),
      y0: Math.max(0, y0 - aroundGroundPx),
      x1: Math.min(radarSizePx, x1 + aroundGroundPx),
      y1: Math.min(radarSizePx, y1 + aroundGroundPx),
    };
  }

  isLive() {
    return !this.isGone;
  }

  ready() {
    return this.mapPlace !== undefined && this.inputs?.map !== undefined;
  }

  setLivePaused(isPaused: boolean) {
    if (isPaused) this.rest();
    else this.wake();
  }

  /** Smokes grow a little with each painting after a jump. */
  isCaughtUp() {
    return !this.painter.isGrowing;
  }

  /** Paints a part of the map, as large as the canvas, at any tick. */
  renderFrame(canvas: HTMLCanvasElement, { round, tick, videoSeconds, region, pin }: BoardFrameRequest) {
    const { inputs, mapPlace } = this;
    if (!inputs || !mapPlace) return;
    const ctx = canvas.getContext('2d', { willReadFrequently: true })!;
    const side = Math.max(canvas.width, canvas.height);
    const scale = canvas.width / (region.x1 - region.x0);
    const look = {
      cal: mapPlace.cal,
      round,
      tick,
      frame: { x: 0, y: 0, side },
      cssSide: pictureSidePx,
      scale,
      left: -region.x0 * scale,
      top: -region.y0 * scale,
      animationSeconds: videoSeconds,
      clockSeconds: videoSeconds,
    };
    new BoardPainter({ paintsOnce: true }).paint(ctx, { ...inputs, mode: 'full' }, look);
    if (!pin) return;
    const [x, y] = [look.left + pin.x * scale, look.top + pin.y * scale];
    drawPinMark(ctx, x, y, (pinPx * side) / pictureSidePx, inputs.palette);
  }

  private tickNow({ clock: { sync, videoStartTime, nudgeMs }, now }: BoardInputs): number | undefined {
    return sync ? Math.max(0, tickAtWallMs(sync, videoStartTime - nudgeMs + now() * 1000)) : undefined;
  }

  private drawRound(
    ctx: CanvasRenderingContext2D,
    inputs: BoardInputs,
    shown: RoundData | undefined,
    tick: number,
    nowMs: number,
  ) {
    const { mode, mapName, palette, insets } = inputs;
    const isFull = mode === 'full';
    const cal =
      (mapName && radarCalibrationOf(mapName)) || (shown ? fallbackCalibration(shown.data) : this.mapPlace?.cal);
    const geometry = frameGeometry(this.measure(), this.canvas, { mode, insets });
    const { frame, cssSide, clockAvoid, tagAvoid, textArea } = geometry;
    if (!cal) {
      drawMessage(ctx, loadingMessage, geometry, palette);
      return;
    }
    const view = this.camera.viewAt(nowMs);
    const pixelRatio = frame.side / cssSide;
    const scale = (frame.side / radarSizePx) * view.scale;
    const left = frame.x + view.x * pixelRatio;
    const top = frame.y + view.y * pixelRatio;
    this.mapPlace = { cal, scale, left, top };
    const dots = this.painter.paint(ctx, inputs, {
      ...this.mapPlace,
      round: shown,
      tick,
      frame,
      cssSide,
      tagAvoid,
      animationSeconds: this.animationSeconds,
      clockSeconds: nowMs / 1000,
    });
    if (!shown || !dots) return;
    this.painted = { tick, round: shown, dots, palette };
    if (!isFull) return;
    const moment = `${shown.data.round.round}:${Math.floor((tick / tickrateOf(shown.data)) * momentsPerSecond)}`;
    if (moment !== this.moment && inputs.onMoment) {
      inputs.onMoment(shown, tick);
      // What it shows may cover other parts of the board now.
      this.layout = undefined;
    }
    this.moment = moment;
    if (inputs.autoCamera) this.follow(shown, view, tick, nowMs);
    const { round, bomb = [] } = shown.data;
    const clock = clockDisplayAt(tick, round, tickrateOf(shown.data), bomb);
    if (!clock) return;
    const bounds = textArea ?? { x0: 0, y0: 0, x1: this.canvas.width, y1: this.canvas.height };
    const content = { ...clock, label: roundLabel(round.round) };
    const size = Math.round(clockPx * pixelRatio);
    drawClockCard(ctx, layoutClockCard(content, size, bounds, 0, clockAvoid, palette, pixelRatio), palette);
  }

  private follow({ data: { bomb = [] } }: RoundData, view: BoardView, tick: number, nowMs: number) {
    if (this.camera.isMoving || nowMs - this.lastFollowMs < followMs) return;
    this.lastFollowMs = nowMs;
    const { dots } = this.painted!;
    const { cal } = this.mapPlace!;
    const plant = bomb.find(({ kind, tick: at, x }) => kind === 'planted' && at <= tick && x !== undefined);
    const region = actionRegion(dots, plant && worldToRadar(cal, plant.x!, plant.y ?? 0));
    const { square } = this.measure();
    const wanted = region && followAction(view, region, square.width, freeArea(square));
    if (wanted) this.camera.animateTo(wanted);
  }
}
