import type { Artifact } from '../../../../shared/records/artifact.ts';
import { artifactQueries, type QueryReply, type QueryRequest } from './artifact-queries.ts';
import { type LoadedArtifact, readArtifactCached } from './read-artifact.ts';

const textOf = (error: unknown) => (error instanceof Error ? error.message : String(error));

async function reply({ id, artifactPath, query, options }: QueryRequest): Promise<QueryReply> {
  let loaded: LoadedArtifact | null;
  try {
    loaded = readArtifactCached(artifactPath);
  } catch (error) {
    return { id, kind: 'damaged', error: textOf(error) };
  }
  try {
    const run = artifactQueries[query] as (artifact: Artifact, options: unknown) => unknown;
    return { id, kind: 'answer', answer: loaded && (await run(loaded.artifact, options)) };
  } catch (error) {
    return { id, kind: 'failed', error: textOf(error) };
  }
}

process.on('message', (request: QueryRequest) => void reply(request).then((answer) => process.send?.(answer)));
