import { readdir, readFile, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { removeCutOffWrite } from '../storage/files/write-file.ts';
import { isNotePictureName } from './notes/note-pictures.ts';

const unfinished = /\.(json|gz|webp)\.tmp$|\.striptmp(\.part)?$/;

/** Removes what an app that was killed has left beside the matches: half-written files, and pictures without a note. */
export async function removeLeftFiles(library: string) {
  const names = await readdir(library).catch(() => []);
  for (const name of names) {
    if (unfinished.test(name)) await removeCutOffWrite(join(library, name));
    if (name.endsWith('.notes')) await removeLeftPictures(library, name);
  }
}

/** The videos beside which an earlier run of the app has left a mark with this ending. */
export async function leftMarked(folder: string, ending: string): Promise<string[]> {
  const marks = (await readdir(folder).catch(() => [])).filter((name) => name.endsWith(ending));
  const found: string[] = [];
  for (const mark of marks.map((name) => join(folder, name))) {
    // A newer one is still in use.
    const written = await stat(mark).catch(() => undefined);
    if (written && written.mtimeMs < performance.timeOrigin) found.push(mark.slice(0, -ending.length));
  }
  return found;
}

async function removeLeftPictures(library: string, folderName: string) {
  const folder = join(library, folderName);
  const sidecarPath = join(library, folderName.replace(/\.notes$/, '.json'));
  try {
    const sidecar = await readFile(sidecarPath, 'utf8');
    const { mtimeMs } = await stat(sidecarPath);
    for (const name of await readdir(folder)) {
      const path = join(folder, name);
      if (unfinished.test(name)) await removeCutOffWrite(path);
      else if (isNotePictureName(name) && !sidecar.includes(name)) {
        // From a synced folder, a picture may arrive before its note.
        if ((await stat(path)).mtimeMs < mtimeMs) await removeCutOffWrite(path);
      }
    }
  } catch {
    // Without the match's file nobody can tell what belongs to it.
  }
}
