/*
 * Files matches through the real filing and library tree, with records in a temporary folder and
 * settings in memory. Each test checks both places a change can land: the record beside the video,
 * and the tree and filing memory in the settings. Besides filing by hand it covers filing by rule,
 * the folders of students and the one-time move of an old archive. Clock and log are replaced, so
 * stamps and messages can be compared exactly.
 */
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { VideoTreeNode } from '../../../../shared/records/library.ts';
import type { Settings } from '../../../../shared/records/settings.ts';
import type { Sidecar } from '../../../../shared/records/sidecar.ts';
import { createAppEvents } from '../../../app-events.ts';
import type { SettingsStore } from '../../settings/settings-store.ts';
import { LibraryTree } from '../library-tree.ts';
import { MatchFiling } from './match-filing.ts';
import { migrateArchive } from './migrate-archive.ts';

/**
 * The one time that the filing sees, so stamps can be expected to the millisecond.
 */
const now = 1_790_000_000_000;
/**
 * The id serves as the name too, so expected lists can be read by id.
 */
const folder = (id: string, parent = ''): VideoTreeNode => ({
  id,
  parent,
  text: id,
  droppable: true,
  data: { type: 'folder' },
});

let library: string;
let videoPath: string;
beforeEach(async () => {
  library = await mkdtemp(join(tmpdir(), 'tolvanex-filing-'));
  videoPath = join(library, 'Nuke.mkv');
});
afterEach(() => rm(library, { recursive: true }));

const readSidecar = async () => JSON.parse(await readFile(join(library, 'Nuke.json'), 'utf8')) as Sidecar;

/**
 * Settings live in memory and the record on disk. Without `sidecar` no record is written, which
 * makes the match one without records.
 */
async function setUp(settings: Settings, sidecar?: object) {
  let stored = settings;
  const store = {
    getSettings: () => stored,
    async setSettings(changes: Settings) {
      // Replaces the object and merges only its top level: a changed `videoTree` takes the place
      // of the whole former one.
      stored = { ...stored, ...changes };
      return { success: true };
    },
  } as unknown as SettingsStore;
  const appEvents = createAppEvents();
  const listChanged = vi.fn();
  appEvents.on('videoListUpdated', listChanged);
  const lines: string[] = [];
  // Keeps the first argument only, so an error logged behind the message doesn't show up in
  // `lines`.
  const write = (line: string) => void lines.push(line);
  const log = { debug: write, info: write, warn: write, error: write };
  const tree = new LibraryTree({ settings: store, appEvents });
  if (sidecar) await writeFile(join(library, 'Nuke.json'), JSON.stringify(sidecar));
  const filing = new MatchFiling({ isOurs: () => true, tree, appEvents, now: () => now, log });
  // Left to the test to call, which can first put more files into the library, and can run it
  // twice.
  const migrate = () => migrateArchive({ library, tree, settings: store, log });
  // `settings` is a function because `stored` is replaced with each change; the object itself
  // would soon be out of date.
  return { filing, lines, listChanged, migrate, settings: () => stored };
}

test('matches that are filed together keep their order, however long each takes to read', async () => {
  const { filing, settings } = await setUp({ videoTree: [folder('F')] });
  const names = ['long', 'gone', 'short', 'last'];
  // So many events make this record slow to read and parse: if matches were filed as their reading
  // ends, `long` would come after `short`.
  const events = Array.from({ length: 200_000 }, (_, i) => i);
  await writeFile(join(library, 'long.json'), JSON.stringify({ events }));
  // `gone` gets no record, so its filing is refused and must not hold up those behind it.
  for (const name of ['short', 'last']) await writeFile(join(library, `${name}.json`), '{}');
  // All four are started before the first is done.
  await Promise.all(
    names.map((name) => filing.setLifecycle({ videoPath: join(library, `${name}.mkv`), folderId: 'F' })),
  );
  expect(settings().videoTree!.map(({ text }) => text)).toEqual(['F', 'long', 'short', 'last']);
});

