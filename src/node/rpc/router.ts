import { appRouter } from './app.ts';
import { router } from './trpc.ts';

/** Every procedure that the window can call, one file a namespace. */
export const procedures = router({
  app: appRouter,
});

export type Procedures = typeof procedures;
