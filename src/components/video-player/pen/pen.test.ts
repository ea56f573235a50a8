import { expect, test } from 'vitest';
import { arrowStrokes } from './arrow-strokes.ts';
import { type Gesture, moveGesture, strokesOf } from './gesture.ts';
import { PenModel } from './pen.ts';
import { simplifyPolyline } from './polyline.ts';
import { LocalStrokes, type StrokeBook } from './stroke-book.ts';

const at = (x: number, y: number) => ({ x, y });

test.each([
  { name: 'a straight line', points: [at(0, 0), at(1, 0.001), at(2, 0)], kept: [0, 2] },
  { name: 'a corner', points: [at(0, 0), at(1, 1), at(2, 0)], kept: [0, 1, 2] },
  { name: 'a ring, from where it ends', points: [at(0, 0), at(3, 0), at(3, 3), at(0, 0)], kept: [0, 1, 2, 3] },
  { name: 'the first of two equally far', points: [at(0, 0), at(1, 1), at(2, 1), at(3, 0)], kept: [0, 1, 2, 3] },
])('a simpler line keeps $name', ({ points, kept }) => {
  expect(simplifyPolyline(points, 0.01)).toEqual(kept.map((i) => points[i]));
});

test('an arrow looks the same on a wide picture, and a tiny one is none', () => {
  const [shaft, left, right] = arrowStrokes({ start: at(0.2, 0.5), end: at(0.7, 0.5), color: '#ffffff', aspect: 2 });
  expect(shaft?.points).toEqual([0.2, 0.5, 0.7, 0.5]);
  const [, , x = 0, y = 0] = left?.points ?? [];
  expect(Math.hypot((0.7 - x) * 2, 0.5 - y)).toBeCloseTo(0.05);
  expect(right?.points[3]).toBeCloseTo(1 - y);
  expect(arrowStrokes({ start: at(0.2, 0.5), end: at(0.205, 0.5), color: '#ffffff' })).toEqual([]);
});

test('Shift in the middle of a stroke makes it a straight line from its first point', () => {
  const start: Gesture = { tool: 'pen', color: '#ffffff', points: [at(0, 0)], startMs: 0 };
  const bent = moveGesture(start, [at(0.2, 0.5), at(0.5, 0.2)], false);
  expect(strokesOf(bent, 1)[0]?.points).toHaveLength(6);
  expect(strokesOf(moveGesture(bent, [at(1, 2)], true), 1)[0]?.points).toEqual([0, 0, 1, 1.5]);
  expect(strokesOf(start, 1)).toEqual([{ color: '#ffffff', points: [0, 0] }]);
});

const stroke = { color: '#ffffff', points: [0, 0] };
const time = { startMs: 0, endMs: 1 };

test('an action is added, undone and erased whole', () => {
  const book = new LocalStrokes(4);
  book.commit([stroke], 'picture', time);
  book.commit([stroke, stroke], 'picture', time);
  book.commit([stroke, stroke], 'picture', time);
  book.commit([stroke], 'board', time);
  expect(book.shown('picture').map(({ key }) => key)).toEqual(['l:0', 'l:1', 'l:1']);
  const count = () => book.shown('picture').length;
  book.erase('l:1', 'picture');
  expect(count()).toBe(1);
  book.clear('picture');
  expect(count()).toBe(0);
  const counts = Array.from({ length: 5 }, () => (book.undo('picture'), count()));
  expect(counts).toEqual([1, 3, 1, 0, 0]);
  expect([book.canUndo('picture'), book.shown('board').length]).toEqual([false, 1]);
});

test('in a live room the pen draws there, and here again afterwards', () => {
  const pen = new PenModel();
  const sent: unknown[] = [];
  const room = {
    shown: () => [stroke],
    subscribe: () => () => {},
    commit: (strokes: unknown) => sent.push(strokes),
  } as unknown as StrokeBook;
  pen.setRoom(room);
  pen.book.commit([stroke], 'picture', time);
  expect([sent.length, pen.getStrokes().length]).toEqual([1, 1]);
  pen.setRoom(undefined);
  expect(pen.getStrokes()).toEqual([]);
});
