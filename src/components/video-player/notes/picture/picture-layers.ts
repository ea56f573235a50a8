import { videoPictureRect } from '../../stage/picture-rect.ts';
import { isVisible, type Rect } from './cover-plan.ts';

/** One picture that the page is made of. */
export type PictureLayer = { source: ImageBitmap | VideoFrame; rect: Rect };

/** Drawn by a graphics card, which forgets them after each frame. */
const webglSelector = 'canvas[data-engine]';

const nextFrame = () => new Promise((resolve) => requestAnimationFrame(resolve));

type Source = { root: HTMLElement; video: HTMLVideoElement | null; stage: Rect };

/** The recording's own frame and every canvas over it, from the lowest to the highest. */
export async function pictureLayers({ root, video, stage }: Source): Promise<PictureLayer[]> {
  const within = ({ x, y, width, height }: Rect): Rect => ({ x: x - stage.x, y: y - stage.y, width, height });
  const layers: Promise<PictureLayer>[] = [];
  const frame = video && frameOf(video);
  if (frame) layers.push(Promise.resolve({ source: frame.source, rect: within(frame.rect) }));

  const canvases = [...root.querySelectorAll('canvas')]
    .filter((canvas) => canvas.width > 0 && canvas.height > 0 && !canvas.matches('[data-capture-pen]'))
    .filter(isVisible)
    .map((canvas) => ({ canvas, level: stackingLevel(canvas, root) }))
    .toSorted((a, b) => a.level - b.level);
  for (const { canvas } of canvases) {
    const rect = within(canvas.getBoundingClientRect());
    const ready = canvas.matches(webglSelector) ? nextFrame() : undefined;
    const copy = ready ? ready.then(() => createImageBitmap(canvas)) : createImageBitmap(canvas);
    layers.push(copy.then((source) => ({ source, rect })));
  }
  return Promise.all(layers);
}

/** Taken without a copy: the frame is turned into colours where it is drawn. */
function frameOf(video: HTMLVideoElement) {
  const box = video.getBoundingClientRect();
  const picture = videoPictureRect(video, box.width, box.height);
  if (!picture || video.readyState < HTMLMediaElement.HAVE_CURRENT_DATA || !isVisible(video)) return undefined;
  const { left, top, width, height } = picture;
  const source = new VideoFrame(video, { timestamp: Math.round(video.currentTime * 1e6) });
  return { source, rect: { x: box.x + left, y: box.y + top, width, height } };
}

/** Between elements of one level the later one lies above. */
function stackingLevel(canvas: Element, root: Element) {
  let level = 0;
  for (let element: Element | null = canvas; element && element !== root; element = element.parentElement) {
    const own = Number(getComputedStyle(element).zIndex);
    if (Number.isFinite(own)) level = own;
  }
  return level;
}
