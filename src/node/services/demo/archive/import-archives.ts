import { join } from 'node:path';
import { runWorker } from '../../../processes/run-worker.ts';

export type ArchiveRequest = {
  id: number;
  archivePaths: string[];
  /** Each archive with demos gets a folder of its own in it. */
  destinationRoot: string;
  /** How many demos to take in all; 10000 when missing. */
  maxDemos?: number;
};

export type ImportedArchive = {
  archivePath: string;
  /** The unpacked demos, and the name each had in the archive. */
  demoPaths: string[];
  entryNames: string[];
  /** Taken or not. */
  demoEntryCount: number;
  extractedBytes: number;
};

type ArchiveIssue = { archivePath: string; message: string };

export type ImportedArchives = { archives: ImportedArchive[]; issues: ArchiveIssue[] };

export type ArchiveAnswer = { id: number } & (({ ok: true } & ImportedArchives) | { ok: false; error: string });

const timeLimitMs = 30 * 60_000;

/** Unpacks the demos of ZIP archives, in a process of its own. An archive that can't be read is an issue. */
export async function importArchives(
  request: Omit<ArchiveRequest, 'id'>,
  { signal }: { signal?: AbortSignal } = {},
): Promise<ImportedArchives> {
  if (request.archivePaths.length === 0) return { archives: [], issues: [] };
  const message: ArchiveRequest = { id: 1, ...request };
  const entry = join(import.meta.dirname, 'demo-archive-worker');
  const outcome = await runWorker<ArchiveAnswer>(entry, message, { signal, timeLimitMs });
  switch (outcome.kind) {
    case 'answer': {
      if (!outcome.answer.ok) throw new Error(outcome.answer.error);
      const { archives, issues } = outcome.answer;
      return { archives, issues };
    }
    case 'aborted':
      signal!.throwIfAborted();
      throw new Error('Unzipping was cancelled');
    case 'timeout':
      throw new Error('Unzipping took too long');
    case 'exit':
      throw new Error(`ZIP extraction worker exited early (code ${outcome.code})`);
  }
}
