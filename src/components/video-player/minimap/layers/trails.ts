/*
 * Draws the recent path of each shown, living player as a ribbon that grows wider and stronger
 * towards the player. `drawTrails` picks the players and their opacity, `trailPoints` gathers the
 * rows, and the points are then moved onto the radar. `trailRibbon` thins them out and adds
 * normals and widths, from which `fillRibbon` builds one polygon. Each point's `t` travels along
 * and governs both its width and its shift towards the displaced dot.
 */
import { levelOfHeight, worldToRadar } from '../../../../shared/maps/radar-calibration.ts';
import { lastRowAt, type PlayerSeries, samplePlayerAt } from '../../../../shared/replay/player-series.ts';
import { type LayerContext, showsPlayer } from './layer-context.ts';
import { displacementOf, playerDotsFor } from './player-dots.ts';
import { sideInRound } from './side-in-round.ts';

/** World units between two rows that nobody runs: a respawn. */
const jumpUnits = 400;
const leastStepPx = 4;
const gradientStops = 11;
const fadeExponent = 1.4;
const trailAlpha = 0.42;
const povTrailAlpha = 0.62;
const endWidth = 0.4;
const povEndWidth = 0.5;
const startWidth = 0.16;
const casingAlpha = 0.4;
const otherLevelAlpha = 0.35;
const leastAlpha = 0.004;

/** `t` runs from 0 where the trail fades out to 1 at the player. */
export type TrailPoint = { x: number; y: number; z: number; t: number };
/**
 * (nx, ny) is the unit normal and `hw` the half width, already lengthened at corners.
 */
export type RibbonPoint = { px: number; py: number; nx: number; ny: number; hw: number; t: number };

const ease = (share: number) => Math.min(1, Math.max(0, share));

export function trailPoints(series: PlayerSeries, tick: number, tickrate: number, seconds: number): TrailPoint[] {
  const window = seconds * tickrate;
  // Written as a negation so that NaN ends here too.
  if (!(window > 0)) return [];
  const { ticks, x, y, z, alive } = series;
  const points: TrailPoint[] = [];
  let previous = -1;
  // Walks back from the painted tick, so the first break cuts off all that is older.
  for (let row = lastRowAt(ticks, tick); row >= 0; row--) {
    // A row in which the player is dead ends the trail, so an earlier life is never joined to this
    // one.
    if (ticks[row]! < tick - window || alive[row] !== 1) break;
    if (previous >= 0 && Math.hypot(x[row]! - x[previous]!, y[row]! - y[previous]!) > jumpUnits) break;
    // With 2 seconds at 64 ticks the window is 128, so a row 32 ticks old gets 0.75.
    points.push({ x: x[row]!, y: y[row]!, z: z[row]!, t: ease(1 - (tick - ticks[row]!) / window) });
    previous = row;
  }
  if (!points.length) return points;
  // Collected newest first, while ribbon and gradient run from the old end to the player.
  points.reverse();
  // Rows may end before the painted tick; the sampled place closes the gap up to the player.
  const now = samplePlayerAt(series, tick);
  if (now) points.push({ x: now.x, y: now.y, z: now.z, t: 1 });
  return points;
}

type FlatPoint = { px: number; py: number; t: number };

/** The middle line of a trail with its width at every point; corners keep their width. */
export function trailRibbon(points: readonly FlatPoint[], fromWidth: number, toWidth: number): RibbonPoint[] {
  const kept: FlatPoint[] = [];
  for (const point of points) {
    const last = kept.at(-1);
    // A point within 4 pixels of the last one is dropped, as its direction would be mostly noise.
    // Its `t` is handed on, so the end still reaches 1 and full width.
    if (!last || (point.px - last.px) ** 2 + (point.py - last.py) ** 2 > leastStepPx ** 2) kept.push({ ...point });
    else last.t = point.t;
  }
  if (kept.length < 2) return [];
  const towards = (from: FlatPoint, to: FlatPoint) => {
    const length = Math.hypot(to.px - from.px, to.py - from.py) || 1;
    return { x: (to.px - from.px) / length, y: (to.py - from.py) / length };
  };
  return kept.map((point, i) => {
    const before = kept[i - 1];
    const after = kept[i + 1];
    const incoming = before && towards(before, point);
    const outgoing = after && towards(point, after);
    let x = (incoming?.x ?? 0) + (outgoing?.x ?? 0);
    let y = (incoming?.y ?? 0) + (outgoing?.y ?? 0);
    const length = Math.hypot(x, y);
    // On an exact reversal the two directions cancel out, so the incoming one is used instead of
    // dividing by nearly 0.
    if (length < 1e-6) [x, y] = [incoming?.x ?? 1, incoming?.y ?? 0];
    else [x, y] = [x / length, y / length];
    // A slanted cut across a corner must be longer to keep the ribbon's width: a right angle gives
    // 1 / 0.707, about 1.41. The cap of 2 prevents spikes at sharp turns.
    let miter = 1;
    if (incoming && outgoing) {
      const along = incoming.x * x + incoming.y * y;
      miter = along > 0.001 ? Math.min(1 / along, 2) : 2;
    }
    const width = fromWidth + (toWidth - fromWidth) * point.t;
    return { px: point.px, py: point.py, nx: -y, ny: x, hw: (width / 2) * miter, t: point.t };
  });
}

