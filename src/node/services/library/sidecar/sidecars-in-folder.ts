import { readdir } from 'node:fs/promises';
import { extname, join } from 'node:path';
import { sidecarPathOf } from '../../../../shared/media-paths.ts';
import type { Sidecar } from '../../../../shared/records/sidecar.ts';
import { readJson } from '../../storage/files/update-json.ts';

export type FoundSidecar = { sidecarPath: string; videoPath: string; sidecar: Sidecar };

/** The matches of a folder, one at a time: together they may be too large for the memory. Rejects without the folder. */
export async function* sidecarsInFolder(
  folder: string,
  onUnreadable: (sidecarPath: string, error: unknown) => void = () => {},
): AsyncGenerator<FoundSidecar, void> {
  const names = await readdir(folder);
  const known = new Set(names);
  // A held match that is on its way into the library counts as there.
  const videos = new Set(names.map((name) => name.replace(/\.tolvanex-moving$/, '')));
  for (const video of videos) {
    const name = sidecarPathOf(video);
    if (!['.mkv', '.mka'].includes(extname(video)) || !known.has(name)) continue;
    const sidecarPath = join(folder, name);
    try {
      const sidecar = await readJson<Sidecar>(sidecarPath);
      if (sidecar) yield { sidecarPath, videoPath: join(folder, video), sidecar };
    } catch (error) {
      onUnreadable(sidecarPath, error);
    }
  }
}
