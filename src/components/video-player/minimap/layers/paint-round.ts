/*
 * Turns one moment of a round into a picture on a canvas that already holds the ground. The scene
 * is first resolved into a layer context, then the players' dots are dressed and stacked, and only
 * then are the layers painted, from the floor up to the labels. All layers share the dots cached
 * for that one context, which is how a moved or dressed dot reaches each of them. The dots are
 * returned once painting is done.
 */
import { levelOfHeight, type RadarCalibration, radarSizePx } from '../../../../shared/maps/radar-calibration.ts';
import type { Side } from '../../../../shared/records/basics.ts';
import { bombProgressAt, bombStateAt } from '../../../../shared/replay/bomb.ts';
import { tickrateOf } from '../../../../shared/game-constants.ts';
import { type PlayerSample, samplePlayerAt } from '../../../../shared/replay/player-series.ts';
import { playerNumbers } from '../../../../shared/replay/players.ts';
import type { ThemePalette } from '../../../../shared/theme/palette.ts';
import { blindShare } from './blind-share.ts';
import { drawBomb, drawBombProgress, drawC4Box } from './bomb-layer.ts';
import { drawGrenadeBursts } from './burst-layer.ts';
import { drawDoors } from './door-layer.ts';
import { drawPlayerArrow, drawPlayerDisc } from './draw-players.ts';
import { drawFires } from './fire-layer.ts';
import { drawDroppedItems } from './item-layer.ts';
import { drawDamageNumbers, drawDeathMarks, drawKillLines } from './kill-layer.ts';
import { boxAround, type LabelBox } from '../labels/label-placement.ts';
import type { BoardFrame, BoardTransform, LayerContext } from './layer-context.ts';
import { drawNameTags, stackDots } from '../labels/name-tags.ts';
import { type PlayerDot, playerDotsFor } from './player-dots.ts';
import type { RoundData } from '../round-data.ts';
import { drawMuzzleFlashes, drawShotTracers } from './shot-layer.ts';
import { sideInRound } from './side-in-round.ts';
import { drawSmokeTag, type SmokeLayer, smokeTagsOf } from './smoke-layer.ts';
import { beginLabelFrame, type TagMemory } from '../labels/tag-memory.ts';
import { drawTrails } from './trails.ts';

/** Which team's knowledge the board shows. */
export type Sight = {
  fogTeams: Record<Side, boolean>;
  playerVisible(steamId: string): boolean;
  playerIntelAlpha(steamId: string): number;
};

/** One moment of a round, and how to look at it. */
export type BoardScene = BoardTransform & {
  ctx: CanvasRenderingContext2D;
  palette: ThemePalette;
  cal: RadarCalibration;
  round: RoundData;
  tick: number;
  level: number;
  povSteamId: string | undefined;
  frame: BoardFrame;
  cssSide: number;
  trail?: LayerContext['trail'];
  /** Without it everything is known. */
  sight?: Sight;
  tagMemory?: TagMemory;
  /**
   * In canvas pixels, unlike `tagBounds`, which is in radar pixels; `drawTags` converts these.
   */
  tagAvoid?: LabelBox[];
  tagBounds?: LabelBox;
  hasNames: boolean;
  reducedMotion: boolean;
  animationSeconds: number;
  /**
   * Goes to the label memory only; layers animate by `animationSeconds`.
   */
  clockSeconds: number;
};

const otherLevelAlpha = 0.35;
/** On smaller boards figures can't be read. */
const readableSide = 400;
/** Sizes are right for a board of this side, and follow another one slowly. */
const usualSide = 520;
/**
 * In screen pixels on a board of the usual side. A side of 260 gives growth 0.5 and a factor of
 * about 0.68, so 6.5 pixels; a side of 1040 gives about 12.5, and the factor stops at 1.35.
 */
const dotPx = 9.5;
const namePx = 11;

/**
 * Answers a new object each time, and the dots are cached by that object. Calling it twice for one
 * painting would give the second context fresh dots, without colours, flags or displacements.
 */
