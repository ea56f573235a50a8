/*
 * Checks where labels and name tags are put and what is remembered of them from frame to frame.
 * Placement is mostly compared by index or side, so the order of the candidates is part of what is
 * expected. The memory tests feed frames in sequence, and each frame is begun before its tags are
 * updated or settled, since that call brings in the round, tick and clock.
 */
import { describe, expect, test } from 'vitest';
import { type LabelBox, offsetsAround, overlapRatio, placeLabel } from './label-placement.ts';
import { type NameHold, placeNameTags } from './name-tags.ts';
import {
  beginLabelFrame,
  calloutSide,
  commitCallout,
  createTagMemory,
  hiddenSide,
  settle,
  updateTagHolds,
} from './tag-memory.ts';

const box = (x0: number, y0: number, x1: number, y1: number): LabelBox => ({ x0, y0, x1, y1 });

// The measured box has an area of 100. The small one shares 4 of its own 4, which gives 1, while
// each half covers 50 and only the sum reaches 1.
test.each([
  { name: 'apart', boxes: [box(20, 0, 30, 10)], ratio: 0 },
  { name: 'a quarter covered', boxes: [box(5, 5, 15, 15)], ratio: 0.25 },
  { name: 'a small thing covered whole', boxes: [box(2, 2, 4, 4)], ratio: 1 },
  { name: 'two halves', boxes: [box(-10, 0, 5, 10), box(5, 0, 20, 10)], ratio: 1 },
])('overlap: $name', ({ boxes, ratio }) => expect(overlapRatio(boxes, box(0, 0, 10, 10))).toBe(ratio));

describe('a label', () => {
  // The first four centres lie at 15, 0, then -15, 0, then 0, -10 and 0, 10.
  const around = offsetsAround(20, 10, 5);
  const place = (obstacles: LabelBox[], options = {}, bounds?: LabelBox) =>
    placeLabel(obstacles, around, 20, 10, 1, bounds, { x: 0, y: 0 }, options);
  // Exactly the box of the first candidate, so it blocks index 0 and leaves index 1 free.
  const right = box(5, -5, 25, 5);
  const everywhere = box(-100, -100, 100, 100);

  // The tolerated obstacle shares 5 * 10 = 50 with a label of 200, a ratio of 0.25, below 0.3.
  // Where everything is covered, the costs are equal and the first candidate wins.
  test.each([
    { name: 'goes where there is room', obstacles: [right], index: 1, soft: false },
    { name: 'stays where it was', obstacles: [], options: { kept: 3 }, index: 3, soft: false },
    { name: 'leaves a place that was taken', obstacles: [right], options: { kept: 0 }, index: 1, soft: false },
    { name: 'may hold it', obstacles: [right], options: { kept: 0, holdBlocked: true }, index: 0, soft: true },
    {
      name: 'never holds one on something important',
      obstacles: [],
      options: { kept: 0, holdBlocked: true, hard: [right] },
      index: 1,
      soft: false,
    },
    {
      name: 'bears a little overlap',
      obstacles: [box(20, -5, 40, 5)],
      options: { kept: 0, tolerate: 0.3 },
      index: 0,
      soft: false,
    },
    { name: 'always finds one', obstacles: [everywhere], index: 0, soft: false },
  ])('$name', ({ obstacles, options, index, soft }) => {
    expect(place(obstacles, options)).toMatchObject({ index, softBlocked: soft, moved: index > 0 });
  });

  test('stays inside', () => {
    // The first centre, 15, 0, is pulled back to 2, 2: half a width from the right bound and half
    // a height from the upper one.
    expect(place([], {}, box(-100, -3, 12, 100)).box).toEqual(box(-8, -3, 12, 7));
  });
});

