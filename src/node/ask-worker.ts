import { fork } from 'node:child_process';
import { basename, extname } from 'node:path';
import { lowerPriority } from './lower-priority.ts';

/**
 * Starts a worker as a process of its own, below normal priority. `entry` is its script without
 * extension: `join(import.meta.dirname, 'name-worker')`, beside the caller in the sources and in the
 * build.
 */
export function startWorker(entry: string) {
  const worker = fork(entry + extname(import.meta.filename), {
    serialization: 'advanced',
    execArgv: ['--enable-source-maps'],
  });
  lowerPriority(worker.pid);
  return worker;
}

/** For workers that take one message, give one answer and end. */
export async function askWorker<Answer>(entry: string, message: unknown, signal?: AbortSignal): Promise<Answer> {
  signal?.throwIfAborted();
  const worker = startWorker(entry);
  const abort = () => worker.kill();
  signal?.addEventListener('abort', abort);
  try {
    return await new Promise<Answer>((resolve, reject) => {
      worker.once('message', (answer) => resolve(answer as Answer));
      worker.once('error', reject);
      worker.once('exit', (code) =>
        reject(signal?.aborted ? signal.reason : new Error(`${basename(entry)} ended early (code ${code})`)),
      );
      worker.send(message as object);
    });
  } finally {
    signal?.removeEventListener('abort', abort);
    worker.kill();
  }
}
