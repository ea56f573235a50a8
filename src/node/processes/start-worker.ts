import { fork } from 'node:child_process';
import { extname } from 'node:path';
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
