/*
 * Holds files under a fake clock, and notes in `closed` the order in which they count as closed.
 */
import { expect, test, vi } from 'vitest';
import { HeldFiles } from './file-holds.ts';

test('a held file counts as closed once the window says so, or has had its time', async () => {
  vi.useFakeTimers();
  let hasWindow = true;
  const holds = new HeldFiles(() => hasWindow);
  const closed: string[] = [];
  const hold = (name: string) => {
    const release = holds.hold(name);
    void holds.closed(name).then(() => closed.push(name));
    return release;
  };
  hold('a.mkv');
  const release = hold('b.mkv');
  holds.setClosed({ videoPaths: ['a.mkv'] });
  await vi.advanceTimersByTimeAsync(500);
  expect(closed).toEqual(['a.mkv']);
  // 1100 ms in all, past the 1000 that a silent window is given.
  await vi.advanceTimersByTimeAsync(600);
  expect(closed).toEqual(['a.mkv', 'b.mkv']);

  release();
  // The second call must not count again.
  release();
  expect(holds.current).toEqual({ videoPaths: ['a.mkv'] });
  hasWindow = false;
  hold('b.mkv');
  // Without a window nothing is waited for.
  await vi.advanceTimersByTimeAsync(0);
  expect(closed).toEqual(['a.mkv', 'b.mkv', 'b.mkv']);
  vi.useRealTimers();
});
