import type { WindowBridge } from '../../../../shared/rpc/window-bridge.ts';
import type { CaptureTarget, DrawnStrokes } from '../../stage/capture-target.ts';
import type { ComposedPicture, CompositionJob } from './compose-picture.ts';
import { planCovers, type Rect } from './cover-plan.ts';
import { pictureLayers } from './picture-layers.ts';
import type { PictureAnswer, PictureRequest } from './picture-worker.ts';

type Grab = WindowBridge['grabPicture'];

export type CapturedPicture = ComposedPicture & { aspect: number };

type Options = {
  target: CaptureTarget;
  /** Missing where the shell can't: then the picture is put together whole. */
  grab?: Grab;
  /** What is on screen may change from now on. */
  onTaken(): void;
};

/** In window pixels. */
const smallestStage = 8;
const widestPicture = 1920;

/** The picture that the page shows, without the controls and the drawing over it. */
export async function capturePicture({ target, grab, onTaken }: Options): Promise<CapturedPicture | null> {
  const { sources } = target;
  const rect = grab ? wholePixels(target.rect) : target.rect;
  const { root, video } = sources;
  const { width, height } = rect;
  if (width < smallestStage || height < smallestStage) {
    onTaken();
    return null;
  }
  const pen = sources.pen?.strokes.length ? within(sources.pen, rect) : null;
  try {
    const plan = grab && planCovers({ root, stage: rect, pen });
    const layers = !grab || plan ? await pictureLayers({ root, video, stage: rect }) : [];
    const grabbed = await grab?.(rect);
    onTaken();
    if (grab && !grabbed) return null;
    // Put together whole, a picture is as sharp as the recording; a repaired one needs no more than the screen has.
    const ownScale = Math.min(widestPicture / width, Math.max(devicePixelRatio, (video?.videoWidth ?? 0) / width));
    const scale = grab ? devicePixelRatio : ownScale;
    const ground = getComputedStyle(root).backgroundColor;
    const job = { width, height, scale, ground, layers, plan, ...(grabbed && { grab: grabbed }) };
    const picture = await composeInWorker(job);
    return picture && { ...picture, aspect: width / height };
  } catch (error) {
    console.warn('The picture of a note could not be taken:', error);
    return null;
  } finally {
    onTaken();
  }
}

/** The system grabs no part of a pixel. */
const wholePixels = ({ x, y, width, height }: Rect): Rect => {
  const [left, top] = [Math.ceil(x), Math.ceil(y)];
  return { x: left, y: top, width: Math.floor(x + width) - left, height: Math.floor(y + height) - top };
};

const within = ({ strokes, box }: DrawnStrokes, { x, y }: Rect): DrawnStrokes => ({
  strokes,
  box: { ...box, left: box.left - x, top: box.top - y },
});

let worker: Worker | undefined;
let lastId = 0;

/** Kept for the next picture: to start it takes longer than to use it. */
export function composeInWorker(job: CompositionJob): Promise<ComposedPicture | null> {
  worker ??= new Worker(new URL('./picture-worker.ts', import.meta.url), { type: 'module' });
  const id = ++lastId;
  const answering = worker;
  return new Promise((resolve, reject) => {
    const listening = new AbortController();
    const { signal } = listening;
    answering.addEventListener(
      'message',
      ({ data }: MessageEvent<PictureAnswer>) => {
        if (data.id !== id) return;
        listening.abort();
        resolve(data.picture);
      },
      { signal },
    );
    answering.addEventListener(
      'error',
      (event) => {
        listening.abort();
        worker = undefined;
        reject(new Error(event.message));
      },
      { signal },
    );
    answering.postMessage(
      { id, job } satisfies PictureRequest,
      job.layers.map(({ source }) => source),
    );
  });
}