export function contextOf(scene: BoardScene): LayerContext {
  const { ctx, cal, round, tick, level, frame, cssSide, scale, sight } = scene;
  const { data, ser, sideInput, bursts } = round;
  const pixelRatio = frame.side / Math.max(1, cssSide);
  // Radar pixels for one screen pixel. A frame of 1040 device pixels on 520 CSS pixels has ratio
  // 2: at scale 2 this is 1, at scale 4 it is 0.5, so marks keep their screen size when the board
  // is zoomed.
  const pixel = pixelRatio / scale;
  const growth = cssSide / usualSide;
  const samples = new Map<string, PlayerSample>();
  for (const series of ser) {
    const sample = samplePlayerAt(series, tick);
    // A player without a sample at this tick stays out of the map, and the layers treat that like
    // not being alive.
    if (sample) samples.set(series.steamId, sample);
  }
  const { bomb = [], droppedItems = [] } = data;
  const tickrate = tickrateOf(data);
  return {
    ...scene,
    canvas: ctx.canvas,
    data,
    ser,
    sideInput,
    bursts,
    samples,
    tickrate,
    displayPovSteamId: scene.povSteamId,
    fogActive: sight !== undefined && (sight.fogTeams.CT || sight.fogTeams.T),
    fogTeams: sight?.fogTeams ?? { CT: false, T: false },
    playerVisible: sight?.playerVisible ?? (() => true),
    playerIntelAlpha: sight?.playerIntelAlpha ?? (() => 1),
    dotR: dotPx * pixel * Math.min(1.35, growth ** (growth < 1 ? 0.55 : 0.4)),
    rpx: (pixels) => pixels * pixel,
    worldR: (units) => units / cal.scale,
    // On a map with a single floor nothing is dimmed, whatever its height.
    levelAlpha: (z) => (cal.levels.length > 1 && levelOfHeight(cal, z) !== level ? otherLevelAlpha : 1),
    markerScale: 0.7 * pixel,
    labelScale: 0.7 * pixel,
    nameFont: namePx * pixel * Math.min(1.2, Math.max(1, growth ** 0.4)),
    kills: data.kills ?? [],
    utility: data.utility ?? [],
    bombEvents: bomb,
    droppedItems,
    bombState: bombStateAt(bomb, tick, droppedItems),
    bombAction: bombProgressAt(bomb, tick, tickrate),
  };
}

/** Draws a round at a tick over the ground that is already there. */
export function paintRound(scene: BoardScene, smokes: SmokeLayer): readonly PlayerDot[] {
  const { ctx, scale, left, top, tagMemory, hasNames, clockSeconds, tick } = scene;
  const context = contextOf(scene);
  // From here on the layers draw in radar pixels.
  ctx.setTransform(scale, 0, 0, scale, left, top);
  if (tagMemory) beginLabelFrame(tagMemory, context.data.round.round, tick, context.tickrate, clockSeconds);
  const dots = dressDots(context);
  // Has to come before the first layer: kill lines, tracers and damage numbers ask how far a dot
  // was moved, and would start from the wrong place if it moved after them.
  const leads = stackDots(context, dots);

  drawDoors(context);
  drawFires(context);
  drawTrails(context);
  drawDroppedItems(context);
  smokes.draw(context);
  drawGrenadeBursts(context);
  drawKillLines(context);
  drawDeathMarks(context);
  drawBomb(context);
  drawShotTracers(context);
  drawMuzzleFlashes(context);
  // What is drawn later lies on top. Sorting a copy leaves the order of the returned dots alone.
  for (const dot of dots.toSorted(byImportance)) {
    if (dot.onOtherLevel) drawPlayerArrow(context, dot);
    else drawPlayerDisc(context, dot);
    if (dot.carrier) drawCarriedBomb(context, dot);
  }
  drawBombProgress(context);
  if (hasNames) {
    drawTags(context, leads, scene.tagAvoid ?? []);
    drawDamageNumbers(context);
  }
  // Leaves the identity transform behind, not the one the caller had set.
  ctx.resetTransform();
  return dots;
}

/**
 * The point-of-view player sorts last, even on another floor; among the rest, those on other
 * floors come first and end up underneath.
 */
const byImportance = (a: PlayerDot, b: PlayerDot) =>
  Number(a.isPov) - Number(b.isPov) || Number(b.onOtherLevel) - Number(a.onOtherLevel);

