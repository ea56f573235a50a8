import { readJson, updateJsonLocked } from '../storage/files/update-json.ts';
import type { TimeWindow } from './session-ignore.ts';

type SkippedWindows = { windows: TimeWindow[] };

/** More than Steam's background recording reaches back. */
const keptWindows = 500;

/** Wall-clock times in which the recovery of missed matches has nothing to find. They stay with the library. */
export const addSkippedWindow = (file: string, window: TimeWindow) =>
  updateJsonLocked<SkippedWindows>(file, (current) => ({
    windows: [...(current?.windows ?? []), window].slice(-keptWindows),
  }));

export const readSkippedWindows = async (file: string): Promise<TimeWindow[]> =>
  (await readJson<SkippedWindows>(file))?.windows ?? [];
