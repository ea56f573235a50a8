import { readdir, stat } from 'node:fs/promises';
import { join } from 'node:path';
import type { DemoJob } from '../../../../shared/records/demo-job.ts';
import { pathKey } from '../files/compare-paths.ts';
import { bytesPerGB } from '../files/size-of.ts';
import type { KeptDemo } from './cleanup-rules.ts';
import { writtenWithinMs } from './tuning.ts';

/** However it is packed: a job may name the demo that it will unpack. */
const nameOf = (path: string) => pathKey(path).replace(/\.bz2$/, '');

/** The app's own demo files that no job needs any more, and downloads that were cut off. */
export async function listKeptDemos(folders: readonly string[], jobs: readonly DemoJob[]): Promise<KeptDemo[]> {
  const inUse = new Set(jobs.flatMap(({ demoFilePath }) => (demoFilePath ? nameOf(demoFilePath) : [])));
  const demos: KeptDemo[] = [];
  for (const folder of folders) {
    for (const name of await readdir(folder, { recursive: true }).catch(() => [])) {
      const path = join(folder, name);
      if (!/\.dem(\.(bz2|gz|zst))?(\.part)?$/i.test(name) || inUse.has(nameOf(path))) continue;
      const file = await stat(path).catch(() => null);
      if (!file?.isFile() || Date.now() - file.mtimeMs < writtenWithinMs) continue;
      demos.push({ path, sizeGB: file.size / bytesPerGB, keptMs: file.mtimeMs });
    }
  }
  return demos;
}
