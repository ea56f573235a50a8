/*
 * Puts player names beside their dots and keeps them steady from frame to frame. Dots that lie
 * close are first merged into stacks, moved apart and reduced to their leads, whose `stacked` the
 * later steps read. Drawing then measures the names, writes `lines` and `width` onto the leads,
 * picks sides for the tags, records those sides in the tag memory and only then stamps the texts.
 * Layout runs in the units of the dots, drawing in device pixels. Without a tag memory, tags are
 * still placed, but nothing is held or glides.
 */
import { groupStacks, linkDots, spreadStack, type Stack } from './dot-stacks.ts';
import { boxAround, boxesMeet, isInside, type LabelBox, overlapRatio } from './label-placement.ts';
import type { LayerContext } from '../layers/layer-context.ts';
import type { PlayerDot } from '../layers/player-dots.ts';
import { glideDots, hiddenSide, settle, type TagHold, type TagMemory, updateTagHolds } from './tag-memory.ts';
import { inDevicePixels, stampText, type TextSprite, textSprite } from './text-sprites.ts';

/** Of a line, in text heights. */
const lineStep = 1.2;
/**
 * How long a hidden tag waits before it may be placed again, so that it doesn't flicker where it
 * barely fits.
 */
const hiddenSeconds = 0.25;
const toleratedOverlap = 0.12;
const haloPx = 3;

/**
 * `y` is the baseline of the first line, and `x` the edge or middle that `align` names.
 */
export type NameTag = { x: number; y: number; align: 'left' | 'center' | 'right'; side: number };

/** `free`: the tag may go anywhere, as if it had not been placed yet. */
export type NameHold = { side: number; free: boolean; holdBlocked: boolean };

export type NameTagOptions = { hard?: readonly LabelBox[]; tolerate?: number; softBlocked?: boolean[] };

type TagDot = Pick<PlayerDot, 'px' | 'py' | 'r' | 'isPov' | 'width' | 'lines'> & {
  stacked: readonly Pick<PlayerDot, 'px' | 'py' | 'r'>[];
};

const boxOfDot = ({ px, py, r }: Pick<PlayerDot, 'px' | 'py' | 'r'>) => boxAround(px, py, 2 * r, 2 * r);

type Candidate = { tag: NameTag; box: LabelBox };

/** Below, right and left of a dot and its stack. */
function candidatesOf(dot: TagDot, textHeight: number, unit: number): Candidate[] {
  const members = [dot, ...dot.stacked];
  const xs = members.map(({ px }) => px);
  const ys = members.map(({ py }) => py);
  const middleX = (Math.min(...xs) + Math.max(...xs)) / 2;
  const middleY = (Math.min(...ys) + Math.max(...ys)) / 2;
  const bottom = Math.max(...members.map(({ py, r }) => py + r));
  // The second radius keeps the text clear of the dot: with r 5 and unit 1, it starts 5 + 3 = 8
  // from the dot's edge.
  const right = Math.max(...members.map(({ px, r }) => px + 2 * r));
  const left = Math.min(...members.map(({ px, r }) => px - 2 * r));
  const gap = 6 * unit;
  const further = (dot.lines - 1) * lineStep * textHeight;
  // Centres the whole list on the stack: with text height 10 and three lines, `further` is 24, so
  // the first baseline lies 12 - 3.5 = 8.5 above the middle.
  const besideY = middleY + 0.35 * textHeight - further / 2;
  const candidate = (tag: NameTag, x0: number): Candidate => ({
    tag,
    box: { x0, x1: x0 + dot.width, y0: tag.y - textHeight, y1: tag.y + 0.3 * textHeight + further },
  });
  return [
    candidate({ x: middleX, y: bottom + gap + textHeight, align: 'center', side: 0 }, middleX - dot.width / 2),
    candidate({ x: right + gap / 2, y: besideY, align: 'left', side: 1 }, right + gap / 2),
    candidate({ x: left - gap / 2, y: besideY, align: 'right', side: 2 }, left - gap / 2 - dot.width),
  ];
}

