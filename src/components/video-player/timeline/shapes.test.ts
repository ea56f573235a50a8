/*
 * Pins down the plain calculations behind the timeline's drawings with small numbers that can be
 * worked out by hand: clip selection and zoom, strips of spans, partial lines and the share graph.
 * Each test calls pure functions directly, so nothing is rendered and no state passes between
 * tests.
 */
import { expect, test } from 'vitest';
import { clipAround, clipZone } from './clip-zone.ts';
import { shareGraph } from './share-graph.ts';
import { layOutStrip, linePrefix } from './strips.ts';

test('a press with Shift selects what lies around it, as far as there is video', () => {
  const track = { left: 100, width: 1024 };
  // The press is 32 px into the track, and 12 of those are padding. The remaining 20 of 1000
  // usable pixels stand for 2 s, and 7.5 s to either side gives -5.5 to 9.5, cut off at 0.
  expect(clipAround(100 + 12 + 20, track, 100)).toEqual({ start: 0, end: 9.5 });
  expect(clipAround(2000, track, 100)).toEqual({ start: 92.5, end: 100 });
  // With a zone given, the halfway press means 450 s, the middle of 400 to 500, and not the middle
  // of the video.
  expect(clipAround(112 + 500, track, 1000, { start: 400, end: 500 })).toEqual({ start: 442.5, end: 457.5 });
});

test('while a clip is cut the bar shows its surroundings, never past an end', () => {
  const edit = { isEditing: true, duration: 1000 };
  const selection = { start: 10, end: 20 };
  expect(clipZone({ ...edit, isEditing: false, selection })).toBeNull();
  // 100 s are added on both sides, so 10 to 20 would become -90 to 120.
  expect(clipZone({ ...edit, selection })).toMatchObject({ start: 0, end: 120 });
  expect(clipZone({ ...edit, selection: { start: 980, end: 990 } })).toMatchObject({ start: 880, end: 1000 });
  const locked = clipZone({ ...edit, selection, lockedBounds: { start: 5, end: 45 } })!;
  expect([locked.duration, locked.toZone(10), locked.fromZone(5)]).toEqual([40, 5, 10]);
});

test('spans are laid out in a strip that never grows too long', () => {
  const look = { mostGap: 10, leastWidth: 4, mostWidth: 30, emptyWidth: 6, mostLength: 100 };
  const spans = [{ start: 0, end: 2 }, { start: 5, end: 100 }, null, { start: 300, end: 320 }];
  expect(layOutStrip(spans, look)).toEqual([
    { offset: 0, width: 4 },
    { offset: 7, width: 30 },
    { offset: 42, width: 6 },
    { offset: 53, width: 20 },
  ]);
  // Unscaled, the strip is 73 long, so 36.5 halves it: offset 53 becomes 26.5, rounded to 27.
  expect(layOutStrip(spans, { ...look, mostLength: 36.5 }).at(-1)).toEqual({ offset: 27, width: 10 });
});

test('the first part of a line ends within its pieces', () => {
  const line = [
    { x: 0, y: 0 },
    { x: 10, y: 0 },
    { x: 10, y: 10 },
  ];
  // The line is 20 long. 15 of it uses up the first piece and half of the second.
  expect(linePrefix(line, 0.75)).toEqual([...line.slice(0, 2), { x: 10, y: 5 }]);
  expect([linePrefix(line, 0), linePrefix(line, 1)]).toEqual([[], line]);
  expect(linePrefix([line[0]!, line[0]!], 0.5)).toEqual([line[0]]);
});

test('the share graph hangs CT from the top, stands T on the foot, and cuts the lead where it turns', () => {
  const shares = {
    times: [0, 10],
    ct: [0.6, 0.6],
    t: [0.4, 0.4],
    ctFirm: [0.9, 0.1],
    tFirm: [0, 0],
    contested: [0, 0],
  };
  const graph = shareGraph(shares, (seconds) => seconds * 20)!;
  expect(graph.ctArea).toBe('0.000,0.00 0.000,60.00 100.000,60.00 100.000,0.00');
  // T is measured from the foot, so a share of 0.4 lies at 100 - 40.
  expect(graph.tBoundary).toBe('0.000,60.00 100.000,60.00');
  // Firm shares never exceed their side's.
  expect(graph.ctHardBoundary).toBe('0.000,47.50 100.000,22.50');
  expect(graph.swingRuns.map(({ side }) => side)).toEqual(['CT']);
  const turning = {
    ...shares,
    times: [0, 1, 2],
    ct: [1, 0, 0],
    t: [0, 1, 1],
    ctFirm: [0, 0, 0],
    tFirm: [0, 0, 0],
    contested: [0, 0, 0],
  };
  // Smoothing gives leads of 0.5, -0.5 and -1. Weighted by 0.3 they become 0.5, 0.2 and -0.16, so
  // the line crosses the middle only between the last two samples.
  const runs = shareGraph(turning, (seconds) => seconds * 50)!.swingRuns;
  expect(runs.map(({ side }) => side)).toEqual(['CT', 'T']);
  expect(shareGraph({ ...shares, times: [0] }, Number)).toBeNull();
});
