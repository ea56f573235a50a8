/*
 * Checks the path of a log line from the call to the disk. The first test uses sinks in memory to
 * see filtering, redaction and formatting; the others write through `RotatingFile` to see
 * rotation, order and behaviour at the end of the process.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import { expect, onTestFinished, test, vi } from 'vitest';
import { createAppLog, type LogEntry, logLine, withPrefix } from './app-log.ts';
import { RotatingFile } from './rotating-file.ts';

test('a line carries its details, without what is secret; a failing sink harms nobody', () => {
  const entries: LogEntry[] = [];
  const fail = () => {
    throw new Error('disk full');
  };
  // The failing sink stands first, so the entry arrives only if its error is caught per sink.
  const log = createAppLog({ now: () => 0, lowest: 'info', sinks: [fail, (entry) => entries.push(entry)] });
  log.debug('left out');
  // The `%s` must stay as it is, because details are joined on and not formatted into the message.
  // The query of the URL and the value of `token` must go.
  withPrefix(log, '[coach]').warn('100%s refused:', new Error('GET https://a.example/b?c=1'), { token: 'x', n: 1 });
  expect(entries).toHaveLength(1);
  const line = logLine(entries[0]!);
  expect(line).toMatch(/^1970-01-01T00:00:00.000Z warn  \[coach\] 100%s refused: Error: GET https:\/\/a.example\/b\n/);
  expect(line).toMatch(/ \{ token: \*\*\*, n: 1 \}\n$/);
});

test('a full file makes room and the oldest goes', () => {
  const folder = mkdtempSync(join(tmpdir(), 'tolvanex-log-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  // Each line takes 10 bytes, so a file holds two. Nine lines make 12, 34, 56, 78 and 9, of which
  // the newest three files remain.
  const options = { path: join(folder, 'logs', 'app.log'), maxBytes: 20, keptFiles: 2 };
  for (let i = 1; i <= 9; i++) {
    // Opened anew each time, as by a restart.
    const file = new RotatingFile(options);
    // A new instance has to count what the file already holds, or the limit of 20 would never be
    // reached.
    file.write(`line ${i} ..\n`);
    file.writeRest();
  }
  const read = (name: string) =>
    readFileSync(join(folder, 'logs', name), 'utf8')
      .match(/\d/g)
      ?.join('');
  expect(readdirSync(join(folder, 'logs')).toSorted()).toEqual(['app.1.log', 'app.2.log', 'app.log']);
  expect([read('app.log'), read('app.1.log'), read('app.2.log')]).toEqual(['9', '78', '56']);
});

test('lines reach the file by themselves, in order, and once each when the process ends meanwhile', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'tolvanex-log-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const path = join(folder, 'app.log');
  const file = new RotatingFile({ path, maxBytes: 1000, keptFiles: 1 });
  // The `ë` takes two bytes in UTF-8, so characters and bytes differ. All 20 lines stay far below
  // 1000 bytes, so nothing rotates.
  const lines = Array.from({ length: 20 }, (_, i) => `Zoë ${i}\n`);
  for (const line of lines.slice(0, 10)) file.write(line);
  await vi.waitFor(() => expect(readFileSync(path, 'utf8')).toBe(lines.slice(0, 10).join('')));
  for (const line of lines.slice(10)) file.write(line);
  // Called straight after the writes, while their background write may still be due; the file must
  // be complete on return.
  file.writeRest();
  expect(readFileSync(path, 'utf8')).toBe(lines.join(''));
  // Gives a write still under way time to add its lines a second time, if it would.
  await setTimeout(20);
  expect(readFileSync(path, 'utf8')).toBe(lines.join(''));
});

// On Linux, writes to `/dev/full` fail for lack of space. `createLogs` calls `writeRest` from the
// exit handler, where an error has nobody to catch it.
test.runIf(process.platform === 'linux')('a full disk fails nobody at the end of the process', () => {
  const file = new RotatingFile({ path: '/dev/full', maxBytes: 1000, keptFiles: 1 });
  file.write('a line\n');
  expect(() => file.writeRest()).not.toThrow();
});
