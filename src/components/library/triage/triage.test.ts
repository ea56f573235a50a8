/*
 * Checks keeping, filing, deleting and shrinking matches against fake needs, with the real
 * TriageStatus in between. setUp and setUpRemoval build a fresh status on each call, so counts,
 * settling paths and notices don't carry over from one test to the next. What is compared is the
 * changes that reached setLifecycle, the usage events and the notice in the status store. Folder
 * suggestions and picker options are checked directly, as plain functions of the shared settings.
 */
import { expect, test, vi } from 'vitest';
import { folderNode } from '../../../shared/library/tree-edits.ts';
import type { LibraryVideo } from '../../../shared/records/library.ts';
import type { Settings } from '../../../shared/records/settings.ts';
import { filingOptions } from './picker-options.ts';
import { filingFolders, suggestionFor } from './filing-rules.ts';
import { Removal, type RemovalNeeds } from './removal.ts';
import { Triage, type TriageNeeds } from './triage.ts';
import { TriageStatus } from './triage-status.ts';

/**
 * Without reviewProgress a match counts as new, which the keep tests rely on. The size is 1 GiB,
 * and the path is the id with a slash, so match('a') is settled and written as '/a'.
 */
const match = (id: string, more: Partial<LibraryVideo> = {}) =>
  ({ id, path: `/${id}`, name: `${id}.mkv`, size: 2 ** 30, metadata: { mapName: 'de_nuke' }, ...more }) as LibraryVideo;
/**
 * Spread into a match, this bucket is what makes it no longer new.
 */
const kept = { reviewProgress: { watchedSeconds: 0, totalSeconds: 0, lastWatchedAt: 0, bucket: 'keep' } } as const;
const faceit = { demo: { source: 'faceit', hasSync: true } } as Partial<LibraryVideo>;

/**
 * Each way to a suggestion leads to a different folder: the faceit rule to 3, the memory for valve
 * to 2, the last used folder to 1. A wrong order of preference therefore shows in the id. Folder 2
 * lies inside 1, so its path is 'Season / Premier' while its name is just 'Premier'.
 */
const settings: Settings = {
  videoTree: [folderNode('1', '', 'Season'), folderNode('2', '1', 'Premier'), folderNode('3', '', 'Faceit')],
  autoFileRules: { faceit: '3' },
  filingMemory: { bySource: { valve: '2' }, lastFolderId: '1' },
};

/**
 * Paths in stuck are refused by the default setLifecycle. Needs passed in replace the defaults, so
 * a test with its own setLifecycle gets nothing in calls and stuck has no effect there.
 */
function setUp({ stuck = [] as string[], ...needs }: Partial<TriageNeeds> & { stuck?: string[] } = {}) {
  const status = new TriageStatus();
  const calls: Parameters<TriageNeeds['setLifecycle']>[0][] = [];
  const events: [string, unknown][] = [];
  const triage = new Triage({
    status,
    settings: () => settings,
    async setLifecycle(change) {
      // Returns before the push, so calls holds only the changes that succeeded.
      if (stuck.includes(change.videoPath)) return { success: false, error: "Couldn't update this match" };
      calls.push(change);
      return { success: true };
    },
    // Folder 9 isn't in the settings above, which forces the picker to take the folder's name from
    // the typed path.
    ensureFolderPath: async () => ({ success: true, found: { folderId: '9', createdCount: 2, openIds: [] } }),
    setFilingRule: vi.fn(async () => ({ success: true })),
    nameOf: ({ id }) => id,
    capture: (key, properties) => events.push([key, properties]),
    ...needs,
  });
  // notice is a function because the store replaces the notice each time: a value read here would
  // stay undefined.
  return { triage, status, calls, events, notice: () => status.store.getState().notice };
}

test('only new matches are kept, and Undo takes them back', async () => {
  const { triage, calls, notice, status } = setUp();
  await triage.keep([match('a'), match('b', kept)], 'new-pile');
  expect(calls).toEqual([{ videoPath: '/a', bucket: 'keep' }]);
  expect(notice()).toMatchObject({ tone: 'done', text: 'Kept a' });
  await notice()?.undo?.();
  // No folderId in the change: a match that wasn't filed on keeping isn't taken out of a folder on
  // Undo.
  expect(calls.at(-1)).toEqual({ videoPath: '/a', bucket: 'unreviewed' });
  expect(status.store.getState()).toMatchObject({ kept: 0, settling: new Map() });
});

