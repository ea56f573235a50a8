import { randomUUID } from 'node:crypto';
import { readdir, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { isAlive } from '../../../processes/is-alive.ts';

/** For one demo: unpacked, it may take a gigabyte. */
export const newWorkFolder = () => join(tmpdir(), `tolvanex-local-demo-${process.pid}-${randomUUID()}`);

/** Removes the folders of apps that were cut off together with their workers. */
export async function removeLeftWorkFolders() {
  const names = await readdir(tmpdir()).catch(() => []);
  const left = names.filter((name) => {
    const [, pid] = /^tolvanex-local-demo-(\d+)-[\da-f-]{36}$/.exec(name) ?? [];
    return pid !== undefined && !isAlive(Number(pid));
  });
  for (const name of left) await rm(join(tmpdir(), name), { recursive: true, force: true }).catch(() => {});
}
