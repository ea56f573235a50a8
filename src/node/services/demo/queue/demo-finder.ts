import type { DemoJob } from '../../../../shared/records/demo-job.ts';
import type { DemoSource } from '../../../../shared/records/demo-snapshot.ts';
import type { LibraryVideo } from '../../../../shared/records/library.ts';

type FoundMatch = Pick<DemoJob, 'sourceMatchId' | 'shareCode' | 'demoUrl' | 'mapName' | 'matchStartMs'>;

/** A place on the network that has demos. Each is one of these, given to the queue. */
export type DemoFinder = {
  source: Exclude<DemoSource, 'manual'>;
  /** The source's own match behind a recording; a sentence when it is known to have no demo; null for a stranger. */
  recognise(video: LibraryVideo): Promise<FoundMatch | { unavailable: string } | null>;
  /** The address of the job's demo. Throws a `DemoJobError` when it can't be told now. */
  findDemoUrl(job: DemoJob, signal: AbortSignal): Promise<string>;
};
