import type { ArtifactSummary } from '../../../../shared/records/artifact.ts';
import type { parseDemo, ParseRequest } from '../parse/parse-demo.ts';
import { DemoJobError } from '../queue/demo-job-error.ts';

export type ParseStage = (request: ParseRequest, signal: AbortSignal) => Promise<ArtifactSummary>;

/** Gives the parser the manners of a stage: it throws what the queue understands. */
export const createParseStage =
  (parse: typeof parseDemo): ParseStage =>
  async (request, signal) => {
    const answer = await parse(request, { signal });
    signal.throwIfAborted();
    if (answer.ok) return answer.summary;
    throw new DemoJobError(answer.transient ? 'retryable' : 'permanent', `This demo can't be read: ${answer.error}.`);
  };
