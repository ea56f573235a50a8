import type { ChildProcess } from 'node:child_process';
import { join } from 'node:path';
import { startWorker } from '../../../processes/start-worker.ts';
import type { QueryAnswer, QueryName, QueryOptions, QueryReply, QueryRequest } from './artifact-queries.ts';

type Needs = { warn(...line: unknown[]): void };

type Call = { artifactPath: string; resolve(answer: unknown): void; reject(error: Error): void };

/** The worker keeps the last matches in memory; nobody needs them for long after the last question. */
const idleMs = 5 * 60_000;

/** Reads artifacts in a process of its own, which is there while there are questions. */
export class ArtifactReader {
  private readonly calls = new Map<number, Call>();
  private readonly needs: Needs;
  private worker: ChildProcess | undefined;
  private idleTimer: NodeJS.Timeout | undefined;
  private lastId = 0;

  constructor(needs: Needs) {
    this.needs = needs;
  }

  /** Null without an artifact at that path, or when it is damaged. */
  query<Name extends QueryName>(
    artifactPath: string,
    query: Name,
    ...[options]: QueryOptions<Name>
  ): Promise<QueryAnswer<Name> | null> {
    const worker = (this.worker ??= this.start());
    clearTimeout(this.idleTimer);
    const request: QueryRequest = { id: ++this.lastId, artifactPath, query, options };
    return new Promise((resolve, reject) => {
      this.calls.set(request.id, {
        artifactPath,
        resolve: (answer) => resolve(answer as QueryAnswer<Name> | null),
        reject,
      });
      // A worker that can't be reached tells so by its end.
      worker.send(request, () => {});
    });
  }

  /** Questions that are still open get no answer any more. */
  stop() {
    clearTimeout(this.idleTimer);
    this.worker?.kill();
    this.worker = undefined;
    for (const { resolve } of this.calls.values()) resolve(null);
    this.calls.clear();
  }

  private start(): ChildProcess {
    const worker = startWorker(join(import.meta.dirname, 'artifact-worker'));
    const ended = (reason: string) => {
      if (this.worker !== worker) return;
      for (const { reject } of this.calls.values()) reject(new Error(`artifact worker ${reason}`));
      this.calls.clear();
      this.stop();
    };
    worker.on('message', (reply: QueryReply) => this.take(reply));
    worker.once('error', (error) => ended(`failed: ${error.message}`));
    worker.once('exit', (code, signal) => ended(`ended early (code ${code ?? signal})`));
    return worker;
  }

  private take(reply: QueryReply) {
    const call = this.calls.get(reply.id);
    if (!call) return;
    this.calls.delete(reply.id);
    if (this.calls.size === 0) this.idleTimer = setTimeout(() => this.stop(), idleMs).unref();
    if (reply.kind === 'answer') return call.resolve(reply.answer);
    if (reply.kind === 'failed') return call.reject(new Error(reply.error));
    this.needs.warn(`Can't read ${call.artifactPath}: ${reply.error}`);
    call.resolve(null);
  }
}
