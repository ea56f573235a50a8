import { QueryClient } from '@tanstack/react-query';
import { createTRPCClient } from '@trpc/client';
import { createTRPCOptionsProxy, type TRPCOptionsProxy } from '@trpc/tanstack-react-query';
import type { Procedures } from '../../../node/rpc/router.ts';
import { procedurePort } from './connection.ts';
import { abortAbandoned } from './abort-abandoned.ts';
import { portLink } from './port-link.ts';

/**
 * The plain client, for code outside screens:
 * `client.settings.save.mutate({ … })`, `client.disk.monitor.subscribe(undefined, { onData })`.
 */
export const client = createTRPCClient<Procedures>({ links: [portLink(procedurePort)] });

/** The main process is always there, and a lost connection sends its queries again by itself. */
export const queryClient = new QueryClient({
  defaultOptions: {
    queries: { networkMode: 'always', retry: false, staleTime: 5000, refetchOnWindowFocus: false },
    mutations: { networkMode: 'always', retry: false },
  },
});

/**
 * Every procedure for screens:
 *
 *     const { data } = useQuery(procedures.notes.getOnce.queryOptions({ videoSrc }));
 *     const save = useMutation(procedures.notes.save.mutationOptions());
 *     const { data: disk } = useSubscription(procedures.disk.monitor.subscriptionOptions());
 *     await queryClient.invalidateQueries(procedures.notes.getOnce.pathFilter());
 *
 * `pathFilter()` means every input of a path, `queryFilter(input)` one of them.
 */
export const procedures: TRPCOptionsProxy<Procedures> = abortAbandoned(
  createTRPCOptionsProxy<Procedures>({ client, queryClient }),
);
