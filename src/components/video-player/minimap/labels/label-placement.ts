export type LabelBox = { x0: number; y0: number; x1: number; y1: number };

export type LabelPlacement = {
  /** The label's centre. */
  x: number;
  y: number;
  box: LabelBox;
  /** It isn't at its first choice. */
  moved: boolean;
  index: number;
  /** It was kept in its place although something lies there. */
  softBlocked: boolean;
};

/** A label's centre, seen from what it names. */
export type LabelOffset = { dx: number; dy: number };

export type PlacementOptions = {
  /** The candidate to try before the others. */
  kept?: number;
  /** Keep it even where it covers something. */
  holdBlocked?: boolean;
  /** The overlap ratio that still counts as free. */
  tolerate?: number;
  /** What must never be covered. */
  hard?: readonly LabelBox[];
};

export const boxAround = (x: number, y: number, width: number, height: number): LabelBox => ({
  x0: x - width / 2,
  y0: y - height / 2,
  x1: x + width / 2,
  y1: y + height / 2,
});

export const boxesMeet = (a: LabelBox, b: LabelBox, padding = 0) =>
  a.x0 - padding < b.x1 && b.x0 < a.x1 + padding && a.y0 - padding < b.y1 && b.y0 < a.y1 + padding;

export const isInside = (bounds: LabelBox, box: LabelBox) =>
  box.x0 >= bounds.x0 && box.y0 >= bounds.y0 && box.x1 <= bounds.x1 && box.y1 <= bounds.y1;

const areaOf = ({ x0, y0, x1, y1 }: LabelBox) => Math.max(0, x1 - x0) * Math.max(0, y1 - y0);

const sharedArea = (a: LabelBox, b: LabelBox) =>
  Math.max(0, Math.min(a.x1, b.x1) - Math.max(a.x0, b.x0)) * Math.max(0, Math.min(a.y1, b.y1) - Math.max(a.y0, b.y0));

const coveredArea = (boxes: readonly LabelBox[], box: LabelBox) =>
  boxes.reduce((sum, other) => sum + sharedArea(other, box), 0);

/** How much a box hides: a small thing that is covered whole counts as 1. */
export function overlapRatio(boxes: readonly LabelBox[], box: LabelBox): number {
  const area = areaOf(box);
  if (!area) return 0;
  let sum = 0;
  let largestShare = 0;
  for (const other of boxes) {
    const shared = sharedArea(other, box);
    if (!shared) continue;
    sum += shared;
    largestShare = Math.max(largestShare, shared / Math.min(area, areaOf(other) || area));
  }
  return Math.max(largestShare, sum / area);
}

/** Right, left, above, below, then the corners. */
export function offsetsAround(width: number, height: number, gap: number): LabelOffset[] {
  const [x, y] = [gap + width / 2, gap + height / 2];
  const near = 0.7;
  return [
    { dx: x, dy: 0 },
    { dx: -x, dy: 0 },
    { dx: 0, dy: -y },
    { dx: 0, dy: y },
    { dx: x * near, dy: -y },
    { dx: -x * near, dy: -y },
    { dx: x * near, dy: y },
    { dx: -x * near, dy: y },
  ];
}

const within = (value: number, low: number, high: number) => Math.max(low, Math.min(high, value));

/** Finds the place where a label hides least. It always finds one. */
export function placeLabel(
  obstacles: readonly LabelBox[],
  candidates: readonly LabelOffset[],
  width: number,
  height: number,
  padding: number,
  bounds: LabelBox | undefined,
  anchor: { x: number; y: number },
  { kept = -1, holdBlocked = false, tolerate = 0, hard = [] }: PlacementOptions = {},
): LabelPlacement {
  const build = (x: number, y: number, index: number, softBlocked: boolean): LabelPlacement => {
    if (bounds) {
      x = within(x, bounds.x0 + width / 2, bounds.x1 - width / 2);
      y = within(y, bounds.y0 + height / 2, bounds.y1 - height / 2);
    }
    return { x, y, box: boxAround(x, y, width, height), moved: index > 0, index, softBlocked };
  };
  const at = (index: number, softBlocked = false) =>
    build(anchor.x + candidates[index]!.dx, anchor.y + candidates[index]!.dy, index, softBlocked);
  const isHardBlocked = (box: LabelBox) => hard.some((other) => boxesMeet(box, other, padding));
  const meetsAny = (box: LabelBox) => obstacles.some((other) => boxesMeet(box, other, padding));

  if (candidates[kept]) {
    const placement = at(kept);
    if (!isHardBlocked(placement.box)) {
      const isFree = tolerate > 0 ? overlapRatio(obstacles, placement.box) <= tolerate : !meetsAny(placement.box);
      if (isFree) return placement;
      if (holdBlocked) return { ...placement, softBlocked: true };
    }
  }

  let best: LabelPlacement | undefined;
  let lowest = Infinity;
  for (const index of candidates.keys()) {
    const placement = at(index);
    const { box } = placement;
    const isBlocked = isHardBlocked(box);
    if (!isBlocked && !meetsAny(box)) return placement;
    const cost = coveredArea(obstacles, box) + (isBlocked ? 100 * coveredArea(hard, box) : 0);
    if (cost < lowest) [best, lowest] = [placement, cost];
  }
  return best ?? build(0, 0, 0, false);
}
