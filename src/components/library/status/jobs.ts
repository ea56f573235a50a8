/*
 * Offers two live feeds of background jobs, demos and shrinks, as hooks that sharedSubscription
 * makes from a key and a function that subscribes the given observer.
 */
import type { DemoPipelineStatus } from '../../../shared/records/demo-job.ts';
import type { ConvertTo2DStatus } from '../../../shared/records/video-jobs.ts';
import { client } from '../../app/rpc/procedures.ts';
import { sharedSubscription } from '../../app/shared-subscription.ts';

export const useDemoJobs = sharedSubscription<DemoPipelineStatus>('demo.jobs', (observer) =>
  client.demo.jobs.subscribe(undefined, observer),
);

/** Matches that are shrunk to 2D. */
export const useShrinkJobs = sharedSubscription<ConvertTo2DStatus>('video.convertTo2DStatus', (observer) =>
  client.video.convertTo2DStatus.subscribe(undefined, observer),
);
