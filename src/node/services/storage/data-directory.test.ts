/*
 * Runs reconcileDataDirectory on real files in a temporary folder and compares what it leaves on
 * the disk, in the settings and in the log. A test lays out files with write, hands reconcile the
 * settings to start from and then asks files for what is there. As each file holds the path it was
 * first written to, its text still tells where it came from after a move.
 */
import { existsSync } from 'node:fs';
import { mkdir, mkdtemp, readdir, readFile, rm, utimes, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import type { DemoJob } from '../../../shared/records/demo-job.ts';
import type { Settings } from '../../../shared/records/settings.ts';
import type { SettingsStore } from '../settings/settings-store.ts';
import { reconcileDataDirectory } from './data-directory.ts';

let place: string;
beforeEach(async () => (place = await mkdtemp(join(tmpdir(), 'tolvanex-data-'))));
afterEach(() => rm(place, { recursive: true }));

/** Files by their path, each with its own path as text. */
async function write(...paths: string[]) {
  for (const path of paths) {
    await mkdir(join(place, dirname(path)), { recursive: true });
    await writeFile(join(place, path), path);
    // Access and modification times lie 1000 seconds after the epoch, so no file looks freshly
    // made.
    await utimes(join(place, path), 1000, 1000);
  }
}

/**
 * Paths are relative to the temporary folder, with forward slashes and sorted, so that lists
 * compare alike on every platform. Empty folders don't show up.
 */
async function files(): Promise<string[]> {
  const entries = await readdir(place, { recursive: true, withFileTypes: true });
  return entries
    .filter((entry) => entry.isFile())
    .map((entry) =>
      join(entry.parentPath, entry.name)
        .slice(place.length + 1)
        .replaceAll('\\', '/'),
    )
    .toSorted();
}

async function reconcile(settings: Settings) {
  let stored = settings;
  // Changes are merged into stored at once, because the code under test reads the settings again
  // after writing them: the sweep has to see the job paths that the move has just rewritten.
  const store = {
    getSettings: () => stored,
    setSettings: async (changes: Settings) => void (stored = { ...stored, ...changes }),
  };
  const lines: string[] = [];
  const log = { debug() {}, info: (line: string) => lines.push(line), warn: vi.fn(), error: vi.fn() };
  await reconcileDataDirectory({
    paths: { profile: join(place, 'profile') },
    settings: store as unknown as SettingsStore,
    log,
  });
  return { settings: stored, lines };
}

/**
 * A former data directory is only moved when its last part equals this name.
 */
const data = 'Tolvanex Data';
const jobOf = (path: string) => ({ videoPath: 'a.mkv', demoFilePath: join(place, path) }) as DemoJob;

test('a folder that is no data directory stays as it is, whatever the settings say', async () => {
  await write('new/match.mkv', 'documents/letter.txt');
  for (const folder of ['new', 'documents']) {
    // Neither folder carries the data directory's name, not even the library itself, so nothing is
    // moved. The new directory is made but empty, which is why files doesn't list it.
    const { settings } = await reconcile({ outputPath: join(place, 'new'), dataDirectory: join(place, folder) });
    expect(await files()).toEqual(['documents/letter.txt', 'new/match.mkv']);
    expect(settings.dataDirectory).toBe(join(place, 'new', data));
  }
});

test('the data follows the library, with the demos that are queued', async () => {
  // The job names queued.dem while the disk has queued.dem.bz2, which must still count as its
  // demo. The orphan moves along with the whole folder and is swept at the new place.
  await write(`old/${data}/measures/a`, `old/${data}/demos/queued.dem.bz2`, `old/${data}/demos/orphan.dem`);
  const { settings, lines } = await reconcile({
    outputPath: join(place, 'new'),
    dataDirectory: join(place, 'old', data),
    demoJobs: [jobOf(`old/${data}/demos/queued.dem`)],
  });
  expect(await files()).toEqual([`new/${data}/demos/queued.dem.bz2`, `new/${data}/measures/a`]);
  expect(settings.dataDirectory).toBe(join(place, 'new', data));
  expect(settings.demoJobs).toEqual([jobOf(`new/${data}/demos/queued.dem`)]);
  // The orphan's few bytes round to 0 MB, but the line is logged for anything above zero bytes.
  expect(lines).toEqual([
    `Data directory: followed the library to ${join(place, 'new', data)}`,
    'Data directory: swept 0 MB of orphaned demo staging',
  ]);
});

test('where the new library has data of its own, both are kept and no kept demo is lost', async () => {
  await write(`old/${data}/kept-demos/a.dem`, `old/${data}/kept-demos/b.dem`, `old/${data}/maps3d/x`);
  // This folder isn't empty, so it can't make way for a rename and the entries are moved one by
  // one. Both sides have a b.dem.
  await write(`new/${data}/kept-demos/b.dem`, `new/${data}/measures/m`);
  await reconcile({ outputPath: join(place, 'new'), dataDirectory: join(place, 'old', data) });
  expect(await files()).toEqual([
    `new/${data}/kept-demos/a.dem`,
    `new/${data}/kept-demos/b.dem`,
    `new/${data}/measures/m`,
    `old/${data}/kept-demos/b.dem`,
  ]);
  // The text proves that the new library's own b.dem was not overwritten by the old one.
  expect(await readFile(join(place, `new/${data}/kept-demos/b.dem`), 'utf8')).toBe(`new/${data}/kept-demos/b.dem`);
});

test("old versions' data leaves the application's folder", async () => {
  await write(
    'profile/pros/1/match.json',
    'profile/pros-catalog.json',
    'profile/demos/a.dem',
    'profile/demos/stale.dem',
  );
  // Without a dataDirectory in the settings, the profile folder is searched for data. The only job
  // in its demos folder gets carried across, so the rest there, stale.dem, may be deleted.
  const { settings } = await reconcile({ outputPath: join(place, 'new'), demoJobs: [jobOf('profile/demos/a.dem')] });
  expect(await files()).toEqual([
    `new/${data}/demos/a.dem`,
    `new/${data}/pros-catalog.json`,
    `new/${data}/pros/1/match.json`,
  ]);
  expect(settings.demoJobs).toEqual([jobOf(`new/${data}/demos/a.dem`)]);
});

test('demos stay for who has ever had them kept', async () => {
  await write(`new/${data}/demos/kept.dem`);
  // It is the presence of keepRawDemos that counts, not its value: were it undefined, this demo
  // without a job would be swept.
  await reconcile({ outputPath: join(place, 'new'), keepRawDemos: false });
  expect(await files()).toEqual([`new/${data}/demos/kept.dem`]);
});

// Linux keeps this folder in memory: a drive of its own.
test.runIf(existsSync('/dev/shm'))('to another drive it goes as a copy', async () => {
  const stick = await mkdtemp('/dev/shm/tolvanex-data-');
  // The afterEach above removes only place, so this second folder needs its own removal, also when
  // the test fails.
  onTestFinished(() => rm(stick, { recursive: true, force: true }));
  await write(`old/${data}/kept-demos/deep/a.dem`, `old/${data}/hlae/x`);
  const { lines } = await reconcile({ outputPath: stick, dataDirectory: join(place, 'old', data) });
  expect(await readFile(join(stick, data, 'kept-demos/deep/a.dem'), 'utf8')).toContain('a.dem');
  expect(await readdir(join(stick, data))).toEqual(['kept-demos']);
  expect(await files()).toEqual([]);
  // The count is of direct entries in kept-demos: the folder deep is one, however many demos it
  // holds.
  expect(lines).toEqual([expect.stringContaining('copied its history, moved 1 kept demo(s)')]);
});
