/*
 * Paints each dropped item but the bomb as a pale rounded bar above a darker ellipse, at the
 * position found for the context's tick. An item without a position at that tick is skipped.
 */
import { worldToRadar } from '../../../../shared/maps/radar-calibration.ts';
import { droppedItemPositionAt, isBomb } from '../../../../shared/replay/bomb.ts';
import type { LayerContext } from './layer-context.ts';

/** Weapons and kits on the ground; the bomb has its own mark. */
export function drawDroppedItems({
  ctx,
  droppedItems,
  tick,
  cal,
  palette,
  levelAlpha,
  rpx,
  dotR,
  markerScale,
}: LayerContext) {
  const size = Math.max(rpx(7), 0.85 * dotR);
  for (const item of droppedItems) {
    const position = isBomb(item) ? null : droppedItemPositionAt(item, tick);
    if (!position) continue;
    const { x, y } = worldToRadar(cal, position.x, position.y);
    const alpha = levelAlpha(position.z) * 0.82;
    // The ellipse under the bar gets 0.45 of the bar's alpha: about 0.37 against 0.82 on the shown
    // floor.
    ctx.globalAlpha = 0.45 * alpha;
    ctx.fillStyle = palette.casing;
    ctx.beginPath();
    ctx.ellipse(x, y + 0.18 * size, 0.9 * size, 0.48 * size, 0, 0, 2 * Math.PI);
    ctx.fill();
    ctx.globalAlpha = alpha;
    ctx.beginPath();
    ctx.roundRect(x - 0.65 * size, y - 0.24 * size, 1.3 * size, 0.48 * size, 0.16 * size);
    ctx.fillStyle = '#e2e8f0';
    ctx.fill();
    ctx.strokeStyle = palette.casing;
    ctx.lineWidth = Math.max(markerScale, rpx(0.8));
    ctx.stroke();
  }
  // The canvas context is shared, so the next layer must not inherit the last item's alpha.
  ctx.globalAlpha = 1;
}
