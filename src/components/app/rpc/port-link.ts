import { TRPCClientError, type TRPCLink } from '@trpc/client';
import type { AnyTRPCRouter } from '@trpc/server';
import { observable } from '@trpc/server/observable';
import type { Port, Reply } from '../../../shared/rpc/port.ts';

/** The one client link: calls travel over any port. After a lost connection,
 *  queries and subscriptions are sent again; a mutation that was sent fails. */
export function portLink<R extends AnyTRPCRouter>(port: Port): TRPCLink<R> {
  type Call = { send(): void; lost(): void; reply(reply: Reply): void };
  const calls = new Map<number, Call>();
  let open = false;
  let lastId = 0;
  port.onMessage((reply: Reply) => calls.get(reply.id)?.reply(reply));
  port.onState((isOpen) => {
    open = isOpen;
    for (const call of Array.from(calls.values())) isOpen ? call.send() : call.lost();
  });

  return () =>
    ({ op }) =>
      observable((observer) => {
        const { type, path, input } = op;
        const id = ++lastId;
        let lastEventId: string | undefined;
        const state = (state: 'connecting' | 'pending') => {
          if (type === 'subscription') observer.next({ result: { type: 'state', state, error: null } });
        };
        const fail = (cause: object) => observer.error(TRPCClientError.from(cause as Error));
        calls.set(id, {
          send: () => port.post({ id, type, path, input, lastEventId }),
          lost: () => (type === 'mutation' ? fail(new Error('Connection lost')) : state('connecting')),
          reply(reply) {
            if (reply.kind === 'started') {
              observer.next({ result: { type: 'started' } });
              state('pending');
            } else if (reply.kind === 'data') {
              lastEventId = reply.eventId ?? lastEventId;
              observer.next({ result: { type: 'data', data: reply.data } });
            } else {
              calls.delete(id);
              reply.kind === 'done' ? observer.complete() : fail(reply);
            }
          },
        });
        const abort = () => fail(new DOMException('Aborted', 'AbortError'));
        op.signal?.addEventListener('abort', abort, { once: true });
        if (op.signal?.aborted) abort();
        else if (open) calls.get(id)?.send();
        else state('connecting');
        return () => {
          op.signal?.removeEventListener('abort', abort);
          if (calls.delete(id) && open) port.post({ id, type: 'stop' });
        };
      });
}
