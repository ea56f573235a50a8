import {
  type AnyTRPCRouter,
  callTRPCProcedure,
  getErrorShape,
  getTRPCErrorFromUnknown,
  type inferRouterContext,
  isTrackedEnvelope,
} from '@trpc/server';
import type { Port, Request } from '../../shared/rpc/port.ts';

/** Answers the calls that arrive on one port; a lost port aborts them all. */
export function servePort<R extends AnyTRPCRouter>(router: R, port: Port, ctx: inferRouterContext<R>) {
  const running = new Map<number, AbortController>();
  port.onState((open) => {
    if (!open) for (const call of running.values()) call.abort();
  });
  port.onMessage((request: Request) => {
    if (request.type === 'stop') running.get(request.id)?.abort();
    else void answer(request, request.type);
  });

  async function answer({ id, path, input, lastEventId }: Request, type: Exclude<Request['type'], 'stop'>) {
    const controller = new AbortController();
    const { signal } = controller;
    running.set(id, controller);
    const reply = (message: object) => {
      if (!signal.aborted) port.post({ id, ...message });
    };
    const getRawInput = async () => (lastEventId ? { ...(input as object), lastEventId } : input);
    try {
      const result = await callTRPCProcedure({ router, path, getRawInput, ctx, type, signal, batchIndex: 0 });
      if (type === 'subscription') {
        reply({ kind: 'started' });
        for await (const value of result as AsyncIterable<unknown>) {
          if (signal.aborted) break;
          if (isTrackedEnvelope(value)) {
            const [eventId, data] = value;
            reply({ kind: 'data', eventId, data: { id: eventId, data } });
          } else reply({ kind: 'data', data: value });
        }
      } else reply({ kind: 'data', data: result });
      reply({ kind: 'done' });
    } catch (cause) {
      const error = getTRPCErrorFromUnknown(cause);
      reply({ kind: 'error', error: getErrorShape({ config: router._def._config, error, type, path, input, ctx }) });
    } finally {
      running.delete(id);
    }
  }
}
