import type { Stats } from 'node:fs';
import { open, readdir, rm, stat, utimes } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { isAlive } from '../../../processes/is-alive.ts';
import { pathKey } from './compare-paths.ts';
import { withFileLocked } from './file-lock.ts';
import { replaceFile } from './write-file.ts';

type Rewrite = { suffix: string; result: Promise<Stats> };

const running = new Map<string, Rewrite>();
let rewriteCount = 0;

/**
 * Replaces a large file by what `write` puts at the temporary path, which ends in `suffix`. The file
 * keeps its times. A second call with the same suffix joins the first; with another one it fails.
 */
export async function rewriteFileInPlace(
  path: string,
  suffix: string,
  write: (temporaryPath: string) => Promise<unknown>,
): Promise<Stats> {
  const key = pathKey(path);
  const current = running.get(key);
  if (current?.suffix === suffix) return current.result;
  if (current) throw new Error(`${basename(path)} is already being rewritten`);
  const result = rewrite(path, suffix, write).finally(() => running.delete(key));
  running.set(key, { suffix, result });
  return result;
}

async function rewrite(path: string, suffix: string, write: (temporaryPath: string) => Promise<unknown>) {
  await removeLeftovers(path);
  const temporaryPath = `${path}.${process.pid}-${++rewriteCount}${suffix}`;
  try {
    const { atimeMs, mtimeMs } = await stat(path);
    await write(temporaryPath);
    const copy = await open(temporaryPath, 'r+');
    try {
      if ((await copy.stat()).size === 0) throw new Error('the rewritten copy is empty');
      await copy.sync();
    } finally {
      await copy.close();
    }
    // Before the rename: whoever watches the folder must never see the file with a new time.
    await utimes(temporaryPath, atimeMs / 1000, mtimeMs / 1000).catch(() => {});
    return await withFileLocked(path, async () => {
      // Who has deleted it meanwhile doesn't want it back.
      await stat(path);
      await replaceFile(temporaryPath, path);
      return stat(path);
    });
  } catch (error) {
    await rm(temporaryPath, { force: true }).catch(() => {});
    throw error;
  }
}

/** Copies that a killed app left half-written: they may be as large as the video. */
async function removeLeftovers(path: string) {
  const folder = dirname(path);
  const start = `${basename(path)}.`;
  const names = await readdir(folder).catch(() => []);
  const leftovers = names.filter((name) => {
    const [, pid] = (name.startsWith(start) && /^(\d+)-\d+/.exec(name.slice(start.length))) || [];
    return pid !== undefined && !isAlive(Number(pid));
  });
  await Promise.all(leftovers.map((name) => rm(join(folder, name), { force: true }).catch(() => {})));
}
