import { followState } from './follow.ts';
import { procedure, router } from './trpc.ts';

export const gsiRouter = router({
  /** Null while no missed match is being saved. */
  catchupProgress: procedure.query(({ ctx }) => ctx.matchSaving.missedMatches.getProgress()),
  onCatchupProgress: procedure.subscription((call) =>
    followState(call, 'catchupProgress', () => call.ctx.matchSaving.missedMatches.getProgress()),
  ),
});
