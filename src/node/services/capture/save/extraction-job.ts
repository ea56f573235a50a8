import { readdir, readFile, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { z } from 'zod';
import type { MatchMetadata } from '../../../../shared/records/sidecar.ts';
import { isMissingError } from '../../storage/files/is-there.ts';
import { removeCutOffWrite, writeFileSafely } from '../../storage/files/write-file.ts';
import type { EarlierMatch } from './continue-match.ts';

/** A save under way, on disk from its first moment: whatever ends the app, the next launch finishes it. */
export type ExtractionJob = {
  version: 1;
  /** The match's id. */
  id: string;
  /** Wall-clock ms, like all times here. */
  createdAt: number;
  /** Launches that have worked on it. */
  attempts: number;
  /** Tries that ended in an error; one that was cut off doesn't count. */
  failures: number;
  session: { gameStartTime: number; gameEndTime: number };
  metadata: MatchMetadata;
  /** Of the first saved frame. */
  videoStartTime: number;
  audioOnly: boolean;
  /** The match's live events. */
  snapshotPath: string;
  /** Holds the pinned chunks. */
  stagingDir: string;
  /** Steam's clip folder. */
  videoFolder: string;
  /** Steam may begin a new recording during a match: all of them, by start. The first is the one above. */
  parts?: RecordedPart[];
  outputFile: string;
  /** The library, or the held folder. */
  targetDir: string;
  held?: boolean;
  /** Its video is being added to that of an earlier match. */
  continues?: EarlierMatch;
  /** It has its first round, whichever the app saw first, and goes on with no earlier match. */
  isWhole?: boolean;
  /** Not all chunks are pinned yet. */
  pinning?: boolean;
};

export type RecordedPart = {
  stagingDir: string;
  videoFolder: string;
  /** What its chunks cover, once they are pinned. */
  startMs?: number;
  endMs?: number;
};

export const partsOf = ({ parts, stagingDir, videoFolder, videoStartTime }: ExtractionJob): RecordedPart[] =>
  parts ?? [{ stagingDir, videoFolder, startMs: videoStartTime }];

const readableJob = z.looseObject({
  version: z.literal(1),
  // It names the file.
  id: z.string().regex(/^[^\\/]+$/),
  createdAt: z.number(),
  attempts: z.number(),
  failures: z.number(),
  session: z.looseObject({ gameStartTime: z.number(), gameEndTime: z.number() }),
  metadata: z.looseObject({ id: z.string() }),
  stagingDir: z.string(),
  videoFolder: z.string(),
  outputFile: z.string(),
  targetDir: z.string(),
});

const jobFile = (folder: string, id: string) => join(folder, `${id}.json`);

export const writeExtractionJob = (folder: string, job: ExtractionJob) =>
  writeFileSafely(jobFile(folder, job.id), JSON.stringify(job, null, 2));

export const removeExtractionJob = (folder: string, id: string) => rm(jobFile(folder, id), { force: true });

/**
 * The saves still to be finished, oldest first. Rejects when the folder or a file can't be read: then
 * nobody knows which pinned chunks are still needed.
 */
export async function loadExtractionJobs(folder: string): Promise<ExtractionJob[]> {
  const names = await readdir(folder).catch((error: unknown) => {
    if (isMissingError(error)) return [];
    throw error;
  });
  const jobs: ExtractionJob[] = [];
  for (const name of names) {
    const path = join(folder, name);
    if (name.endsWith('.json.tmp')) await removeCutOffWrite(path);
    if (!name.endsWith('.json')) continue;
    const text = await readFile(path, 'utf8').catch((error: unknown) => {
      if (isMissingError(error)) return undefined;
      throw error;
    });
    // Its save has just finished.
    if (text === undefined) continue;
    const job = parseJob(text);
    if (!job) await rm(path, { force: true });
    else {
      jobs.push(job);
      // Later changes find it by its id.
      if (path !== jobFile(folder, job.id)) {
        await writeExtractionJob(folder, job);
        await rm(path, { force: true });
      }
    }
  }
  return jobs.toSorted((a, b) => a.createdAt - b.createdAt);
}

function parseJob(text: string): ExtractionJob | undefined {
  try {
    return readableJob.parse(JSON.parse(text)) as unknown as ExtractionJob;
  } catch {
    return undefined;
  }
}
