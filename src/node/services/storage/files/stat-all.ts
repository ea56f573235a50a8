import { stat, type Stats } from 'node:fs';

/** More at a time would hold up everybody else's reading. */
const atOnce = 16;

/** The facts of each file, or why there are none. With a promise for each file, thousands would take twice as long. */
export function statAll(paths: readonly string[]): Promise<(Stats | NodeJS.ErrnoException)[]> {
  const results: (Stats | NodeJS.ErrnoException)[] = [];
  let next = 0;
  let left = paths.length;
  return new Promise((resolve) => {
    if (left === 0) return resolve(results);
    const step = () => {
      const i = next++;
      const path = paths[i];
      if (path === undefined) return;
      stat(path, (error, stats) => {
        results[i] = error ?? stats;
        if (--left === 0) resolve(results);
        else step();
      });
    };
    for (let i = 0; i < atOnce; i++) step();
  });
}
