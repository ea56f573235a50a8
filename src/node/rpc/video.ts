import { isAbsolute } from 'node:path';
import { z } from 'zod';
import { procedure, router } from './trpc.ts';

export const videoRouter = router({
  frameTimes: procedure
    .input(z.object({ path: z.string().refine(isAbsolute, 'a whole path') }))
    .query(({ ctx, input }) => ctx.frameTimes.frameTimes(input.path)),
});
