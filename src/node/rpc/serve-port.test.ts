/*
 * Runs the real client link and `servePort` against each other over a connection made of two
 * callbacks. Messages are packed and unpacked on the way and arrive a turn later through
 * `setImmediate`, so they can be lost in flight. Each test calls `setUp`, then `join`, and may
 * `cut` and `join` again; the client, the router and the event emitter live on across joins, while
 * each join gets a port of its own. The `seen` record shows what happened on the server's side.
 */
import { EventEmitter } from 'node:events';
import { createTRPCClient } from '@trpc/client';
import { initTRPC, TRPCError } from '@trpc/server';
import { expect, test, vi } from 'vitest';
import { portLink } from '../../components/app/rpc/port-link.ts';
import { pack, unpack } from '../../shared/rpc/codec.ts';
import { type Port, valuesAhead } from '../../shared/rpc/port.ts';
import { followEvents, followState } from './follow.ts';
import { servePort } from './serve-port.ts';

/**
 * `lastEventId` isn't set in the tests: `servePort` adds it for a call that brings one.
 */
type Context = { appEvents: EventEmitter<{ counted: []; job: [string] }>; lastEventId?: string };

/**
 * Changes nothing, because `pack` and `unpack` already carry dates and typed arrays.
 */
const asIs = { serialize: (value: unknown) => value, deserialize: (value: unknown) => value };
const { router, procedure } = initTRPC.context<Context>().create({ transformer: asIs });

/** A page whose connection can be cut and joined again, and whose thread can sleep. */
function setUp() {
  const appEvents = new EventEmitter() as Context['appEvents'];
  const seen = { count: 0, aborted: 0, made: 0, failures: [] as string[] };
  const procedures = router({
    bytes: procedure.query(() => ({ at: new Date(5), floats: new Float32Array([Number.NaN, 1]), none: undefined })),
    refuse: procedure.query(() => {
      // The thrown message must reach both the caller and the failure log.
      throw new TRPCError({ code: 'CONFLICT', message: 'Already recording' });
    }),
    unsendable: procedure.query(() => ({ key: Symbol('key') })),
    slow: procedure.query(({ signal }) => {
      // The promise below never settles, so this listener is the one sign that the call was given
      // up.
      signal?.addEventListener('abort', () => seen.aborted++);
      return new Promise<string>(() => {});
    }),
    count: procedure.mutation(() => ++seen.count),
    hang: procedure.mutation(() => new Promise<string>(() => {})),
    counter: procedure.subscription((call) => followState(call, 'counted', () => seen.count)),
    jobs: procedure.subscription((call) => followEvents(call, 'job', (job) => (job === 'quiet' ? undefined : job))),
    flood: procedure.subscription(async function* () {
      // Counts at each pull, so `made` tells how far the server has read and not how much the page
      // has got.
      while (seen.made < 10_000) yield seen.made++;
    }),
  });
  // These four stand in until `join` puts the real ones in place. Until then a message to the
  // server goes nowhere.
  let toServer = (_message: Uint8Array) => {};
  let toClient = (_message: unknown) => {};
  let clientState = (_open: boolean) => {};
  let serverState = (_open: boolean) => {};
  // Undefined while the page is awake; an array holds the messages that came during its sleep, in
  // order.
  let asleep: Uint8Array[] | undefined;
  const client = createTRPCClient<typeof procedures>({
    links: [
      portLink({
        // Calls through the variable each time, so the one client reaches whichever port was
        // joined last.
        post: (message) => toServer(pack(message).slice()),
        onMessage: (listener) => void (toClient = listener),
        onState: (listener) => void (clientState = listener),
      }),
    ],
  });
  const join = () => {
    // Belongs to this connection alone: a message still under way when it is cut stays lost, even
    // if another join follows.
    let joined = true;
    let onMessage = (_message: unknown) => {};
    const deliver = (bytes: Uint8Array) => joined && (asleep ? asleep.push(bytes) : toClient(unpack(bytes)));
    const port: Port = {
      post(message) {
        // Packed before the wait, so a value that can't travel throws inside `post`, where
        // `answer` can catch it. The copy keeps the bytes from changing before they are delivered.
        const bytes = pack(message).slice();
        setImmediate(() => deliver(bytes));
      },
      onMessage: (listener) => void (onMessage = listener),
      onState: (listener) => void (serverState = listener),
    };
    servePort(procedures, port, { appEvents }, (path, { message }) => seen.failures.push(`${path}: ${message}`));
    toServer = (bytes) => setImmediate(() => joined && onMessage(unpack(bytes)));
    // Comes last: an open connection lets waiting calls go out, and `toServer` must lead to the
    // new port by then.
    clientState(true);
    cut = () => {
      joined = false;
      serverState(false);
      clientState(false);
    };
  };
  let cut = () => {};
  const sleep = () => void (asleep = []);
  const wake = () => {
    // Sleep ends before the missed messages are handed over. Newer ones arrive in a later turn and
    // so stay behind them.
    const missed = asleep ?? [];
    asleep = undefined;
    for (const bytes of missed) toClient(unpack(bytes));
  };
  // `cut` is wrapped because each `join` replaces it; the bare variable would hand out the empty
  // function from above.
  return { appEvents, seen, client, join, cut: () => cut(), sleep, wake };
}

