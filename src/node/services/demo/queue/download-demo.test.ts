/*
 * Runs downloadDemo against a real HTTP server on the loopback address, with a new temporary
 * folder and port for each test. A test puts its handler in `answer` and then calls `download`,
 * which fills in the address, the target and defaults for the signal and the progress callback.
 * What counts is the path that comes back, the files left on disk, and the kind and message of a
 * failure.
 */
import { once } from 'node:events';
import { mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { createServer, type RequestListener, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { downloadDemo } from './download-demo.ts';

let folder: string;
let server: Server;
let answer: RequestListener;
let address: string;
/**
 * Setup doesn't make the `demos` folder, so the download has to.
 */
const target = () => join(folder, 'demos', 'valve_1.dem');
const download = (path = '/1.dem', { signal = new AbortController().signal, onProgress = () => {} } = {}) =>
  downloadDemo(address + path, target(), onProgress, signal);

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'tolvanex-download-'));
  // The arrow looks up `answer` at each request, so a test can set or swap it after the server is
  // up. Port 0 takes any free port, known only once it listens.
  server = createServer((...call) => answer(...call)).listen(0, '127.0.0.1');
  await once(server, 'listening');
  address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
});
afterEach(async () => {
  server.closeAllConnections();
  server.close();
  await rm(folder, { recursive: true });
});

test('a demo arrives whole, tells how far it is, and is never fetched twice', async () => {
  answer = vi.fn((_, response) => response.writeHead(200, { 'content-length': 8 }).end('BZh demo'));
  const onProgress = vi.fn();
  expect(await download('/1.dem.bz2?key=x', { onProgress })).toBe(`${target()}.bz2`);
  expect(await readFile(`${target()}.bz2`, 'utf8')).toBe('BZh demo');
  expect(onProgress).toHaveBeenLastCalledWith(1);
  expect(await download('/1.dem.bz2')).toBe(`${target()}.bz2`);
  expect(answer).toHaveBeenCalledTimes(1);
  // Unpacked meanwhile.
  await writeFile(target(), 'plain');
  expect(await download('/1.dem.bz2')).toBe(target());
});

// The kind decides what DemoPipeline does next: a permanent failure takes the job off the queue, a
// retryable one keeps it there behind a gate.
test.each([
  { status: 404, kind: 'permanent', message: 'Demo is no longer available (HTTP 404)' },
  { status: 410, kind: 'permanent', message: 'Demo is no longer available (HTTP 410)' },
  { status: 403, kind: 'retryable', message: 'Download link expired (HTTP 403)' },
  { status: 500, kind: 'retryable', message: 'Demo download failed (HTTP 500)' },
])('an answer of $status is $kind', async ({ status, kind, message }) => {
  answer = (_, response) => response.writeHead(status).end('sorry');
  await expect(download()).rejects.toMatchObject({ kind, message });
});

test('a page in place of the demo is not kept', async () => {
  // The status is 200 by default, so only the body shows that this is no demo.
  answer = (_, response) => response.end('<html>Please pay for the Wi-Fi</html>');
  await expect(download()).rejects.toMatchObject({ kind: 'retryable', message: /no demo/ });
  answer = (_, response) => response.end('PBDEMS2\0 and so on');
  expect(await download()).toBe(target());
});

test('a cut-off download leaves nothing behind', async () => {
  answer = (_, response) => {
    // Only 3 of the promised 1000 bytes arrive before the connection is destroyed.
    response.writeHead(200, { 'content-length': 1000 }).write('the');
    setTimeout(() => response.destroy(), 50);
  };
  await expect(download()).rejects.toMatchObject({ kind: 'retryable', message: /^Demo download cut off/ });
  expect(await readdir(join(folder, 'demos'))).toEqual([]);
});

test('a cancelled one ends with the reason', async () => {
  const cancel = new AbortController();
  answer = (_, response) => {
    response.writeHead(200, { 'content-length': 1000 }).write('the');
    setTimeout(() => cancel.abort(new Error('Replay job cancelled')), 50);
  };
  // The abort's own reason comes through, not a retryable download error.
  await expect(download('/1.dem', { signal: cancel.signal })).rejects.toThrow('Replay job cancelled');
  expect(await readdir(join(folder, 'demos'))).toEqual([]);
});

test('no line at all', async () => {
  // With the port closed before the request, the connection itself fails.
  server.close();
  await once(server, 'close');
  await expect(download()).rejects.toMatchObject({ kind: 'retryable', message: /^Couldn't connect/ });
});
