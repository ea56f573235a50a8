import { resolve } from 'node:path';

const lastJobs = new Map<string, Promise<unknown>>();

/** One text for one file, however its path is spelled. */
export function fileKey(path: string) {
  const fullPath = resolve(path);
  return process.platform === 'win32' ? fullPath.toLowerCase() : fullPath;
}

/** Runs the jobs on one file one after another, first come, first served. Jobs on other files don't wait. */
export function withFileLocked<T>(path: string, job: () => Promise<T>): Promise<T> {
  const key = fileKey(path);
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
