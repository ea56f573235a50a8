/*
 * Runs a match list against real files in a temporary folder: 250 matches, each a tiny video with
 * its JSON sidecar. The folder is filled anew before each test, and `start` then puts a list on
 * top of it. Lists started within one test share the cache file, so a second one stands for a
 * restart of the app. The spied loader tells which sidecars this process has read, and the change
 * callback when the list was shown anew.
 */
import { mkdir, mkdtemp, readFile, rename, rm, truncate, utimes, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { LibraryVideo, VideoTreeNode } from '../../../../shared/records/library.ts';
import { pack, unpack } from '../../../../shared/rpc/codec.ts';
import { EventDataLoader } from '../sidecar/event-data-loader.ts';
import { MatchCache } from './match-cache.ts';
import { MatchList } from './match-list.ts';

/**
 * Enough for the first read to go to worker processes, which takes 100 files or more at once.
 */
const matchCount = 250;
const kill = {
  type: 'kill',
  timestamp: 5,
  round: 1,
  playerName: 'Zoë',
  weapon: 'awp',
  isHeadshot: true,
  roundKillCount: 1,
};

let home: string;
let folder: string;
let cachePath: string;
const lines: string[] = [];
const write = (line: string) => void lines.push(line);
const log = { debug: write, info: write, warn: write, error: write };
const path = (name: string) => join(folder, name);

/**
 * The id has to be a number: it also becomes the video's modification time in seconds, so a higher
 * id is a newer match. Writing an id again keeps its place in the list but changes its sidecar.
 */
async function addMatch(id: string, more = {}) {
  const metadata = { id, mapName: 'de_nuke', ctScore: 13, tScore: 4, timestamp: 7 };
  await writeFile(path(`${id}.json`), JSON.stringify({ schemaVersion: 2, metadata, events: [kill], ...more }));
  await writeFile(path(`${id}.mkv`), 'video');
  await utimes(path(`${id}.mkv`), Number(id), Number(id));
}

beforeEach(async () => {
  home = await mkdtemp(join(tmpdir(), 'tolvanex-list-'));
  folder = join(home, 'library');
  cachePath = join(home, 'matches.cache');
  await mkdir(folder);
  // All tests log into this one array.
  lines.length = 0;
  for (let i = 1; i <= matchCount; i++) await addMatch(String(i));
});
// The cache may just be on its way to the disk.
afterEach(() => rm(home, { recursive: true, maxRetries: 5 }));

/**
 * `library` is a function, so a test can move the library while the list lives. The `held` folder
 * is never made, so each full look also meets a folder that can't be listed.
 */
function start({ videoTree = [], library = () => folder }: { videoTree?: VideoTreeNode[]; library?(): string } = {}) {
  const eventData = new EventDataLoader({ log });
  const load = vi.spyOn(eventData, 'loadEventData');
  const onChanged = vi.fn<() => void>();
  const list = new MatchList({
    matchFolders: () => [library(), path('held')],
    videoTree: () => videoTree,
    eventData,
    cache: new MatchCache({ path: cachePath, log }),
    onChanged,
    log,
  });
  return { list, load, onChanged, ids: () => list.list?.map(({ id }) => id) };
}

test('a large library shows its newest matches first, and is known at the next start', async () => {
  const first = start();
  const lengths: (number | undefined)[] = [];
  first.onChanged.mockImplementation(() => lengths.push(first.list.list?.length));
  await first.list.refresh();
  // The newest 50 are shown before the rest has been read.
  expect(lengths).toEqual([50, matchCount]);
  expect(first.ids()).toEqual(Array.from({ length: matchCount }, (_, i) => String(matchCount - i)));
  const [newest] = unpack(pack(first.list.list)) as LibraryVideo[];
  // The text "video" is 5 bytes long, and 250 seconds are 250,000 milliseconds.
  expect({ ...newest }).toMatchObject({ name: '250.mkv', size: 5, created: 250_000, killMarkers: [kill] });

  // A refresh doesn't wait for the cache to be written.
  await vi.waitFor(() => readFile(cachePath));
  await addMatch('3', { audioOnly: true });
  const second = start({
    videoTree: [
      { id: '4', parent: '', text: '', droppable: false, data: { path: path('4.mkv'), youtubeVideoId: 'yt' } },
    ],
  });
  await second.list.refresh();
  // Match 3 has a changed sidecar. Match 4 has the same files as before, but its YouTube id is
  // part of its version. The others come from the cache.
  expect(second.load.mock.calls.map(([sidecar]) => sidecar).toSorted()).toEqual([path('3.json'), path('4.json')]);
  expect(second.list.list?.slice(-4)).toMatchObject([
    { youtubeVideoId: 'yt' },
    { audioOnly: true },
    { id: '2' },
    { id: '1' },
  ]);
  expect(second.list.list?.[0]?.killMarkers).toEqual([kill]);

  // A cache cut off in the middle may cost time, but no matches.
  await truncate(cachePath, 5000);
  const third = start();
  await third.list.refresh();
  expect(third.ids()).toHaveLength(matchCount);
  expect(lines.join()).toContain('matches are read anew');
});

test('the list stays while its drive is away, and ends with a move to another library', async () => {
  let library = folder;
  const { list, ids } = start({ library: () => library });
  await list.refresh();
  // The configured folder is still the one last listed, so its absence counts as a drive that is
  // away.
  await rename(folder, `${folder}-away`);
  await list.refresh();
  expect(ids()).toHaveLength(matchCount);
  // This folder is missing too, but it was never the one listed, so the old matches go.
  library = path('nowhere');
  await list.refresh();
  expect(ids()).toEqual([]);
});

test('a match whose record is damaged stays, with what the list last knew of it', async () => {
  const first = start();
  await first.list.refresh();
  await vi.waitFor(() => readFile(cachePath));
  // The JSON breaks off, as after a write that was cut short.
  await writeFile(path('250.json'), '{"metadata": {"id": "250"');
  await first.list.refresh(['250.json']);
  const kept = { id: '250', metadata: { mapName: 'de_nuke' }, killMarkers: [kill], isDamaged: true };
  expect(first.list.list?.[0]).toMatchObject(kept);
  first.onChanged.mockClear();
  // The damaged state is kept under the file's version, so an unchanged file is no news.
  await first.list.refresh();
  expect(first.onChanged).not.toHaveBeenCalled();

  const second = start();
  await second.list.refresh();
  expect(second.list.list?.[0]).toMatchObject(kept);

  // With neither cache nor readable record, only what the video file itself tells is left.
  await rm(cachePath);
  const third = start();
  await third.list.refresh();
  const [unknown] = third.list.list ?? [];
  expect(unknown).toMatchObject({ id: '', name: '250.mkv', metadata: { mapName: '' }, isDamaged: true });
  expect(unknown?.reviewProgress?.bucket).toBe('keep');
  await addMatch('250');
  await third.list.refresh(['250.json']);
  expect(third.list.list?.[0]?.isDamaged).toBeUndefined();
  expect(third.ids()).toHaveLength(matchCount);
});

test('named changes are found without a look at the other matches', async () => {
  const { list, ids, load } = start();
  await list.refresh();
  // Nobody has told of this one.
  await addMatch('1000');
  await addMatch('999');
  await addMatch('3', { audioOnly: true });
  await rm(path('250.json'));
  load.mockClear();
  // Either file of the pair may be named. Match 250 stays although its sidecar is gone, and 1000
  // stays unseen, because neither was named.
  await list.refresh(['999.mkv', '3.json']);
  expect(ids()?.slice(0, 2)).toEqual(['999', '250']);
  expect(list.list?.find(({ id }) => id === '3')).toMatchObject({ audioOnly: true });
  expect(load).toHaveBeenCalledTimes(2);
  // Match 250 was known and is now gone, which calls for a look at all matches. That look also
  // finds 1000.
  await Promise.all([list.refresh(['2.json']), list.refresh(['250.json']), list.refresh(['2.json'])]);
  expect(ids()?.slice(0, 3)).toEqual(['1000', '999', '249']);
});
