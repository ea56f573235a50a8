/** Where the picture lies in its element, in pixels. */
export type PictureRect = { left: number; top: number; width: number; height: number; aspect: number };

const wide = 16 / 9;

export function fitPictureRect(
  boxWidth: number,
  boxHeight: number,
  pictureWidth: number,
  pictureHeight: number,
): PictureRect | null {
  if (!(boxWidth > 0 && boxHeight > 0 && pictureWidth > 0 && pictureHeight > 0)) return null;
  const scale = Math.min(boxWidth / pictureWidth, boxHeight / pictureHeight);
  const width = pictureWidth * scale;
  const height = pictureHeight * scale;
  return {
    left: (boxWidth - width) / 2,
    top: (boxHeight - height) / 2,
    width,
    height,
    aspect: pictureWidth / pictureHeight,
  };
}

/** Players on stretched 4:3 see the game 16:9 wide: so may the recording be shown. */
export const shouldFillWide = (aspect: number, enabled: boolean) => enabled && aspect < wide - 0.01;

export const displayAspect = (aspect: number, enabled: boolean) => (shouldFillWide(aspect, enabled) ? wide : aspect);

export function setPictureFill(video: HTMLVideoElement, on: boolean) {
  video.style.objectFit = on ? 'fill' : '';
}

export const isPictureFilled = (video: HTMLVideoElement) => video.style.objectFit === 'fill';

export function videoPictureRect(video: HTMLVideoElement, boxWidth: number, boxHeight: number): PictureRect | null {
  const rect = fitPictureRect(boxWidth, boxHeight, video.videoWidth, video.videoHeight);
  return rect && isPictureFilled(video) ? { ...rect, left: 0, top: 0, width: boxWidth, height: boxHeight } : rect;
}

/** A point of the picture, 0 to 1 across. */
type ProjectedTarget = { x: number; y: number; onScreen: boolean };

export type EdgeArrow = {
  x: number;
  y: number;
  offscreen: boolean;
  /** Radians, seen from the picture's middle. */
  angle: number;
};

const negligible = 1e-9;

/** Where to mark a target: on its spot, or at the picture's edge in its direction. */
export function edgeArrow(
  { left, top, width, height }: PictureRect,
  target: ProjectedTarget | null | undefined,
  fallback: { right: number; up: number },
  margin = 10,
): EdgeArrow {
  let x = target ? (target.x - 0.5) * width : fallback.right * width;
  let y = target ? (target.y - 0.5) * height : -fallback.up * height;
  // Right behind the viewer there is no direction: down, as one would turn around.
  if (!target && Math.abs(fallback.right) < negligible && Math.abs(fallback.up) < negligible) [x, y] = [0, height];
  const angle = Math.atan2(y, x);
  const middleX = left + width / 2;
  const middleY = top + height / 2;
  if (target?.onScreen) return { x: middleX + x, y: middleY + y, offscreen: false, angle };

  const reach = (half: number, offset: number) =>
    Math.abs(offset) < negligible ? Infinity : Math.max(0, half - margin) / Math.abs(offset);
  const factor = Math.min(reach(width / 2, x), reach(height / 2, y));
  const scale = Number.isFinite(factor) ? factor : 0;
  return { x: middleX + x * scale, y: middleY + y * scale, offscreen: true, angle };
}