/** A place for each dot's tag, or null where there is none. The boxes taken go to `output`. */
export function placeNameTags(
  dots: readonly TagDot[],
  textHeight: number,
  unit: number,
  extra: readonly LabelBox[],
  output: LabelBox[],
  bounds: LabelBox | undefined,
  holds: readonly (NameHold | undefined)[],
  { hard = [], tolerate = 0, softBlocked }: NameTagOptions = {},
): (NameTag | null)[] {
  const dotBoxes = dots.flatMap((dot) => [dot, ...dot.stacked].map(boxOfDot));
  const tagBoxes: LabelBox[] = [];
  const obstacles = [...dotBoxes, ...extra];
  const isKept = (i: number) => holds[i] !== undefined && !holds[i].free && holds[i].side !== hiddenSide;
  // Whoever comes first takes its place, and its box is an obstacle to the rest. So the own player
  // precedes tags with a side to keep, and those precede new ones; the index settles ties.
  const order = [...dots.keys()].sort(
    (i, j) => Number(dots[j]!.isPov) - Number(dots[i]!.isPov) || Number(isKept(j)) - Number(isKept(i)) || i - j,
  );
  // Without tolerance the result is 0 or 1, so that `<= tolerate` still means free.
  const overlapOf = (box: LabelBox) =>
    tolerate > 0 ? overlapRatio(obstacles, box) : Number(obstacles.some((other) => boxesMeet(other, box)));

  const tags = dots.map((): NameTag | null => null);
  for (const i of order) {
    const hold = holds[i];
    if (softBlocked) softBlocked[i] = false;
    // A hidden tag stays out even where there is room, until its hold is free.
    if (hold && !hold.free && hold.side === hiddenSide) continue;
    // Bounds and `hard` boxes rule a side out, even a held one with `holdBlocked`.
    const usable = candidatesOf(dots[i]!, textHeight, unit).filter(
      ({ box }) => (!bounds || isInside(bounds, box)) && !hard.some((other) => boxesMeet(other, box)),
    );
    const held = usable.find(({ tag }) => tag.side === hold?.side);
    const heldOverlap = held ? overlapOf(held.box) : Infinity;
    let chosen: Candidate | undefined;
    if (held && isKept(i) && (heldOverlap <= tolerate || hold!.holdBlocked)) {
      chosen = held;
      if (softBlocked) softBlocked[i] = heldOverlap > tolerate;
    }
    // A side that meets nothing comes first, in the order below, right, left; a small overlap is
    // accepted only after that.
    chosen ??= usable.find(({ box }) => !obstacles.some((other) => boxesMeet(other, box)));
    if (!chosen && tolerate > 0) {
      if (heldOverlap <= tolerate) chosen = held;
      else {
        const overlaps = usable.map(({ box }) => overlapOf(box));
        // With no usable side this is Infinity, and the tag stays null.
        const lowest = Math.min(...overlaps);
        if (lowest <= tolerate) chosen = usable[overlaps.indexOf(lowest)];
      }
    }
    if (!chosen) continue;
    tags[i] = chosen.tag;
    obstacles.push(chosen.box);
    tagBoxes.push(chosen.box);
  }
  output.push(...dotBoxes, ...tagBoxes);
  return tags;
}

/** A tag keeps its side until time jumps; only a hidden one may come back sooner. */
const nameHold = ({ clock }: TagMemory, hold: TagHold | undefined): NameHold | undefined =>
  hold && {
    side: hold.side,
    free: hold.side === hiddenSide && clock - hold.since > hiddenSeconds,
    holdBlocked: true,
  };

/** Parts dots that cover each other, and leaves each stack's lead with the others in `stacked`. */
export function stackDots({ tagMemory }: LayerContext, dots: readonly PlayerDot[]): PlayerDot[] {
  const linked =
    tagMemory &&
    linkDots(
      tagMemory,
      dots.map(({ pl }) => pl.steamId),
      dots,
    );
  // `linked` works on indices, so the ids above must be in the order of `dots`. When it is
  // undefined, the distance alone decides.
  const stacks: Stack[] = groupStacks(dots, linked);
  const leads = stacks.map((stack) => {
    const [lead, ...others] = stack.map((i) => dots[i]!);
    lead!.stacked = others;
    // By number, so that the stack doesn't turn when another dot takes the lead.
    spreadStack([lead!, ...others].toSorted((a, b) => dots.indexOf(a) - dots.indexOf(b)));
    return lead!;
  });
  // This comes after all stacks are spread, because spreading changes the positions in place and
  // gliding has to start from the final ones.
  if (tagMemory) glideDots(tagMemory, dots);
  return leads;
}

