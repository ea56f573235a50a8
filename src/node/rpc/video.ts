import { z } from 'zod';
import { newestFirst } from '../../shared/library/list-updates.ts';
import type { LibraryVideo } from '../../shared/records/library.ts';
import { nameClip } from '../services/library/clips/name-clip.ts';
import { fileBytes, wholePath } from './inputs.ts';
import { followList } from './follow-list.ts';
import { followState } from './follow.ts';
import { procedure, router } from './trpc.ts';

const clipName = z.string().trim().max(120);

export const videoRouter = router({
  /** The library's matches, newest first; then what changes. The window reads them through `useLibraryVideos`. */
  list: procedure.subscription((call) =>
    followList<LibraryVideo>(
      followState(call, 'matchesListed', () => call.ctx.library.lists.matches.list),
      newestFirst,
    ),
  ),
  /** Newest first too: `useLibraryClips`. */
  clips: procedure.subscription((call) =>
    followList(
      followState(call, 'clipsListed', () => call.ctx.library.lists.clips.list),
      newestFirst,
    ),
  ),
  /** Deletes a match or a clip; rejects with a sentence for the user when it can't go. */
  delete: procedure
    .input(z.object({ videoPath: wholePath }))
    .mutation(({ ctx, input }) => ctx.library.deletion.delete(input.videoPath)),
  deleteMany: procedure
    .input(z.object({ videoPaths: z.array(wholePath) }))
    .mutation(({ ctx, input }) => ctx.library.deletion.deleteMany(input.videoPaths)),
  exportClip: procedure
    .input(
      z.object({
        sourcePath: wholePath,
        startTime: z.number().min(0),
        endTime: z.number(),
        name: clipName.optional(),
        /** A recording of the match's board, where the match has no picture. */
        recording: fileBytes.optional(),
      }),
    )
    .mutation(({ ctx, input }) => ctx.library.clipExporter.exportClip(input)),
  /** An empty name gives the clip its file's name back. */
  renameClip: procedure
    .input(z.object({ clipPath: wholePath, name: clipName }))
    .mutation(({ ctx, input }) => nameClip(ctx.settings, input.clipPath, input.name)),
  /** Onto the clipboard, as a file. */
  copyClip: procedure.input(z.object({ clipPath: wholePath })).mutation(async ({ ctx, input: { clipPath } }) => {
    const isCopied = ctx.library.isOurs(clipPath) && (await ctx.shell.copyFiles([clipPath]));
    return isCopied ? { success: true } : { success: false, error: "The system didn't take the file." };
  }),
  updateReviewProgress: procedure
    .input(z.object({ videoPath: wholePath, watchedSeconds: z.number().min(0), totalSeconds: z.number().min(0) }))
    .mutation(({ ctx, input }) => ctx.library.reviewProgress.update(input)),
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
  /** The window's answer to these: it reads the files no more. */
  closedFiles: procedure
    .input(z.object({ videoPaths: z.array(wholePath) }))
    .mutation(({ ctx, input }) => ctx.library.fileHolds.setClosed(input)),
  /** Lasts for as long as the window shows the match: nothing cleans it up meanwhile. */
  showing: procedure.input(z.object({ videoPath: wholePath })).subscription(async function* (call) {
    const end = call.ctx.library.openMatches.show(call.input.videoPath);
    try {
      yield* followState(call, [], () => null);
    } finally {
      end();
    }
  }),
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
