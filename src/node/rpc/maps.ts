/*
 * Hands a map's files to the window and saves a board picture that the window has drawn into the
 * clips folder.
 */
import { z } from 'zod';
import { saveBoardPicture } from '../services/mapcontrol/save-board-picture.ts';
import { libraryPaths } from '../services/storage/folders.ts';
import { wholePath } from './inputs.ts';
import { procedure, router } from './trpc.ts';

export const mapsRouter = router({
  files: procedure.input(z.object({ map: z.string() })).query(({ ctx, input }) => ctx.maps.readForWindow(input.map)),
  saveBoardPicture: procedure
    .input(z.object({ videoPath: wholePath, data: z.instanceof(Uint8Array) }))
    .mutation(({ ctx, input: { videoPath, data } }) => {
      // Worked out at each save, so a folder changed in the settings counts from the next picture
      // on.
      const outputDir = libraryPaths(ctx.settings.getSettings()).clips;
      return saveBoardPicture({ data, outputDir, sourcePath: videoPath }, { now: () => ctx.shell.now(), log: ctx.log });
    }),
});