test('a match is kept into a folder under its shown name, and the next of its source may follow', async () => {
  const { filing, settings, listChanged } = await setUp(
    { videoTree: [folder('folder-1')], filingMemory: { bySource: { valve: 'folder-9' } } },
    { metadata: { id: 'm1' }, demo: { source: 'faceit' }, events: [], reviewProgress: { watchedSeconds: 7 }, own: 1 },
  );
  const kept = { bucket: 'keep', folderId: 'folder-1', fallbackText: 'Nuke 13–9' } as const;
  // The seconds watched are carried over from the record, and the fields it lacked are filled in.
  const reviewProgress = {
    watchedSeconds: 7,
    totalSeconds: 0,
    lastWatchedAt: now,
    bucket: 'keep',
    bucketAssignedAt: now,
  };
  expect(await filing.setLifecycle({ videoPath, ...kept })).toEqual({ success: true, reviewProgress });
  // `own` stands for a field that the filing knows nothing of, and which has to survive the
  // rewriting.
  expect(await readSidecar()).toMatchObject({ reviewProgress, own: 1, demo: { source: 'faceit' } });
  // The id comes from the record's metadata.
  const node = { id: 'm1', parent: 'folder-1', text: 'Nuke 13–9', droppable: false, data: { path: videoPath } };
  // The source of this match is added beside the one already remembered, and its folder becomes
  // the last one used.
  expect(settings()).toEqual({
    videoTree: [folder('folder-1'), node],
    filingMemory: { bySource: { valve: 'folder-9', faceit: 'folder-1' }, lastFolderId: 'folder-1' },
  });

  // Gives neither bucket nor folder, so the match has to stay in folder-1.
  await filing.setLifecycle({ videoPath, customName: 'The comeback' });
  // A folder of null means the top, while leaving it out means no move. The fallback text must not
  // win over the user's own name.
  await filing.setLifecycle({ videoPath, bucket: 'unreviewed', folderId: null, fallbackText: 'Nuke' });
  expect(settings().videoTree![1]).toEqual({ ...node, parent: '', text: 'The comeback' });
  expect((await readSidecar()).reviewProgress?.bucket).toBe('unreviewed');
  // One announcement for each of the three calls.
  expect(listChanged).toHaveBeenCalledTimes(3);
});

test('a folder that was deleted meanwhile hides no match', async () => {
  const { filing, settings } = await setUp({}, { events: [] });
  // No such folder is in the tree, so the match goes to the top, where it can be seen, and no
  // folder is remembered. Without metadata its path serves as the id, and without a fallback text
  // its file name as the text.
  await filing.setLifecycle({ videoPath, folderId: 'folder-3' });
  expect(settings()).toEqual({
    videoTree: [{ id: videoPath, parent: '', text: 'Nuke', droppable: false, data: { path: videoPath } }],
  });
});

test('a match without its records is refused whole', async () => {
  const { filing, settings, lines } = await setUp({ videoTree: [folder('folder-1')] });
  const refused = await filing.setLifecycle({ videoPath, bucket: 'keep', folderId: 'folder-1' });
  expect(refused).toEqual({ success: false, error: "Couldn't update this match" });
  // The folder alone: the tree must not gain a match whose record couldn't be updated.
  expect(settings().videoTree).toHaveLength(1);
  expect(lines).toEqual(['Error updating match lifecycle:']);
});