type TagLine = { name: TextSprite; number?: TextSprite };

const numberGapPx = 4;

/** Names under their dots; a stack gets one list, in which the numbers tell who is who. */
export function drawNameTags(
  context: LayerContext,
  leads: readonly PlayerDot[],
  extra: readonly LabelBox[],
  output: LabelBox[],
  hard: readonly LabelBox[],
  bounds: LabelBox,
) {
  const { ctx, palette, nameFont, rpx, tagMemory, scale } = context;
  const pixel = rpx(1) * scale;
  const size = Math.round(nameFont * scale);
  const gap = 0.6 * size + numberGapPx * pixel;
  const spriteOf = (text: string, color: string, weight: number) =>
    textSprite(text, {
      font: `${weight} ${size}px ${palette.fontSans}`,
      color,
      halo: palette.nameHalo,
      haloWidth: haloPx * pixel,
    });
  const inkOf = ({ color }: PlayerDot) => (color === palette.ct ? palette.ctInk : palette.tInk);
  const nameOf = ({ pl, isPov }: PlayerDot) => spriteOf(pl.name, palette.nameInk, isPov ? 700 : 500);
  const tagLines = leads.map((lead): TagLine[] => {
    if (!lead.stacked.length) return [{ name: nameOf(lead) }];
    return [lead, ...lead.stacked]
      .toSorted((a, b) => a.pl.teamNum - b.pl.teamNum || (a.number ?? 0) - (b.number ?? 0))
      .map((dot) => ({ name: nameOf(dot), number: spriteOf(String(dot.number ?? ''), inkOf(dot), 700) }));
  });
  for (const [i, lead] of leads.entries()) {
    const lines = tagLines[i]!;
    const widest = Math.max(...lines.map(({ name }) => name.inkRight - name.inkLeft));
    lead.lines = lines.length;
    // Back from device pixels to the units of the dots: at scale 2, a widest name of 80 with a gap
    // of 22 gives 51.
    lead.width = (widest + (lines.length > 1 ? gap : 0)) / scale;
  }

  const keys = leads.map(({ pl }) => pl.steamId);
  const holds = keys.map((key) => tagMemory && nameHold(tagMemory, tagMemory.holds.get(key)));
  const softBlocked: boolean[] = [];
  const options = { hard, tolerate: toleratedOverlap, softBlocked };
  const tags = placeNameTags(leads, nameFont, rpx(0.6), extra, output, bounds, holds, options);
  // A missing tag is recorded as hidden, which the next frame's hold then respects.
  const sides = tags.map((tag) => tag?.side ?? hiddenSide);
  if (tagMemory) updateTagHolds(tagMemory, keys, sides, leads, softBlocked);

  inDevicePixels(context, ({ x, y }) => {
    for (const [i, tag] of tags.entries()) {
      if (!tag) continue;
      const lead = leads[i]!;
      const lines = tagLines[i]!;
      // All are drawn from their left edge: a list reads so, and a tag glides without a jump when it becomes one.
      let left = tag.x - (tag.align === 'center' ? lead.width / 2 : tag.align === 'right' ? lead.width : 0);
      let top = tag.y;
      // Read again after the update, which adds holds for new tags and drops those of tags no
      // longer drawn.
      const hold = tagMemory?.holds.get(keys[i]!);
      if (tagMemory && hold) {
        // Offsets from the dot are settled, not positions, so the tag follows its dot without
        // delay and only a change of place beside it glides.
        settle(tagMemory, hold, left - lead.px, top - lead.py);
        [left, top] = [lead.px + hold.ox, lead.py + hold.oy];
        tagMemory.lastTagPos.set(keys[i]!, { x: left, y: top, frame: tagMemory.frame });
      }
      ctx.globalAlpha = lead.alpha;
      for (const [row, { name, number }] of lines.entries()) {
        const baseline = y(top) + row * lineStep * size;
        if (number) stampText(ctx, number, x(left), baseline);
        stampText(ctx, name, x(left) + (number ? gap : 0), baseline);
      }
    }
    ctx.globalAlpha = 1;
  });
}
