import { z } from 'zod';
import { procedure, router } from './trpc.ts';

/** The window's usage events travel with those of the main process. */
export const analyticsRouter = router({
  capture: procedure
    .input(
      z.object({
        event: z.string().regex(/^\w{1,80}$/),
        properties: z.record(z.string(), z.unknown()).optional(),
        /** When it happened, wall-clock ms; now when missing. */
        timeMs: z.number().optional(),
        /** Doesn't wait for others. */
        atOnce: z.boolean().optional(),
      }),
    )
    .mutation(({ ctx, input: { event, properties, timeMs, atOnce } }) =>
      ctx.analytics.capture(event, properties, { timeMs, atOnce }),
    ),
});
