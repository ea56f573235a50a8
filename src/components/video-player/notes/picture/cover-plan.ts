import type { DrawnStrokes } from '../../stage/capture-target.ts';

/** In window pixels, relative to the stage. */
export type Rect = { x: number; y: number; width: number; height: number };

/** What of a picture of the window has to be drawn anew. */
export type CoverPlan = {
  covers: Rect[];
  /** Lies over a cover's place, but belongs to the picture. */
  keeps: Rect[];
  /** Parts of covers that lie over a `keep` again. */
  solids: Rect[];
  pen: DrawnStrokes | null;
};

/** Controls over the picture: whatever can be pressed, and what says so itself. */
const coverSelector =
  '[data-picture-cover], [data-nodrag], button, input, textarea, [role="toolbar"], [role="status"], [role="alert"]';
const penSelector = '[data-capture-pen]';
/** A larger element is ground, not a mark. */
const largestKeepShare = 0.6;

type Source = { root: HTMLElement; stage: Rect; pen: DrawnStrokes | null };

/** Nothing when the picture can stay as it is. */
export function planCovers({ root, stage, pen }: Source): CoverPlan | undefined {
  const clipped = (element: Element) => clip(element.getBoundingClientRect(), stage);
  const coverElements = [...root.querySelectorAll(coverSelector)].filter(
    (element) => !element.closest(penSelector) && isVisible(element),
  );
  const covers = coverElements.flatMap((element) =>
    visibleRegions(element).flatMap((region) => clip(region, stage) ?? []),
  );
  if (covers.length === 0) return pen ? { covers, keeps: [], solids: [], pen } : undefined;

  const isCovering = new Set(coverElements);
  const isOverCover = (rect: Rect) => covers.some((cover) => overlap(rect, cover));
  const keeps = [...root.querySelectorAll('*')].flatMap((element) => {
    if (element.matches('canvas, video, svg, svg *') || element.closest(`${coverSelector}, ${penSelector}`)) return [];
    const rect = clipped(element);
    if (!rect || rect.width * rect.height > largestKeepShare * stage.width * stage.height) return [];
    if (!isOverCover(rect) || element.querySelector(coverSelector)) return [];
    return paints(element) && isVisible(element) ? [rect] : [];
  });
  const solids = keeps.length
    ? [...isCovering]
        .flatMap((cover) => [cover, ...cover.querySelectorAll('*')])
        .flatMap((element) => {
          const rect = clipped(element);
          return rect && keeps.some((keep) => overlap(rect, keep)) && isOpaque(element) && isVisible(element)
            ? [rect]
            : [];
        })
    : [];
  return { covers, keeps, solids, pen };
}

/** An element's own place, and that of children who stick out of it. */
function visibleRegions(element: Element): DOMRect[] {
  const regions = [element.getBoundingClientRect()];
  const add = (parent: Element) => {
    const { overflowX, overflowY } = getComputedStyle(parent);
    if (overflowX !== 'visible' || overflowY !== 'visible') return;
    for (const child of parent.children) {
      const rect = child.getBoundingClientRect();
      if (rect.width > 0 && rect.height > 0 && isVisible(child) && !regions.some((region) => contains(region, rect)))
        regions.push(rect);
      add(child);
    }
  };
  add(element);
  return regions;
}

export function clip({ x, y, width, height }: Rect, stage: Rect): Rect | undefined {
  const left = Math.max(x, stage.x);
  const top = Math.max(y, stage.y);
  const right = Math.min(x + width, stage.x + stage.width);
  const bottom = Math.min(y + height, stage.y + stage.height);
  if (right <= left || bottom <= top) return undefined;
  return { x: left - stage.x, y: top - stage.y, width: right - left, height: bottom - top };
}

const overlap = (a: Rect, b: Rect) =>
  a.x < b.x + b.width && b.x < a.x + a.width && a.y < b.y + b.height && b.y < a.y + a.height;

const contains = (outer: DOMRect, inner: DOMRect) =>
  inner.left >= outer.left && inner.right <= outer.right && inner.top >= outer.top && inner.bottom <= outer.bottom;

export const isVisible = (element: Element) =>
  element.checkVisibility({ checkOpacity: true, checkVisibilityCSS: true });

/** The share of a colour that hides what is below, from 0 to 1. */
function alphaOf(color: string) {
  if (color === 'transparent') return 0;
  const alpha = /[,/]\s*([\d.]+)\)$/.exec(color.startsWith('rgb(') ? '' : color)?.[1];
  return alpha === undefined ? 1 : Number(alpha);
}

const isOpaque = (element: Element) => alphaOf(getComputedStyle(element).backgroundColor) === 1;

function paints(element: Element) {
  const style = getComputedStyle(element);
  const hasWords = [...element.childNodes].some((node) => node.nodeType === Node.TEXT_NODE && node.nodeValue?.trim());
  return (
    hasWords ||
    element.tagName === 'IMG' ||
    alphaOf(style.backgroundColor) > 0 ||
    style.backgroundImage !== 'none' ||
    (parseFloat(style.borderTopWidth) > 0 && alphaOf(style.borderTopColor) > 0)
  );
}
