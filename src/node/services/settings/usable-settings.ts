import { z } from 'zod';
import type { Settings } from '../../../shared/records/settings.ts';

/** Of a list only the entries go that make no sense. */
const listOf = (entry: z.ZodType) =>
  z.array(z.unknown()).transform((entries) => entries.filter((one) => entry.safeParse(one).success));

const text = z.string();
const treeNode = z.intersection(
  z.looseObject({ text }),
  z.discriminatedUnion('droppable', [
    z.looseObject({ droppable: z.literal(true), data: z.looseObject({}) }),
    z.looseObject({ droppable: z.literal(false), data: z.looseObject({ path: text }) }),
  ]),
);

/** What matches are found, filed and saved by: a value of another kind would stop all of it. */
const kinds = {
  cs2Location: text,
  recordingPath: text,
  outputPath: text,
  dataDirectory: text,
  videoTree: listOf(treeNode),
  protectedVideos: listOf(text),
  protectedFolders: listOf(text),
  demoJobs: listOf(z.looseObject({ videoPath: text, source: text, sourceMatchId: text, stage: text })),
} satisfies Partial<Record<keyof Settings, z.ZodType>>;

/** Settings may have been edited by hand. Answers the same record when all of them can be used. */
export function usableSettings(stored: Settings): Settings {
  const usable: Record<string, unknown> = { ...stored };
  let isSame = true;
  for (const [key, kind] of Object.entries(kinds)) {
    const value = usable[key];
    if (value === undefined) continue;
    const { data } = kind.safeParse(value);
    if (data === value || (Array.isArray(data) && data.length === (value as unknown[]).length)) continue;
    isSame = false;
    if (data === undefined) delete usable[key];
    else usable[key] = data;
  }
  return isSame ? stored : (usable as Settings);
}