function fillRibbon(
  ctx: CanvasRenderingContext2D,
  ribbon: readonly RibbonPoint[],
  rgb: string,
  alpha: number,
  extra: number,
) {
  const first = ribbon[0];
  const last = ribbon.at(-1);
  // The gradient needs two separate ends, so a path that closes on its start is not painted.
  if (!first || !last || Math.hypot(last.px - first.px, last.py - first.py) < 0.001) return;
  // The fade follows the straight line between the ends, not the path's length.
  const gradient = ctx.createLinearGradient(first.px, first.py, last.px, last.py);
  // A canvas gradient is linear between stops, so eleven of them imitate the curve: halfway, the
  // opacity is about 0.38 of the full one.
  for (let stop = 0; stop < gradientStops; stop++) {
    const t = stop / (gradientStops - 1);
    gradient.addColorStop(t, `rgba(${rgb},${(alpha * t ** fadeExponent).toFixed(4)})`);
  }
  ctx.fillStyle = gradient;
  ctx.beginPath();
  // Out along one side and back along the other; on an empty path the first `lineTo` acts as a
  // move.
  for (const { px, py, nx, ny, hw } of ribbon) ctx.lineTo(px + nx * (hw + extra), py + ny * (hw + extra));
  for (let i = ribbon.length - 1; i >= 0; i--) {
    const { px, py, nx, ny, hw } = ribbon[i]!;
    ctx.lineTo(px - nx * (hw + extra), py - ny * (hw + extra));
  }
  ctx.closePath();
  ctx.fill();
}

export function drawTrails(context: LayerContext) {
  const { ctx, trail, ser, samples, cal, tick, tickrate, level, tint, palette, dotR, markerScale } = context;
  if (!trail || !(trail.seconds > 0) || !(trail.strength > 0)) return;
  const dots = playerDotsFor(context);
  for (const series of ser) {
    const sample = samples.get(series.steamId);
    if (!sample?.alive || !showsPlayer(context, series.steamId)) continue;
    const side = sideInRound(context, series.teamNum);
    if (context.fogActive && !context.fogTeams[side]) continue;
    const isPov = series.steamId === context.displayPovSteamId;
    let alpha = (isPov ? povTrailAlpha : trailAlpha) * trail.strength * (tint?.alpha ?? 1);
    alpha *= context.playerIntelAlpha(series.steamId);
    if (cal.levels.length > 1 && levelOfHeight(cal, sample.z) !== level) alpha *= otherLevelAlpha;
    // Checked after all factors are in, to spare invisible trails the costlier steps.
    if (alpha <= leastAlpha) continue;
    const points = trailPoints(series, tick, tickrate, trail.seconds);
    if (points.length < 2) continue;

    // Dots may be moved off their true place. The shift counts in full at the player and fades to
    // nothing along the trail, so the ribbon meets the drawn dot while its old end stays true.
    const { dx, dy } = displacementOf(dots, series.steamId);
    const flat = points.map(({ x, y, t }) => {
      const at = worldToRadar(cal, x, y);
      return { px: at.x + dx * t, py: at.y + dy * t, t };
    });
    const ribbon = trailRibbon(flat, dotR * startWidth, dotR * (isPov ? povEndWidth : endWidth));
    const rgb = tint?.rgb ?? (side === 'CT' ? palette.ctRgb : palette.tRgb);
    // The dark casing goes first and reaches farther on each side; painted second, it would cover
    // the colour.
    fillRibbon(ctx, ribbon, '0,0,0', alpha * casingAlpha, Math.max(0.6 * markerScale, 0.1 * dotR));
    fillRibbon(ctx, ribbon, rgb, alpha, 0);
  }
}
