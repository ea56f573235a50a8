import { followState } from './follow.ts';
import { procedure, router } from './trpc.ts';

export const diskRouter = router({
  /** How full the storage is, after every check. */
  monitor: procedure.subscription((call) => followState(call, 'diskChecked', () => call.ctx.library.disk.getStatus())),
});
