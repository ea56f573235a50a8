/*
 * Checks how posts of the game are received and how their absence is noticed. The first two tests
 * run a real GameListener on the loopback address, talk to it over HTTP and then read what it
 * handed to the recording callbacks of createListener. The other two open no sockets: they drive
 * GameLink, and SilenceWatch on top of it, with a clock that is a plain variable moved by hand, so
 * a minute of silence takes no time.
 */
import { once } from 'node:events';
import { createServer, request } from 'node:http';
import type { AddressInfo } from 'node:net';
import { expect, onTestFinished, test } from 'vitest';
import { createAppEvents } from '../../../app-events.ts';
import { GameStateStore } from '../../game/game-state-store.ts';
import { bindTries, mostPostBytes } from '../tuning.ts';
import { GameLink } from './game-link.ts';
import { GameListener } from './game-listener.ts';
import { SilenceWatch } from './silence-watch.ts';

function createListener() {
  const posts: unknown[] = [];
  const entries: [string, string, object?][] = [];
  const lines: string[] = [];
  const note = (line: string) => void lines.push(line);
  const listener = new GameListener({
    pauseMs: 10,
    onPost: (body) => {
      posts.push(body);
      // The body is noted before the throw, so 'fault' shows up in posts even though its handling
      // fails.
      if (body === 'fault') throw new Error('broken');
    },
    diagnostics: (...entry) => void entries.push(entry),
    capture() {},
    log: { debug: note, info: note, warn: note, error: note },
  });
  // This registers with the running test, so createListener has to be called inside one.
  onTestFinished(() => listener.stop());
  return { listener, posts, entries, lines };
}

type Sent = { method?: string; path?: string; headers?: Record<string, string>; body?: string };

/** Answers the status; 0 when the connection broke off. */
async function send(port: number, { method = 'POST', path = '/', headers = {}, body = '' }: Sent) {
  // With agent: false each request gets a connection of its own, so one that was broken off can't
  // affect the next.
  const sent = request({ host: '127.0.0.1', port, method, path, headers, agent: false });
  const status = new Promise<number>((resolve) => {
    // resume() drains an answer whose body nobody reads. An error that follows the answer changes
    // nothing, as the promise is settled by then.
    sent.on('response', (response) => resolve(response.resume().statusCode ?? 0)).on('error', () => resolve(0));
  });
  sent.end(body);
  return status;
}

test('posts of the game are taken, and no others', async () => {
  const { listener, posts, lines } = createListener();
  const port = (await listener.start(0)) ?? 0;
  const body = JSON.stringify({ map: { name: 'de_nuke' } });
  const cases: [Sent, number][] = [
    [{ body }, 200],
    [{ body: '{"map":' }, 200],
    [{ body: '"fault"' }, 200],
    [{ body, headers: { origin: 'https://example.com' } }, 403],
    [{ body, headers: { host: 'rebound.example.com' } }, 403],
    [{ body, headers: { host: `localhost:${port}` } }, 200],
    [{ method: 'GET' }, 405],
    [{ path: '/other', body }, 404],
  ];
  for (const [sent, status] of cases) expect(await send(port, sent), JSON.stringify(sent)).toBe(status);
  // One byte over the limit. The connection may break before the 413 is read, and send() then
  // answers 0, so both count as refused.
  expect([0, 413]).toContain(await send(port, { body: 'x'.repeat(mostPostBytes + 1) }));
  // Of the eight cases three get to onPost: the first, 'fault' and the one sent to localhost.
  // Broken JSON is answered with 200 but isn't handed on.
  expect(posts).toEqual([JSON.parse(body), 'fault', JSON.parse(body)]);
  expect(lines.slice(1)).toEqual(['Failed to parse GSI request body:', "A post of the game couldn't be handled:"]);
});

