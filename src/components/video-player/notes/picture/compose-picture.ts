import { penWidth, traceStrokes } from '../../pen/paint-strokes.ts';
import type { CoverPlan, Rect } from './cover-plan.ts';
import type { PictureLayer } from './picture-layers.ts';

export type CompositionJob = {
  /** Of the stage, in window pixels. */
  width: number;
  height: number;
  /** Pixels of the picture for one of the window. */
  scale: number;
  /** Shows where no layer is. */
  ground: string;
  layers: PictureLayer[];
  /** The window as it was grabbed, and what of it to draw anew. Without it all of the picture is. */
  grab?: Uint8Array<ArrayBuffer>;
  plan?: CoverPlan;
};

export type ComposedPicture = { image: Uint8Array<ArrayBuffer>; thumb: Uint8Array<ArrayBuffer> | null };

const largestImage = { width: 1920, height: 1080 };
const largestThumb = { width: 528, height: 528 };
const quality = 0.85;

type Size = { width: number; height: number };

function canvasOf({ width, height }: Size) {
  const canvas = new OffscreenCanvas(Math.max(1, Math.round(width)), Math.max(1, Math.round(height)));
  return { canvas, ctx: canvas.getContext('2d')! };
}

/** Makes a note's picture and its thumbnail. Runs in a worker: a large picture takes longer than a frame. */
export async function composePicture(job: CompositionJob): Promise<ComposedPicture | null> {
  const picture = await paint(job);
  const image = picture && (await encode(picture, largestImage));
  return image ? { image, thumb: await encode(picture, largestThumb).catch(() => null) } : null;
}

async function paint(job: CompositionJob): Promise<OffscreenCanvas> {
  const { width, height, grab, plan } = job;
  if (!grab) return paintLayers(job);
  const grabbed = await createImageBitmap(new Blob([grab], { type: 'image/png' }));
  const { canvas, ctx } = canvasOf(grabbed);
  ctx.drawImage(grabbed, 0, 0);
  if (plan) {
    const anew = canvasOf(grabbed);
    anew.ctx.drawImage(paintLayers(job), 0, 0, grabbed.width, grabbed.height);
    anew.ctx.globalCompositeOperation = 'destination-in';
    anew.ctx.drawImage(paintMask(plan, { width, height }, grabbed), 0, 0);
    ctx.drawImage(anew.canvas, 0, 0);
  }
  return canvas;
}

function paintLayers({ width, height, scale, ground, layers }: CompositionJob) {
  const { canvas, ctx } = canvasOf({ width: width * scale, height: height * scale });
  ctx.fillStyle = ground;
  ctx.fillRect(0, 0, canvas.width, canvas.height);
  ctx.scale(scale, scale);
  for (const { source, rect } of layers) {
    ctx.drawImage(source, rect.x, rect.y, rect.width, rect.height);
    source.close();
  }
  return canvas;
}

/** White where the grabbed picture shows what doesn't belong to it. */
function paintMask({ covers, keeps, solids, pen }: CoverPlan, stage: Size, size: Size) {
  const { canvas, ctx } = canvasOf(size);
  ctx.scale(size.width / stage.width, size.height / stage.height);
  ctx.fillStyle = '#fff';
  const each = (rects: Rect[], draw: 'fillRect' | 'clearRect') => {
    for (const { x, y, width, height } of rects) ctx[draw](x, y, width, height);
  };
  each(covers, 'fillRect');
  each(keeps, 'clearRect');
  each(solids, 'fillRect');
  if (pen) {
    ctx.strokeStyle = '#fff';
    ctx.lineCap = 'round';
    ctx.lineJoin = 'round';
    ctx.lineWidth = 2 * penWidth(pen.box.height);
    ctx.beginPath();
    traceStrokes(ctx, pen.strokes, pen.box);
    ctx.stroke();
  }
  return canvas;
}

async function encode(picture: OffscreenCanvas, largest: Size): Promise<Uint8Array<ArrayBuffer>> {
  const scale = Math.min(1, largest.width / picture.width, largest.height / picture.height);
  let sized = picture;
  if (scale < 1) {
    const { canvas, ctx } = canvasOf({ width: picture.width * scale, height: picture.height * scale });
    ctx.imageSmoothingQuality = 'high';
    ctx.drawImage(picture, 0, 0, canvas.width, canvas.height);
    sized = canvas;
  }
  return (await sized.convertToBlob({ type: 'image/webp', quality })).bytes();
}
