import { z } from 'zod';
import { procedure, router } from './trpc.ts';

export const mapsRouter = router({
  files: procedure.input(z.object({ map: z.string() })).query(({ ctx, input }) => ctx.maps.readForWindow(input.map)),
});
