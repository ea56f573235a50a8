/*
 * Checks which rounds are fetched around the shown one, in which order, and that no two fetches
 * overlap.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { playMatch } from '../../../../test/pretend/match-maker/play-match.ts';
import { artifactOf } from '../../../../test/pretend/match-maker/to-artifact.ts';
import { prepareJumps } from './prepare-jumps.ts';
import { RoundStore } from './round-data.ts';

// Runs idle callbacks from a timer, so the test doesn't depend on a page being idle.
beforeEach(() => vi.stubGlobal('requestIdleCallback', (run: () => void) => setTimeout(run)));
afterEach(() => vi.unstubAllGlobals());

const artifact = artifactOf(playMatch({ rounds: 1 }), { clouds: false });
const [first] = artifact.rounds;
const rounds = Array.from({ length: 8 }, (_, round) => ({ ...first!, round }));

// Round 3 comes first because the test fetches it itself. Then distance decides, with 0.5 added
// for earlier rounds: 4 is at 1, 2 at 1.5, 5 at 2. Beside a game it ends after those three.
test.each([
  { name: 'the whole match, the nearest first', isGameRunning: false, expected: [3, 4, 2, 5, 1, 6, 0, 7] },
  { name: 'little beside a running game', isGameRunning: true, expected: [3, 4, 2, 5] },
])('fetches $name, one round at a time', async ({ isGameRunning, expected }) => {
  const asked: number[] = [];
  let underWay = 0;
  const store = new RoundStore(
    async (round) => {
      asked.push(round);
      expect(++underWay).toBe(1);
      await new Promise((resolve) => setTimeout(resolve));
      underWay--;
      return { ...artifact, artifactVersion: artifact.version, povTicks: undefined, round: rounds[round]! };
    },
    () => {},
  );
  await store.fetch(3);
  prepareJumps({ round: store.get(3)!, rounds, store, isGameRunning, isShown: () => true });
  await vi.waitFor(() => expect(asked).toEqual(expected));
  // Leaves time for a surplus fetch to show up, which the wait above would miss.
  await new Promise((resolve) => setTimeout(resolve, 20));
  expect(asked).toEqual(expected);
});
