import type { ArtifactRound } from '../../../shared/records/artifact.ts';
import { smokeReplayOf } from '../../../shared/smoke/smoke-clouds.ts';
import type { RoundData, RoundStore } from './round-data.ts';
import { grow } from './smoke-layer.ts';

const sliceMs = 6;

/**
 * While the page has nothing else to do: grows a round's clouds and fetches the rounds beside it, so that jumps find
 * them ready.
 */
export function prepareJumps(
  round: RoundData,
  rounds: readonly ArtifactRound[],
  store: RoundStore,
  isShown: () => boolean,
) {
  const at = rounds.findIndex((each) => each.round === round.data.round.round);
  const near = [rounds[at + 1], rounds[at - 1], rounds[at + 2]].flatMap((each) => (each ? [each.round] : []));
  const growing = (round.data.utility ?? []).flatMap(({ smokeVoxels, endTick }) => {
    const replay = smokeVoxels && smokeReplayOf(smokeVoxels, endTick);
    return replay ? [replay] : [];
  });
  const next = () => {
    if (!isShown()) return;
    const replay = growing[0];
    if (!replay) {
      store.expect(near);
      return;
    }
    grow(replay, Infinity, performance.now() + sliceMs);
    if (replay.steps.length === replay.stepCount) growing.shift();
    requestIdleCallback(next);
  };
  requestIdleCallback(next);
}
