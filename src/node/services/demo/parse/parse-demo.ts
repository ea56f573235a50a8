import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import type { ArtifactSummary } from '../../../../shared/records/artifact.ts';
import { runWorker } from '../../../processes/run-worker.ts';
import { newWorkFolder } from './work-folder.ts';

export type ParseRequest = {
  /** `.dem`, `.dem.gz`, `.dem.zst` or `.dem.bz2`. Never changed, except that a `.bz2` gives way to its `.dem`. */
  demoPath: string;
  /** Appears whole or not at all. */
  artifactPath: string;
  /** Whose own view is kept at every tick. */
  povSteamId?: string;
};

export type ParseAnswer = (
  | { ok: true; summary: ArtifactSummary }
  /** `transient`: another try may do better. */
  | { ok: false; error: string; transient?: boolean }
) & {
  /** For the log. */
  notes?: string[];
};

/** Whatever the worker needs on disk lies in a folder of its own, which goes with it. */
export type WorkerRequest = ParseRequest & { workFolder: string };

const timeLimitMs = 10 * 60_000;

/** Turns a demo into an artifact, in a process of its own. */
export async function parseDemo(
  request: ParseRequest,
  { signal, log }: { signal?: AbortSignal; log?(...line: unknown[]): void } = {},
): Promise<ParseAnswer> {
  const workFolder = newWorkFolder();
  const message: WorkerRequest = { ...request, workFolder };
  const outcome = await runWorker<ParseAnswer>(join(import.meta.dirname, 'demo-parse-worker'), message, {
    signal,
    timeLimitMs,
  });
  // The worker clears up, unless it was stopped the hard way.
  await rm(workFolder, { recursive: true, force: true, maxRetries: 3, retryDelay: 100 }).catch((error: unknown) =>
    log?.('Demo parser: temporary download cleanup failed:', error),
  );
  switch (outcome.kind) {
    case 'answer':
      for (const note of outcome.answer.notes ?? []) log?.(note);
      return outcome.answer;
    case 'aborted':
      return { ok: false, error: 'parse cancelled' };
    case 'timeout':
      return { ok: false, error: 'parse worker timed out', transient: true };
    case 'exit':
      return { ok: false, error: `parse worker exited early (code ${outcome.code})`, transient: true };
  }
}
