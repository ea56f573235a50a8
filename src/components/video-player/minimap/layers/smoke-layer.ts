/*
 * Paints the active smokes of the minimap as cached cloud pictures and places a countdown tag
 * beside each. `SmokeLayer.draw` grows each replay towards the painted tick under one shared
 * deadline, has `drawPicture` renew a picture that is out of date, and copies it to the map with
 * the opacity of the moment. A picture may therefore lag behind the tick while its fade does not.
 * Tags take a separate path: `smokeTagsOf` turns effects into plain records, and `drawSmokeTag`
 * finds room for one and adds its box to `hard`.
 */
import { worldToRadar } from '../../../../shared/maps/radar-calibration.ts';
import type { UtilityEffect } from '../../../../shared/records/artifact.ts';
import type { SmokeReplay } from '../../../../shared/smoke/replay.ts';
import { smokeFade, smokeReplayOf } from '../../../../shared/smoke/smoke-clouds.ts';
import { drawCard } from '../labels/canvas-card.ts';
import { boxAround, type LabelBox, offsetsAround, placeLabel } from '../labels/label-placement.ts';
import type { LayerContext } from './layer-context.ts';
import { smokeFootprintAt, smokeGeometry } from './smoke-shape.ts';
import { drawSmokeVolume } from './smoke-volume.ts';
import { calloutSide, commitCallout, type TagMemory } from '../labels/tag-memory.ts';
import { inDevicePixels, measureText, stampText, textSprite } from '../labels/text-sprites.ts';

/** A smoke's picture, on a canvas of its own. It is drawn again a few times a second. */
type SmokePicture = {
  /**
   * Passed on from one picture of a smoke to its next, so that a redraw needs no new element.
   */
  canvas: HTMLCanvasElement;
  /** Where it lies on the radar. */
  x: number;
  y: number;
  width: number;
  height: number;
  /**
   * The tick that the replay had reached when this was drawn, which can lie before the painted
   * one.
   */
  tick: number;
  /**
   * Animation seconds at the time of drawing, or 0 with reduced motion.
   */
  motionAge: number;
  /**
   * The scale that was wanted, not the one used after the cap on size. Were the capped one stored,
   * a large cloud would look outdated in every painting.
   */
  scale: number;
  level: number;
  mode: string;
  /**
   * An empty picture is kept as well, so that a floor without smoke isn't worked out anew in each
   * painting.
   */
  isEmpty: boolean;
};

const ticksBetweenPictures = 10;
const billowSeconds = 0.18;
/** A picture this far off is wrong, not just old. */
const jumpTicks = 24;
/**
 * Clear room around the voxels, in cells, for tufts and blur that reach past them.
 */
const marginCells = 3;
const largestPicturePx = 512;
/** Time that one painting gives to growing clouds that it jumped into. */
const growMs = 3;
/** Half a cloud, in world units. */
const cloudUnits = 120;
const tagTolerance = 0.1;
const tagPatienceSeconds = 1.5;

/**
 * The end is exclusive: a smoke from tick 100 to 200 shows at 100 and no longer at 200.
 */
export const isActive = ({ startTick, endTick }: UtilityEffect, tick: number) => startTick <= tick && tick < endTick;

/** Keeps the pictures of the smokes between paintings. */
export class SmokeLayer {
  /**
   * Keyed by the effect object itself, so an equal copy of an effect would start with a new
   * picture.
   */
  private readonly pictures = new Map<UtilityEffect, SmokePicture>();
  /** Some cloud is still growing towards the painted tick: paint again soon. */
  isGrowing = false;

