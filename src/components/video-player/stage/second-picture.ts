/**
 * Places a second picture or its caption relative to the stage's main picture, and can fill a
 * canvas there with the main video's frames. The geometry is a pure function of three window
 * rectangles; one function reapplies it to an element whenever sizes or data attributes change,
 * and the mirroring builds on that. Both long-running functions answer a cleanup that has to be
 * called to release their observers and listeners.
 */
const marginPx = 12;
const leastWidthPx = 240;
const windowShare = 0.34;
const captionGapPx = 6;

export type Box = { left: number; top: number; width: number; height: number };

type Placement = Partial<Box> & { maxWidth?: number };

/**
 * Where a second picture lies in its container: `full` in the main picture's place, `window` over its upper left
 * corner, anything else under that window as its caption.
 */
export function placeSecondPicture(
  slot: string | undefined,
  aspect: number,
  { container, box, area }: { container: Box; box: Box; area: Box },
): Placement {
  // Written as a negation so that NaN fails too, which is what a missing `data-aspect` turns into.
  // Boxes without a size give no placement either.
  if (!(aspect > 0) || [box, area].some(({ width, height }) => width <= 0 || height <= 0)) return {};
  if (slot === 'full') {
    const width = Math.min(area.width, area.height * aspect);
    return {
      left: area.left - container.left + (area.width - width) / 2,
      top: area.top - container.top,
      width,
      height: width / aspect,
    };
  }
  const room = box.width - 2 * marginPx;
  // About a third of the box, at least 240 pixels, but never more than the room between the
  // margins: a box 600 wide gives 240 instead of 204, one 200 wide gives 176.
  const width = Math.min(room, Math.max(leastWidthPx, box.width * windowShare));
  const left = box.left - container.left + marginPx;
  const top = box.top - container.top + marginPx;
  if (slot === 'window') return { left, top, width, height: width / aspect };
  return { left, top: top + width / aspect + captionGapPx, maxWidth: room };
}

/** Keeps an element with `data-slot` and `data-aspect` in its place over the stage's picture. Answers how to stop. */
export function keepPlaced(element: HTMLElement): () => void {
  const container = element.parentElement;
  const stage = element.closest('[data-picture-stage]');
  const box = stage?.querySelector<HTMLElement>('[data-picture-box]');
  const area = box?.parentElement;
  // Without a stage and its picture box around the element there is nothing to follow, so it is
  // left as it is and the cleanup does nothing.
  if (!container || !box || !area) return () => {};
  const place = () => {
    const { slot, aspect } = element.dataset;
    const [inContainer, inBox, inArea] = [container, box, area].map((part) => part.getBoundingClientRect());
    const { left, top, width, height, maxWidth } = placeSecondPicture(slot, Number(aspect), {
      container: inContainer!,
      box: inBox!,
      area: inArea!,
    });
    const px = (value: number | undefined) => (value === undefined ? '' : `${value}px`);
    Object.assign(element.style, {
      left: px(left),
      top: px(top),
      width: px(width),
      height: px(height),
      maxWidth: px(maxWidth),
    });
  };
  const sizes = new ResizeObserver(place);
  for (const part of [container, box, area]) sizes.observe(part);
  const attributes = new MutationObserver(place);
  attributes.observe(element, { attributeFilter: ['data-slot', 'data-aspect'] });
  // Media events don't bubble.
  element.addEventListener('loadedmetadata', place, true);
  place();
  return () => {
    sizes.disconnect();
    attributes.disconnect();
    element.removeEventListener('loadedmetadata', place, true);
  };
}

/** Repaints the stage's main picture into a canvas that is placed like a second one. Answers how to stop. */
export function mirrorPicture(canvas: HTMLCanvasElement): () => void {
  // Comes first, so that the canvas has its place and size before the first paint measures it.
  // Without a video or a 2D context the canvas is still kept in place.
  const unplace = keepPlaced(canvas);
  const video = canvas.closest('[data-picture-stage]')?.querySelector<HTMLVideoElement>('[data-picture-box] video');
  const context = canvas.getContext('2d');
  if (!video || !context) return unplace;
  const paint = () => {
    const width = Math.round(canvas.clientWidth * devicePixelRatio);
    const height = Math.round(canvas.clientHeight * devicePixelRatio);
    // Leaves before the canvas is resized, so an earlier painting survives while the video has no
    // frame to give.
    if (width <= 0 || height <= 0 || video.readyState < HTMLMediaElement.HAVE_CURRENT_DATA) return;
    // Setting a canvas's width or height clears it even when the value is the same, hence the
    // comparison.
    if (canvas.width !== width) canvas.width = width;
    if (canvas.height !== height) canvas.height = height;
    context.drawImage(video, 0, 0, width, height);
  };
  let frame = 0;
  const onFrame = () => {
    paint();
    // A request is good for one frame only, so each frame asks for the next, and `frame` holds the
    // latest handle for the cleanup to cancel.
    frame = video.requestVideoFrameCallback(onFrame);
  };
  onFrame();
  // A paused video brings no new frames, so a change of size has to repaint by itself.
  const sizes = new ResizeObserver(paint);
  sizes.observe(canvas);
  video.addEventListener('seeked', paint);
  return () => {
    video.cancelVideoFrameCallback(frame);
    sizes.disconnect();
    video.removeEventListener('seeked', paint);
    unplace();
  };
}
