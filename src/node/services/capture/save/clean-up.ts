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
