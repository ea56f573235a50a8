import { isAbsolute } from 'node:path';
import { z } from 'zod';
import { artifactPathOf } from '../../shared/media-paths.ts';
import { procedure, router } from './trpc.ts';

const ofVideo = z.object({ videoPath: z.string().refine(isAbsolute, 'a whole path') });

export const demoRouter = router({
  getSnapshot: procedure.input(ofVideo).query(({ ctx, input }) => ctx.demos.getSnapshot(input.videoPath)),
  // The three below are null for a video without a usable artifact.
  getMatchInfo: procedure
    .input(ofVideo)
    .query(({ ctx, input }) => ctx.artifacts.query(artifactPathOf(input.videoPath), 'matchInfo')),
  getRound: procedure.input(ofVideo.extend({ round: z.int() })).query(async ({ ctx, input }) => {
    const slices = await ctx.artifacts.query(artifactPathOf(input.videoPath), 'rounds', { rounds: [input.round] });
    return slices?.[0] ?? null;
  }),
  getRounds: procedure
    .input(ofVideo.extend({ rounds: z.array(z.int()), lean: z.boolean().optional() }))
    .query(({ ctx, input: { videoPath, rounds, lean } }) =>
      ctx.artifacts.query(artifactPathOf(videoPath), 'rounds', { rounds, lean }),
    ),
});
