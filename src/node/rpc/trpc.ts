import { initTRPC } from '@trpc/server';
import type { Services } from '../main.ts';

/** The ports carry dates, maps, typed arrays and undefined, so nothing is transformed. */
const asIs = { serialize: (value: unknown) => value, deserialize: (value: unknown) => value };

const t = initTRPC.context<Services>().create({ transformer: asIs });

export const { router, procedure } = t;
