import { readdir, readFile } from 'node:fs/promises';
import { extname, join } from 'node:path';
import { matchEndings, sidecarPathOf } from '../../../../shared/media-paths.ts';
import type { Sidecar } from '../../../../shared/records/sidecar.ts';
import { moving } from '../../storage/files/move-item.ts';

export type FoundSidecar = { sidecarPath: string; videoPath: string; sidecar: Sidecar };

type Options = {
  /** Only those whose text holds this: parsing takes much longer than reading. */
  holding?: string;
  onUnreadable?(sidecarPath: string, error: unknown): void;
};

/** The matches of a folder, one at a time: together they may be too large for the memory. Rejects without the folder. */
export async function* sidecarsInFolder(
  folder: string,
  { holding = '', onUnreadable = () => {} }: Options = {},
): AsyncGenerator<FoundSidecar, void> {
  const names = await readdir(folder);
  const known = new Set(names);
  // A held match that is on its way into the library counts as there.
  const videos = new Set(names.map((name) => (name.endsWith(moving) ? name.slice(0, -moving.length) : name)));
  for (const video of videos) {
    const name = sidecarPathOf(video);
    if (!matchEndings.includes(extname(video)) || !known.has(name)) continue;
    const sidecarPath = join(folder, name);
    try {
      const text = await readFile(sidecarPath, 'utf8');
      if (text.includes(holding)) {
        yield { sidecarPath, videoPath: join(folder, video), sidecar: JSON.parse(text) as Sidecar };
      }
    } catch (error) {
      onUnreadable(sidecarPath, error);
    }
  }
}