  draw(context: LayerContext) {
    const { ctx, utility, tick, tickrate } = context;
    // One deadline for all smokes together: many clouds don't multiply the time spent on growing.
    const deadline = performance.now() + growMs;
    this.isGrowing = false;
    let mayDraw = true;
    // Drops ended smokes, and those that a seek has left behind, so the map holds no more than the
    // active ones. A Map allows deletion while its keys are walked.
    for (const smoke of this.pictures.keys()) if (!isActive(smoke, tick)) this.pictures.delete(smoke);
    for (const smoke of utility) {
      if (smoke.kind !== 'smoke' || !smoke.smokeVoxels || !isActive(smoke, tick)) continue;
      const replay = smokeReplayOf(smoke.smokeVoxels, smoke.endTick);
      if (!replay) continue;
      const grownTick = grow(replay, tick, deadline);
      if (grownTick < tick) this.isGrowing = true;
      let picture = this.pictures.get(smoke);
      // Judged by the grown tick, not the painted one: a cloud that hasn't grown since its last
      // picture gives no reason to redraw through its age in ticks.
      const wanted = this.isOutdated(context, picture, grownTick);
      // One a painting, or the frames would take turns being long; what is plainly wrong can't wait.
      if (wanted === 'now' || (wanted === 'soon' && mayDraw)) {
        picture = drawPicture(context, smoke, replay, grownTick, picture);
        this.pictures.set(smoke, picture);
        // A picture that couldn't wait uses up the turn too, so later smokes that are only due
        // stay with their old one.
        mayDraw = false;
      }
      if (!picture || picture.isEmpty) continue;
      // Its last seconds can be looked through.
      ctx.globalAlpha = 0.94 * Math.sqrt(smokeFade(replay, smoke, tick, tickrate));
      ctx.drawImage(picture.canvas, picture.x, picture.y, picture.width, picture.height);
      ctx.globalAlpha = 1;
    }
  }

  /**
   * Answers 'now' for a missing picture, another floor, another palette mode or a jump in time,
   * 'soon' for mere ageing, and undefined while the picture still serves.
   */
  private isOutdated(context: LayerContext, picture: SmokePicture | undefined, tick: number) {
    if (!picture || picture.level !== context.level || picture.mode !== context.palette.mode) return 'now';
    // Absolute, because playback can be moved backwards as well.
    const ticks = Math.abs(tick - picture.tick);
    if (ticks > jumpTicks) return 'now';
    // A picture made at 2.00 s still counts as still at 2.10 s, but at 2.20 s the billowing is due
    // for a new one.
    const isStill = context.reducedMotion || context.animationSeconds - picture.motionAge < billowSeconds;
    return ticks >= ticksBetweenPictures || !isStill || picture.scale !== pictureScale(context) ? 'soon' : undefined;
  }
}

/** Lets a cloud grow up to a tick, as far as the time allows. Answers the tick it has reached. */
export function grow(replay: SmokeReplay, tick: number, deadlineMs: number): number {
  // The replay is computed on demand: `next` must exist before the cloud at `tick` can be shown.
  const { step, next } = replay.stepAt(tick);
  while (replay.steps.length <= next) {
    // The clock counts only once a step exists, so even a deadline already past leaves something
    // to draw.
    if (performance.now() > deadlineMs && replay.steps.length) return replay.stepTicks[replay.steps.length - 1]!;
    // Asked for in small batches, so that the clock is read in between: with 4 steps present and
    // `next` at 20, the first batch goes to 7.
    replay.run(Math.min(next, replay.steps.length + 3));
  }
  // With a negative step the answer is the first step's tick. It may be later than `tick`, which
  // `draw` doesn't take for growing.
  return step < 0 ? replay.stepTicks[0]! : tick;
}

/**
 * Zooming in past 8 leaves the wanted scale as it is, and so causes no more redraws.
 */
const pictureScale = ({ scale }: LayerContext) => Math.min(8, scale);

