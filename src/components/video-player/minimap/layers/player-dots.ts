import { levelOfHeight, worldToRadar } from '../../../../shared/maps/radar-calibration.ts';
import type { PlayerSample, PlayerSeries } from '../../../../shared/replay/player-series.ts';
import { type LayerContext, showsPlayer } from './layer-context.ts';

/** One player as drawn in one painting. */
export type PlayerDot = {
  pl: PlayerSeries;
  smp: PlayerSample;
  /** Where the dot is drawn: apart from `truePx` and `truePy` when it was moved out of a stack. */
  px: number;
  py: number;
  truePx: number;
  truePy: number;
  r: number;
  isPov: boolean;
  onOtherLevel: boolean;
  /** Above the usual ground of the floor, in world units. */
  heightDz: number;
  color: string;
  alpha: number;
  blind: { fraction: number } | null;
  number: number | null;
  hovered: boolean;
  led: boolean;
  carrier: boolean;
  /** The others drawn in this dot's stack. */
  stacked: PlayerDot[];
  /** Of its tag: its own name, or a line for everyone in its stack. */
  width: number;
  lines: number;
};

export type PlayerDots = ReadonlyMap<string, PlayerDot>;

const povScale = 1.2;
/** A player one storey up looks a little nearer. */
const heightGrowth = 0.1;
const storeyUnits = 250;

const known = new WeakMap<LayerContext, PlayerDots>();

/** The dots of a painting, computed once for all its layers. */
export function playerDotsFor(context: LayerContext): PlayerDots {
  let dots = known.get(context);
  if (!dots) {
    dots = dotsOf(context);
    known.set(context, dots);
  }
  return dots;
}

function dotsOf(context: LayerContext): PlayerDots {
  const { ser, samples, cal, level, tint, displayPovSteamId, dotR } = context;
  const ground = groundHeight(ser, cal, level);
  const dots = new Map<string, PlayerDot>();
  for (const pl of ser) {
    const smp = samples.get(pl.steamId);
    if (!smp?.alive || !showsPlayer(context, pl.steamId)) continue;
    const { x: px, y: py } = worldToRadar(cal, smp.x, smp.y);
    const isPov = !tint && pl.steamId === displayPovSteamId;
    const heightDz = ground === null ? 0 : smp.z - ground;
    const growth = 1 + heightGrowth * Math.min(1, Math.max(-1, heightDz / storeyUnits));
    dots.set(pl.steamId, {
      pl,
      smp,
      px,
      py,
      truePx: px,
      truePy: py,
      r: dotR * (isPov ? povScale : 1) * growth,
      isPov,
      onOtherLevel: cal.levels.length > 1 && levelOfHeight(cal, smp.z) !== level,
      heightDz,
      color: tint?.hex ?? '',
      alpha: tint?.alpha ?? 1,
      blind: null,
      number: null,
      hovered: false,
      led: false,
      carrier: false,
      stacked: [],
      width: 0,
      lines: 1,
    });
  }
  return dots;
}

const groundHeights = new WeakMap<readonly PlayerSeries[], Map<number, number | null>>();

/** The height at which the round is mostly played on a floor: it mustn't change when somebody dies. */
function groundHeight(ser: readonly PlayerSeries[], cal: LayerContext['cal'], level: number): number | null {
  let byLevel = groundHeights.get(ser);
  if (!byLevel) groundHeights.set(ser, (byLevel = new Map()));
  let height = byLevel.get(level);
  if (height === undefined) {
    const heights: number[] = [];
    for (const { z, alive } of ser) {
      for (let row = 0; row < z.length; row += 4) {
        if (alive[row] === 1 && levelOfHeight(cal, z[row]!) === level) heights.push(z[row]!);
      }
    }
    height = Float64Array.from(heights).sort()[heights.length >> 1] ?? null;
    byLevel.set(level, height);
  }
  return height;
}

/** How far a player's dot was moved: whatever belongs to the player moves along. */
export function displacementOf(dots: PlayerDots, steamId: string | null | undefined): { dx: number; dy: number } {
  const dot = steamId == null ? undefined : dots.get(steamId);
  return dot ? { dx: dot.px - dot.truePx, dy: dot.py - dot.truePy } : { dx: 0, dy: 0 };
}
