/*
 * Asks the media server for real files in a temporary folder, with requests made the way the
 * window addresses its media. The tests cover byte ranges, whole and empty files, and paths that
 * must not be served. The last one watches memory while a large file is only partly read. All
 * share one folder, set up once and removed at the end.
 */
import { mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { mediaAddressOf } from '../../../../shared/media-paths.ts';
import { serveMediaFiles } from './media-file-server.ts';

const folder = mkdtempSync(join(tmpdir(), 'tolvanex-media-'));
/**
 * Spaces, "%" and "#" have a meaning in addresses, so they must survive the way there and back.
 */
const library = join(folder, 'My 100% matches #1');
const video = join(library, 'match.mkv');
/**
 * The pattern repeats every 251 bytes, out of step with the usual block sizes, so a part from the
 * wrong place would show.
 */
const bytes = Buffer.from(Array.from({ length: 1000 }, (_, i) => i % 251));
/**
 * The first folder doesn't exist, and must not keep the second from being served.
 */
const serve = serveMediaFiles(() => [join(folder, 'drive that is gone'), library]);
const ask = (path: string, range?: string, method = 'GET') =>
  serve(new Request(mediaAddressOf(path), { method, headers: range ? { range } : {} }));

beforeAll(() => {
  mkdirSync(join(library, 'sub'), { recursive: true });
  writeFileSync(video, bytes);
  writeFileSync(join(library, 'empty.mkv'), '');
  writeFileSync(join(folder, 'secret.mkv'), 'secret');
  // Begins with the library's whole name, so comparing paths as plain text would let it through.
  mkdirSync(join(folder, 'My 100% matches #1 too'));
  writeFileSync(join(folder, 'My 100% matches #1 too/other.mkv'), 'other');
  symlinkSync(join(folder, 'secret.mkv'), join(library, 'link.mkv'));
});
afterAll(() => rmSync(folder, { recursive: true }));

// Both ends are included. The last 200 of 1000 bytes are 800 to 999; asking for the last 2000
// gives the whole file, and an end of 2000 is cut to 999.
test.each([
  { range: 'bytes=0-', part: [0, 999] },
  { range: ' Bytes=-200', part: [800, 999] },
  { range: 'bytes=-2000', part: [0, 999] },
  { range: 'bytes=500-2000', part: [500, 999] },
  { range: 'bytes=999-999', part: [999, 999] },
  ...['bytes=-0', 'bytes=1000-', 'bytes=5-3', 'bytes=0-10,20-30', 'bytes=-', 'items=0-5', 'bytes=a-b'].map((range) => ({
    range,
    part: null,
  })),
])('$range of 1000 bytes', async ({ range, part }) => {
  const response = await ask(video, range);
  if (!part) {
    // The refusal still names the size, so a player can ask again within it.
    expect([response.status, response.headers.get('content-range')]).toEqual([416, 'bytes */1000']);
    return;
  }
  const [start = 0, end = 0] = part;
  expect(response.status).toBe(206);
  // Compares all headers, so one too many fails as well.
  expect(Object.fromEntries(response.headers)).toEqual({
    'accept-ranges': 'bytes',
    'cache-control': 'no-store',
    'content-length': String(end - start + 1),
    'content-range': `bytes ${start}-${end}/1000`,
    'content-type': 'audio/x-matroska',
  });
  expect(Buffer.from(await response.arrayBuffer())).toEqual(bytes.subarray(start, end + 1));
});

test('whole files, their heads, and empty ones', async () => {
  const whole = await ask(video);
  expect([whole.status, (await whole.arrayBuffer()).byteLength]).toEqual([200, 1000]);
  // A HEAD request gets the status and length of the part, but no body.
  const head = await ask(video, 'bytes=0-9', 'HEAD');
  expect([head.status, head.headers.get('content-length'), head.body]).toEqual([206, '10', null]);
  // An empty file has no last byte to stream up to, so it is answered without a body.
  expect((await ask(join(library, 'empty.mkv'))).status).toBe(200);
  expect((await ask(join(library, 'empty.mkv'), 'bytes=-5')).status).toBe(416);
  expect((await ask(video, undefined, 'POST')).status).toBe(405);
});

// Each case gets the same answer, so a refused path looks just like a missing one.
test.each([
  ['beside the folder', join(folder, 'secret.mkv')],
  ['in a folder whose name only begins alike', join(folder, 'My 100% matches #1 too/other.mkv')],
  ['on the way out', `${library}/../secret.mkv`],
  ['behind a link that leads out', join(library, 'link.mkv')],
  ['no file', join(library, 'sub')],
  ['missing', join(library, 'gone.mkv')],
])('not served: %s', async (_why, path) => {
  const response = await ask(path);
  expect([response.status, await response.text()]).toEqual([404, 'Not found']);
});

test('a paused player does not pull the file into memory', async () => {
  const large = join(library, 'large.mkv');
  writeFileSync(large, Buffer.alloc(64 << 20));
  // Node counts the memory of its buffers here, outside the JavaScript heap.
  const before = process.memoryUsage().arrayBuffers;
  const { body } = await ask(large);
  const reader = body?.getReader();
  await reader?.read();
  // Time for the stream to read on, if nothing held it back.
  await wait(300);
  // 8 MiB leaves room for some chunks read ahead, but not for the file's 64 MiB.
  expect(process.memoryUsage().arrayBuffers - before).toBeLessThan(8 << 20);
  await reader?.cancel();
});