/**
 * Writes into the cached dots themselves, so `playerDotsFor` hands the same looks to every layer.
 * Must run before anything reads a dot's colour, number or carrier flag.
 */
function dressDots(context: LayerContext): PlayerDot[] {
  const { data, palette, levelAlpha, playerIntelAlpha, bombState, bombAction, tick, tickrate, cssSide } = context;
  const numbers = playerNumbers(data.players);
  const dots = [...playerDotsFor(context).values()];
  for (const dot of dots) {
    const { steamId, teamNum } = dot.pl;
    dot.color = sideInRound(context, teamNum) === 'CT' ? palette.ct : palette.t;
    dot.alpha = levelAlpha(dot.smp.z) * playerIntelAlpha(steamId);
    // Null on boards under 400 CSS pixels, and for a player who has no number.
    dot.number = cssSide >= readableSide ? (numbers.get(steamId) ?? null) : null;
    dot.carrier = bombState.carrierSteamId === steamId;
    const fraction = blindShare(data.blinds ?? [], steamId, tick, tickrate);
    dot.blind = fraction > 0 ? { fraction } : null;
    dot.led = bombAction?.playerSteamId === steamId;
  }
  return dots;
}

function drawCarriedBomb(
  { ctx, palette, rpx, dotR, markerScale, cssSide }: LayerContext,
  { px, py, alpha }: PlayerDot,
) {
  ctx.globalAlpha = alpha;
  const height = Math.max(rpx(5), dotR);
  drawC4Box(ctx, palette, px + 1.5 * dotR, py - 1.45 * dotR, height, cssSide >= readableSide, markerScale);
  ctx.globalAlpha = 1;
}

function drawTags(context: LayerContext, leads: readonly PlayerDot[], avoid: readonly LabelBox[]) {
  const { tagMemory, dotR, scale, left, top } = context;
  const area = tagArea(context, 4);
  // Canvas pixels back to radar pixels: with left 100 and scale 2, an x of 300 becomes 100.
  const hard = avoid.map(({ x0, y0, x1, y1 }) => ({
    x0: (x0 - left) / scale,
    y0: (y0 - top) / scale,
    x1: (x1 - left) / scale,
    y1: (y1 - top) / scale,
  }));
  // Only leads are listed, so a carrier inside a stack is found through `stacked`. The offsets
  // repeat those of `drawCarriedBomb` and have to change with them.
  const carried = leads
    .flatMap((lead) => [lead, ...lead.stacked])
    .filter(({ carrier }) => carrier)
    .map(({ px, py }) => boxAround(px + 1.5 * dotR, py - 1.45 * dotR, 1.7 * dotR, dotR));
  // The same list passes through the name tags and then through every smoke tag, so names are
  // placed first.
  const taken: LabelBox[] = [];
  drawNameTags(context, leads, carried, taken, hard, area);
  for (const tag of smokeTagsOf(context)) drawSmokeTag(context, tag, taken, hard, area, tagMemory);
}

/** Where tags may stand, in radar pixels: on the canvas, and a little off its edge. */
export function tagArea(context: LayerContext, marginX: number, marginY = marginX): LabelBox {
  const { canvas, rpx, tagBounds, scale, left, top } = context;
  // One axis of the area: the stretch of radar that is on the canvas, less the margin, then cut to
  // the bounds. With from -200, length 1024 and scale 2 it runs from 100 to 612 before margins, or
  // to the radar's edge if that comes sooner.
  const span = (from: number, length: number, margin: number, low = -Infinity, high = Infinity) => {
    const start = Math.max(-from / scale, 0) + margin;
    // When the margins eat up the whole stretch, it shrinks to nothing at `start` instead of
    // turning inside out.
    const end = Math.max(start, Math.min((length - from) / scale, radarSizePx) - margin);
    return [Math.max(start, low), Math.max(start, low, Math.min(end, high))] as const;
  };
  const [x0, x1] = span(left, canvas.width, rpx(marginX), tagBounds?.x0, tagBounds?.x1);
  const [y0, y1] = span(top, canvas.height, rpx(marginY), tagBounds?.y0, tagBounds?.y1);
  return { x0, y0, x1, y1 };
}
