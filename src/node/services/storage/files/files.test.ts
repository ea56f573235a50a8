/*
 * Tries the file helpers on a real disk, in a temporary folder that each test gets anew. The path
 * match.json in it names no file until a test writes one. Many tests end by listing the folder, so
 * a temporary copy left behind fails them as surely as wrong content. Busy or refusing disks are
 * imitated by functions that reject with an error code, and the pauses between tries are measured
 * in real time.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtemp, readdir, readFile, rm, stat, utimes, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join, relative } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { retryWhileBusy } from './busy-file.ts';
import { companionsOf } from './companions.ts';
import { deleteWithRetry } from './delete-file.ts';
import { makeFolder } from './make-folder.ts';
import { rewriteFileInPlace } from './rewrite-file.ts';
import { updateJsonLocked } from './update-json.ts';
import { setDamagedFileAside, writeFileSafely } from './write-file.ts';

let folder: string;
let path: string;
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'tolvanex-files-'));
  path = join(folder, 'match.json');
});
afterEach(() => rm(folder, { recursive: true }));

type Counter = { count: number };

test('updates through any spelling of a path take turns', async () => {
  // Absolute, relative and with a detour through a folder x that doesn't exist: the lock's key is
  // worked out from the text alone, so all three must meet in one queue.
  const spellings = [path, relative(process.cwd(), path), join(folder, 'x', '..', 'match.json')];
  const seen: number[] = [];
  await Promise.all(
    Array.from({ length: 50 }, (_, i) =>
      updateJsonLocked<Counter>(spellings[i % 3]!, async (current) => {
        seen.push(i);
        // Every seventh update dawdles, which would let later ones overtake it if they didn't take
        // turns. Two would then read the same count, and the sum would end below 50.
        if (i % 7 === 0) await wait(1);
        return { count: (current?.count ?? 0) + 1 };
      }),
    ),
  );
  expect(JSON.parse(await readFile(path, 'utf8'))).toEqual({ count: 50 });
  expect(seen).toEqual(Array.from({ length: 50 }, (_, i) => i));
  expect(await readdir(folder)).toEqual(['match.json']);
});

test('what was reported as written outlives a killed process', async () => {
  // The child reports a count only after its update has resolved. The filler makes each write long
  // enough for the kill to have a chance of landing within one. JSON.stringify quotes the address
  // and the path, backslashes included, for use as source text.
  const writer = `
    import { updateJsonLocked } from ${JSON.stringify(import.meta.resolve('./update-json.ts'))};
    const filler = 'x'.repeat(200_000);
    for (let count = 1; ; count++) {
      await updateJsonLocked(${JSON.stringify(path)}, () => ({ count, filler }));
      process.stdout.write(count + '\\n');
    }`;
  // Each round starts counting at 1 over the file of the round before, and the kill comes at
  // another moment: 20, 27 and 34 ms after the first report.
  for (let round = 0; round < 3; round++) {
    const child = spawn(process.execPath, ['--input-type=module', '-e', writer]);
    let reported = '';
    child.stdout.on('data', (chunk) => {
      reported += String(chunk);
    });
    // By the first report this round has replaced the file at least once, so the count read below
    // can't be a higher one left by an earlier round.
    await once(child.stdout, 'data');
    await wait(20 + round * 7);
    child.kill('SIGKILL');
    // Unlike exit, close comes after the output has ended, so reported is complete.
    await once(child, 'close');
    const { count } = JSON.parse(await readFile(path, 'utf8')) as Counter;
    // The file may be ahead of the reports but not behind: with 7 as the last report, 7 or 8 is
    // fine and 6 is a lost write.
    expect(count).toBeGreaterThanOrEqual(Number(reported.trim().split('\n').at(-1)));
  }
});

test('an update that changes nothing creates nothing', async () => {
  expect(await updateJsonLocked(path, () => null)).toBe(false);
  expect(await readdir(folder)).toEqual([]);
});

test('a damaged file rejects, stays as it is and holds nobody up', async () => {
  await writeFile(path, '{"count": 4');
  await expect(updateJsonLocked(path, () => ({ count: 1 }))).rejects.toThrow(SyntaxError);
  expect(await readFile(path, 'utf8')).toBe('{"count": 4');

  const asidePath = await setDamagedFileAside(path);
  // The update that failed before must not block the queue for this path. With the damaged file
  // out of the way, the callback gets null.
  expect(await updateJsonLocked(path, (current) => ({ wasThere: current !== null }))).toBe(true);
  expect(await readFile(path, 'utf8')).toBe('{\n  "wasThere": false\n}');
  expect(await readFile(asidePath, 'utf8')).toBe('{"count": 4');
});

test('a write that fails leaves the old file and no copy', async () => {
  await writeFileSafely(path, 'old');
  // The parent of this path is a file, so no copy can be created there. The next line fails
  // earlier, in the callback, before there is anything to write.
  await expect(writeFileSafely(join(path, 'below a file'), 'new')).rejects.toThrow();
  await expect(updateJsonLocked(path, () => Promise.reject(new Error('no')))).rejects.toThrow();
  expect(await readFile(path, 'utf8')).toBe('old');
  expect(await readdir(folder)).toEqual(['match.json']);
});

test('a busy file is tried 8 times, 250 ms apart; other failures at once', async () => {
  const pauses: number[] = [];
  let last = performance.now();
  const failing = (code: string) =>
    vi.fn(() => {
      pauses.push(performance.now() - last);
      last = performance.now();
      return Promise.reject(Object.assign(new Error(code), { code }));
    });
  const busy = failing('EBUSY');
  await expect(retryWhileBusy(busy)).rejects.toThrow('EBUSY');
  expect(busy).toHaveBeenCalledTimes(8);
  // The first entry is the time before the first try, not a pause. Timers may fire a little early,
  // hence 240 rather than 250.
  expect(Math.min(...pauses.slice(1))).toBeGreaterThan(240);

  const missing = failing('ENOENT');
  await expect(retryWhileBusy(missing)).rejects.toThrow('ENOENT');
  expect(missing).toHaveBeenCalledTimes(1);
});

test('a folder that is there counts as made, also where Windows refuses to make it, as with a drive', async () => {
  // Fails as mkdir does for a drive's root on Windows. The error only counts when the folder turns
  // out not to be there, as on the last line of the test.
  const refuse = () => Promise.reject(Object.assign(new Error('EPERM: mkdir D:\\'), { code: 'EPERM' }));
  await makeFolder(folder, refuse);
  await expect(makeFolder(join(folder, 'missing'), refuse)).rejects.toThrow('EPERM');
});

test('a rewritten file keeps its times; callers with the same suffix share one run', async () => {
  await writeFile(path, 'long old content');
  // Left by a killed app; no process can have this id.
  await writeFile(`${path}.99999999-3.audio`, 'half');
  // Quarter seconds show that the times survive more finely than whole seconds.
  await utimes(path, 1_000_000.25, 2_000_000.25);
  const write = vi.fn(async (temporaryPath: string) => {
    expect(temporaryPath.startsWith(`${path}.${process.pid}-`)).toBe(true);
    // Keeps the first run under way while the two other calls arrive.
    await wait(10);
    await writeFile(temporaryPath, 'new');
  });
  const first = rewriteFileInPlace(path, '.audio', write);
  // Another spelling with the same suffix joins the running job, while another suffix asks for
  // different content and is refused.
  const joined = rewriteFileInPlace(relative(process.cwd(), path), '.audio', write);
  await expect(rewriteFileInPlace(path, '.small', write)).rejects.toThrow('match.json is already being rewritten');

  expect((await joined).size).toBe(3);
  expect(await joined).toBe(await first);
  expect(write).toHaveBeenCalledTimes(1);
  const { atimeMs, mtimeMs } = await stat(path);
  expect([atimeMs, mtimeMs]).toEqual([1_000_000_250, 2_000_000_250]);
  // The copy left by the dead process is gone as well.
  expect(await readdir(folder)).toEqual(['match.json']);
});

test.each([
  { name: 'an empty copy', write: (to: string) => writeFile(to, ''), error: 'the rewritten copy is empty' },
  {
    name: 'a failed run',
    // Fails only after writing, so there is a half copy to clean up.
    write: (to: string) => writeFile(to, 'half').then(() => Promise.reject(new Error('disk full'))),
    error: 'disk full',
  },
])('$name leaves the original', async ({ write, error }) => {
  await writeFile(path, 'original');
  await expect(rewriteFileInPlace(path, '.audio', write)).rejects.toThrow(error);
  expect(await readFile(path, 'utf8')).toBe('original');
  expect(await readdir(folder)).toEqual(['match.json']);
});

// Each code is the failure of one call, and after the last the file is really deleted; pauses are
// the least waits in between. Taking off the write protection costs no wait and no try, so a
// second EPERM gets the first pause of 100 ms. Five tries have four pauses between them.
test.each([
  { name: 'waits for a busy file', codes: ['EBUSY', 'EBUSY', 'EBUSY'], pauses: [100, 200, 400] },
  { name: 'takes off the write protection first', codes: ['EPERM', 'EPERM'], pauses: [0, 100] },
  { name: 'gives up after 5 tries', codes: Array(9).fill('EBUSY'), pauses: [100, 200, 400, 800], error: 'EBUSY' },
  { name: 'does not wait for anything else', codes: ['EIO'], pauses: [], error: 'EIO' },
])('deleting $name', async ({ codes, pauses, error }) => {
  await writeFile(path, '', { mode: 0o444 });
  const times: number[] = [];
  const remove = async (file: string) => {
    // The number of calls so far picks the code, so it has to be read before the push.
    const code = codes[times.length];
    times.push(performance.now());
    if (code) throw Object.assign(new Error(code), { code });
    await rm(file);
  };
  const deleted = deleteWithRetry(path, () => {}, remove);
  if (error) await expect(deleted).rejects.toThrow(error);
  else await deleted;
  const waited = times.slice(1).map((time, i) => time - times[i]!);
  expect(waited).toHaveLength(pauses.length);
  for (const [i, pause] of pauses.entries()) expect(waited[i]).toBeGreaterThan(pause - 5);
  // The file remains only where deleting was given up.
  expect(await readdir(folder)).toHaveLength(error ? 1 : 0);
});

test('a video leaves the files of a longer name alone', () => {
  const files = ['a.mkv', 'a.json', 'a.notes', 'a.demo.json.gz', 'a.b.mkv', 'a.b.json', 'ab.mkv', 'ab.json'];
  // a.demo.json.gz stays with a.mkv because no a.demo.mkv claims it, while a.b.json goes to
  // a.b.mkv, whose name fits more of it. ab.json doesn't begin with "a." at all.
  expect(companionsOf('a.mkv', files)).toEqual(['a.json', 'a.notes', 'a.demo.json.gz']);
  expect(companionsOf('a.b.mkv', files)).toEqual(['a.b.json']);
});
