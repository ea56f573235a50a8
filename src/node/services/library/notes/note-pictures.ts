import { readdir, rm } from 'node:fs/promises';
import { join } from 'node:path';
import type { ListedNote, Note, NoteSnapshot } from '../../../../shared/records/note.ts';
import { writeFileSafely } from '../../storage/files/write-file.ts';

/** Moves with the match: it is named after it. */
export const notePicturesFolder = (sidecarPath: string) => sidecarPath.replace(/\.json$/i, '.notes');

/** Names come from notes that others wrote, too: only such a one may become part of a path. */
export const isNotePictureName = (name: unknown): name is string =>
  typeof name === 'string' && /^[\w-]{1,120}(\.thumb)?\.webp$/.test(name);

/** Every picture file that a note owns. */
export function pictureNamesOf(snapshot: NoteSnapshot | undefined): string[] {
  if (!snapshot) return [];
  const { image, thumb } = snapshot;
  const { eyes, aim } = snapshot.kind === 'utility' ? snapshot : {};
  return [image, thumb, eyes, aim].filter(isNotePictureName);
}

type PicturePaths = Pick<ListedNote, 'snapshotImagePath' | 'snapshotThumbPath' | 'eyesImagePath' | 'aimImagePath'>;

export function picturePathsOf({ snapshot }: Note, folder: string): PicturePaths {
  const pathOf = (name: string | undefined) => (isNotePictureName(name) ? join(folder, name) : undefined);
  const snapshotImagePath = pathOf(snapshot?.image);
  const { eyes, aim } = snapshot?.kind === 'utility' ? snapshot : {};
  const eyesImagePath = pathOf(eyes);
  return {
    snapshotImagePath,
    snapshotThumbPath: snapshotImagePath && pathOf(snapshot?.thumb),
    eyesImagePath,
    aimImagePath: eyesImagePath && pathOf(aim),
  };
}

export async function removePictures(folder: string, names: readonly string[]) {
  await Promise.all(names.map((name) => rm(join(folder, name), { force: true }).catch(() => {})));
}

/** Stores the pictures, then runs `use`; without its success none of the new ones stays. */
export async function withPictures(
  folder: string,
  pictures: Readonly<Record<string, Uint8Array>>,
  use: () => Promise<boolean>,
): Promise<boolean> {
  // Those of a note that is sent again may be there already, and in use.
  const stored = await readdir(folder).catch((): string[] => []);
  const names = Object.keys(pictures).filter((name) => !stored.includes(name));
  let isUsed = false;
  try {
    await Promise.all(names.map((name) => writeFileSafely(join(folder, name), pictures[name]!)));
    isUsed = await use();
    return isUsed;
  } finally {
    if (!isUsed) await removePictures(folder, names);
  }
}
