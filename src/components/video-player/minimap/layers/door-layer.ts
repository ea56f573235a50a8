/*
 * Draws doors as turned rectangles with a dot at the hinge, in the state they had at the current
 * tick. A sample is picked for the tick, the corners of the door's box are turned and moved into
 * the world, and the result is projected onto the radar. Doors without samples, or removed since
 * the round began, are left out.
 */
import { worldToRadar } from '../../../../shared/maps/radar-calibration.ts';
import type { Door } from '../../../../shared/records/artifact.ts';
import type { LayerContext } from './layer-context.ts';

/** A broken door is gone until the next round. */
const isGone = ({ removedTicks }: Door, roundStart: number, tick: number) =>
  removedTicks?.some((removed) => removed >= roundStart && removed <= tick) ?? false;

export function drawDoors({ ctx, data, tick, cal, palette, levelAlpha, rpx }: LayerContext) {
  for (const door of data.doors ?? []) {
    // The latest sample up to now holds; before the first one, that first sample stands in.
    const sample = door.samples.findLast((each) => each.tick <= tick) ?? door.samples[0];
    if (!sample || isGone(door, data.round.startTick, tick)) continue;
    const { position, angles, locked, state } = sample;
    const { mins, maxs } = door;
    const yaw = (angles.y * Math.PI) / 180;
    const corners = [
      [mins.x, mins.y],
      [maxs.x, mins.y],
      [maxs.x, maxs.y],
      [mins.x, maxs.y],
    ] as const;
    const color = locked ? palette.bad : state === 0 ? palette.warning : state === 2 ? palette.good : palette.t;
    const alpha = levelAlpha(position.z + (mins.z + maxs.z) / 2);

    ctx.beginPath();
    for (const [x, y] of corners) {
      // Corners are relative to the door's position, so they are turned by the yaw first and moved
      // after; at 90 degrees a corner (x, y) goes to (-y, x).
      const at = worldToRadar(
        cal,
        position.x + x * Math.cos(yaw) - y * Math.sin(yaw),
        position.y + x * Math.sin(yaw) + y * Math.cos(yaw),
      );
      ctx.lineTo(at.x, at.y);
    }
    ctx.closePath();
    ctx.fillStyle = ctx.strokeStyle = color;
    ctx.globalAlpha = 0.3 * alpha;
    ctx.fill();
    ctx.globalAlpha = alpha;
    ctx.lineWidth = rpx(1.5);
    ctx.lineJoin = 'round';
    ctx.stroke();
    const hinge = worldToRadar(cal, position.x, position.y);
    ctx.beginPath();
    ctx.arc(hinge.x, hinge.y, rpx(2.2), 0, 2 * Math.PI);
    ctx.fill();
    if (locked) {
      ctx.font = `700 ${rpx(8)}px ${palette.fontSans}`;
      ctx.textAlign = 'center';
      ctx.fillText('×', hinge.x, hinge.y - rpx(3));
    }
  }
  ctx.globalAlpha = 1;
}
