import { initTRPC } from '@trpc/server';
import type { Services } from '../services.ts';

export type Context = Services & {
  /** Set for a subscription that goes on after a lost connection. */
  lastEventId?: string;
};

/** The ports carry dates, maps, typed arrays and undefined, so nothing is transformed. */
const asIs = { serialize: (value: unknown) => value, deserialize: (value: unknown) => value };

// Stack traces stay in the main process's log.
const t = initTRPC.context<Context>().create({ transformer: asIs, isDev: false });

export const { router, procedure } = t;
