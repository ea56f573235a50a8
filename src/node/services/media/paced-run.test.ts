/*
 * Checks when a paced job is run again, and at which rate, with a loop of 100 steps in place of
 * FFmpeg. Each case gives the events of the first run and expects the rates of all runs and the
 * final result, or the job's own error.
 */
import { expect, test } from 'vitest';
import { type PaceWatch, runPacedWithRerun } from './paced-run.ts';

/** Seconds are those of a 100 s video; `stopsAt` is where its first run fails or is stopped. */
type Case = {
  name: string;
  rate: number | null;
  gameClosesAt?: number;
  stopsAt?: number;
  takeUnpace?: number;
  takeRestart?: boolean;
  mayRerun?: boolean;
  rates: (number | null)[];
  /**
   * Left out where the job's error must come through.
   */
  result?: { liftedAtSec: number | null; liftedManually: boolean };
};

const notLifted = { liftedAtSec: null, liftedManually: false };
const lifted = { liftedAtSec: 40, liftedManually: false };

// At 40 s, going on takes 60 / 8 = 7.5 s; at 90 s, only 1.25 s. Starting over takes 100 /
// `fullSpeedRate`, so these cases hold for a rate above 13.3 and up to 80.
test.each<Case>([
  { name: 'full speed from the start', rate: null, rates: [null], result: notLifted },
  { name: 'CS2 stays open', rate: 8, rates: [8], result: notLifted },
  { name: 'CS2 closes', rate: 8, gameClosesAt: 40, rates: [8, null], result: lifted },
  { name: 'CS2 closes so late that going on is quicker', rate: 8, gameClosesAt: 90, rates: [8], result: notLifted },
  {
    name: 'the player asks for full speed',
    rate: 8,
    stopsAt: 30,
    takeUnpace: 30,
    rates: [8, null],
    result: { liftedAtSec: 30, liftedManually: true },
  },
  { name: 'stopped to start over', rate: 8, stopsAt: 30, takeRestart: true, rates: [8, 8], result: notLifted },
  { name: 'a failure', rate: 8, stopsAt: 30, rates: [8] },
  { name: 'no rerun allowed', rate: 8, gameClosesAt: 40, mayRerun: false, rates: [8] },
])('$name', async ({ rate, gameClosesAt = 999, stopsAt = 999, takeUnpace, takeRestart, mayRerun, ...expected }) => {
  // Shared with `isGameRunning` below, so CS2 closes in the middle of a run.
  let second = 0;
  const rates: (number | null)[] = [];
  const run = async (readRate: number | null, watch: PaceWatch | null) => {
    rates.push(readRate);
    for (second = 1; second <= 100; second++) {
      // `stopsAt` applies to the first run only; otherwise a restart would be stopped again.
      if (watch?.tick(second, 100) || (rates.length === 1 && second === stopsAt)) throw new Error('stopped');
    }
  };
  const result = runPacedWithRerun(rate, run, {
    isGameRunning: () => second < gameClosesAt,
    takeUnpace: () => takeUnpace ?? null,
    takeRestart: () => takeRestart ?? false,
    mayRerun: () => mayRerun ?? true,
  });
  if (expected.result) expect(await result).toEqual(expected.result);
  else await expect(result).rejects.toThrow('stopped');
  expect(rates).toEqual(expected.rates);
});
