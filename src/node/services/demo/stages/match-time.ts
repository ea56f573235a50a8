import { stat } from 'node:fs/promises';
import type { DemoJob } from '../../../../shared/records/demo-job.ts';

/** When the match of a demo was played, in wall-clock ms: its start or its end is told. */
export type MatchDate = { startMs: number; source: string } | { endMs: number; source: string };

/** Looks beside a demo, or somewhere else, for the time of its match. */
export type DateDemo = (demoPath: string) => Promise<MatchDate | null>;

type JobTime = Pick<DemoJob, 'videoTimestampMs' | 'matchStartMs' | 'dateSource'>;

const guesses = ['file', 'now'];

/** A file's own time may be that of a copy: good enough to sort by, but no reason to rule out a recording. */
export const isTimeKnown = ({ dateSource }: JobTime) => dateSource !== undefined && !guesses.includes(dateSource);

export async function timeOfDemo(demoPath: string, date: MatchDate | null, now: number): Promise<JobTime> {
  if (date && 'endMs' in date) return { videoTimestampMs: date.endMs, dateSource: date.source };
  if (date) return { videoTimestampMs: date.startMs, matchStartMs: date.startMs, dateSource: date.source };
  const { mtimeMs } = await stat(demoPath);
  return mtimeMs < now
    ? { videoTimestampMs: Math.round(mtimeMs), dateSource: 'file' }
    : { videoTimestampMs: now, dateSource: 'now' };
}
