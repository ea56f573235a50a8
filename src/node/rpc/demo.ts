import { z } from 'zod';
import { artifactPathOf } from '../../shared/media-paths.ts';
import { followEvents, followState } from './follow.ts';
import { wholePath } from './inputs.ts';
import { procedure, router } from './trpc.ts';

const ofVideo = z.object({ videoPath: wholePath });

export const demoRouter = router({
  getSnapshot: procedure.input(ofVideo).query(({ ctx, input }) => ctx.demos.getSnapshot(input.videoPath)),
  /** Demos and archives of demos; those of a recording in the library are linked to it. */
  importDemoFiles: procedure
    .input(z.object({ paths: z.array(wholePath).max(10_000) }))
    .mutation(({ ctx, input }) => ctx.demos.importDemoFiles(input.paths)),
  /** All demo work, as it goes on. */
  jobs: procedure.subscription((call) => followState(call, 'demoStatus', () => call.ctx.demos.pipeline.getStatus())),
  /** Queues a match's demo, or runs its job now. */
  requestConversion: procedure
    .input(ofVideo)
    .mutation(({ ctx, input }) => ctx.demos.pipeline.requestConversion(input.videoPath)),
  /** The same from the review page, which tells what is missing. */
  request: procedure.input(ofVideo).mutation(({ ctx, input }) => ctx.demos.requestDemo(input.videoPath)),
  cancel: procedure
    .input(ofVideo)
    .mutation(({ ctx, input }) => ctx.demos.pipeline.cancelVideo(input.videoPath, { byUser: true })),
  /** Reads the demo again. */
  updateReplay: procedure
    .input(ofVideo)
    .mutation(async ({ ctx, input }) => ({ outcome: await ctx.demos.updateReplay(input.videoPath) })),
  /** Dropped demos that have found their recording. */
  onLinked: procedure.subscription((call) => followEvents(call, 'demoLinkedToVod')),
  // The four below are null for a video without a usable artifact.
  getMatchInfo: procedure
    .input(ofVideo)
    .query(({ ctx, input }) => ctx.artifacts.query(artifactPathOf(input.videoPath), 'matchInfo')),
  /** Everyone's, in their order. */
  getKills: procedure.input(ofVideo).query(async ({ ctx, input }) => {
    const timeline = await ctx.artifacts.query(artifactPathOf(input.videoPath), 'killTimeline');
    return timeline?.kills ?? null;
  }),
  getRound: procedure
    .input(ofVideo.extend({ round: z.int(), fights: z.boolean().optional() }))
    .query(async ({ ctx, input: { videoPath, round, fights } }) => {
      const slices = await ctx.artifacts.query(artifactPathOf(videoPath), 'rounds', { rounds: [round], fights });
      return slices?.[0] ?? null;
    }),
  getRounds: procedure
    .input(ofVideo.extend({ rounds: z.array(z.int()), lean: z.boolean().optional() }))
    .query(({ ctx, input: { videoPath, rounds, lean } }) =>
      ctx.artifacts.query(artifactPathOf(videoPath), 'rounds', { rounds, lean }),
    ),
});
