/*
 * Paints the bomb on the radar: a pulsing mark while it is planted, a short fading ring once it is
 * defused or explodes, and a labelled box where it lies dropped. A second entry point draws the
 * arc around the player who plants or defuses, at the position of that player's dot. The canvas
 * context is shared, so drawBomb puts globalAlpha back to 1 after painting.
 */
import { worldToRadar } from '../../../../shared/maps/radar-calibration.ts';
import { bombProgressInterrupted } from '../../../../shared/replay/bomb.ts';
import type { ThemePalette } from '../../../../shared/theme/palette.ts';
import { type LayerContext, showsPlayer } from './layer-context.ts';
import { playerDotsFor } from './player-dots.ts';

const endSeconds = 0.8;

export function drawBomb(context: LayerContext) {
  const { ctx, bombEvents, bombState, cal, tick, tickrate, palette, levelAlpha, worldR, rpx, dotR, markerScale } =
    context;
  const plant = bombEvents.find((event) => event.kind === 'planted' && event.tick <= tick && event.x !== undefined);
  if (plant) {
    // The search ignores the current tick, so the end it finds may still lie ahead; until then the
    // mark keeps pulsing.
    const end = bombEvents.find(
      ({ kind, tick: at }) => (kind === 'defused' || kind === 'exploded') && at >= plant.tick,
    );
    const { x, y } = worldToRadar(cal, plant.x!, plant.y ?? 0);
    const alpha = levelAlpha(plant.z ?? 0);
    const ring = (radius: number, width: number, color: string) => {
      ctx.strokeStyle = color;
      ctx.lineWidth = width;
      ctx.beginPath();
      ctx.arc(x, y, radius, 0, 2 * Math.PI);
      ctx.stroke();
    };
    const sinceEnd = end ? (tick - end.tick) / tickrate : 0;
    if (!end || tick <= end.tick) {
      // Swings once a second between 0.1 and 1; a quarter of a second after the plant the sine is
      // 1 and so is the pulse.
      const pulse = 0.55 + 0.45 * Math.sin((2 * Math.PI * (tick - plant.tick)) / tickrate);
      ctx.globalAlpha = alpha;
      ctx.fillStyle = palette.c4;
      ctx.beginPath();
      ctx.arc(x, y, 0.7 * dotR, 0, 2 * Math.PI);
      ctx.fill();
      ctx.globalAlpha = alpha * pulse;
      ring(0.7 * dotR, Math.max(2 * markerScale, 0.15 * dotR), palette.foreground);
      ctx.globalAlpha = alpha * pulse * 0.5;
      ring(dotR * (1.1 + 0.5 * pulse), Math.max(2 * markerScale, 0.15 * dotR), palette.c4);
    } else if (sinceEnd < endSeconds) {
      // The ring grows as it fades: 0.4 s after a blast the share is 0.5, which gives a radius of
      // 200 world units and half the alpha.
      const share = sinceEnd / endSeconds;
      const isBlast = end.kind === 'exploded';
      ctx.globalAlpha = alpha * (1 - share);
      ring(worldR(isBlast ? 400 : 150) * share, Math.max(4, rpx(2)), isBlast ? palette.warning : palette.ct);
    }
    ctx.globalAlpha = 1;
  }
  if (!bombState.dropped) return;
  const { x, y } = worldToRadar(cal, bombState.dropped.x, bombState.dropped.y);
  ctx.globalAlpha = levelAlpha(bombState.dropped.z);
  drawC4Box(ctx, palette, x, y, Math.max(rpx(8), 1.5 * dotR), true, markerScale);
  ctx.globalAlpha = 1;
}

export function drawC4Box(
  ctx: CanvasRenderingContext2D,
  palette: ThemePalette,
  x: number,
  y: number,
  height: number,
  withText: boolean,
  leastLineWidth: number,
) {
  // The outline's alpha is a share of what the caller set, so the caller's value is kept here and
  // put back for the text.
  const { globalAlpha } = ctx;
  ctx.beginPath();
  ctx.roundRect(x - 0.85 * height, y - height / 2, 1.7 * height, height, 0.25 * height);
  ctx.fillStyle = palette.c4;
  ctx.fill();
  ctx.globalAlpha = 0.8 * globalAlpha;
  ctx.strokeStyle = palette.casing;
  ctx.lineWidth = Math.max(leastLineWidth, 0.12 * height);
  ctx.stroke();
  ctx.globalAlpha = globalAlpha;
  if (!withText) return;
  ctx.font = `700 ${0.78 * height}px ${palette.fontSans}`;
  ctx.textAlign = 'center';
  ctx.textBaseline = 'middle';
  ctx.fillStyle = palette.mode === 'light' ? '#fbfcfe' : '#010512';
  ctx.fillText('C4', x, y + 0.05 * height);
  ctx.textAlign = 'start';
  ctx.textBaseline = 'alphabetic';
}

/** How far a plant or a defuse is, around the player who is at it. */
export function drawBombProgress(context: LayerContext) {
  const { ctx, bombAction, ser, data, tick, palette, dotR, markerScale } = context;
  if (!bombAction?.playerSteamId || !showsPlayer(context, bombAction.playerSteamId)) return;
  const dot = playerDotsFor(context).get(bombAction.playerSteamId);
  if (!dot || bombProgressInterrupted(bombAction, ser, data, tick)) return;
  const arc = (share: number, color: string) => {
    ctx.strokeStyle = color;
    ctx.beginPath();
    // Starts at the top and runs clockwise, as y points down; a share of 0.25 ends at the right,
    // and 1 closes the circle.
    ctx.arc(dot.px, dot.py, 1.9 * dotR, -Math.PI / 2, -Math.PI / 2 + share * 2 * Math.PI);
    ctx.stroke();
  };
  ctx.lineWidth = Math.max(3 * markerScale, 0.28 * dotR);
  arc(1, 'rgba(255,255,255,0.25)');
  arc(bombAction.fraction, bombAction.kind === 'plant' ? palette.t : palette.ct);
}
