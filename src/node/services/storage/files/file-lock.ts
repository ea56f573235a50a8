import { pathKey } from './compare-paths.ts';

const lastJobs = new Map<string, Promise<unknown>>();

/** Runs the jobs on one file one after another, first come, first served. Jobs on other files don't wait. */
export function withFileLocked<T>(path: string, job: () => Promise<T>): Promise<T> {
  const key = pathKey(path);
  const result = (lastJobs.get(key) ?? Promise.resolve()).then(job);
  const settled = result.then(
    () => {},
    () => {},
  );
  lastJobs.set(key, settled);
  void settled.then(() => {
    if (lastJobs.get(key) === settled) lastJobs.delete(key);
  });
  return result;
}
