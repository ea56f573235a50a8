/*
 * Paints a player's dot in one of two forms: an arrow with place and heading only, or a disc whose
 * fill level is the health, with pointer, blindness and number. Both lay the height shadow first,
 * then the pointer, then what goes on top, so the order of the calls decides what covers what. The
 * disc's fill and rings come from a cache of small canvases; the number is stamped last, in device
 * pixels. Both expect globalAlpha to be 1 on entry, because the shadow carries its alpha in its
 * colours, and both leave it at 1.
 */
import type { LayerContext } from './layer-context.ts';
import type { PlayerDot } from './player-dots.ts';
import { inDevicePixels, textSprite } from '../labels/text-sprites.ts';

/** Height above the usual ground from which a dot throws a shadow, and at which that is full. */
const shadowFromUnits = 50;
const shadowFullUnits = 200;
const smallestNumberPx = 9;
const oneDigit = 1.2;
const moreDigits = 0.95;
/** A single 1 looks too far right when its ink is centred. */
const oneShift = 0.04;
/** More than this of a dot lies under the white disc of the blind. */
const blindNumber = 0.5;

const outlineWidthOf = ({ dotR, markerScale }: LayerContext) => Math.max(markerScale, 0.165 * dotR);

/** On the radar the y axis points down. */
export const headingOf = (yaw: number) => {
  // Yaw grows counterclockwise with y up, canvas angles clockwise with y down, hence the negated
  // sine: a yaw of 90 gives -π/2, which points up.
  const angle = (yaw * Math.PI) / 180;
  return Math.atan2(-Math.sin(angle), Math.cos(angle));
};

function fillCircle(ctx: CanvasRenderingContext2D, x: number, y: number, r: number) {
  ctx.beginPath();
  ctx.arc(x, y, r, 0, 2 * Math.PI);
  ctx.fill();
}

function ring(ctx: CanvasRenderingContext2D, x: number, y: number, r: number, width: number, color: string) {
  ctx.lineWidth = width;
  ctx.strokeStyle = color;
  ctx.beginPath();
  ctx.arc(x, y, r, 0, 2 * Math.PI);
  ctx.stroke();
}

export function drawHeightShadow(
  ctx: CanvasRenderingContext2D,
  x: number,
  y: number,
  r: number,
  alpha: number,
  dz: number,
  rpx: LayerContext['rpx'],
) {
  // NaN would pass the comparison and make createRadialGradient throw.
  if (!Number.isFinite(dz) || dz < shadowFromUnits) return;
  // 0 at 50 units, 0.5 at 125 and 1 from 200 on; size, distance and darkness grow with it.
  const share = Math.min(1, (dz - shadowFromUnits) / (shadowFullUnits - shadowFromUnits));
  const size = r * (0.68 + 0.08 * share);
  const middle = y + r * (0.72 + 0.14 * share) + rpx(2.2 + 2.2 * share);
  const dark = alpha * (0.26 + 0.12 * share);
  const gradient = ctx.createRadialGradient(x, middle, 0, x, middle, size);
  gradient.addColorStop(0, `rgba(0,0,0,${dark})`);
  gradient.addColorStop(0.78, `rgba(0,0,0,${0.9 * dark})`);
  gradient.addColorStop(1, 'rgba(0,0,0,0)');
  ctx.fillStyle = gradient;
  fillCircle(ctx, x, middle, size);
}

/**
 * Lays out a triangle and leaves painting it to the caller. Tip, back and half width are in dot
 * radii, along and across the heading, so the pointer scales with the dot.
 */
function tracePointer(
  ctx: CanvasRenderingContext2D,
  { px, py, r, smp }: PlayerDot,
  tip: number,
  back: number,
  half: number,
) {
  const heading = headingOf(smp.yaw);
  const [cos, sin] = [Math.cos(heading), Math.sin(heading)];
  ctx.beginPath();
  ctx.moveTo(px + cos * tip * r, py + sin * tip * r);
  ctx.lineTo(px + (cos * back - sin * half) * r, py + (sin * back + cos * half) * r);
  ctx.lineTo(px + (cos * back + sin * half) * r, py + (sin * back - cos * half) * r);
  ctx.closePath();
}

