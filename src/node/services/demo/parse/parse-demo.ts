import { randomUUID } from 'node:crypto';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { ArtifactSummary } from '../../../../shared/records/artifact.ts';
import { runWorker } from '../run-worker.ts';

export type ParseRequest = {
  /** `.dem`, `.dem.gz`, `.dem.zst` or `.dem.bz2`. Never changed, except that a `.bz2` gives way to its `.dem`. */
  demoPath: string;
  /** Appears whole or not at all. */
  artifactPath: string;
  /** Whose own view is kept at every tick. */
  povSteamId?: string;
};

export type ParseAnswer =
  | { ok: true; summary: ArtifactSummary }
  /** `transient`: another try may do better. */
  | { ok: false; error: string; transient?: boolean };

export type WorkerRequest = ParseRequest & { compressedDemoDirectory?: string };

const timeLimitMs = 10 * 60_000;

/** Turns a demo into an artifact, in a process of its own. */
export async function parseDemo(
  request: ParseRequest,
  { signal, log }: { signal?: AbortSignal; log?(...line: unknown[]): void } = {},
): Promise<ParseAnswer> {
  const message: WorkerRequest = { ...request };
  if (/\.dem\.(gz|zst)$/i.test(request.demoPath)) {
    message.compressedDemoDirectory = join(tmpdir(), `tolvanex-local-demo-${randomUUID()}`);
  }
  const outcome = await runWorker<ParseAnswer>(join(import.meta.dirname, 'demo-parse-worker'), message, {
    signal,
    timeLimitMs,
  });
  if (message.compressedDemoDirectory) {
    await rm(message.compressedDemoDirectory, { recursive: true, force: true, maxRetries: 3, retryDelay: 100 }).catch(
      (error: unknown) => log?.('Demo parser: temporary download cleanup failed:', error),
    );
  }
  switch (outcome.kind) {
    case 'answer':
      return outcome.answer;
    case 'aborted':
      return { ok: false, error: 'parse cancelled' };
    case 'timeout':
      return { ok: false, error: 'parse worker timed out', transient: true };
    case 'exit':
      return { ok: false, error: `parse worker exited early (code ${outcome.code})`, transient: true };
  }
}