function drawPicture(
  context: LayerContext,
  smoke: UtilityEffect,
  replay: SmokeReplay,
  tick: number,
  previous: SmokePicture | undefined,
): SmokePicture {
  const { cal, tickrate, utility, level, palette, rpx, worldR, reducedMotion, animationSeconds } = context;
  // Level 0 is all above the split, another level all up to it; a map without a split shows the
  // full height.
  const [zAbove, zUpTo] =
    cal.splitZ === null ? [-Infinity, Infinity] : level === 0 ? [cal.splitZ, Infinity] : [-Infinity, cal.splitZ];
  const footprint = smokeFootprintAt(replay, smoke, tick, tickrate, utility, zAbove, zUpTo);
  const geometry = smokeGeometry(smoke.smokeVoxels!, footprint, cal);
  const canvas = previous?.canvas ?? document.createElement('canvas');
  const motionAge = reducedMotion ? 0 : animationSeconds;
  const isEmpty = footprint.columns.length === 0;
  const margin = marginCells * geometry.cellSize;
  const x = isEmpty ? 0 : geometry.minX - margin;
  const y = isEmpty ? 0 : geometry.minY - margin;
  const width = isEmpty ? 0 : geometry.maxX + margin - x;
  const height = isEmpty ? 0 : geometry.maxY + margin - y;
  const picture = { canvas, x, y, width, height, tick, motionAge, level, mode: palette.mode, isEmpty };
  const wantedScale = pictureScale(context);
  // Leaves before the canvas is sized, as there is no extent to size it by. The canvas stays in
  // the record for a later picture.
  if (isEmpty) return { ...picture, scale: wantedScale };

  // A cloud 100 radar units wide at a wanted scale of 8 would need 800 pixels, so its scale drops
  // to 5.12.
  const scale = Math.min(wantedScale, largestPicturePx / Math.max(width, height));
  // In steps, so that a growing cloud doesn't need another canvas each time.
  const [widthPx, heightPx] = [width, height].map((length) => Math.ceil((length * scale) / 16) * 16) as [
    number,
    number,
  ];
  const ctx = canvas.getContext('2d')!;
  // Assigning a canvas size clears the canvas and resets its state even if the number is the same,
  // hence the comparison.
  if (canvas.width !== widthPx || canvas.height !== heightPx) {
    canvas.width = widthPx;
    canvas.height = heightPx;
  }
  // A reused canvas still has the transform of its last picture; without this reset the wrong area
  // would be cleared.
  ctx.setTransform(1, 0, 0, 1, 0, 0);
  ctx.clearRect(0, 0, canvas.width, canvas.height);
  // From here on drawing uses radar coordinates, with (x, y) at the canvas corner.
  ctx.setTransform(scale, 0, 0, scale, -x * scale, -y * scale);
  drawSmokeVolume(ctx, {
    geometry,
    kernelScale: 1,
    motionAge,
    tenUnits: worldR(10),
    px: rpx,
    coreRadius: worldR(footprint.radiusWorld * (palette.mode === 'light' ? 1.5 : 0.6)),
    rgb: palette.mode === 'light' ? '240,244,250' : '186,196,210',
    isLight: palette.mode === 'light',
    puffSeed: smoke.smokeVoxels!.entityId,
  });
  // The size is taken back from the rounded canvas, or the picture would be squeezed: 100 units at
  // scale 2 need 200 pixels, get 208, and so cover 104 units.
  return { ...picture, width: canvas.width / scale, height: canvas.height / scale, scale: wantedScale };
}

/** The seconds that a smoke still stands. */
export type SmokeTag = {
  px: number;
  py: number;
  /**
   * Rounded up, so an active smoke never shows 0: 65 ticks left at 64 a second give 2.
   */
  secs: number;
  /**
   * Text size in radar units; the scale turns it into device pixels when drawn.
   */
  font: number;
  color: string;
  alpha: number;
  /**
   * Names the smoke in the tag memory, so it must stay the same from painting to painting.
   */
  key: string;
};

export function smokeTagsOf(context: LayerContext): SmokeTag[] {
  const { utility, tick, tickrate, cal, nameFont, palette, levelAlpha } = context;
  return utility
    .filter((effect) => effect.kind === 'smoke' && isActive(effect, tick))
    .map(({ smokeVoxels, entityId, startTick, endTick, x, y, z }) => {
      // The voxel origin comes first, as `smokeGeometry` centres the cloud there too.
      const at = worldToRadar(cal, smokeVoxels?.origin.x ?? x, smokeVoxels?.origin.y ?? y);
      return {
        px: at.x,
        py: at.y,
        secs: Math.ceil((endTick - tick) / tickrate),
        font: nameFont,
        color: palette.foreground,
        alpha: levelAlpha(z),
        key: String(smokeVoxels?.entityId ?? entityId ?? startTick),
      };
    });
}

