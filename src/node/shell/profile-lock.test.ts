/*
 * Checks the lock with several starts inside one process, each on a profile below a shared
 * temporary folder that is removed at the end. The starts use real files and sockets, so every
 * lock taken is released again.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { lockProfile } from './profile-lock.ts';

const folder = mkdtempSync(join(tmpdir(), 'tolvanex-lock-'));
afterAll(() => rmSync(folder, { recursive: true }));

const start = (profile: string, ...args: string[]) => {
  const heard: string[][] = [];
  return lockProfile({ profile, args, onSecondStart: (theirs) => heard.push(theirs) }).then((lock) => ({
    lock,
    heard,
  }));
};

test('a second start hands over what it was asked and does not run; other profiles do', async () => {
  const profile = join(folder, 'one');
  const first = await start(profile);
  const second = await start(profile, 'tolvanex://team/join?code=x');
  expect(second.lock).toBeUndefined();
  // The holder calls `onSecondStart` in the same step as it answers, so the arguments are there
  // once the second start has resolved.
  expect(first.heard).toEqual([['tolvanex://team/join?code=x']]);
  const other = await start(join(folder, 'other'));
  expect(other.lock).toBeDefined();
  first.lock?.release();
  const third = await start(profile);
  expect(third.lock).toBeDefined();
  other.lock?.release();
  third.lock?.release();
});

// 4194305 lies above Linux's highest process id. This process's own id is alive, so in that case
// only the try at port 9 can show that the holder is gone.
test.each([
  { name: 'dead', content: { pid: 2 ** 22 + 1, port: 9, token: 'x' } },
  { name: 'another program by now', content: { pid: process.pid, port: 9, token: 'x' } },
  { name: 'unreadable', content: undefined },
])('a killed app whose lock is $name does not keep the next one out', async ({ name, content }) => {
  const profile = join(folder, name);
  // Makes the profile folder, which releasing leaves in place for the file written next.
  (await start(profile)).lock?.release();
  writeFileSync(join(profile, 'running.json'), content ? JSON.stringify(content) : '{"pid":');
  // Of several starts at once exactly one runs.
  const starts = await Promise.all([start(profile), start(profile), start(profile)]);
  const running = starts.filter(({ lock }) => lock);
  expect(running).toHaveLength(1);
  running[0]?.lock?.release();
});