test('a port that another program holds is tried again, then another is taken', async () => {
  const holder = createServer().listen(0, '127.0.0.1');
  onTestFinished(() => void holder.close());
  // The port is known only once the server listens; address() answers null before that.
  await once(holder, 'listening');
  const held = (holder.address() as AddressInfo).port;
  const { listener, posts, entries } = createListener();
  const port = (await listener.start(held)) ?? 0;
  expect(port).not.toBe(held);
  expect(await send(port, { body: '1' })).toBe(200);
  expect(posts).toEqual([1]);
  expect(entries.map(([, level]) => level)).toEqual([...Array.from({ length: bindTries }, () => 'warn'), 'ok']);
  // The last warning tells of the move and names both ports; the 'ok' after it names the old port
  // again as moved_from.
  expect(entries.at(-2)?.[2]).toMatchObject({ port: held, reason: 'address_in_use', attempts: 5, moved_to: port });
  expect(entries.at(-1)?.[2]).toMatchObject({ port, moved_from: held });
});

/** What happens, and the status of the link afterwards. */
type Step = [happens: (link: GameLink) => void, seconds: number, status: string, connection: string];

const ready = (link: GameLink) => {
  link.port = 5;
  link.cs2Found = true;
  link.setConfig(null);
};

test.each<{ name: string; steps: Step[] }>([
  {
    name: 'waits for the game, hears it and loses it',
    steps: [
      [() => {}, 0, 'disconnected', 'unavailable'],
      [ready, 0, 'waiting', 'unavailable'],
      [(link) => link.gameRuns(true), 30, 'waiting', 'connecting'],
      [(link) => link.sawPost('de_nuke'), 10, 'connected', 'live'],
      [() => {}, 60, 'disconnected', 'restart-cs2'],
      [(link) => link.gameClosed(), 0, 'waiting', 'unavailable'],
    ],
  },
  {
    name: 'asks for a restart of a game that was open before its config',
    steps: [
      [ready, 0, 'waiting', 'unavailable'],
      [(link) => link.setConfig(null, true), 0, 'waiting', 'unavailable'],
      [(link) => link.gameRuns(false), 1, 'disconnected', 'restart-cs2'],
      [(link) => link.gameClosed(), 1, 'waiting', 'unavailable'],
      [(link) => link.gameRuns(true), 1, 'waiting', 'connecting'],
    ],
  },
])('the app $name', ({ steps }) => {
  let uptimeMs = 0;
  const link = new GameLink({ uptimeMs: () => uptimeMs });
  // The act comes first, then its seconds pass, then the status is read. In the first case the
  // post arrives at 30 s: at 40 s the link is live, at 100 s, after 70 s of silence, it asks for a
  // restart.
  for (const [i, [happens, seconds, status, connection]] of steps.entries()) {
    happens(link);
    uptimeMs += seconds * 1000;
    expect(link.status(), `step ${i}`).toMatchObject({ status, connection });
  }
});

test('silence of a running game is noted each time, all else once', () => {
  let uptimeMs = 0;
  const link = new GameLink({ uptimeMs: () => uptimeMs });
  const gameState = new GameStateStore({ appEvents: createAppEvents() });
  const told: unknown[] = [];
  const watch = new SilenceWatch({ link, gameState, diagnostics: (_area, ...entry) => void told.push(entry) });
  const look = (afterSeconds: number) => {
    uptimeMs += afterSeconds * 1000;
    watch.look();
  };
  look(0);
  // The watch asks the store whether the game runs and the link whether it is silent, so both have
  // to be told.
  gameState.setState({ cs2Running: true });
  link.gameRuns(true);
  look(61);
  link.sawPost('de_nuke');
  look(1);
  look(1);
  look(70);
  look(30);
  const note = 'CS2 is running but no GSI payload has arrived';
  const stopped = { note, payloads_total: 1, likely_cause: 'CS2 stopped sending, or the listener died' };
  // The post comes at 61 s and the last two looks at 133 s and 163 s, hence 72 and 102. The first
  // look finds the idle state the watch starts with, and the one at 63 s finds no change, so
  // neither leaves an entry.
  expect(told).toEqual([
    ['warn', expect.objectContaining({ silent_for_s: 'never_received', payloads_total: 0 })],
    ['ok', { state: 'receiving', payloads_total: 1 }],
    ['warn', { ...stopped, silent_for_s: 72 }],
    ['warn', { ...stopped, silent_for_s: 102 }],
  ]);
});
