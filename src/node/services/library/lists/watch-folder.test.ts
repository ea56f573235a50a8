/*
 * Runs `FolderWatch` on a real temporary folder that is missing at first, appears, is removed and
 * appears again. Both runs expect the same changes to be told, and differ only in what may reach
 * the log.
 */
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { FolderWatch } from './watch-folder.ts';

test.each([{ mayBeMissing: false }, { mayBeMissing: true }])(
  'a folder is watched again when it comes back (expected to be missing: $mayBeMissing)',
  async ({ mayBeMissing }) => {
    const home = await mkdtemp(join(tmpdir(), 'tolvanex-watch-'));
    const folder = join(home, 'drive');
    const lines: string[] = [];
    const write = (line: string) => void lines.push(line);
    const seen: (string | null)[] = [];
    const watch = new FolderWatch({
      label: 'Library watcher',
      folder: () => folder,
      onChange: (name) => void seen.push(name),
      mayBeMissing,
      retryDelaysMs: [20, 50],
      log: { debug: write, info: write, warn: write, error: write },
    });
    // The watch stops before the folder is removed, or the removal would set off another round of
    // retries.
    onTestFinished(async () => {
      watch.stop();
      await rm(home, { recursive: true });
    });
    const sees = async (name: string) => {
      // A file written before the watch has begun might never be reported by name.
      await vi.waitFor(() => expect(watch.isWatching).toBe(true));
      await writeFile(join(folder, name), '');
      await vi.waitFor(() => expect(seen).toContain(name));
    };

    await watch.start();
    // What was listed before may be gone now.
    expect(seen).toEqual([null]);
    await mkdir(folder);
    await sees('first.json');
    // The first null comes from the failed start, the second from the watch that began once the
    // folder was there.
    expect(seen.slice(0, 2)).toEqual([null, null]);
    await rm(folder, { recursive: true });
    // Without this wait `sees` could still find the old watch in place and write before the new
    // one has begun.
    await vi.waitFor(() => expect(watch.isWatching).toBe(false));
    await mkdir(folder);
    await sees('second.json');
    const told = lines.filter((line) => line.startsWith('Library watcher: '));
    if (mayBeMissing) expect(told).toEqual([]);
    else {
      expect(told[0]).toBe("Library watcher: can't watch the folder, retrying in the background:");
      expect(told[1]).toMatch(/^Library watcher: watching again after \d+ failed attempt\(s\)$/);
      // Two losses and two returns give one line each, however many retries lay between them.
      expect(told).toHaveLength(4);
    }
  },
);
