import { TRPCClientError, type TRPCLink } from '@trpc/client';
import type { AnyTRPCRouter } from '@trpc/server';
import { observable } from '@trpc/server/observable';
import { type Port, type Reply, valuesAhead } from '../../../shared/rpc/port.ts';

type PendingCall = { send(): void; lost(): void; reply(reply: Reply): void };

/** The one client link: calls travel over any port. After a lost connection,
 *  queries and subscriptions are sent again; a mutation that was sent fails. */
export function portLink<R extends AnyTRPCRouter>(port: Port): TRPCLink<R> {
  // Not a Map: while it is busy, V8 keeps alive what was deleted from it, and would spend half its time on that.
  const calls: Record<number, PendingCall> = {};
  let open = false;
  let lastId = 0;
  port.onMessage((reply: Reply) => calls[reply.id]?.reply(reply));
  port.onState((isOpen) => {
    if (isOpen === open) return;
    open = isOpen;
    for (const call of Object.values(calls)) isOpen ? call.send() : call.lost();
  });

  return () =>
    ({ op: { type, path, input, signal } }) =>
      observable((observer) => {
        const id = ++lastId;
        let sent = false;
        let lastEventId: string | undefined;
        let taken = 0;
        const state = (state: 'connecting' | 'pending') => {
          if (type === 'subscription') observer.next({ result: { type: 'state', state, error: null } });
        };
        const forget = () => {
          delete calls[id];
          signal?.removeEventListener('abort', abort);
        };
        const fail = (cause: object) => {
          forget();
          observer.error(TRPCClientError.from(cause as Error));
        };
        const call: PendingCall = {
          send() {
            try {
              sent = true;
              taken = 0;
              port.post({ id, type, path, input, lastEventId });
            } catch (cause) {
              fail(cause as Error);
            }
          },
          lost() {
            if (type === 'mutation' && sent) fail(new Error(`The connection was lost before ${path} had an answer.`));
            else state('connecting');
          },
          reply(reply) {
            if (reply.kind === 'error') fail(reply);
            else if (reply.kind === 'answer') {
              // One value is all that the client waits for; to tell it of the end as well would cost it an exception.
              forget();
              observer.next({ result: { type: 'data', data: reply.data } });
            } else if (reply.kind === 'done') {
              forget();
              observer.complete();
            } else if (reply.kind === 'reached') lastEventId = reply.eventId;
            else if (reply.kind === 'started') {
              observer.next({ result: { type: 'started' } });
              state('pending');
            } else {
              observer.next({ result: { type: 'data', data: reply.data } });
              lastEventId = reply.eventId ?? lastEventId;
              if (++taken < valuesAhead / 2 || !(id in calls)) return;
              port.post({ id, type: 'taken', count: taken });
              taken = 0;
            }
          },
        };
        const abort = () => observer.error(TRPCClientError.from(new DOMException('Aborted', 'AbortError')));
        calls[id] = call;
        signal?.addEventListener('abort', abort, { once: true });
        if (signal?.aborted) abort();
        else if (open) call.send();
        else state('connecting');
        return () => {
          const isRunning = id in calls;
          forget();
          if (isRunning && open && sent) port.post({ id, type: 'stop' });
        };
      });
}
