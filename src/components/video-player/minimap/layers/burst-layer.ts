/*
 * Paints flashbangs and HE grenades going off, timed by the current tick and not by a clock, so
 * going back to a tick shows the same stage again. The time since the start becomes a share from 0
 * to 1 that drives radius, fade and spread. Directions come from a generator seeded by the event,
 * and globalAlpha is 1 again at the end.
 */
import { worldToRadar } from '../../../../shared/maps/radar-calibration.ts';
import { seededRandom } from '../../../../shared/seeded-random.ts';
import type { LayerContext } from './layer-context.ts';

const bursts = {
  flash: { seconds: 0.6, reachUnits: 180, color: '#ffffff' },
  he: { seconds: 0.7, reachUnits: 150, color: '#fb923c' },
};

/** Flashbangs and grenades going off. */
export function drawGrenadeBursts({ ctx, utility, cal, tick, tickrate, levelAlpha, worldR, rpx }: LayerContext) {
  for (const { kind, startTick, x: worldX, y: worldY, z } of utility) {
    if (kind !== 'flash' && kind !== 'he') continue;
    const { seconds, reachUnits, color } = bursts[kind];
    // 0.3 s into a flash the share is 0.5: the ring has half its reach and half its alpha.
    const share = (tick - startTick) / tickrate / seconds;
    if (share < 0 || share > 1) continue;
    // Made anew in each painting from values of the event, so rays and sparks keep their
    // directions from frame to frame. This needs the calls to random to stay in the same order
    // within a burst.
    const random = seededRandom(startTick * 17 + Math.round(Math.abs(worldY)));
    const { x, y } = worldToRadar(cal, worldX, worldY);
    const alpha = levelAlpha(z) * (1 - share);
    const reach = worldR(reachUnits);
    const glow = (radius: number, stops: readonly [number, string][]) => {
      const gradient = ctx.createRadialGradient(x, y, 0, x, y, radius);
      for (const [at, stop] of stops) gradient.addColorStop(at, stop);
      ctx.fillStyle = gradient;
      ctx.beginPath();
      ctx.arc(x, y, radius, 0, 2 * Math.PI);
      ctx.fill();
    };
    ctx.globalAlpha = alpha;
    ctx.strokeStyle = color;
    ctx.lineWidth = Math.max(3, rpx(1.5));
    ctx.beginPath();
    ctx.arc(x, y, reach * share, 0, 2 * Math.PI);
    ctx.stroke();
    if (kind === 'flash') {
      const turn = Math.PI * random();
      // The rays move outwards and shorten: at a share of 0.5 they run from 0.525 to 0.885 of the
      // reach.
      const from = reach * (0.25 + 0.55 * share);
      const to = from + reach * 0.45 * (1 - 0.4 * share);
      ctx.lineWidth = Math.max(2, rpx(1));
      ctx.beginPath();
      for (let ray = 0; ray < 8; ray++) {
        const angle = turn + (ray * Math.PI) / 4;
        ctx.moveTo(x + Math.cos(angle) * from, y + Math.sin(angle) * from);
        ctx.lineTo(x + Math.cos(angle) * to, y + Math.sin(angle) * to);
      }
      ctx.stroke();
      ctx.globalAlpha = 0.6 * alpha;
      glow(0.55 * reach, [
        [0, 'rgba(255,255,255,1)'],
        [1, 'rgba(255,255,255,0)'],
      ]);
      continue;
    }
    ctx.globalAlpha = 0.75 * alpha;
    glow(0.6 * reach, [
      [0, 'rgba(254,240,138,0.95)'],
      [0.5, 'rgba(251,146,60,0.7)'],
      [1, 'rgba(239,68,68,0)'],
    ]);
    ctx.globalAlpha = alpha;
    ctx.fillStyle = '#fdba74';
    for (let spark = 0; spark < 6; spark++) {
      const angle = 2 * Math.PI * random();
      const distance = reach * (0.3 + 0.9 * random()) * share;
      ctx.beginPath();
      ctx.arc(x + Math.cos(angle) * distance, y + Math.sin(angle) * distance, Math.max(1.5, rpx(0.8)), 0, 2 * Math.PI);
      ctx.fill();
    }
  }
  ctx.globalAlpha = 1;
}