test('a rule files what is kept, and Undo also takes it out of the folder', async () => {
  const { triage, calls, notice, events } = setUp();
  await triage.keep([match('a', faceit)], 'new-pile');
  // The fallback text comes from the map, de_nuke giving 'Nuke', and goes along whenever a folder
  // is chosen.
  expect(calls).toEqual([{ videoPath: '/a', bucket: 'keep', folderId: '3', fallbackText: 'Nuke' }]);
  expect(notice()?.text).toBe('Kept a → Faceit');
  expect(events).toContainEqual(['VIDEO_FILED', { map_name: 'de_nuke', source: 'new-pile', method: 'rule' }]);
  await notice()?.undo?.();
  expect(calls.at(-1)).toEqual({ videoPath: '/a', bucket: 'unreviewed', folderId: null });
});

test('what could not be kept comes back, and what is on its way is not kept twice', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const { triage, calls, notice, status } = setUp({ stuck: ['/b'] });
  const both = [match('a'), match('b')];
  // The first call settles both paths before it first waits, so the second finds nothing left to
  // keep and stays silent. That leaves one successful write, for '/a', and one refused, for '/b'.
  await Promise.all([triage.keep(both, 'new-pile'), triage.keep(both, 'new-pile')]);
  expect(calls).toHaveLength(1);
  expect(notice()).toMatchObject({ tone: 'error', text: 'Kept a, 1 failed' });
  // The kept match goes on settling until the library lists it as kept. The failed one is released
  // at once, which is why it can be tried again below.
  expect([status.isSettling('/a'), status.isSettling('/b')]).toEqual([true, false]);
  await triage.keep([match('b')], 'new-pile');
  expect(notice()?.text).toBe("Couldn't keep that. Try again.");
});

test('the library has the last word about where a match is', async () => {
  const { triage, status } = setUp();
  await triage.keep([match('a')], 'new-pile');
  // The library still lists the match as new here, as it may just after the write, so the row has
  // to stay away.
  status.takeVideos([match('a')]);
  expect(status.isSettling('/a')).toBe(true);
  status.takeVideos([match('a', kept)]);
  expect(status.isSettling('/a')).toBe(false);
});

test.each([
  { name: 'a typed path', target: { path: 'a / b' }, typed: true, method: 'picker', text: 'Kept a → b' },
  { name: 'the suggested folder', target: { folderId: '1' }, method: 'suggestion', text: 'Kept a → Season' },
  { name: 'it, but typed', target: { folderId: '1' }, typed: true, method: 'picker', text: 'Kept a → Season' },
])('the picker files into $name', async ({ target, typed, method, text }) => {
  // The typed path ends in a folder the settings don't know, so 'b' is its last part. Folder 1 is
  // the suggestion because the match has no demo source and it was used last; typing it makes the
  // method 'picker' all the same.
  const { triage, events, notice } = setUp();
  const request = { videos: [match('a')], source: 'list' } as const;
  // Both calls pass the same request object, and the second is dropped for that reason. Two equal
  // but separate objects would both go through.
  await Promise.all([
    triage.confirmFiling(request, { target, typed }),
    triage.confirmFiling(request, { target, typed }),
  ]);
  // Filtered by key, since keeping also sends VIDEO_KEPT and making folders sends FOLDER_CREATED.
  expect(events.filter(([key]) => key === 'VIDEO_FILED')).toEqual([
    ['VIDEO_FILED', { map_name: 'de_nuke', source: 'list', method }],
  ]);
  expect(notice()?.text).toBe(text);
});

test('many are filed together, and others can be filed meanwhile', async () => {
  // Holds back every write until write() is called, so the first filing is still under way when
  // the second starts.
  const { promise: written, resolve: write } = Promise.withResolvers<void>();
  const setLifecycle = vi.fn(() => written.then(() => ({ success: true })));
  const { triage, notice } = setUp({ setLifecycle });
  const request = (...videos: LibraryVideo[]) => ({ videos, source: 'list' }) as const;
  const choice = { target: { folderId: '1' } };
  const first = triage.confirmFiling(request(match('a'), match('b')), choice);
  // The folder is looked up asynchronously before anything is written, so the calls have to be
  // waited for.
  await vi.waitFor(() => expect(setLifecycle).toHaveBeenCalledTimes(2));
  expect(notice()).toMatchObject({ tone: 'working', text: 'Keeping 2 matches' });
  const second = triage.confirmFiling(request(match('c')), choice);
  await vi.waitFor(() => expect(setLifecycle).toHaveBeenCalledTimes(3));
  write();
  await Promise.all([first, second]);
  // The second filing finishes last, and its notice replaces that of the first.
  expect(notice()?.text).toBe('Kept c → Season');
});

