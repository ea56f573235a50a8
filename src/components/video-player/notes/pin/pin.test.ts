/*
 * Checks how notePinOf limits a drawing, and the way of a comment through PinComment: a press on
 * the map gives a spot, submit saves it, and the result decides whether the form opens again or
 * the drawing is cleared. The pen is the real one; the page is faked, so that each test sets the
 * tick and the results of saving.
 */
import { expect, test, vi } from 'vitest';
import { PenModel } from '../../pen/pen.ts';
import { notePinOf } from './note-pin.ts';
import { PinComment } from './pin-comment.ts';

test('whatever is drawn becomes a pin that the main process stores', () => {
  // 2500 points with each y at 1.2, beyond the map's edge, so both thinning and clamping have work
  // to do.
  const long = { color: '#ffffff', points: Array.from({ length: 5000 }, (_, i) => (i % 2 ? 1.2 : i / 5000)) };
  const strokes = Array(70).fill(long);
  const times = strokes.map((_, i) => ({ startMs: 1000 + i * 20_000, endMs: 1500 + i * 20_000 }));
  const pin = notePinOf({ x: -0.1, y: 0.5 }, 640, { strokes, times });
  const points = pin.strokes.map((stroke) => stroke.points);
  expect(points.flat().every((at) => at >= 0 && at <= 1)).toBe(true);
  // Of 70 strokes 64 stay, and each may have 2 * floor(8192 / 64) = 256 numbers, which together is
  // exactly 16,384.
  expect([pin.x, points.length, points.flat().length <= 16_384, points[0]!.length % 2]).toEqual([0, 64, true, 0]);
  expect(pin.timing).toHaveLength(128);
  // Times count from the earliest start, 1000 ms, so the second stroke's 21,000 and 21,500 become
  // 20,000 and 20,500.
  expect(pin.timing.slice(0, 4)).toEqual([0, 500, 20_000, 20_500]);
  // A stroke without a time gets 0 for both its start and its end.
  const short = notePinOf({ x: 0, y: 0 }, 0, { strokes: [{ color: '#ffffff', points: [0, 0] }], times: [] });
  expect(short).toMatchObject({ strokes: [{ points: [0, 0] }], timing: [0, 0] });
});

const picked = { x: 0.5, y: 0.5, clientX: 10, clientY: 20 };

/**
 * The order matters: the pen has a pick handler only after toggle, and the handler needs the page
 * to be set.
 */
function setUp(tick: number | undefined) {
  const pen = new PenModel({ isOn: true, space: 'board' });
  const pin = new PinComment(pen);
  const page = {
    now: () => 12,
    tickAt: () => tick,
    pause: vi.fn(),
    save: vi.fn<Parameters<PinComment['setPage']>[0]['save']>(),
    nextFrame: async () => {},
  };
  pin.setPage(page);
  pin.toggle();
  pen.getState().pick?.(picked);
  return { pen, pin, page };
}

test('a spot without a moment of the match takes no comment', () => {
  const { pin, page } = setUp(undefined);
  expect(pin.get().spot).toBeUndefined();
  expect(page.pause).not.toHaveBeenCalled();
});

test('a comment that could not be saved opens again; one that was takes its drawing along', async () => {
  const { pen, pin, page } = setUp(640);
  pen.book.commit([{ color: '#ffffff', points: [0, 0] }], 'board', { startMs: 0, endMs: 1 });
  // The two single answers are used up first, so saving fails twice and then succeeds.
  page.save.mockResolvedValue(true).mockResolvedValueOnce(false).mockResolvedValueOnce(false);
  await pin.submit(' text ');
  expect(pin.get()).toMatchObject({ isPlacing: true, spot: { tick: 640, clientX: 10 }, hasFailed: true });
  expect(pen.getStrokes()).toHaveLength(1);
  await pin.submit(' text ');
  await pin.submit('other text');
  const [first, again, changed] = page.save.mock.calls.map(([comment]) => comment);
  expect(first).toMatchObject({ content: 'text', pin: { x: 0.5, tick: 640 }, timestamp: 12 });
  // It may be stored already, though no answer came.
  expect(again).toEqual(first);
  // Other words make another comment, which must not take over the id of the failed one.
  expect(changed?.id).not.toBe(first?.id);
  expect(pin.get()).toMatchObject({ isPlacing: false, spot: undefined });
  expect([pen.getStrokes().length, pen.getState().pick]).toEqual([0, undefined]);
});