/** Only where a player is and looks: for another floor, and for boards too small for more. */
export function drawPlayerArrow(context: LayerContext, dot: PlayerDot) {
  const { ctx, palette, markerScale, rpx } = context;
  const { px, py, r, isPov, blind, hovered, color, alpha, heightDz } = dot;
  const width = outlineWidthOf(context);
  drawHeightShadow(ctx, px, py, r, alpha, heightDz, rpx);
  // Blindness fades the arrow, as it has no disc to whiten: a fraction of 0.5 leaves 0.575 of the
  // alpha, a full one 0.15.
  ctx.globalAlpha = blind ? alpha * Math.max(0.15, 1 - Math.min(1, blind.fraction) * 0.85) : alpha;
  tracePointer(ctx, dot, 2, 0.5, 0.7);
  ctx.lineJoin = 'round';
  ctx.lineWidth = width * (isPov ? 1.6 : 2);
  ctx.strokeStyle = isPov ? palette.you : palette.dotOutline;
  ctx.stroke();
  ctx.fillStyle = color;
  ctx.fill();
  ctx.globalAlpha = alpha;
  if (isPov) {
    const glow = ctx.createRadialGradient(px, py, r, px, py, 1.95 * r);
    glow.addColorStop(0, `rgba(${palette.youRgb},0.22)`);
    glow.addColorStop(1, `rgba(${palette.youRgb},0)`);
    ctx.fillStyle = glow;
    fillCircle(ctx, px, py, 1.95 * r);
  }
  if (hovered) {
    const around = Math.max(3 * markerScale, 0.36 * r);
    ring(ctx, px, py, r + 1.75 * width + around / 2, around, palette.hoverRing);
  }
  ctx.globalAlpha = 1;
}

type DiscSprite = { canvas: HTMLCanvasElement; /** From its middle to its edge, in radar pixels. */ reach: number };

const discs = new Map<string, HTMLCanvasElement>();
const discLimit = 300;
/** Finer than the screen, so that a disc between two pixels stays sharp. */
const discDetail = 2;

/** Well, fill and rings of a disc, drawn once for each look: they are most of a painting's lines. */
function discSprite(
  { palette, markerScale, scale }: LayerContext,
  { r, isPov, color, smp }: PlayerDot,
  width: number,
): DiscSprite {
  const reach = r + 1.6 * width;
  const side = Math.ceil(2 * reach * scale * discDetail);
  const health = Math.min(1, Math.max(0, smp.health / 100));
  // The side stands for radius, line width and scale together. What else changes the look has to
  // be in the key, or a disc with an old look would be shown.
  const key = [side, color, isPov, smp.health, palette.presetId, palette.mode].join('|');
  let canvas = discs.get(key);
  if (!canvas) {
    canvas = document.createElement('canvas');
    canvas.width = canvas.height = side;
    const disc = canvas.getContext('2d')!;
    disc.scale(side / (2 * reach), side / (2 * reach));
    disc.translate(reach, reach);
    disc.fillStyle = palette.dotWell;
    fillCircle(disc, 0, 0, r);
    if (health > 0) {
      // Angle at which the surface meets the rim. At a health of 0.25 it is 30 degrees, and the
      // arc runs through the bottom to 150, filling a quarter of the height; at 1 it is the whole
      // circle.
      const surface = Math.asin(1 - 2 * health);
      disc.fillStyle = color;
      disc.beginPath();
      disc.arc(0, 0, r, surface, Math.PI - surface);
      disc.fill();
    }
    ring(disc, 0, 0, r, width, color);
    if (isPov) ring(disc, 0, 0, r + 0.55 * width, Math.max(markerScale, 0.6 * width), palette.casing);
    ring(disc, 0, 0, r + width, width, isPov ? palette.you : palette.dotOutline);
    // A Map keeps insertion order, so this drops the disc that was made first, even if it is still
    // in use; it is then drawn again when needed.
    if (discs.size >= discLimit) discs.delete(discs.keys().next().value!);
    discs.set(key, canvas);
  }
  return { canvas, reach };
}

