import { isAbsolute } from 'node:path';
import { z } from 'zod';
import { procedure, router } from './trpc.ts';

const ofVideo = z.object({ videoPath: z.string().refine(isAbsolute, 'a whole path') });

export const demoRouter = router({
  getSnapshot: procedure.input(ofVideo).query(({ ctx, input }) => ctx.demos.getSnapshot(input.videoPath)),
});