describe('name tags', () => {
  const dot = (px: number, py: number, more = {}) => ({
    px,
    py,
    r: 5,
    isPov: false,
    width: 30,
    lines: 1,
    stacked: [],
    ...more,
  });
  const place = (dots: ReturnType<typeof dot>[], holds: (NameHold | undefined)[] = [], bounds?: LabelBox) => {
    // Filled by the call, as a second result beside the tags.
    const softBlocked: boolean[] = [];
    const tags = placeNameTags(dots, 10, 1, [], [], bounds, holds, { softBlocked, tolerate: 0.1 });
    return { sides: tags.map((tag) => tag?.side ?? hiddenSide), softBlocked };
  };
  const hold = (side: number, more = {}): NameHold => ({ side, free: false, holdBlocked: true, ...more });

  // With text height 10 and unit 1, a tag below a dot at 0, 0 spans -15 to 15 across and 11 to 24
  // down, so a dot at 0, 18 covers it. Five lines stretch it down to 72, which reaches the dot at
  // 60.
  test.each([
    { name: 'below their dots', dots: [dot(0, 0), dot(100, 0)], sides: [0, 0] },
    { name: "beside, where another's dot lies below", dots: [dot(0, 0), dot(0, 18)], sides: [1, 0] },
    {
      name: 'beside, where a list of five has no room below',
      dots: [dot(0, 0, { lines: 5 }), dot(0, 60)],
      sides: [1, 0],
    },
    { name: 'the own player first', dots: [dot(0, 0), dot(20, 0, { isPov: true })], sides: [2, 0] },
    { name: 'where they were, though covered', dots: [dot(0, 0), dot(0, 18)], holds: [hold(0)], sides: [0, 0] },
    { name: 'not where they were hidden', dots: [dot(0, 0)], holds: [hold(hiddenSide)], sides: [hiddenSide] },
    { name: 'again once free', dots: [dot(0, 0)], holds: [hold(hiddenSide, { free: true })], sides: [0] },
    { name: 'elsewhere at the edge', dots: [dot(0, 0)], holds: [hold(0)], bounds: box(-50, -50, 50, 10), sides: [1] },
    { name: 'nowhere without room', dots: [dot(0, 0)], bounds: box(-9, -9, 9, 9), sides: [hiddenSide] },
  ])('stand $name', ({ dots, holds, bounds, sides }) => expect(place(dots, holds, bounds).sides).toEqual(sides));

  test('tell when they were kept on something', () => {
    expect(place([dot(0, 0), dot(0, 18)], [hold(0), hold(0)]).softBlocked).toEqual([true, false]);
  });
});

describe('the memory of tags', () => {
  const dots = [{ px: 0, py: 0, r: 5 }];
  const remember = (...frames: { tick: number; round?: number; clock?: number; side?: number }[]) => {
    const memory = createTagMemory();
    for (const { tick, round = 1, clock, side = 1 } of frames) {
      beginLabelFrame(memory, round, tick, 64, clock);
      updateTagHolds(memory, ['a'], [side], dots, [false]);
    }
    return memory;
  };
  const first = { tick: 1000 };

  // At 64 ticks a second, 128 ticks are exactly the two seconds still allowed, and 129 are more.
  test.each([
    { name: 'playing on', next: { tick: 1128 }, keeps: true },
    { name: 'a jump of more than two seconds', next: { tick: 1129 }, keeps: false },
    { name: 'another round', next: { tick: 1001, round: 2 }, keeps: false },
    { name: 'a clock that went back', next: { tick: 1001, clock: 15 }, keeps: false },
  ])('$name: kept $keeps', ({ next, keeps }) => {
    const memory = remember(first);
    beginLabelFrame(memory, next.round ?? 1, next.tick, 64, next.clock);
    expect(memory.holds.has('a')).toBe(keeps);
  });

  test('forgets a tag that was not drawn', () => {
    const memory = remember(first);
    beginLabelFrame(memory, 1, 1001, 64);
    updateTagHolds(memory, [], [], [], []);
    expect(memory.holds.size).toBe(0);
  });

  test('lets a tag glide to a new place, and sets it there at once after a jump', () => {
    const memory = remember(first);
    const held = memory.holds.get('a')!;
    // The first offset is taken at once; the next one, a tick later, only gets part of the way.
    settle(memory, held, 10, 0);
    expect(held.ox).toBe(10);
    beginLabelFrame(memory, 1, 1002, 64);
    settle(memory, held, 20, 0);
    expect(held.ox).toBeGreaterThan(10);
    expect(held.ox).toBeLessThan(20);
  });

  test('holds a callout, until it has been covered for too long', () => {
    const memory = createTagMemory();
    const anchor = { x: 0, y: 0 };
    const kept: number[] = [];
    // The callout is reported covered from 1.5 on. At 2 that has lasted 0.5 seconds and index 2
    // stays; at 2.6 it has lasted 1.1, and the 0 passed in comes back.
    for (const clock of [1, 1.5, 2, 2.6]) {
      beginLabelFrame(memory, 1, clock * 64, 64, clock);
      const { kept: index } = calloutSide(memory, 'smoke', clock === 1 ? 2 : 0, 1);
      kept.push(index);
      commitCallout(memory, 'smoke', { index, softBlocked: clock > 1, x: 0, y: 0 }, anchor);
    }
    expect(kept).toEqual([2, 2, 2, 0]);
  });
});
