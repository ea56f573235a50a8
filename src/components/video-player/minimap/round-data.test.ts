/*
 * Checks the pause after a failed load, on fake timers.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { RoundStore } from './round-data.ts';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('a round that fails to load is asked for again after a pause, however often it is painted', async () => {
  let asked = 0;
  const store = new RoundStore(
    async () => {
      asked++;
      throw new Error('artifact worker ended early');
    },
    () => void store.get(1),
  );
  // 120 paintings 8 ms apart take 960 ms, less than the pause of 2000.
  for (let painting = 0; painting < 120; painting++) {
    store.get(1);
    await vi.advanceTimersByTimeAsync(8);
  }
  expect(asked).toBe(1);
  // At 3960 ms the first pause is over, but the second isn't yet.
  await vi.advanceTimersByTimeAsync(3000);
  expect(asked).toBe(2);
});
