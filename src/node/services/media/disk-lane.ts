export type DiskLane = <T>(job: () => Promise<T>, onWaiting?: () => void) => Promise<{ result: T; waitedMs: number }>;

/** Lets one disk-heavy job run at a time, in the order in which they came. */
export function createDiskLane(): DiskLane {
  let last: Promise<unknown> | undefined;
  return async function diskLane(job, onWaiting) {
    const askedAt = performance.now();
    const before = last;
    if (before) onWaiting?.();
    let waitedMs = 0;
    const result = Promise.resolve(before).then(() => {
      if (before) waitedMs = performance.now() - askedAt;
      return job();
    });
    const settled = result.then(
      () => {},
      () => {},
    );
    last = settled;
    void settled.then(() => {
      if (last === settled) last = undefined;
    });
    return { result: await result, waitedMs };
  };
}
