import { followState } from './follow.ts';
import { procedure, router } from './trpc.ts';

export const gsiRouter = router({
  /** What the game posts, as it came. */
  state: procedure.subscription(async function* (call) {
    for await (const post of followState(call, 'gsiState', () => call.ctx.gameWatch.lastPost)) {
      if (post !== undefined) yield post;
    }
  }),
  status: procedure.query(({ ctx }) => ctx.gameWatch.status()),
  verifyConfig: procedure.mutation(({ ctx }) => ctx.gameWatch.verifyConfig()),
  /** Null while no missed match is being saved. */
  catchupProgress: procedure.query(({ ctx }) => ctx.matchSaving.missedMatches.getProgress()),
  onCatchupProgress: procedure.subscription((call) =>
    followState(call, 'catchupProgress', () => call.ctx.matchSaving.missedMatches.getProgress()),
  ),
});
