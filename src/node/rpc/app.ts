import { procedure, router } from './trpc.ts';

export const appRouter = router({
  version: procedure.query(({ ctx }) => ctx.version),
});
