/*
 * Serves one request per process: the first message starts the unpacking, one archive after
 * another, and the answer goes back under the request's id. An archive that fails becomes an issue
 * while the rest go on, and only a failure outside that loop, such as a root folder that can't be
 * made, is answered with ok false.
 */
import { mkdir, rm } from 'node:fs/promises';
import { messageOf } from '../../../../shared/error-message.ts';
import type { ArchiveAnswer, ArchiveRequest, ImportedArchives } from './import-archives.ts';
import { mostDemos, unpackArchive } from './unpack-archive.ts';

/** Of no use to anyone until the answer is on its way. */
const folders: string[] = [];

async function unpackAll({ archivePaths, destinationRoot, maxDemos = mostDemos }: ArchiveRequest) {
  await mkdir(destinationRoot, { recursive: true });
  const imported: ImportedArchives = { archives: [], issues: [] };
  let demosLeft = Math.max(0, Math.floor(maxDemos));
  for (const archivePath of archivePaths) {
    try {
      const archive = await unpackArchive(archivePath, {
        root: destinationRoot,
        maxDemos: demosLeft,
        onFolder: (folder) => folders.push(folder),
      });
      demosLeft -= archive.demoPaths.length;
      imported.archives.push(archive);
    } catch (error) {
      imported.issues.push({ archivePath, message: messageOf(error) });
    }
  }
  return imported;
}

/** The import was given up, or the app is gone. */
async function clearUp() {
  await Promise.all(folders.map((folder) => rm(folder, { recursive: true, force: true }).catch(() => {})));
  process.exit();
}

process.once('message', (request: ArchiveRequest) => {
  process.once('disconnect', () => void clearUp());
  const { id } = request;
  // The list of folders is emptied only once the answer has been sent. A disconnect before that
  // deletes what was unpacked, one after it leaves the demos to whoever asked.
  void unpackAll(request)
    .then((imported): ArchiveAnswer => ({ id, ok: true, ...imported }))
    .catch((error: unknown): ArchiveAnswer => ({ id, ok: false, error: messageOf(error) }))
    .then((answer) => process.connected && process.send?.(answer, () => folders.splice(0)));
});
