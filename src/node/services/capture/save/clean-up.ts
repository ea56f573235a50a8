import { readdir, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { AppLog } from '../../logging/app-log.ts';
import { pathKey } from '../../storage/files/compare-paths.ts';
import { removeStaleSnapshots } from './chunk-snapshot.ts';
import { type ExtractionJob, partsOf } from './extraction-job.ts';

/** Frees the pinned chunks that no pending save needs. When nobody can tell which those are, all stay. */
export async function cleanUpSnapshots(
  recordingRoots: readonly string[],
  pendingJobs: () => Promise<ExtractionJob[]>,
  log: AppLog,
) {
  try {
    const jobs = await pendingJobs();
    const needed = jobs.flatMap(partsOf).map(({ stagingDir }) => pathKey(stagingDir));
    for (const root of new Set(recordingRoots)) await removeStaleSnapshots(root, new Set(needed), log);
  } catch (error) {
    log.error('Error cleaning up stale chunk snapshots:', error);
  }
}

/** Deletes what saves without pinned chunks left in the system's temporary folder. */
export async function cleanUpTemporaryFiles(log: AppLog) {
  try {
    const names = (await readdir(tmpdir())).filter((name) => /^temp_(video|audio)_\d+\.mp4$/.test(name));
    for (const name of names) await rm(join(tmpdir(), name), { force: true });
    if (names.length > 0) log.info(`Cleaned up ${names.length} orphaned temp files`);
  } catch (error) {
    log.error('Error cleaning up temp files:', error);
  }
}