test('a call made too early waits for the connection, and carries dates and typed arrays', async () => {
  const { client, join } = setUp();
  const answer = client.bytes.query();
  join();
  expect(await answer).toEqual({ at: new Date(5), floats: new Float32Array([Number.NaN, 1]), none: undefined });
});

test.each([
  { path: 'refuse', message: 'Already recording' },
  { path: 'unsendable', message: 'Unknown type: symbol' },
] as const)('$path: the window and the log get the error', async ({ path, message }) => {
  const { client, join, seen } = setUp();
  join();
  await expect(client[path].query()).rejects.toThrow(message);
  // Exactly one entry: `unsendable` succeeds as a resolver and fails only when its answer is
  // packed, yet is logged like a thrown error.
  expect(seen.failures).toEqual([`${path}: ${message}`]);
});

test('an input that cannot travel fails at once', async () => {
  const { client, join } = setUp();
  join();
  await expect(client.bytes.query(Symbol('input') as never)).rejects.toThrow('Unknown type: symbol');
});

test('an abandoned query is aborted in the main process', async () => {
  const { client, join, seen } = setUp();
  join();
  const cancel = new AbortController();
  const slow = client.slow.query(undefined, { signal: cancel.signal });
  // The delay lets the request reach the server first, so that there is a running call to abort.
  setTimeout(() => cancel.abort(), 5);
  await expect(slow).rejects.toThrow('Aborted');
  await vi.waitFor(() => expect(seen.aborted).toBe(1));
});

test('after a lost connection queries and unsent mutations go on, a sent mutation fails', async () => {
  const { client, join, cut, seen } = setUp();
  join();
  const slow = client.slow.query();
  slow.catch(() => {});
  const sent = client.hang.mutate();
  // Cut in the same turn as the two calls, so neither reaches the server. The client can't know
  // that, and a mutation sent twice might act twice, so `hang` fails while the query waits for the
  // next connection.
  cut();
  await expect(sent).rejects.toThrow('The connection was lost before hang had an answer.');
  const unsent = client.count.mutate();
  join();
  // One, not two: the mutation made while disconnected ran once.
  expect(await unsent).toBe(1);
  // The query was sent anew: the next loss aborts it there.
  cut();
  await vi.waitFor(() => expect(seen.aborted).toBe(1));
});

test('a state subscription says the present value again after a lost connection', async () => {
  const { client, join, cut, seen, appEvents } = setUp();
  const values: number[] = [];
  join();
  const counter = client.counter.subscribe(undefined, { onData: (value) => values.push(value) });
  await vi.waitFor(() => expect(values).toEqual([0]));
  cut();
  // Changed while no page is connected. The new subscription begins by reading the present value,
  // so 7 arrives without the event.
  seen.count = 7;
  appEvents.emit('counted');
  join();
  await vi.waitFor(() => expect(values).toEqual([0, 7]));
  // The cut ended the first subscription and took its listener off, so only the second one's is
  // left.
  expect(appEvents.listenerCount('counted')).toBe(1);
  counter.unsubscribe();
  await vi.waitFor(() => expect(appEvents.listenerCount('counted')).toBe(0));
});

test('an event subscription misses and repeats nothing, whenever the connection is lost', async () => {
  const { client, join, cut, appEvents } = setUp();
  const jobs: string[] = [];
  const started = vi.fn();
  join();
  client.jobs.subscribe(undefined, { onData: (job) => jobs.push(job), onStarted: started });
  await vi.waitFor(() => expect(started).toHaveBeenCalled());
  // One more turn, because the starting number is sent after `started` and the page needs it to
  // ask for what it missed.
  await new Promise(setImmediate);
  cut();
  // The history was empty, so the page knows number 0. This event becomes number 1 and is kept by
  // the emitter's history until the page joins again.
  appEvents.emit('job', 'a');
  join();
  await vi.waitFor(() => expect(jobs).toEqual(['a']));
  appEvents.emit('job', 'quiet');
  appEvents.emit('job', 'b');
  await vi.waitFor(() => expect(jobs).toEqual(['a', 'b']));
  cut();
  // By now `a` is 1, `quiet` 2 and `b` 3; a passed-over event uses up a number too. Joining again
  // goes on after 3, with 4 and 5 from the history, and 6 is sent before the new call has arrived.
  appEvents.emit('job', 'c');
  appEvents.emit('job', 'd');
  join();
  appEvents.emit('job', 'e');
  await vi.waitFor(() => expect(jobs).toEqual(['a', 'b', 'c', 'd', 'e']));
});

test('a sleeping page holds its subscriptions back and gets everything when it wakes', async () => {
  const { client, join, seen, sleep, wake } = setUp();
  join();
  sleep();
  let got = 0;
  client.flood.subscribe(undefined, { onData: () => got++ });
  await new Promise((resolve) => setTimeout(resolve, 20));
  // The sleeping page reports nothing as taken, so the server stops pulling once this many values
  // are out.
  expect(seen.made).toBe(valuesAhead);
  wake();
  await vi.waitFor(() => expect(got).toBe(10_000));
});
