import { readdir, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { isAlive } from '../../../processes/is-alive.ts';
import type { AppLog } from '../../logging/app-log.ts';

/** Where a save without pinned chunks copies a stream to. The name tells when, and by which process. */
export const temporaryFileFor = (kind: 'video' | 'audio') =>
  join(tmpdir(), `temp_${kind}_${Date.now()}${process.pid}.mp4`);

function isLeftOver(name: string) {
  const found = /^temp_(?:video|audio)_(?:\d{13}(\d+)|\d+)\.mp4$/.exec(name);
  const pid = Number(found?.[1]);
  return found !== null && (pid === process.pid || !isAlive(pid));
}

/** Deletes what saves that were cut off have left. */
export async function cleanUpTemporaryFiles(log: AppLog) {
  try {
    const names = (await readdir(tmpdir())).filter(isLeftOver);
    for (const name of names) await rm(join(tmpdir(), name), { force: true });
    if (names.length > 0) log.info(`Cleaned up ${names.length} orphaned temp files`);
  } catch (error) {
    log.error('Error cleaning up temp files:', error);
  }
}
