import { setTimeout as wait } from 'node:timers/promises';
import { startWorker } from './start-worker.ts';

export type WorkerOutcome<Answer> =
  | { kind: 'answer'; answer: Answer }
  | { kind: 'aborted' }
  | { kind: 'timeout' }
  /** It ended without an answer. */
  | { kind: 'exit'; code: number | string | null };

/** How long a worker may take to stop its own programs and clear up. */
const farewellMs = 2000;

/**
 * Sends a worker its one message and waits for its one answer. However it ends, the worker has ended too when
 * this answers: it is told by the closing of its channel, and stopped if it doesn't listen.
 */
export async function runWorker<Answer>(
  entry: string,
  message: object,
  { signal, timeLimitMs }: { signal?: AbortSignal; timeLimitMs: number },
): Promise<WorkerOutcome<Answer>> {
  if (signal?.aborted) return { kind: 'aborted' };
  const worker = startWorker(entry);
  const ended = new Promise<number | string | null>((resolve) => {
    worker.once('exit', (code, endedBy) => resolve(code ?? endedBy));
    worker.once('error', (error) => resolve(error.message));
  });
  const { promise, resolve } = Promise.withResolvers<WorkerOutcome<Answer>>();
  worker.once('message', (answer) => resolve({ kind: 'answer', answer: answer as Answer }));
  void ended.then((code) => resolve({ kind: 'exit', code }));
  const abort = () => resolve({ kind: 'aborted' });
  signal?.addEventListener('abort', abort);
  const timer = setTimeout(() => resolve({ kind: 'timeout' }), timeLimitMs);
  worker.send(message, () => {});
  try {
    return await promise;
  } finally {
    clearTimeout(timer);
    signal?.removeEventListener('abort', abort);
    if (worker.connected) worker.disconnect();
    const farewell = new AbortController();
    await Promise.race([ended, wait(farewellMs, undefined, { signal: farewell.signal }).catch(() => {})]);
    farewell.abort();
    worker.kill('SIGKILL');
  }
}
