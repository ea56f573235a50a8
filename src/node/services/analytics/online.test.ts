/*
 * Runs usage events, log export and remote flags against a real HTTP server on the local machine,
 * so that the requests themselves can be checked. `startService` records each call and answers
 * with what `reply.value` holds at that moment, which lets a test take the service down or bring
 * it back midway. Time and user come from functions in the needs, so the tests set both without
 * waiting. The last test has no server and watches `fetch` instead.
 */
import { createServer, type IncomingHttpHeaders } from 'node:http';
import type { AddressInfo } from 'node:net';
import { json } from 'node:stream/consumers';
import { expect, onTestFinished, test, vi } from 'vitest';
import { RemoteLog } from '../logging/remote-log.ts';
import { Analytics } from './analytics.ts';
import { RemoteFlags } from './remote-flags.ts';

type Call = { url?: string; headers: IncomingHttpHeaders; body: Record<string, unknown> };

/** A service that answers `reply`, or fails while that is undefined. */
async function startService(reply: { value: object | undefined }) {
  const calls: Call[] = [];
  const server = createServer((request, response) => {
    void json(request).then((body) => {
      calls.push({ url: request.url, headers: request.headers, body: body as Call['body'] });
      // Looked up per request. While the value is undefined the status is 503 and the body is
      // empty, as `JSON.stringify(undefined)` gives undefined.
      response.writeHead(reply.value ? 200 : 503).end(JSON.stringify(reply.value));
    });
  });
  // Port 0 has the system choose a free one, so servers of parallel tests don't collide. The port
  // can be read only once listening has begun, hence the wait.
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  onTestFinished(() => void server.close());
  return { calls, address: `http://127.0.0.1:${(server.address() as AddressInfo).port}` };
}

/**
 * The clock stands at 1000 ms, so an event without its own time carries exactly `timeMs: 1000`.
 */
const basics = { token: 'project', version: '1.2.3', now: () => 1000 };

test('usage events go out together, cleaned, under the user they belong to', async () => {
  const { calls, address } = await startService({ value: {} });
  let steamId: string | undefined;
  // Closes over the variable, so the assignment below changes the person for later events only:
  // the first stays with `client-1`, the second gets `765`.
  const analytics = new Analytics({ ...basics, address, steamId: () => steamId, warn: () => {} });
  analytics.start('client-1');
  analytics.capture('MATCH_STARTED', { map: 'de_nuke', from: 'https://a.example/?key=1' });
  steamId = '765';
  analytics.capture('timeline_zoomed', { count: 2 }, { timeMs: 5 });
  // Stopping flushes what is waiting; otherwise the batch could sit for up to ten seconds.
  await analytics.stop();
  // Dropped, because `stop` has closed the intake. The second `stop` then has nothing to send, and
  // the expectation below finds a single request.
  analytics.capture('TOO_LATE');
  await analytics.stop();
  expect(calls.map(({ url, body }) => ({ url, body }))).toEqual([
    {
      url: '/events',
      body: {
        clientId: 'client-1',
        events: [
          {
            event: 'match_started',
            person: 'client-1',
            timeMs: 1000,
            properties: { map: 'de_nuke', from: 'https://a.example/', version: '1.2.3' },
          },
          { event: 'timeline_zoomed', person: '765', timeMs: 5, properties: { count: 2, version: '1.2.3' } },
        ],
      },
    },
  ]);
});

test('a service that was away gets what it missed; the failure is told once', async () => {
  const reply: { value: object | undefined } = { value: undefined };
  const { calls, address } = await startService(reply);
  const warn = vi.fn();
  const analytics = new Analytics({ ...basics, address, steamId: () => undefined, warn });
  // `atOnce` sends without waiting for the batch. The service answers 503, so the event has to be
  // kept for another try.
  analytics.capture('A', {}, { atOnce: true });
  await vi.waitFor(() => expect(warn).toHaveBeenCalledOnce());
  analytics.capture('B', {}, { atOnce: true });
  // Waits until the second attempt has arrived too, so that both have met the 503 before the
  // service comes back.
  await vi.waitFor(() => expect(calls).toHaveLength(2));
  reply.value = {};
  await analytics.stop();
  // The last request carries both events in their first order, so neither failure lost one.
  expect(calls.at(-1)!.body.events).toMatchObject([{ event: 'a' }, { event: 'b' }]);
  expect(warn).toHaveBeenCalledOnce();
});