/** The disc's fill level shows health, the pointer at its edge the way the player looks. */
export function drawPlayerDisc(context: LayerContext, dot: PlayerDot) {
  const { ctx, palette, rpx } = context;
  const { px, py, r, isPov, blind, hovered, color, alpha, heightDz, smp } = dot;
  const width = outlineWidthOf(context);
  const health = Math.min(1, Math.max(0, smp.health / 100));
  drawHeightShadow(ctx, px, py, r, alpha, heightDz, rpx);
  ctx.globalAlpha = alpha;
  tracePointer(ctx, dot, 1.74, 1.06, 0.58);
  ctx.lineJoin = 'round';
  ctx.lineWidth = width;
  ctx.strokeStyle = palette.dotOutline;
  ctx.stroke();
  ctx.fillStyle = isPov ? palette.you : color;
  ctx.fill();

  // Comes after the pointer, so that the rings cover the pointer's base at 1.06 radii.
  const { canvas, reach } = discSprite(context, dot, width);
  ctx.drawImage(canvas, px - reach, py - reach, 2 * reach, 2 * reach);
  if (blind) {
    ctx.globalAlpha = alpha * 0.9 * Math.min(1, blind.fraction);
    ctx.fillStyle = palette.blindFill;
    fillCircle(ctx, px, py, 0.8 * r);
    ctx.globalAlpha = alpha;
  }
  if (hovered) ring(ctx, px, py, r + 2.2 * width, width, palette.hoverRing);
  if (dot.number !== null) drawNumber(context, dot, health);
  ctx.globalAlpha = 1;
}

/** In device pixels, to stay sharp at any zoom. */
function drawNumber(context: LayerContext, dot: PlayerDot, health: number) {
  const { ctx, palette, frame, cssSide, scale } = context;
  const text = String(dot.number);
  // Canvas pixels for one CSS pixel, so that the least size holds on the screen; without a frame
  // it is taken as 1.
  const pixelRatio = frame ? frame.side / Math.max(cssSide, 1) : 1;
  inDevicePixels(context, ({ x, y }) => {
    const r = dot.r * scale;
    const share = text.length > 1 ? moreDigits : oneDigit;
    const size = Math.max(Math.round(smallestNumberPx * pixelRatio), Math.round(r * share));
    const font = `700 ${size}px ${palette.fontSans}`;
    const over = textSprite(text, { font, color: palette.casing });
    const isBlind = (dot.blind?.fraction ?? 0) > blindNumber;
    const under = isBlind ? over : textSprite(text, { font, color: dot.color });

    const shift = text === '1' ? Math.round(size * oneShift) : 0;
    // Centres the ink and not the advance width, then steps back from the baseline start to the
    // sprite's corner. Whole pixels keep the copy sharp.
    const left = Math.round(x(dot.px) - (over.inkRight - over.inkLeft) / 2 - over.inkLeft) - shift - over.left;
    const top = Math.round(y(dot.py) + (over.ascent - over.descent) / 2) - over.baseline;
    const { width, height } = over.canvas;
    // The number changes its colour where the fill begins.
    const surface = health < 1 ? within(Math.round(y(dot.py) + r - 2 * r * health) - top, height) : 0;
    // Above the surface the number has the dot's colour, unless the player is quite blind, and
    // below it the casing colour. With r = 20 and a health of 0.25 the cut lies 10 pixels below
    // the dot's middle.
    if (surface > 0) ctx.drawImage(under.canvas, 0, 0, width, surface, left, top, width, surface);
    const rest = health > 0 ? height - surface : 0;
    if (rest > 0) ctx.drawImage(over.canvas, 0, surface, width, rest, left, top + surface, width, rest);
  });
}

const within = (value: number, most: number) => Math.min(most, Math.max(0, value));
