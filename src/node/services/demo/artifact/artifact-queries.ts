import type { Artifact, ArtifactSummary } from '../../../../shared/records/artifact.ts';
import { writeArtifactWithPovTicks } from './merge-pov-ticks.ts';
import { type SliceOptions, sliceRounds } from './slice-rounds.ts';

/** What the artifact worker answers about an artifact, by name. Whatever isn't there is null. */
export const artifactQueries = {
  matchInfo({ version, mapName, tickrate, players, rounds, povTicks }: Artifact) {
    return {
      version,
      mapName,
      tickrate,
      players,
      rounds,
      /** Reading the demo again would add the recorded player's own view. */
      predatesPovTicks: !povTicks && version < povTicksVersion,
    };
  },
  rounds(artifact: Artifact, { rounds, ...options }: SliceOptions & { rounds: readonly number[] }) {
    return [...sliceRounds(artifact, rounds, options).values()];
  },
  writeArtifactWithPovTicks,
  killTimeline: ({ kills = [] }: Artifact) => ({ kills }),
  teamReplaySummary({ mapName, tickrate, players, rounds, kills = [], bomb = [] }: Artifact) {
    const summary: ArtifactSummary = { mapName, tickrate, players, rounds, kills };
    return { summary, bomb };
  },
};

/** From this version on an artifact holds them whenever the recorded player was known. */
const povTicksVersion = 24;

type ArtifactQueries = typeof artifactQueries;
export type QueryName = keyof ArtifactQueries;
export type QueryOptions<Name extends QueryName> =
  Parameters<ArtifactQueries[Name]> extends [Artifact, infer Options] ? [options: Options] : [];
export type QueryAnswer<Name extends QueryName> = Awaited<ReturnType<ArtifactQueries[Name]>>;

export type QueryRequest = { id: number; artifactPath: string; query: QueryName; options: unknown };
export type QueryReply = { id: number } & (
  | { kind: 'answer'; answer: unknown }
  | { kind: 'damaged'; error: string }
  | { kind: 'failed'; error: string }
);
