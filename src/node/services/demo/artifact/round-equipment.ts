/*
 * Sums up each side's equipment at one tick per round and has the caller classify the total.
 * Rounds and tick rows are walked together, both in rising order, so the rows are passed through
 * once. A round without a sample before its end is left out of the map.
 */
import type { Artifact } from '../../../../shared/records/artifact.ts';

export type TeamEquipment<Class> = { teamNum: number; value: number; cls: Class };

/** What a team's equipment of that value is called in that round. */
export type ClassifyBuy<Class> = (round: number, value: number, playerCount: number) => Class;

/** What each team went into the round with, by round number. Nothing when that wasn't recorded. */
export function roundEquipment<Class>(
  { players, rounds, ticks }: Pick<Artifact, 'players' | 'rounds' | 'ticks'>,
  classify: ClassifyBuy<Class>,
): Map<number, TeamEquipment<Class>[]> {
  const { tick, playerIdx, equipValue } = ticks;
  const equipment = new Map<number, TeamEquipment<Class>[]>();
  if (!equipValue || !Array.prototype.some.call(equipValue, (value: number) => value > 0)) return equipment;
  // The sorting matters: `row` moves forward through all rounds and couldn't go back for an
  // earlier one.
  const played = rounds.filter(({ round, knife }) => round > 0 && !knife).toSorted((a, b) => a.startTick - b.startTick);
  let row = 0;
  for (const { round, startTick, freezeEndTick, endTick, endEventTick = endTick } of played) {
    while (row < tick.length && tick[row]! < (freezeEndTick || startTick)) row++;
    const sampleTick = tick[row];
    // The row stays where it is, since a sample past this round's end may belong to the next one.
    if (sampleTick === undefined || sampleTick > endEventTick) continue;
    const teams = new Map<number, { value: number; count: number }>();
    // All rows of the sampled tick are taken, one per player. Two players of a team with 4000 and
    // 3500 give a value of 7500 and a count of 2.
    for (; tick[row] === sampleTick; row++) {
      const { teamNum } = players[playerIdx[row]!]!;
      if (teamNum !== 2 && teamNum !== 3) continue;
      const { value, count } = teams.get(teamNum) ?? { value: 0, count: 0 };
      teams.set(teamNum, { value: value + equipValue[row]!, count: count + 1 });
    }
    const entries = [...teams].map(([teamNum, { value, count }]) => ({
      teamNum,
      value,
      cls: classify(round, value, count),
    }));
    equipment.set(
      round,
      entries.toSorted((a, b) => a.teamNum - b.teamNum),
    );
  }
  return equipment;
}
