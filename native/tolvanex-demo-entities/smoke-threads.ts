/*
 * Spreads the growing of smoke clouds over a few worker threads. grow posts a journal to the least
 * busy thread and queues its promise there. On the thread, serveSmokes answers each journal with
 * one message, in the order they came, so an answer belongs to the promise that has waited
 * longest.
 */
import { availableParallelism } from 'node:os';
import { parentPort, Worker } from 'node:worker_threads';
import { growSmoke } from './grow-smoke.ts';
import type { SmokeJournal } from './match/smokes.ts';
import type { SmokeTrace } from './match-extract.ts';

type Frames = SmokeTrace['frames'];
type Waiting = { resolve(frames: Frames): void; reject(error: unknown): void };

/** Clouds cost as much as all the rest of a match; they grow on threads of their own. */
export class SmokeThreads {
  private readonly script: string;
  private readonly threads: { worker: Worker; waiting: Waiting[] }[] = [];
  /**
   * Half the processors, but at least 1 and at most 4: 6 processors give 3 threads.
   */
  private readonly most = Math.max(1, Math.min(4, availableParallelism() >> 1));

  /** `script` must call `serveSmokes` when it runs as a thread. */
  constructor(script: string) {
    this.script = script;
  }

  grow(journal: SmokeJournal): Promise<Frames> {
    const thread = this.idlest();
    thread.worker.postMessage(journal);
    return new Promise((resolve, reject) => thread.waiting.push({ resolve, reject }));
  }

  async close() {
    await Promise.all(this.threads.map(({ worker }) => worker.terminate()));
  }

  private idlest() {
    const [first, ...others] = this.threads;
    // Undefined while there are no threads yet; among equals the earliest wins.
    const idlest = others.reduce((a, b) => (b.waiting.length < a.waiting.length ? b : a), first!);
    // A new thread starts only when all others are busy and the limit is not reached.
    if (idlest?.waiting.length === 0 || this.threads.length === this.most) return idlest!;
    const worker = new Worker(this.script);
    const waiting: Waiting[] = [];
    worker.on('message', (frames: Frames) => waiting.shift()?.resolve(frames));
    worker.on('error', (error) => {
      for (const { reject } of waiting.splice(0)) reject(error);
    });
    const thread = { worker, waiting };
    this.threads.push(thread);
    return thread;
  }
}

export function serveSmokes() {
  parentPort!.on('message', (journal: SmokeJournal) => parentPort!.postMessage(growSmoke(journal)));
}