// `source` is where the demo came from and `parent` where the match should end up. Without a
// `parent` it must not be in the tree at all.
test.each<{ name: string; tree: VideoTreeNode[]; source?: string; parent?: string }>([
  { name: 'goes where its rule says', tree: [folder('folder-1')], source: 'faceit', parent: 'folder-1' },
  {
    name: 'stays where the user has put it',
    tree: [folder('folder-1'), folder('mine')],
    source: 'faceit',
    parent: 'mine',
  },
  { name: 'of another source is left alone', tree: [folder('folder-1')], source: 'valve' },
  { name: 'whose folder is gone is left alone', tree: [], source: 'faceit' },
  { name: 'without a demo is left alone', tree: [folder('folder-1')] },
])('a match $name', async ({ tree, source, parent }) => {
  const isMine = parent === 'mine';
  // Already filed by hand, so the rule for its source must not move it.
  const node = { id: 'm1', parent: 'mine', text: 'Nuke', droppable: false, data: { path: videoPath } } as const;
  const videoTree = isMine ? [...tree, node] : tree;
  const { filing, settings, lines } = await setUp(
    { videoTree, autoFileRules: { faceit: 'folder-1' } },
    { events: [], demo: source && { source } },
  );
  await filing.autoFile(videoPath);
  // Only matches have a path in their data; folders have just a type.
  expect(settings().videoTree?.find(({ data }) => 'path' in data)?.parent).toBe(parent);
  const isFiled = parent === 'folder-1';
  expect(lines).toEqual(isFiled ? ['Auto-filed Nuke.mkv into folder-1 (rule: faceit)'] : []);
  // Filing by a rule is remembered like filing by hand, but a match that stays put leaves no
  // trace.
  expect(settings().filingMemory?.lastFolderId).toBe(isFiled ? 'folder-1' : undefined);
});

test('each student has a folder, under their present name', async () => {
  // The folder exists already under a parent of "0"; it is expected to be used again and to come
  // out at the top.
  const { filing, settings } = await setUp({ videoTree: [{ ...folder('coach', '0'), text: 'Coaching' }] });
  const match = { videoPath, nodeId: 'm1', fallbackText: 'Nuke' };
  // A blank name at first: the folder is made all the same and can get its proper name later.
  await filing.fileUnderCoaching({ ...match, linkId: 'a', studentName: ' ' });
  await filing.coachingFolder({ linkId: 'b', studentName: 'Bob' });
  // Found by the link's id and not by the name, so the same folder is renamed, with the space
  // trimmed off. The match filed there stays in it.
  expect(await filing.coachingFolder({ linkId: 'a', studentName: 'Zoë ' })).toBe('folder-coaching-link-a');
  expect(settings().videoTree?.map(({ text, parent }) => `${parent}/${text}`)).toEqual([
    '/Coaching',
    'coach/Zoë',
    'folder-coaching-link-a/Nuke',
    'coach/Bob',
  ]);
});

test('an archive of older versions becomes a folder, once', async () => {
  const metadata = { id: 'm1', mapName: 'de_nuke', ctScore: 13, tScore: 9, timestamp: now };
  const archived = { metadata, events: [], reviewProgress: { watchedSeconds: 5, bucket: 'archive' } };
  const { migrate, settings, lines } = await setUp({}, archived);
  await writeFile(videoPath, 'video');
  // Cut off in the middle, so it can't be parsed. It must be passed over without stopping the
  // others.
  await writeFile(join(library, 'torn.json'), '{"bucket":"archive"');
  await writeFile(join(library, 'torn.mkv'), 'video');
  await migrate();
  expect(settings()).toMatchObject({
    archiveBucketMigrated: true,
    videoTree: [
      { id: 'folder-1', text: 'Archive' },
      { id: 'm1', parent: 'folder-1', text: expect.stringContaining('de_nuke (13-9) - ') },
    ],
  });
  // Only the bucket changes; the seconds watched and the rest of the record stay as they were.
  expect(await readSidecar()).toEqual({ ...archived, reviewProgress: { watchedSeconds: 5, bucket: 'keep' } });
  // The flag in the settings is set by now, so this run adds nothing to the lines below.
  await migrate();
  expect(lines).toEqual([
    'Archive migration: skipped unreadable sidecar torn.json:',
    'Archive migration: moved 1 match(es) into the "Archive" folder',
  ]);
});
