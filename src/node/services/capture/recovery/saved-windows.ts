/*
 * Goes through the sidecars in the given folders, one file at a time, and gives a start and end in
 * seconds for each match that qualifies. A folder or file that can't be read is passed over, so
 * one bad sidecar doesn't cost the others.
 */
import { readdir, stat } from 'node:fs/promises';
import { join } from 'node:path';
import type { Sidecar } from '../../../../shared/records/sidecar.ts';
import { readJson } from '../../storage/files/update-json.ts';
import type { SavedWindow } from './pick-candidates.ts';

/** When the recorded matches of some folders were played. Sidecars untouched since `sinceMs` are too old to matter. */
export async function readSavedWindows(folders: readonly string[], sinceMs: number): Promise<SavedWindow[]> {
  const windows: SavedWindow[] = [];
  for (const folder of folders) {
    const names = await readdir(folder).catch(() => []);
    for (const name of names.filter((file) => file.endsWith('.json'))) {
      const path = join(folder, name);
      const isRecent = await stat(path).then(
        ({ mtimeMs }) => mtimeMs >= sinceMs,
        () => false,
      );
      const sidecar = isRecent ? await readJson<Sidecar>(path).catch(() => null) : null;
      if (!sidecar?.videoStartTime || !sidecar.metadata || sidecar.demoOnly || sidecar.proMatch) continue;
      // Both values are in ms in the sidecar: 1767000000000 becomes 1767000000.
      windows.push({ startS: sidecar.videoStartTime / 1000, endS: sidecar.metadata.timestamp / 1000 });
    }
  }
  return windows;
}
