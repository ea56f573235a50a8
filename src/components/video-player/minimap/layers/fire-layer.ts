/*
 * Turns an inferno's patches into flames and paints them as soft glowing spots. infernoFlames
 * works out place, size and heat of the flames at a tick, and drawFires stamps one shared sprite
 * for each, stretched to its size. Randomness is seeded per patch, so a flame keeps its character
 * between paintings, while the flicker follows the animation time.
 */
import { type RadarCalibration, worldToRadar } from '../../../../shared/maps/radar-calibration.ts';
import type { FirePatch } from '../../../../shared/records/artifact.ts';
import { seededRandom } from '../../../../shared/seeded-random.ts';
import type { LayerContext } from './layer-context.ts';

/** World units that one flame covers. */
const flameUnits = 62;
const growSeconds = 0.35;
const dieSeconds = 0.5;

export type Flame = {
  px: number;
  py: number;
  radiusPx: number;
  phase: number;
  speed: number;
  heat: number;
  /** Seconds since it caught. */
  igniteAge: number;
  parentPosition?: FirePatch['parentPosition'];
};

type FlameView = Pick<LayerContext, 'worldR' | 'reducedMotion' | 'animationSeconds'> & { cal: RadarCalibration };

export function infernoFlames(
  patches: readonly FirePatch[],
  seed: number,
  tick: number,
  tickrate: number,
  { cal, worldR, reducedMotion, animationSeconds }: FlameView,
): Flame[] {
  const flames: Flame[] = [];
  for (const [i, { position, startTick, endTick, parentPosition }] of patches.entries()) {
    const igniteAge = (tick - startTick) / tickrate;
    const left = (endTick - tick) / tickrate;
    // The least of full size, growing and dying counts: 0.175 s after catching, a patch that is
    // not about to end has half its size. With reduced motion it is whole or absent.
    const scale = reducedMotion
      ? Number(igniteAge >= 0 && left > 0)
      : Math.min(1, igniteAge / growSeconds, left / dieSeconds);
    if (scale <= 0) continue;
    // The index is that of the full list, so patches that have not caught yet or have died don't
    // change the look of the others.
    const random = seededRandom(seed * 131 + i * 7919);
    const phase = 2 * Math.PI * random();
    const speed = 2.4 + 2.4 * random();
    const heat = 0.55 + 0.45 * random();
    // The two waves together stay within 7 percent of the size.
    const flicker = reducedMotion
      ? 1
      : 1 + 0.04 * Math.sin(animationSeconds * speed + phase) + 0.03 * Math.sin(1.35 * animationSeconds + 2.6 * phase);
    const { x: px, y: py } = worldToRadar(cal, position.x, position.y);
    const radiusPx = Math.max(0.5, worldR(flameUnits) * scale * flicker);
    flames.push({ px, py, radiusPx, phase, speed, heat, igniteAge, parentPosition });
  }
  return flames;
}

const spritePx = 64;
let glow: HTMLCanvasElement | undefined;

function glowSprite() {
  // Made at the first call and kept; later flames only copy and stretch it.
  if (glow) return glow;
  glow = document.createElement('canvas');
  glow.width = glow.height = spritePx;
  const ctx = glow.getContext('2d')!;
  const middle = spritePx / 2;
  const gradient = ctx.createRadialGradient(middle, middle, 0, middle, middle, middle);
  gradient.addColorStop(0, 'rgba(253,186,116,0.95)');
  gradient.addColorStop(0.5, 'rgba(251,146,60,0.6)');
  gradient.addColorStop(1, 'rgba(239,68,68,0)');
  ctx.fillStyle = gradient;
  ctx.fillRect(0, 0, spritePx, spritePx);
  return glow;
}

export function drawFires(context: LayerContext) {
  const { ctx, utility, tick, tickrate, levelAlpha } = context;
  for (const { kind, patches, startTick, endTick, z } of utility) {
    // The start tick is included and the end tick is not; an inferno without patches is skipped.
    if (kind !== 'inferno' || !patches || tick < startTick || tick >= endTick) continue;
    for (const { px, py, radiusPx, heat } of infernoFlames(patches, startTick, tick, tickrate, context)) {
      ctx.globalAlpha = levelAlpha(z) * heat * 0.85;
      ctx.drawImage(glowSprite(), px - radiusPx, py - radiusPx, 2 * radiusPx, 2 * radiusPx);
    }
  }
  ctx.globalAlpha = 1;
}
