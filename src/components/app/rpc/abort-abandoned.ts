import { createTRPCRecursiveProxy } from '@trpc/server';

type QueryOptions = { trpc?: { abortOnUnmount?: boolean } };

/** Lets every query that its screens have left be aborted in the main process too, which otherwise each call would have to ask for. */
export function abortAbandoned<Proxy extends object>(procedures: Proxy): Proxy {
  return createTRPCRecursiveProxy(({ path, args }) => {
    let callArgs = args;
    if (path.at(-1) === 'queryOptions') {
      const [input, options] = args as [unknown, QueryOptions | undefined];
      callArgs = [input, { ...options, trpc: { abortOnUnmount: true, ...options?.trpc } }];
    }
    // oxlint-disable-next-line typescript/no-explicit-any -- a proxy answers any name
    const helper = path.reduce((node: any, name) => node[name], procedures);
    return helper(...callArgs);
  }) as Proxy;
}
