import type { ArtifactRound } from '../../../shared/records/artifact.ts';
import { smokeReplayOf } from '../../../shared/smoke/smoke-clouds.ts';
import { keptRounds, type RoundData, type RoundStore } from './round-data.ts';
import { grow } from './layers/smoke-layer.ts';

const sliceMs = 6;
/** The next round, the one before, and the one after the next. */
const nearRounds = 3;

type Jumps = {
  round: RoundData;
  rounds: readonly ArtifactRound[];
  store: RoundStore;
  /** A game has the machine to itself: only the likeliest jumps are prepared. */
  isGameRunning: boolean;
  isShown(): boolean;
};

const idle = () => new Promise((resolve) => requestIdleCallback(resolve));

/** While the page has nothing else to do: gets all ready that a jump from this round may show. */
export function prepareJumps(jumps: Jumps) {
  void growClouds(jumps);
  void fetchRounds(jumps);
}

async function growClouds({ round, isShown }: Jumps) {
  for (const { smokeVoxels, endTick } of round.data.utility ?? []) {
    const replay = smokeVoxels && smokeReplayOf(smokeVoxels, endTick);
    while (replay && replay.steps.length < replay.stepCount) {
      await idle();
      if (!isShown()) return;
      grow(replay, Infinity, performance.now() + sliceMs);
    }
  }
}

/** One at a time, so that a round which the user asks for meanwhile has to wait for no more than that. */
async function fetchRounds({ round, rounds, store, isGameRunning, isShown }: Jumps) {
  const at = rounds.findIndex((each) => each.round === round.data.round.round);
  const others = rounds.map((each, i) => ({ round: each.round, distance: i > at ? i - at : at - i + 0.5 }));
  const nearest = others.filter((_, i) => i !== at).toSorted((a, b) => a.distance - b.distance);
  for (const other of nearest.slice(0, isGameRunning ? nearRounds : keptRounds - 1)) {
    await idle();
    if (!isShown()) return;
    await store.fetch(other.round);
  }
}
