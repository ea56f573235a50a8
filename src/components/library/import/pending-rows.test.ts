/*
 * Runs `keepPendingRows` step by step, feeding each result into the next.
 */
import { expect, test } from 'vitest';
import { type ImportFacts, keepPendingRows, noPendingRows } from './pending-rows.ts';

/**
 * Facts are written as paths with spaces between: `'a b'` means two.
 */
const step = (
  before: typeof noPendingRows,
  facts: Partial<{ [Key in 'pending' | 'there' | 'dropped']: string }>,
  library = 'L',
) => {
  const has =
    (text = '') =>
    (path: string) =>
      text.split(' ').includes(path);
  const { pending = '', there, dropped } = facts;
  const all: ImportFacts = {
    pending: pending.split(' ').filter(Boolean),
    hasLanded: has(there),
    isDropped: has(dropped),
    library,
  };
  return keepPendingRows(before, all);
};

test('new imports come first, and a landed one makes room in the same step', () => {
  // Each new path is put in front, so `a b` gives b, a, and then c leads.
  const two = step(step(noPendingRows, { pending: 'a b' }), { pending: 'a b c' });
  expect(two.rows).toEqual(['c', 'b', 'a']);
  const landed = step(two, { pending: 'b c', there: 'a' });
  expect(landed).toMatchObject({ rows: ['c', 'b'], landed: ['a'] });
  // Nothing changed, so the very same object must come back.
  expect(step(landed, { pending: 'b c', there: 'a' })).toBe(landed);
  // Once `a` has left the list it is forgotten as landed and can come in as new.
  expect(step(step(landed, { pending: 'b c' }), { pending: 'b c a' }).rows).toEqual(['a', 'c', 'b']);
});

test('a finished import waits for its match, but in its own library only', () => {
  const waiting = step(step(noPendingRows, { pending: 'a b' }), { dropped: 'b' });
  expect(waiting.rows).toEqual(['a']);
  expect(step(waiting, {})).toEqual(waiting);
  // `a` began to wait in library `L`, so another library drops it.
  expect(step(waiting, {}, 'other').rows).toEqual([]);
  expect(step(waiting, { there: 'a' })).toMatchObject({ rows: [], lingering: [], landed: ['a'] });
});
