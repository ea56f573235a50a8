/*
 * Makes demo jobs for recordings by asking the finders one after another until one of them knows
 * the match. A finder that knows the match but can't offer its demo gives a reason, which doesn't
 * end the search. A video ends up among the jobs, among the unavailable ones, or in neither when
 * no finder recognised it.
 */
import { randomUUID } from 'node:crypto';
import type { DemoJob } from '../../../../shared/records/demo-job.ts';
import type { LibraryVideo } from '../../../../shared/records/library.ts';
import type { DemoFinder } from './demo-finder.ts';

export type Recognised = { jobs: DemoJob[]; unavailable: Map<string, string> };

/** Asks the sources, in their order, for the matches behind some recordings. */
export async function recogniseVideos(
  videos: readonly LibraryVideo[],
  finders: readonly DemoFinder[],
  now: number,
): Promise<Recognised> {
  const jobs: DemoJob[] = [];
  const unavailable = new Map<string, string>();
  for (const video of videos) {
    const job = await recognise(video, finders, now);
    if (typeof job === 'string') unavailable.set(video.path, job);
    else if (job) jobs.push(job);
  }
  return { jobs, unavailable };
}

async function recognise(video: LibraryVideo, finders: readonly DemoFinder[], now: number) {
  let reason: string | undefined;
  for (const finder of finders) {
    const match = await finder.recognise(video);
    if (!match) continue;
    if ('unavailable' in match) {
      // The first reason wins, and counts only if no later finder has a match.
      reason ??= match.unavailable;
      continue;
    }
    // The match is spread first, so the fields below it win over any of the same name.
    const job: DemoJob = {
      ...match,
      jobId: randomUUID(),
      videoPath: video.path,
      source: finder.source,
      videoTimestampMs: video.metadata.timestamp,
      videoStartTime: video.videoStartTime,
      stage: match.demoUrl ? 'download' : 'resolve',
      enqueuedAt: now,
    };
    return job;
  }
  return reason;
}