test('the log is exported in the format of OpenTelemetry, from its first line', async () => {
  const { calls, address } = await startService({ value: {} });
  const remote = new RemoteLog({ ...basics, packaged: true, warn: () => {} });
  // Written before `start` has given an address: the line must be held until there is somewhere to
  // send it.
  remote.sink({ timeMs: 7, level: 'warn', text: 'early' });
  remote.start({ address: `${address}/v1/logs`, token: 'project', clientId: 'client-1' });
  await remote.stop();
  expect(calls).toHaveLength(1);
  expect(calls[0]).toMatchObject({ url: '/v1/logs', headers: { authorization: 'Bearer project' } });
  // Times are nanoseconds in a string: 7 ms × 1,000,000 is `7000000`. The second record isn't
  // written by this test; its time is the fixed clock's 1000 ms.
  expect(calls[0]!.body).toEqual({
    resourceLogs: [
      {
        resource: {
          attributes: [
            { key: 'service.name', value: { stringValue: 'tolvanex' } },
            { key: 'service.version', value: { stringValue: '1.2.3' } },
            { key: 'deployment.environment', value: { stringValue: 'production' } },
            { key: 'client.id', value: { stringValue: 'client-1' } },
          ],
        },
        scopeLogs: [
          {
            logRecords: [
              { timeUnixNano: '7000000', severityNumber: 13, severityText: 'WARN', body: { stringValue: 'early' } },
              expect.objectContaining({ timeUnixNano: '1000000000', severityText: 'INFO' }),
            ],
          },
        ],
      },
    ],
  });
});

/**
 * The results in the order in which `reads` asks for them.
 */
type Reads = [onByDefault: boolean, offByDefault: boolean, state: boolean | undefined, payload: unknown];

// A null `enabled` fits the schema and leaves the default standing. `'yes'` doesn't fit, so
// parsing throws and it ends like a failed request. A flag that is off hides its payload even when
// one was sent.
test.each<{ name: string; reply: object | undefined; expected: Reads }>([
  { name: 'on', reply: { enabled: true, payload: { n: 1 } }, expected: [true, true, true, { n: 1 }] },
  { name: 'off', reply: { enabled: false, payload: { n: 1 } }, expected: [false, false, false, null] },
  { name: 'unknown to the service', reply: { enabled: null }, expected: [true, false, undefined, null] },
  { name: 'answered with nonsense', reply: { enabled: 'yes' }, expected: [true, false, undefined, null] },
  { name: 'out of reach', reply: undefined, expected: [true, false, undefined, null] },
])('a flag that is $name', async ({ reply, expected }) => {
  const { address } = await startService({ value: reply });
  const flags = new RemoteFlags({ ...basics, address, steamId: () => '765', warn: () => {} });
  // All four start before an answer is stored, so each sends its own request.
  const reads = () =>
    Promise.all([flags.isOn('f', true), flags.isOn('f', false), flags.stateOf('f'), flags.payloadOf('f')]);
  expect(await reads()).toEqual(expected);
});

test('a flag is asked for once in a while, and stays on while the service is away', async () => {
  const reply: { value: object | undefined } = { value: { enabled: true } };
  const { calls, address } = await startService(reply);
  const warn = vi.fn();
  let nowMs = 0;
  const flags = new RemoteFlags({ ...basics, now: () => nowMs, address, steamId: () => undefined, warn });
  // The second read comes from memory, as no time has passed; that is why one call is expected
  // below.
  expect([await flags.isOn('f', false), await flags.isOn('f', false)]).toEqual([true, true]);
  expect(calls.map(({ body }) => body)).toEqual([{ flag: 'f', person: 'anonymous' }]);
  // An hour is past the ten minutes an answer is kept, so the next read asks again and meets the
  // 503. The remembered `true` then beats the default of false.
  nowMs = 3_600_000;
  reply.value = undefined;
  expect(await flags.isOn('f', false)).toBe(true);
  expect(warn).toHaveBeenCalledExactlyOnceWith('Failed to evaluate remote flag f:', expect.any(Error));
});

test('without an address nothing is sent and flags answer their defaults', async () => {
  // The spy still calls the real `fetch`; it is there to count calls.
  const fetched = vi.spyOn(globalThis, 'fetch');
  onTestFinished(() => fetched.mockRestore());
  const needs = { ...basics, address: '', packaged: false, steamId: () => undefined, warn: vi.fn() };
  const [analytics, flags, remote] = [new Analytics(needs), new RemoteFlags(needs), new RemoteLog(needs)];
  analytics.start('c');
  remote.start({ address: '', token: '', clientId: 'c' });
  // `atOnce` would send right away if an address were set.
  analytics.capture('A', {}, { atOnce: true });
  remote.sink({ timeMs: 1, level: 'error', text: 'x' });
  expect(await Promise.all([flags.isOn('f', true), flags.isOn('f', false)])).toEqual([true, false]);
  await Promise.all([analytics.stop(), remote.stop()]);
  expect([fetched.mock.calls, needs.warn.mock.calls]).toEqual([[], []]);
});
