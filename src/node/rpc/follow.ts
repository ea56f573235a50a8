import type { EventEmitter } from 'node:events';

type EventMap<M> = Record<keyof M, unknown[]>;

/** What a subscription's resolver is given. */
type Subscriber<M extends EventMap<M>> = {
  ctx: { appEvents: EventEmitter<M>; lastEventId?: string };
  signal: AbortSignal | undefined;
};

/**
 * The present value, then the present value again after each of these events.
 * A slow reader skips what it could not take in time and still ends at the newest.
 */
export async function* followState<M extends EventMap<M>, T>(
  { ctx: { appEvents }, signal }: Subscriber<M>,
  events: keyof M | readonly (keyof M)[],
  read: () => T | Promise<T>,
): AsyncGenerator<T, void> {
  const bus = appEvents as EventEmitter;
  const names = [events].flat() as string[];
  let changed = true;
  let wake = () => {};
  const onChange = () => {
    changed = true;
    wake();
  };
  for (const name of names) bus.on(name, onChange);
  signal?.addEventListener('abort', onChange);
  try {
    while (!signal?.aborted) {
      if (!changed) await new Promise<void>((resolve) => (wake = resolve));
      else {
        changed = false;
        yield await read();
      }
    }
  } finally {
    for (const name of names) bus.off(name, onChange);
    signal?.removeEventListener('abort', onChange);
  }
}

/** An event with its number: a page that lost its connection asks for what came after it. */
export class NumberedEvent {
  readonly eventId: string;
  readonly value: unknown;

  constructor(number: number, value: unknown) {
    this.eventId = String(number);
    this.value = value;
  }
}

/** Where a subscription begins: a connection may be lost before its first event. */
export class Reached {
  readonly eventId: string;

  constructor(number: number) {
    this.eventId = String(number);
  }
}

/** The last events of one name, kept from the first subscription on. */
class EventHistory {
  private readonly events: unknown[][] = [];
  private readonly waiting = new Set<() => void>();
  private firstNumber = 1;

  get lastNumber() {
    return this.firstNumber + this.events.length - 1;
  }

  add(args: unknown[]) {
    this.events.push(args);
    if (this.events.length > historyLength) {
      this.events.shift();
      this.firstNumber++;
    }
    for (const wake of this.waiting) wake();
    this.waiting.clear();
  }

  /** The first kept event after this number. */
  after(number: number): { number: number; args: unknown[] } | undefined {
    const next = Math.max(number + 1, this.firstNumber);
    const args = this.events[next - this.firstNumber];
    return args && { number: next, args };
  }

  more(signal: AbortSignal | undefined) {
    return new Promise<void>((resolve) => {
      const wake = () => {
        signal?.removeEventListener('abort', wake);
        this.waiting.delete(wake);
        resolve();
      };
      this.waiting.add(wake);
      signal?.addEventListener('abort', wake);
    });
  }
}

const historyLength = 1000;
const histories = new WeakMap<object, Map<PropertyKey, EventHistory>>();

function historyOf(appEvents: object, event: PropertyKey) {
  const ofBus = histories.get(appEvents) ?? new Map<PropertyKey, EventHistory>();
  histories.set(appEvents, ofBus);
  let history = ofBus.get(event);
  if (!history) {
    const created = new EventHistory();
    (appEvents as EventEmitter).on(event as string, (...args) => created.add(args));
    ofBus.set(event, created);
    history = created;
  }
  return history;
}

/**
 * Every event of one name from now on, none left out and none twice, even across a lost connection.
 * `pick` makes the value that the page gets; an event it answers with undefined is passed over.
 */
export async function* followEvents<M extends EventMap<M>, K extends keyof M, T = M[K][0]>(
  { ctx: { appEvents, lastEventId }, signal }: Subscriber<M>,
  event: K,
  pick: (...args: M[K]) => T | undefined = (...args) => args[0] as T,
): AsyncGenerator<T, void> {
  const history = historyOf(appEvents, event);
  // Numbers begin anew when the app restarts: one from before means everything that comes now.
  let last = Math.min(Number(lastEventId ?? Number.POSITIVE_INFINITY), history.lastNumber);
  // The port that carries these takes them apart again: readers see the plain values.
  yield new Reached(last) as T;
  while (!signal?.aborted) {
    const next = history.after(last);
    if (next) {
      last = next.number;
      const value = pick(...(next.args as M[K]));
      if (value !== undefined) yield new NumberedEvent(last, value) as T;
    } else await history.more(signal);
  }
}
