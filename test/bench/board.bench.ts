// Paints a full board, ten players with three smokes and a fire, in a browser without a GPU; then changes rounds.
import type { UtilityEffect } from '../../src/shared/records/artifact.ts';
import { openBoardPage } from '../journeys/board-page.ts';
import { figure, median } from './figure.ts';
import { threadTimes } from './thread-time.ts';

const { page, artifact, errors, close } = await openBoardPage({ rounds: 6 });
const busiest = artifact.rounds[2]!;
const tick = busiest.freezeEndTick + 640;

/** Everything of an effect as if it had begun at another tick. */
function movedTo(effect: UtilityEffect, startTick: number): UtilityEffect {
  // One shift for every tick keeps all durations: an effect from 1000 to 1800 moved to 1500 has a
  // shift of 500 and ends at 2300.
  const by = startTick - effect.startTick;
  const { smokeVoxels, patches } = effect;
  const journal = smokeVoxels?.journal;
  // Builds new objects down to the tick lists, so the artifact's own effects stay unchanged. Parts
  // that an effect lacks stay undefined.
  return {
    ...effect,
    startTick,
    endTick: effect.endTick + by,
    patches: patches?.map((patch) => ({ ...patch, startTick: patch.startTick + by, endTick: patch.endTick + by })),
    smokeVoxels: smokeVoxels && {
      ...smokeVoxels,
      journal: journal && { ...journal, ticks: journal.ticks.map((at) => at + by) },
    },
  };
}

const effects = artifact.utility!;
const smokes = effects.filter(({ kind }) => kind === 'smoke').slice(0, 3);
const fires = effects.filter(({ kind }) => kind === 'inferno').slice(0, 1);
// The board has to be shown once first, because the next step reaches into the round it has
// painted.
await page.evaluate((at) => window.boardOnPage.show(at), tick);
await page.evaluate(
  (utility) => {
    // Replaces only the utility of the round in the page; its other data stays. The effects come
    // in as an argument because this function runs in the browser and can't see the variables
    // here.
    Object.assign(window.boardOnPage.board.painted!.round.data, { utility });
  },
  [...smokes.map((smoke) => movedTo(smoke, tick - 200)), ...fires.map((fire) => movedTo(fire, tick - 30))],
);
await page.evaluate((at) => window.boardOnPage.show(at), tick);
await page.screenshot({ path: 'tmp/screenshots/board-bench.png' });

const session = await page.context().newCDPSession(page);
/**
 * Declared outside the callback because threadTimes returns its own measurements, and the page's
 * result has to get out another way.
 */
let played = { paints: [] as number[], bare: [] as number[], players: 0 };
const worked = await threadTimes(session, async () => {
  played = await page.evaluate((at) => window.boardOnPage.timePaints(at, 400), tick);
});
// Each picture is followed by the bare copy that it is compared with.
const [full, copies] = [worked.filter((_, i) => i % 2 === 0), worked.filter((_, i) => i % 2 === 1)];
/**
 * Picks by rank without interpolation: of 200 values, a share of 0.99 takes index 198, the second
 * largest. The share must stay below 1, or the index falls past the end.
 */
const percentile = (values: number[], share: number) =>
  values.toSorted((a, b) => a - b)[Math.floor(values.length * share)]!;
figure({ name: 'players on the board', value: played.players, unit: 'dots' });
figure({ name: 'work for a full board, median', value: median(full), unit: 'ms', against: median(copies) });
figure({
  name: 'work for a full board, 99th percentile',
  value: percentile(full, 0.99),
  unit: 'ms',
  against: percentile(copies, 0.99),
});
figure({ name: 'until it is painted, median', value: median(played.paints), unit: 'ms', against: median(played.bare) });

const changes: number[] = [];
// Forward and then back, so each round is opened twice.
for (const { round, freezeEndTick, endTick } of [...artifact.rounds, ...artifact.rounds.toReversed()]) {
  changes.push(
    await page.evaluate(
      ([to, at]) => window.boardOnPage.timeRound(to!, at!),
      [round, Math.min(freezeEndTick + 1500, endTick - 1)],
    ),
  );
}
figure({ name: 'first picture of another round', value: median(changes), unit: 'ms' });
figure({ name: 'first picture of another round, longest', value: Math.max(...changes), unit: 'ms' });
// Errors from the page are printed after the figures and don't stop the run.
if (errors.length) console.error(errors);
await close();
