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
