import type { Artifact, ArtifactRound, ArtifactRoundSlice, Door, Prop } from '../../../../shared/records/artifact.ts';
import { slicePovTicks } from './pov-ticks.ts';
import { sliceTable, type TickWindow } from './slice-table.ts';

export type SliceOptions = {
  /** How much of what came before the round its tick tables keep. */
  preRollTicks?: number;
  /** Leaves out what only a single round's view needs. */
  lean?: boolean;
  /** False leaves out the table at fight resolution, a third of a slice, which only measures need. */
  fights?: boolean;
};

/** Null for a round that the artifact doesn't have. */
export const sliceRound = (artifact: Artifact, round: number, preRollTicks = 0): ArtifactRoundSlice | null =>
  sliceRounds(artifact, [round], { preRollTicks }).get(round) ?? null;

/** The slices of the rounds that the artifact has. Loaded tables are shared, not copied. */
export function sliceRounds(
  artifact: Artifact,
  rounds: readonly number[],
  { preRollTicks = 0, lean = false, fights = true }: SliceOptions = {},
): Map<number, ArtifactRoundSlice> {
  const slices = new Map<number, ArtifactRoundSlice>();
  const source = fights ? artifact : { ...artifact, fightTicks: undefined };
  for (const number of rounds) {
    const round = artifact.rounds.find((candidate) => candidate.round === number);
    if (!round || slices.has(number)) continue;
    const slice = sliceLean(source, round, preRollTicks);
    slices.set(number, lean ? slice : { ...slice, ...sliceDetails(artifact, round, preRollTicks) });
  }
  return slices;
}

const tableWindow = ({ startTick, endTick }: ArtifactRound, preRollTicks: number): TickWindow => ({
  from: Math.max(0, startTick - preRollTicks),
  to: endTick,
});

function sliceLean(artifact: Artifact, round: ArtifactRound, preRollTicks: number): ArtifactRoundSlice {
  const { version, mapName, tickrate, players, ticks, fightTicks, weapons, loadouts } = artifact;
  const window = tableWindow(round, preRollTicks);
  return {
    artifactVersion: version,
    mapName,
    tickrate,
    players,
    round,
    ticks: sliceTable(ticks, window),
    ...(fightTicks && { fightTicks: sliceTable(fightTicks, window) }),
    ...(weapons && { weapons }),
    ...(loadouts && { loadouts }),
    ...ofRound(artifact, round, ['kills', 'grenades', 'utility', 'bomb', 'blinds']),
  };
}

function sliceDetails(artifact: Artifact, round: ArtifactRound, preRollTicks: number): Partial<ArtifactRoundSlice> {
  const { shots, doors, props, povTicks } = artifact;
  const window = tableWindow(round, 0);
  return {
    ...(shots && { shots: sliceTable(shots, window) }),
    ...(doors && { doors: doors.map((door) => sliceDoor(door, window)) }),
    ...(props && { props: props.map((prop) => sliceProp(prop, window)) }),
    ...(povTicks && { povTicks: slicePovTicks(povTicks, tableWindow(round, preRollTicks)) }),
    ...ofRound(artifact, round, ['droppedItems', 'hurts', 'breakables']),
  };
}

type RoundCollection = 'kills' | 'grenades' | 'utility' | 'bomb' | 'blinds' | 'droppedItems' | 'hurts' | 'breakables';

/** Collections that an older artifact lacks stay missing. */
function ofRound(artifact: Artifact, { round }: ArtifactRound, names: readonly RoundCollection[]) {
  return Object.fromEntries(
    names
      .filter((name) => artifact[name])
      .map((name) => [name, artifact[name]!.filter((entry: { round: number }) => entry.round === round)]),
  ) as Pick<Artifact, RoundCollection>;
}

/** Its samples in the window, after the one that tells how it stood when the window began. */
function sliceDoor(door: Door, { from, to }: TickWindow): Door {
  const first = Math.max(
    0,
    door.samples.findLastIndex(({ tick }) => tick <= from),
  );
  const samples = door.samples.slice(first).filter(({ tick }) => tick <= to);
  const since = Math.min(from, samples[0]?.tick ?? from);
  const removedTicks = door.removedTicks?.filter((tick) => tick >= since && tick <= to);
  return { ...door, samples, ...(removedTicks && { removedTicks }) };
}

/** What happened to it in the window, after what tells whether it was there when the window began. */
function sliceProp(prop: Prop, { from, to }: TickWindow): Prop {
  const since = Math.max(-1, ...[...prop.createdTicks, ...prop.removedTicks].filter((tick) => tick <= from));
  const inWindow = (tick: number) => tick >= since && tick <= to;
  return {
    ...prop,
    createdTicks: prop.createdTicks.filter(inWindow),
    removedTicks: prop.removedTicks.filter(inWindow),
  };
}