test('kept matches only move, under their new name, and their source is remembered', async () => {
  const setFilingRule = vi.fn(async () => ({ success: true }));
  const { triage, calls, notice } = setUp({ setFilingRule });
  // The match has no reviewProgress and would count as new. alreadyKept alone turns this into a
  // move, so the change below has no bucket.
  const request = { videos: [match('a', faceit)], source: 'status', alreadyKept: true } as const;
  await triage.confirmFiling(request, { target: { folderId: '2' }, customName: ' Ace ', remember: true });
  expect(calls).toEqual([{ videoPath: '/a', folderId: '2', customName: 'Ace', fallbackText: 'Nuke' }]);
  expect(setFilingRule).toHaveBeenCalledWith('faceit', '2');
  expect(notice()?.text).toBe('Moved Ace → Premier');
});

test.each([
  { name: 'the rule for its source', video: match('a', faceit), want: '3 rule' },
  {
    name: 'where others of its source went',
    video: match('a', { demo: { source: 'valve', hasSync: true } }),
    want: '2 source',
  },
  { name: 'the folder used last', video: match('a'), want: '1 recent' },
])('suggests $name', ({ video, want }) => {
  // A missing suggestion would read 'undefined undefined' and fail the comparison.
  const found = suggestionFor(settings, video);
  expect(`${found?.folder.id} ${found?.reason}`).toBe(want);
});

test.each([
  { typed: '', want: ['Season', 'Season / Premier', 'Faceit'] },
  { typed: 'prem', want: ['Season / Premier', '+prem'] },
  { typed: ' season/premier ', want: ['Season / Premier'] },
  { typed: 'season / p', want: ['Season / Premier', '+season / p'] },
  { typed: 'eit', want: ['+eit', 'Faceit'] },
])('typing "$typed" offers $want', ({ typed, want }) => {
  // A plus marks the offer to make a new folder. It is missing when the typed text names an
  // existing path, whatever its case and spacing. A match at the start of a word comes before the
  // offer, as with 'prem', and one inside a word after it, as with 'eit'.
  const options = filingOptions([...filingFolders(settings).values()], typed);
  expect(options.map((option) => ('newPath' in option ? `+${option.newPath}` : option.folder.path))).toEqual(want);
});

/**
 * The defaults let everything succeed: nothing is open or in use, and each conversion frees 1 GiB.
 */
function setUpRemoval(needs: Partial<RemovalNeeds> = {}) {
  const status = new TriageStatus();
  const openNextNew = vi.fn();
  const removal = new Removal({
    status,
    notices: { success: vi.fn(), error: vi.fn() },
    deleteMatch: async () => {},
    deleteMatches: async () => ({ errors: [] }),
    convertTo2D: async () => ({ outcome: 'converted', freedBytes: 2 ** 30, keptAudio: true }),
    isShrinking: () => false,
    nameOf: ({ id }) => id,
    isOpen: () => false,
    openNextNew,
    capture: () => {},
    ...needs,
  });
  return { removal, status, openNextNew, text: () => status.store.getState().notice?.text };
}

test('what is still in use comes back after a delete', async () => {
  const { removal, status, text } = setUpRemoval({ deleteMatches: async () => ({ errors: ['/b'] }) });
  await removal.delete([match('a'), match('b'), match('c')], 'list');
  expect(text()).toBe('Deleted 2, 1 still in use. Try those again in a moment.');
  // '/b' could not be deleted, so its row returns, while the other two stay hidden.
  expect([...status.store.getState().settling.keys()]).toEqual(['/a', '/c']);
  expect(status.store.getState().deleted).toBe(2);
});

test.each([
  { name: 'a new match that is open', video: match('a'), isOpen: true, opens: 1 },
  { name: 'a kept one', video: match('a', kept), isOpen: true, opens: 0 },
  { name: 'one that isn’t open', video: match('a'), isOpen: false, opens: 0 },
])('deleting $name opens the next new one $opens times', async ({ video, isOpen, opens }) => {
  // The next match opens only if the deleted one was both open and new; the other rows each lack
  // one of the two.
  const { removal, openNextNew } = setUpRemoval({ isOpen: () => isOpen });
  await removal.delete([video], 'list');
  expect(openNextNew).toHaveBeenCalledTimes(opens);
});

test('shrinking several tells what was freed, and why some stayed', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const both = [match('a'), match('b')];
  const done = setUpRemoval();
  await done.removal.shrinkAll(both);
  // Two conversions of 2 ** 30 bytes each add up to the 2 GB.
  expect(done.text()).toBe('Shrunk 2 matches to 2D · freed 2 GB');
  const error = 'Another app has it open. Close it there and try again.';
  const half = setUpRemoval({
    async convertTo2D(path) {
      if (path === '/a') throw new Error(error);
      return { outcome: 'converted', freedBytes: 1, keptAudio: true };
    },
  });
  await half.removal.shrinkAll(both);
  // One failure doesn't stop the rest: '/a' throws, '/b' is still converted, and the error's own
  // text ends the notice.
  expect(half.text()).toBe(`Shrunk 1 of 2 to 2D. ${error}`);
});
