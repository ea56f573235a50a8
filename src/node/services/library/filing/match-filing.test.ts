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

const now = 1_790_000_000_000;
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

async function setUp(settings: Settings, sidecar?: object) {
  let stored = settings;
  const store = {
    getSettings: () => stored,
    async setSettings(changes: Settings) {
      stored = { ...stored, ...changes };
      return { success: true };
    },
  } as unknown as SettingsStore;
  const appEvents = createAppEvents();
  const listChanged = vi.fn();
  appEvents.on('videoListUpdated', listChanged);
  const lines: string[] = [];
  const write = (line: string) => void lines.push(line);
  const log = { debug: write, info: write, warn: write, error: write };
  const tree = new LibraryTree({ settings: store, appEvents });
  if (sidecar) await writeFile(join(library, 'Nuke.json'), JSON.stringify(sidecar));
  const filing = new MatchFiling({ tree, appEvents, now: () => now, log });
  return { filing, lines, listChanged, settings: () => stored };
}

test('a match is kept into a folder under its shown name, and the next of its source may follow', async () => {
  const { filing, settings, listChanged } = await setUp(
    { videoTree: [folder('folder-1')], filingMemory: { bySource: { valve: 'folder-9' } } },
    { metadata: { id: 'm1' }, demo: { source: 'faceit' }, events: [], reviewProgress: { watchedSeconds: 7 }, own: 1 },
  );
  const kept = { bucket: 'keep', folderId: 'folder-1', fallbackText: 'Nuke 13–9' } as const;
  const reviewProgress = {
    watchedSeconds: 7,
    totalSeconds: 0,
    lastWatchedAt: now,
    bucket: 'keep',
    bucketAssignedAt: now,
  };
  expect(await filing.setLifecycle({ videoPath, ...kept })).toEqual({ success: true, reviewProgress });
  expect(await readSidecar()).toMatchObject({ reviewProgress, own: 1, demo: { source: 'faceit' } });
  const node = { id: 'm1', parent: 'folder-1', text: 'Nuke 13–9', droppable: false, data: { path: videoPath } };
  expect(settings()).toEqual({
    videoTree: [folder('folder-1'), node],
    filingMemory: { bySource: { valve: 'folder-9', faceit: 'folder-1' }, lastFolderId: 'folder-1' },
  });

  await filing.setLifecycle({ videoPath, customName: 'The comeback' });
  await filing.setLifecycle({ videoPath, bucket: 'unreviewed', folderId: null, fallbackText: 'Nuke' });
  expect(settings().videoTree![1]).toEqual({ ...node, parent: '', text: 'The comeback' });
  expect((await readSidecar()).reviewProgress?.bucket).toBe('unreviewed');
  expect(listChanged).toHaveBeenCalledTimes(3);
});

test('a folder that was deleted meanwhile hides no match', async () => {
  const { filing, settings } = await setUp({}, { events: [] });
  await filing.setLifecycle({ videoPath, folderId: 'folder-3' });
  expect(settings()).toEqual({
    videoTree: [{ id: videoPath, parent: '', text: 'Nuke', droppable: false, data: { path: videoPath } }],
  });
});

test('a match without its records is refused whole', async () => {
  const { filing, settings, lines } = await setUp({ videoTree: [folder('folder-1')] });
  const refused = await filing.setLifecycle({ videoPath, bucket: 'keep', folderId: 'folder-1' });
  expect(refused).toEqual({ success: false, error: "Couldn't update this match" });
  expect(settings().videoTree).toHaveLength(1);
  expect(lines).toEqual(['Error updating match lifecycle:']);
});
