import { isAbsolute } from 'node:path';
import { z } from 'zod';
import { newestFirst } from '../../shared/library/list-updates.ts';
import { followList } from './follow-list.ts';
import { followState } from './follow.ts';
import { procedure, router } from './trpc.ts';

const wholePath = z.string().refine(isAbsolute, 'a whole path');

export const videoRouter = router({
  /** The library's matches, newest first: the window reads them through `useLibraryVideos`. */
  list: procedure.subscription((call) =>
    followList(
      followState(call, 'matchesListed', () => call.ctx.library.matches.list),
      newestFirst,
    ),
  ),
  frameTimes: procedure
    .input(z.object({ path: wholePath }))
    .query(({ ctx, input }) => ctx.frameTimes.frameTimes(input.path)),
  setLifecycle: procedure
    .input(
      z.object({
        videoPath: wholePath,
        bucket: z.enum(['unreviewed', 'keep']).optional(),
        /** Null for the top. */
        folderId: z.string().nullable().optional(),
        customName: z.string().trim().max(200).optional(),
        fallbackText: z.string().optional(),
      }),
    )
    .mutation(({ ctx, input }) => ctx.library.filing.setLifecycle(input)),
  /** Rejects with a sentence for the user. */
  convertTo2D: procedure
    .input(z.object({ videoPath: wholePath }))
    .mutation(({ ctx, input }) => ctx.library.convertQueue.convert(input.videoPath)),
  /** Matches whose turn has not come yet can be taken out of the queue. */
  dropConvertTo2D: procedure
    .input(z.object({ videoPath: wholePath }))
    .mutation(({ ctx, input }) => ctx.library.convertQueue.drop(input.videoPath)),
  convertTo2DStatus: procedure.subscription((call) =>
    followState(call, 'convertTo2DChanged', () => call.ctx.library.convertQueue.status),
  ),
  fileHolds: procedure.subscription((call) =>
    followState(call, 'fileHoldsChanged', () => call.ctx.library.fileHolds.current),
  ),
  /** The match save under way. */
  saveStatus: procedure.subscription((call) =>
    followState(call, 'processingStatus', () => call.ctx.matchSaving.progress.getStatus()),
  ),
  toggleSavePause: procedure.mutation(({ ctx }) => ctx.matchSaving.progress.togglePause()),
  /** The save goes on at full speed, whatever the game does. */
  unpaceSave: procedure.mutation(({ ctx }) => ctx.matchSaving.progress.unpace()),
  failedSaves: procedure.subscription((call) =>
    followState(call, 'failedSavesChanged', () => call.ctx.matchSaving.getFailedSaves()),
  ),
  dismissFailedSaves: procedure
    .input(z.object({ ids: z.array(z.string()) }))
    .mutation(({ ctx, input }) => ctx.matchSaving.dismissFailedSaves(input.ids)),
});
