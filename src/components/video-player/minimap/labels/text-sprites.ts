import type { BoardTransform } from '../layers/layer-context.ts';

/** A text drawn once, in device pixels: outlined text costs too much to draw every frame. */
export type TextSprite = {
  canvas: HTMLCanvasElement;
  /** From the sprite's corner to the text's baseline start. */
  left: number;
  baseline: number;
  /** How far the ink reaches from there. */
  inkLeft: number;
  inkRight: number;
  ascent: number;
  descent: number;
};

export type TextLook = { font: string; color: string; halo?: string; haloWidth?: number };

const limit = 400;
const sprites = new Map<string, TextSprite>();
let measuring: CanvasRenderingContext2D | undefined;

export function textSprite(text: string, look: TextLook): TextSprite {
  const key = `${text}|${look.font}|${look.color}|${look.halo}|${look.haloWidth}`;
  let sprite = sprites.get(key);
  if (!sprite) {
    sprite = drawSprite(text, look);
    if (sprites.size >= limit) sprites.delete(sprites.keys().next().value!);
    sprites.set(key, sprite);
  }
  return sprite;
}

/** After fonts arrived. */
export const forgetTextSprites = () => sprites.clear();

export function measureText(text: string, font: string): TextMetrics {
  measuring ??= document.createElement('canvas').getContext('2d')!;
  measuring.font = font;
  return measuring.measureText(text);
}

function drawSprite(text: string, { font, color, halo, haloWidth = 0 }: TextLook): TextSprite {
  const metrics = measureText(text, font);
  const margin = Math.ceil(haloWidth / 2) + 1;
  const left = Math.ceil(metrics.actualBoundingBoxLeft) + margin;
  const baseline = Math.ceil(metrics.actualBoundingBoxAscent) + margin;
  const canvas = document.createElement('canvas');
  canvas.width = Math.max(1, left + Math.ceil(metrics.actualBoundingBoxRight) + margin);
  canvas.height = Math.max(1, baseline + Math.ceil(metrics.actualBoundingBoxDescent) + margin);
  const context = canvas.getContext('2d')!;
  context.font = font;
  if (halo) {
    context.lineJoin = 'round';
    context.lineWidth = haloWidth;
    context.strokeStyle = halo;
    context.strokeText(text, left, baseline);
  }
  context.fillStyle = color;
  context.fillText(text, left, baseline);
  return {
    canvas,
    left,
    baseline,
    inkLeft: -metrics.actualBoundingBoxLeft,
    inkRight: metrics.actualBoundingBoxRight,
    ascent: metrics.actualBoundingBoxAscent,
    descent: metrics.actualBoundingBoxDescent,
  };
}

type DevicePixels = { x(radarX: number): number; y(radarY: number): number };
type Target = BoardTransform & { ctx: CanvasRenderingContext2D };

/** Draws in device pixels, where sprites and lines stay sharp. */
export function inDevicePixels({ ctx, scale, left, top }: Target, draw: (pixels: DevicePixels) => void) {
  ctx.setTransform(1, 0, 0, 1, 0, 0);
  draw({ x: (radarX) => radarX * scale + left, y: (radarY) => radarY * scale + top });
  ctx.setTransform(scale, 0, 0, scale, left, top);
}

/** Puts a text's ink at a point of the baseline, in device pixels. */
export function stampText(ctx: CanvasRenderingContext2D, sprite: TextSprite, left: number, baseline: number) {
  ctx.drawImage(sprite.canvas, Math.round(left - sprite.inkLeft) - sprite.left, Math.round(baseline) - sprite.baseline);
}
