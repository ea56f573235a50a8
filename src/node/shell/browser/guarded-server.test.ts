import {
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { once } from 'node:events';
import { type IncomingMessage, request } from 'node:http';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { text } from 'node:stream/consumers';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { WebSocket } from 'ws';
import { serveWindowFiles } from '../../window/window-files.ts';
import { GuardedServer } from './guarded-server.ts';
import { KeptFiles, safeFileName } from './kept-files.ts';

const folder = mkdtempSync(join(tmpdir(), 'tolvanex-guard-'));
const files = new KeptFiles(folder);
const failures: string[] = [];
const routes: ConstructorParameters<typeof GuardedServer>[0] = {
  page: serveWindowFiles(join(folder, 'window')),
  media: {
    'file-stream': async ({ url, headers }) => new Response(`${url} ${headers.get('range')}`, { status: 206 }),
    broken: () => Promise.reject(new Error('No such disk')),
  },
  keepFile: (...file) => files.keep(...file),
  onSocket: (socket) => socket.close(),
  onFailure: (what) => failures.push(what),
};
const server = new GuardedServer(routes);
let origin = '';
let cookie = '';

type Answer = { status: number | undefined; body: string; headers: Record<string, unknown> };

/**
 * `method` and `body` are taken out and the other keys become headers, so `cookie: ''` replaces
 * the default cookie. The address goes in as `path`, which is sent as written, even where `new
 * URL` would refuse it.
 */
async function send(path: string, { method = 'GET', body = '', ...headers }: Record<string, string> = {}) {
  const sent = request(`${origin}/`, { method, headers: { cookie, ...headers }, path }).end(body);
  const [response] = (await once(sent, 'response')) as [IncomingMessage];
  const answer: Answer = { status: response.statusCode, headers: response.headers, body: await text(response) };
  return answer;
}

beforeAll(async () => {
  mkdirSync(join(folder, 'window'));
  writeFileSync(join(folder, 'window/index.html'), 'the page');
  // Lies beside the served folder, and its name begins with that folder's name, so a bare prefix
  // check on paths would let it through.
  writeFileSync(join(folder, 'window-secret'), 'not for the page');
  await server.listen();
  const address = server.address({ once: true });
  // Set before the first `send`, which builds its request from it. The slice then leaves
  // `/?ticket=once-…`.
  origin = new URL(address).origin;
  const opened = await send(address.slice(origin.length));
  expect(opened).toMatchObject({ status: 302, headers: { location: '/' } });
  cookie = String(opened.headers['set-cookie']).split(';')[0] ?? '';
  // Another user of this machine reads the address later: it opens nothing any more.
  expect(await send(address.slice(origin.length), { cookie: '' })).toMatchObject({ status: 403 });
});
afterAll(() => {
  server.close();
  rmSync(folder, { recursive: true });
});

type Case = { name: string; path: string; headers?: Record<string, string>; expected: Partial<Answer> };

// Just the fields in `expected` are compared. The address that is none fails to parse and gets 400
// before the cookie is looked at; `constructor` must not be found as an inherited property of
// `media`.
test.each<Case>([
  { name: 'our page', path: '/', expected: { status: 200, body: 'the page' } },
  { name: 'no cookie', path: '/', headers: { cookie: '' }, expected: { status: 403, body: '' } },
  { name: 'another name for this machine', path: '/', headers: { host: 'evil.example' }, expected: { status: 403 } },
  { name: 'another page', path: '/', headers: { origin: 'http://evil.example' }, expected: { status: 403 } },
  { name: 'a page on another port', path: '/', headers: { 'sec-fetch-site': 'same-site' }, expected: { status: 403 } },
  { name: 'a way out of the folder', path: '/..%2fwindow-secret', expected: { status: 404 } },
  { name: 'a broken escape', path: '/%E0%A4%A', expected: { status: 404 } },
  { name: 'an address that is none', path: 'http://[/', expected: { status: 400 } },
  {
    name: 'part of a recording',
    path: '/media/file-stream/file///v/1%20%23.mkv',
    headers: { range: 'bytes=5-' },
    expected: { status: 206, body: 'file-stream://file///v/1%20%23.mkv bytes=5-' },
  },
  { name: 'an unknown scheme', path: '/media/constructor/x', expected: { status: 404 } },
  { name: 'a file from nowhere', path: '/files/a.dem', headers: { method: 'POST' }, expected: { status: 404 } },
  { name: 'a failing handler', path: '/media/broken/x', expected: { status: 500, body: 'No such disk' } },
])('$name', async ({ path, headers, expected }) => {
  expect(await send(path, headers)).toMatchObject(expected);
});

// The headers are functions because this table is built before `beforeAll` has filled `origin` and
// `cookie`.
test.each([
  { name: 'our page', headers: () => ({ origin, cookie }), opens: true },
  { name: 'another page', headers: () => ({ origin: 'http://evil.example', cookie }), opens: false },
  { name: 'a program without our cookie', headers: () => ({ origin }), opens: false },
])('procedure calls from $name: $opens', async ({ headers, opens }) => {
  const socket = new WebSocket(origin.replace('http', 'ws'), { headers: headers() });
  const opened = await new Promise((resolve) => {
    socket.on('open', () => resolve(true)).on('error', () => resolve(false));
  });
  expect(opened).toBe(opens);
  socket.terminate();
});

test('a port that another program has taken keeps no window closed', async () => {
  const second = new GuardedServer(routes);
  await second.listen(Number(new URL(origin).port));
  expect(new URL(second.address({ once: true })).origin).not.toBe(origin);
  second.close();
});

test('a dropped file gets a path, keeps its name, and goes a day later', async () => {
  // Encoded, the slash stays inside one path segment and is decoded by the server later: `/` and
  // `?` each turn into `_`, which gives `.._Größe 1_.dem`.
  const { status, body: path } = await send(`/files/${encodeURIComponent('../Größe 1?.dem')}`, {
    method: 'POST',
    origin,
    'last-modified': 'Mon, 05 Jan 2026 18:30:00 GMT',
    body: 'demo',
  });
  expect(status).toBe(200);
  expect(statSync(path).mtimeMs).toBe(Date.UTC(2026, 0, 5, 18, 30));
  expect(path).toMatch(/[/\\]dropped-files[/\\][\w-]+[/\\].._Größe 1_.dem$/);
  expect(readFileSync(path, 'utf8')).toBe('demo');
  await files.removeOld();
  expect(readdirSync(join(folder, 'dropped-files'))).toHaveLength(1);
  const twoDaysAgo = Date.now() / 1000 - 2 * 24 * 3600;
  // The age of the folder counts, not that of the file in it, so the folder is dated back past the
  // 24 hours.
  utimesSync(dirname(path), twoDaysAgo, twoDaysAgo);
  // Of several files that are dropped together, each looks for old ones: one may be gone already.
  const gone = join(folder, 'dropped-files', 'gone');
  // A link to nowhere is listed by `readdir` but fails in `stat`, just like an entry removed in
  // between.
  symlinkSync('nowhere', gone);
  await files.removeOld();
  rmSync(gone);
  expect(readdirSync(join(folder, 'dropped-files'))).toEqual([]);
});

test('a broken-off file leaves nothing behind', async () => {
  // Ten bytes are announced and four sent, so the upload stays open until `destroy` breaks it off.
  const sent = request(`${origin}/files/half.dem`, {
    method: 'POST',
    headers: { cookie, origin, 'content-length': 10 },
  });
  sent.on('error', () => {}).write('half');
  const kept = () => readdirSync(join(folder, 'dropped-files'));
  // Without this wait the last check could pass before the server had created anything.
  await expect.poll(kept).toHaveLength(1);
  sent.destroy();
  await expect.poll(kept).toEqual([]);
  // The one entry comes from the failing handler above; the broken-off upload adds none. Run
  // alone, this test would find an empty list.
  expect(failures).toEqual(['GET /media/broken/x']);
});

// The length limit cuts the stem only: 300 letters become 120, and `.dem.gz` stays whole.
test.each([
  ['match.dem', 'match.dem'],
  ['..', '_'],
  ['', '_'],
  ['NUL.dem', '_NUL.dem'],
  ['a/b\\c:d.zip', 'a_b_c_d.zip'],
  ['end. .', 'end'],
  [`${'x'.repeat(300)}.dem`, `${'x'.repeat(120)}.dem`],
  [`${'x'.repeat(300)}.dem.gz`, `${'x'.repeat(120)}.dem.gz`],
])('file name %s', (name, expected) => expect(safeFileName(name)).toBe(expected));
