/*
 * Checks on fake time which changes of the system clock the match clock hides while a match runs,
 * and which it takes over.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createMatchClock } from './match-clock.ts';

const startMs = Date.UTC(2026, 0, 31, 18);

beforeEach(() => void vi.useFakeTimers({ now: startMs }));
afterEach(() => void vi.useRealTimers());

test.each([
  { name: 'set back in a match', setByMs: -7000, during: 60_000, after: 53_000 },
  { name: 'set forward in a match', setByMs: 7000, during: 60_000, after: 67_000 },
  { name: 'that is hardly off', setByMs: 20, during: 60_020, after: 60_020 },
  { name: 'of a PC that slept', setByMs: 3_600_000, during: 3_660_000, after: 3_660_000 },
])('a clock $name', ({ setByMs, during, after }) => {
  let isMatchRunning = true;
  const clock = createMatchClock({ now: Date.now, isMatchRunning: () => isMatchRunning });
  vi.advanceTimersByTime(60_000);
  // Moves the wall clock but not performance.now(): set back by 7000, the system reads 53 000
  // while the clock keeps 60 000 until the match is over.
  vi.setSystemTime(Date.now() + setByMs);
  expect(clock() - startMs).toBe(during);
  isMatchRunning = false;
  expect(clock() - startMs).toBe(after);
});
