/*
 * Splits one port between two conversations by the shape of each message: lists go to a `Talk`,
 * and anything else to the listener of the procedures. A `Talk` numbers its calls and holds their
 * promises until an answer or failure with the same number comes back, or the connection closes.
 * It also runs its own handlers for what the other end calls or tells. What it sends while the
 * port is closed waits in order for the next opening.
 */
import { messageOf } from '../error-message.ts';
import type { Port } from './port.ts';

/** Calls and events between a shell and its page. Lists, so that they share a port with procedure calls, which are records. */
type Message =
  | ['call', id: number, name: string, args: unknown[]]
  | ['answer', id: number, value: unknown]
  | ['failure', id: number, message: string]
  | ['event', name: string, args: unknown[]];

// oxlint-disable-next-line typescript/no-explicit-any -- each name has its own arguments
export type Handler = (...args: any[]) => unknown;

/** Puts two conversations on one port: procedure calls, and the shell's own talk with its page. */
export function sharePort(port: Port): { procedures: Port; talk: Talk } {
  // Holds one listener: records that arrive before there is one are dropped, and a later listener
  // replaces it.
  let onProcedure = (_message: unknown) => {};
  const talk = new Talk(port);
  port.onMessage((message: unknown) => {
    if (Array.isArray(message)) void talk.take(message as Message);
    else onProcedure(message);
  });
  const procedures: Port = {
    post: (message) => port.post(message),
    onMessage: (listener) => void (onProcedure = listener),
    onState: (listener) => port.onState(listener),
  };
  return { procedures, talk };
}

export class Talk {
  private readonly port: Port;
  private readonly handlers = new Map<string, Set<Handler>>();
  private readonly calls = new Map<number, { resolve(value: unknown): void; reject(error: Error): void }>();
  private readonly waiting: Message[] = [];
  private open = false;
  private lastId = 0;

  constructor(port: Port) {
    this.port = port;
    port.onState((open) => {
      this.open = open;
      // `splice(0)` empties the queue as it hands it over, so a later opening doesn't send the
      // same messages again.
      if (open) for (const message of this.waiting.splice(0)) port.post(message);
      else for (const { reject } of this.calls.values()) reject(new Error('The connection was lost.'));
    });
  }

  /** Hears this event, or answers this call. */
  on(name: string, handler: Handler): () => void {
    const handlers = this.handlers.get(name) ?? new Set();
    // A set keeps a handler once even if it is added twice, and one removal then stops it.
    this.handlers.set(name, handlers.add(handler));
    return () => void handlers.delete(handler);
  }

  call(name: string, ...args: unknown[]): Promise<unknown> {
    // Both ends may use the same numbers: an answer is looked up only among the calls of the end
    // that receives it.
    const id = ++this.lastId;
    return new Promise((resolve, reject) => {
      this.calls.set(id, { resolve, reject });
      // Inside the promise, so that a port that throws on arguments that can't travel rejects the
      // call instead of throwing at the caller.
      this.post(['call', id, name, args]);
    }).finally(() => this.calls.delete(id));
  }

  tell(name: string, ...args: unknown[]) {
    this.post(['event', name, args]);
  }

  async take(message: Message) {
    const [kind] = message;
    if (kind === 'event') for (const handler of this.handlers.get(message[1]) ?? []) handler(...message[2]);
    else if (kind === 'answer') this.calls.get(message[1])?.resolve(message[2]);
    else if (kind === 'failure') this.calls.get(message[1])?.reject(new Error(message[2]));
    else {
      const [, id, name, args] = message;
      try {
        // An event reaches all its handlers, but a call is answered by the one added first.
        const [handler] = this.handlers.get(name) ?? [];
        if (!handler) throw new Error(`Nothing answers ${name}.`);
        // Awaited within the `try`, so a handler that rejects, or a value that the port refuses to
        // send, goes back as a failure.
        this.post(['answer', id, await handler(...args)]);
      } catch (error) {
        this.post(['failure', id, messageOf(error)]);
      }
    }
  }

  private post(message: Message) {
    if (this.open) this.port.post(message);
    else this.waiting.push(message);
  }
}
