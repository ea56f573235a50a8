/*
 * Adds up, in GB and by category, what lies beside the match videos: their side files in the
 * library, the clips, and each entry of the data directory.
 */
import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import type { StorageBreakdownGB } from '../../../../shared/records/disk-status.ts';
import { bytesPerGB, sizeOf } from '../files/size-of.ts';

export type ExtrasGB = Omit<StorageBreakdownGB, 'recordings' | 'demos'>;

type Folders = { library: string; clips: string; dataDirectory: string };

/** What lies in the data directory, by its entries; all others count as `other`. */
const categories: Record<string, keyof ExtrasGB> = {
  artifacts: 'matchData',
  measures: 'matchData',
  pros: 'pros',
  maps3d: 'maps3d',
  'kept-demos': 'inProgress',
  demos: 'inProgress',
};

/** All that the app keeps beside the match videos. */
export async function measureExtras({ library, clips, dataDirectory }: Folders): Promise<ExtrasGB> {
  const sizes: ExtrasGB = { matchData: 0, clips: 0, pros: 0, maps3d: 0, inProgress: 0, other: 0 };
  const add = async (category: keyof ExtrasGB, path: string) => {
    const bytes = await sizeOf(path);
    sizes[category] += bytes / bytesPerGB;
  };
  // By name, `x.json.gz` and `x.notes` count here, while the videos themselves are left out.
  for (const name of await namesIn(library)) {
    if (/\.(json|json\.gz|notes)$/.test(name)) await add('matchData', join(library, name));
  }
  await add('clips', clips);
  // The demo folders go to `inProgress`; `diskStatusOf` later takes the kept demos off that sum.
  for (const name of await namesIn(dataDirectory)) await add(categories[name] ?? 'other', join(dataDirectory, name));
  return sizes;
}

/**
 * A folder that can't be read has no names and adds nothing.
 */
const namesIn = (folder: string) => readdir(folder).catch(() => []);
