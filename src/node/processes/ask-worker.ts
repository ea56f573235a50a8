import { basename } from 'node:path';
import { startWorker } from './start-worker.ts';

/**
 * For workers that take one message, give one answer and end. One that may have to be stopped, or starts programs of
 * its own, needs `runWorker`.
 */
export async function askWorker<Answer>(entry: string, message: unknown): Promise<Answer> {
  const worker = startWorker(entry);
  try {
    return await new Promise<Answer>((resolve, reject) => {
      worker.once('message', (answer) => resolve(answer as Answer));
      worker.once('error', reject);
      worker.once('exit', (code) => reject(new Error(`${basename(entry)} ended early (code ${code})`)));
      worker.send(message as object);
    });
  } finally {
    worker.kill();
  }
}