export function drawSmokeTag(
  context: LayerContext,
  { px, py, secs, font, color, alpha, key }: SmokeTag,
  obstacles: readonly LabelBox[],
  hard: LabelBox[],
  bounds: LabelBox | undefined,
  memory: TagMemory | undefined,
) {
  const { ctx, palette, rpx, worldR, markerScale, scale } = context;
  // Text is rendered at device size, which is why its measured widths are divided by the scale
  // before they enter the layout.
  const textFont = `700 ${Math.round(font * scale)}px ${palette.fontSans}`;
  const text = textSprite(`${secs}s`, { font: textFont, color });
  // As wide as any time it will show.
  const textWidth = Math.max(measureWidest(textFont), text.inkRight - text.inkLeft) / scale;
  // All measures follow the font: at 10 the padding is 4.2, the icon 9.5, the gap 3 and the height
  // 14.5.
  const padding = 0.42 * font;
  const icon = 0.95 * font;
  const width = 2 * padding + icon + 0.3 * font + textWidth;
  const height = 1.45 * font;

  const anchor = { x: px, y: py };
  // Above the cloud, so that it hides neither the cloud nor who stands in it.
  const reach = worldR(cloudUnits) + rpx(3);
  // Relies on `offsetsAround` giving right, left and above first, in that order.
  const [right, left, above, ...others] = offsetsAround(width, height, reach);
  // Farther off rather than over a name.
  const candidates = [above!, right!, left!, ...others, ...offsetsAround(width, height, reach + 2 * height)];
  const place = (kept: number, holdBlocked: boolean) =>
    placeLabel(obstacles, candidates, width, height, rpx(2), bounds, anchor, {
      kept,
      holdBlocked,
      tolerate: tagTolerance,
      hard,
    });
  // A trial without any kept side. With a memory, its result is only a proposal: `calloutSide`
  // weighs it against the remembered side, and a second placing follows, so that the tag doesn't
  // hop about.
  let placement = place(-1, false);
  let { x, y } = placement;
  if (memory) {
    const { kept, holdBlocked } = calloutSide(memory, `smoke:${key}`, placement.index, tagPatienceSeconds);
    placement = place(kept, holdBlocked);
    ({ x, y } = commitCallout(memory, `smoke:${key}`, placement, anchor));
  }
  const box = boxAround(x, y, width, height);
  // Added after the final placing, so that the tag doesn't block itself.
  hard.push(box);

  ctx.globalAlpha = alpha;
  if (Math.hypot(x - px, y - py) > rpx(1)) {
    ctx.strokeStyle = color;
    ctx.lineWidth = Math.max(rpx(0.8), markerScale);
    ctx.beginPath();
    ctx.moveTo(px, py);
    // Clamping the anchor to the box gives the nearest point of its edge: for a box from x 10 to
    // 40 and y 5 to 15, an anchor at (25, 60) is joined to (25, 15).
    ctx.lineTo(Math.min(box.x1, Math.max(box.x0, px)), Math.min(box.y1, Math.max(box.y0, py)));
    ctx.stroke();
  }
  drawCard(ctx, box, palette, {
    radius: height / 2,
    lineWidth: Math.max(rpx(0.6), 0.7 * markerScale),
    blur: Math.max(3, 0.28 * font * scale),
    drop: Math.max(1, 0.08 * font * scale),
  });
  ctx.globalAlpha = 0.72 * alpha;
  ctx.fillStyle = palette.foreground;
  drawCloud(ctx, box.x0 + padding + icon / 2, y, icon);
  ctx.globalAlpha = alpha;
  inDevicePixels(context, (pixels) => {
    // Aligned right, so that spare width lies between icon and text and the "s" stays in place as
    // digits drop out.
    const left = pixels.x(box.x1 - padding) - (text.inkRight - text.inkLeft);
    stampText(ctx, text, left, pixels.y(y) + (text.ascent - text.descent) / 2);
  });
  ctx.globalAlpha = 1;
}

const widest = new Map<string, number>();
function measureWidest(font: string) {
  let width = widest.get(font);
  // Measured once per font string, which contains the pixel size; another zoom can thus add
  // another entry.
  if (width === undefined) widest.set(font, (width = measureText('18s', font).width));
  return width;
}

function drawCloud(ctx: CanvasRenderingContext2D, x: number, y: number, size: number) {
  ctx.beginPath();
  ctx.arc(x - 0.2 * size, y + 0.1 * size, 0.3 * size, 0, 2 * Math.PI);
  ctx.arc(x + 0.16 * size, y - 0.04 * size, 0.34 * size, 0, 2 * Math.PI);
  // Both discs form one path and are filled once; two fills at this opacity would show a darker
  // overlap.
  ctx.fill();
}
