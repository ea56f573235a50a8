import { seededRandom } from '../../../../shared/seeded-random.ts';
import { columnCenter, type SmokeGeometry, type SmokePuffs, smokePuffs } from './smoke-shape.ts';

export type SmokeVolume = {
  geometry: SmokeGeometry;
  kernelScale: number;
  /** Seconds for which the smoke has billowed. */
  motionAge: number;
  /** Ten world units in radar pixels. */
  tenUnits: number;
  px(pixels: number): number;
  coreRadius: number;
  rgb: string;
  isLight: boolean;
  puffSeed: number;
};

const puffShare = 0.3;
const folds = [0.28, 0.52, 0.76];
/** How far beyond its voxels a smoke may be seen, in voxels: never through a wall. */
const spill = 0.3;

/** The tufts over columns at least `inset` as deep as the deepest. */
function outlineOf({ count, cx, cy, radius, depthRatio }: SmokePuffs, inset: number, scale: number): Path2D {
  const path = new Path2D();
  for (let i = 0; i < count; i++) {
    if (depthRatio[i]! < inset) continue;
    const r = radius[i]! * scale * (1 - 0.3 * inset);
    path.moveTo(cx[i]! + r, cy[i]!);
    path.arc(cx[i]!, cy[i]!, r, 0, 2 * Math.PI);
  }
  return path;
}

const tufts = new Map<string, HTMLCanvasElement>();

/** A soft disc, made once: blurring each would take longer than all the rest. */
function tuft(rgb: string): HTMLCanvasElement {
  let canvas = tufts.get(rgb);
  if (!canvas) {
    canvas = document.createElement('canvas');
    canvas.width = canvas.height = 32;
    const ctx = canvas.getContext('2d')!;
    const gradient = ctx.createRadialGradient(16, 16, 0, 16, 16, 16);
    gradient.addColorStop(0.35, `rgba(${rgb},1)`);
    gradient.addColorStop(1, `rgba(${rgb},0)`);
    ctx.fillStyle = gradient;
    ctx.fillRect(0, 0, 32, 32);
    tufts.set(rgb, canvas);
  }
  return canvas;
}

/** Draws one smoke on a clear canvas of its own: its parts paint only on each other. */
export function drawSmokeVolume(ctx: CanvasRenderingContext2D, volume: SmokeVolume) {
  const { geometry, kernelScale, motionAge, tenUnits, px, coreRadius, rgb, isLight, puffSeed } = volume;
  const { centerX, centerY, cellSize, minX, minY, maxX, maxY, footprint } = geometry;
  const pixelScale = ctx.getTransform().a;
  const blur = (radius: number) => (ctx.filter = `blur(${(radius * pixelScale).toFixed(2)}px)`);
  const puffs = smokePuffs(geometry, motionAge);
  const body = outlineOf(puffs, 0, kernelScale);

  blur(Math.max(px(1.2), 0.9 * tenUnits));
  ctx.fillStyle = isLight ? 'rgb(148,160,174)' : 'rgb(160,170,186)';
  ctx.fill(body);
  ctx.filter = 'none';
  ctx.globalCompositeOperation = 'source-atop';

  const core = ctx.createRadialGradient(centerX, centerY, 0, centerX, centerY, Math.max(coreRadius, 4 * cellSize));
  core.addColorStop(0, `rgba(${rgb},0.58)`);
  core.addColorStop(0.5, `rgba(${rgb},0.22)`);
  core.addColorStop(1, `rgba(${rgb},0)`);
  ctx.fillStyle = core;
  ctx.fillRect(minX - 2 * cellSize, minY - 2 * cellSize, maxX - minX + 4 * cellSize, maxY - minY + 4 * cellSize);

  ctx.globalAlpha = 0.11;
  ctx.fillStyle = '#e2e8f0';
  for (const inset of folds) ctx.fill(outlineOf(puffs, inset, kernelScale));

  for (const [i, column] of footprint.columns.entries()) {
    const weight = footprint.columnWeights[i]!;
    const random = seededRandom(puffSeed ^ Math.imul(column + 1, 2654435761));
    if (weight <= 0 || random() >= puffShare) continue;
    const offset = tenUnits * (0.6 + 0.9 * random());
    const angle = 2 * Math.PI * random() + motionAge * (0.12 + 0.1 * random());
    const radius = tenUnits * (2.6 + 1.7 * random());
    const breathing = 1 + 0.08 * Math.sin(motionAge * (1.1 + 0.8 * random()) + column);
    const isBright = random() < 0.5;
    const { x, y } = columnCenter(geometry, column);
    const reach = radius * breathing;
    ctx.globalAlpha = (isBright ? 0.2 : 0.16) * weight;
    ctx.drawImage(
      isBright ? tuft('238,242,248') : tuft('100,116,139'),
      x + Math.cos(angle) * offset - reach,
      y + Math.sin(angle) * offset - reach,
      2 * reach,
      2 * reach,
    );
  }

  // No halo around it: smoke ends where its voxels do, or it would shine through walls.
  ctx.globalCompositeOperation = 'destination-in';
  ctx.globalAlpha = 1;
  blur(0.2 * cellSize);
  const room = new Path2D();
  const side = cellSize * (1 + 2 * spill);
  for (const column of footprint.columns) {
    const { x, y } = columnCenter(geometry, column);
    room.rect(x - side / 2, y - side / 2, side, side);
  }
  ctx.fill(room);
  ctx.filter = 'none';
  ctx.globalCompositeOperation = 'source-over';
}
