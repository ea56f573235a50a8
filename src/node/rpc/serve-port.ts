/*
 * Runs tRPC procedures for requests that arrive as messages. Each call is kept under its id as a
 * `RunningCall` while it lasts, so that a later `stop` or `taken` message finds it. A query or
 * mutation gets one `answer`; a subscription gets `started`, its values and `done`; a failure gets
 * `error`. Between values `answer` waits for `room`, so a page that falls behind slows the
 * generator down instead of piling up messages.
 */
import {
  type AnyTRPCRouter,
  callTRPCProcedure,
  getErrorShape,
  getTRPCErrorFromUnknown,
  type inferRouterContext,
} from '@trpc/server';
import { type Call, type Port, type Request, valuesAhead } from '../../shared/rpc/port.ts';
import { NumberedEvent, Reached } from './follow.ts';

type OnFailure = (path: string, error: Error) => void;

/** Answers the calls that arrive on one port; a lost port aborts them all. */
export function servePort<R extends AnyTRPCRouter>(
  router: R,
  port: Port,
  ctx: inferRouterContext<R>,
  onFailure: OnFailure = () => {},
) {
  /** Not a Map, for the reason that the client's link gives. */
  const running: Record<number, RunningCall> = {};
  port.onState((open) => {
    if (!open) for (const call of Object.values(running)) call.abort();
  });
  port.onMessage((request: Request) => {
    // The call may have ended while the message was under way; then there is nothing to find and
    // nothing to do.
    if (request.type === 'stop') running[request.id]?.abort();
    else if (request.type === 'taken') running[request.id]?.taken(request.count);
    else void answer(request);
  });

  async function answer({ id, type, path, input, lastEventId }: Call) {
    const call = new RunningCall();
    const { signal } = call;
    // Entered before the first await, so a `stop` right behind the call already finds it.
    running[id] = call;
    const reply = (message: object) => {
      // Nothing is posted for an aborted call, not even `done` or an error.
      if (!signal.aborted) port.post({ id, ...message });
    };
    try {
      const result = await callTRPCProcedure({
        router,
        path,
        getRawInput: async () => input,
        ctx: lastEventId === undefined ? ctx : { ...(ctx as object), lastEventId },
        type,
        signal,
        batchIndex: 0,
      });
      if (type === 'subscription') {
        reply({ kind: 'started' });
        for await (const value of result as AsyncIterable<unknown>) {
          // Leaving the loop also ends the generator, so its `finally` runs and `followState`
          // takes its listeners off.
          if (signal.aborted) break;
          if (value instanceof Reached) reply({ kind: 'reached', eventId: value.eventId });
          else if (value instanceof NumberedEvent) reply({ kind: 'data', data: value.value, eventId: value.eventId });
          else reply({ kind: 'data', data: value });
          await call.room();
        }
        reply({ kind: 'done' });
      } else reply({ kind: 'answer', data: result });
    } catch (cause) {
      // What an abandoned call still throws interests nobody.
      if (signal.aborted) return;
      // Also catches a reply that the port couldn't pack, since `post` is called within the try.
      const error = getTRPCErrorFromUnknown(cause);
      onFailure(path, error);
      reply({ kind: 'error', error: getErrorShape({ config: router._def._config, error, type, path, input, ctx }) });
    } finally {
      delete running[id];
    }
  }
}

class RunningCall {
  private readonly controller = new AbortController();
  private ahead = 0;
  private resume = () => {};
  readonly signal = this.controller.signal;

  abort() {
    this.controller.abort();
    // Wakes a waiting `room`, which would otherwise hang and keep the call from ending.
    this.resume();
  }

  taken(count: number) {
    this.ahead -= count;
    this.resume();
  }

  /** Counts a value that was sent and waits while the page has too many before it. */
  async room() {
    this.ahead++;
    // Checked again after each wake, as one `taken` may not be enough. Were the limit 3, the third
    // value would wait here until `taken(1)` brings `ahead` down to 2.
    while (this.ahead >= valuesAhead && !this.signal.aborted) {
      await new Promise<void>((resolve) => (this.resume = resolve));
    }
  }
}
