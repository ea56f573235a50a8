/*
 * Answers questions about artifacts: damaged when the file can't be loaded, failed when the query
 * throws, otherwise its result, or null without an artifact. Requests don't wait for one another,
 * so a reply is matched by its id.
 */
import { messageOf } from '../../../../shared/error-message.ts';
import type { Artifact } from '../../../../shared/records/artifact.ts';
import { artifactQueries, type QueryReply, type QueryRequest } from './artifact-queries.ts';
import { type LoadedArtifact, readArtifactCached } from './read-artifact.ts';

async function reply({ id, artifactPath, query, options }: QueryRequest): Promise<QueryReply> {
  let loaded: LoadedArtifact | null;
  try {
    loaded = readArtifactCached(artifactPath);
  } catch (error) {
    return { id, kind: 'damaged', error: messageOf(error) };
  }
  try {
    const run = artifactQueries[query] as (artifact: Artifact, options: unknown) => unknown;
    // Awaited inside the try, so that a query's rejected promise is answered as failed too.
    return { id, kind: 'answer', answer: loaded && (await run(loaded.artifact, options)) };
  } catch (error) {
    return { id, kind: 'failed', error: messageOf(error) };
  }
}

process.on('message', (request: QueryRequest) => void reply(request).then((answer) => process.send?.(answer)));
