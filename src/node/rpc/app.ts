/*
 * Answers the window's calls about the app as a whole, mostly by handing a checked input to a
 * service on the context. The subscriptions go through `followState`, so a subscriber gets the
 * present value at once and the newest one again after each event. The zod inputs run before the
 * resolvers and hold the rules for addresses, paths and the names under which screens remember
 * things. `loginWithLeetify` touches no service and gives a fixed answer.
 */
import { z } from 'zod';
import { followState } from './follow.ts';
import { wholePath } from './inputs.ts';
import { procedure, router } from './trpc.ts';

export const appRouter = router({
  version: procedure.query(({ ctx }) => ctx.version),
  /** Empty when the build has none. */
  communityLink: procedure.query(({ ctx }) => ctx.endpoints.community),
  state: procedure.subscription((call) => followState(call, 'stateChanged', () => call.ctx.gameState.getState())),
  /** What keeps matches from being saved. */
  setupHealth: procedure.subscription((call) => followState(call, 'setupHealth', () => call.ctx.setupHealth.current)),
  ignoreStatus: procedure.subscription((call) =>
    followState(call, 'sessionIgnoreChanged', () => call.ctx.sessionIgnore.status()),
  ),
  setSessionIgnore: procedure
    .input(z.object({ on: z.boolean() }))
    .mutation(({ ctx, input }) => ctx.sessionIgnore.set(input.on, 'window')),
  /** Web pages only: other addresses may start programs. */
  openExternal: procedure
    .input(z.url({ protocol: /^https$/ }))
    .mutation(({ ctx, input }) => ctx.shell.openExternal(input)),
  showInFolder: procedure
    .input(z.object({ path: wholePath }))
    .mutation(({ ctx, input }) => ctx.shell.showInFolder(input.path)),
  setStartupBehavior: procedure.input(z.boolean()).mutation(({ ctx, input }) => {
    // `setLoginItem` tells of a refusal by a falsy result. Throwing makes the call fail, so the
    // window doesn't take the change for done.
    if (!ctx.shell.setLoginItem(input)) throw new Error('The system refused to change what starts with it.');
  }),
  /** What screens remember between starts, by name. A browser would forget it when the address changes. */
  windowMemory: procedure.query(({ ctx }) => ctx.windowMemory.get()),
  remember: procedure
    .input(z.object({ name: z.string().regex(/^tolvanex\.[\w-]+\.v\d+$/), value: z.unknown() }))
    .mutation(({ ctx, input: { name, value } }) => ctx.windowMemory.change((memory) => ({ ...memory, [name]: value }))),
  loginWithLeetify: procedure.mutation(() => ({
    success: false,
    error: "Signing in to Leetify isn't available in this version.",
  })),
});
