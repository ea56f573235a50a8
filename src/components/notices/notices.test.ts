/*
 * Checks the notices from disk status to the text on screen, without rendering anything. One table
 * feeds runs of disk statuses through DiskNotices into a real store; another checks the wording of
 * stuck files. The last two tests drive the store directly, for its timers and holds and for
 * replacing by key. Fake timers let long waits pass at once.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { DiskStatus } from '../../shared/records/disk-status.ts';
import { DiskNotices } from './disk-notices.ts';
import { NoticeStore } from './notice-store.ts';
import { noticeSummary } from './notice-summary.ts';
import { stuckFilesNotice } from './stuck-files.ts';

// The store reads Date.now and sets timeouts, so the fake clock must be in place before a test
// shows a notice. The void keeps the return value from the hook.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/**
 * Each case overrides only the fields it is about.
 */
const fine: DiskStatus = { limitGB: 250, totalSizeGB: 100, freeSpaceGB: 300, isRecordingBlocked: false };

/** Takes one disk status after another and answers what then stands there, as "tone: title". */
function follow(...changes: Partial<DiskStatus>[]) {
  // One store and one DiskNotices serve the whole run, since what a status leads to depends on
  // those before it. The clock stands still meanwhile, so no notice expires between steps.
  const store = new NoticeStore();
  const disk = new DiskNotices(store);
  return changes.map((change) => {
    disk.take({ ...fine, ...change });
    return store.list().map(({ tone, title }) => `${tone}: ${title}`);
  });
}

const paused = 'error: Recording paused, storage is full';
const freed = 'info: Freed 12.4 GB of storage';
const low = 'warning: Low disk space';

// Each entry of told is what stands after the change at the same index. In the drive case 11 GB
// says nothing at first, 9 GB warns, 11 GB keeps the warning and 13 GB takes it away: whether 11
// GB shows a warning depends on what came before.
test.each([
  {
    name: 'a full storage turns into "resumed" in its own place',
    changes: [{ isRecordingBlocked: true }, { isRecordingBlocked: true }, {}, {}],
    told: [[paused], [paused], ['success: Recording resumed'], ['success: Recording resumed']],
  },
  {
    name: 'a check that failed changes nothing',
    changes: [{ isRecordingBlocked: true }, { error: 'EIO' }],
    told: [[paused], [paused]],
  },
  {
    name: 'a cleanup from before the window is no news, the next one is',
    changes: [{ lastCleanupTime: 5 }, { lastCleanupTime: 5 }, { lastCleanupTime: 9, lastCleanupFreedGB: 12.44 }],
    told: [[], [], [freed]],
  },
  {
    name: 'the first cleanup ever is news',
    changes: [{}, { lastCleanupTime: 9, lastCleanupFreedGB: 12.44 }],
    told: [[], [freed]],
  },
  {
    name: 'a drive at the edge warns once',
    changes: [{ freeSpaceGB: 11 }, { freeSpaceGB: 9 }, { freeSpaceGB: 11 }, { freeSpaceGB: 13 }],
    told: [[], [low], [low], []],
  },
  {
    name: 'files that can be deleted again are no longer a matter',
    changes: [{ lockedFileCount: 1 }, { lockedFileCount: 2 }, {}],
    told: [["warning: Tolvanex can't delete 1 old recording"], ["warning: Tolvanex can't delete 2 old recordings"], []],
  },
])('$name', ({ changes, told }) => {
  expect(follow(...changes)).toEqual(told);
});

// The second case sits on two edges: a single EPERM among EBUSY codes is enough for the Windows
// wording, and 250 GB stuck against a limit of 250 GB already counts as filling it. Without a path
// the action falls back to the settings.
test.each([
  {
    status: { lockedFileCount: 1, undeletableCodes: ['EBUSY'], undeletablePaths: ['/a.mkv'] },
    detail:
      "It's open in another program, so other old matches go sooner to stay under your 250 GB limit. Close it to fix this.",
    action: { type: 'reveal', path: '/a.mkv' },
  },
  {
    status: { lockedFileCount: 3, undeletableCodes: ['EBUSY', 'EBUSY', 'EPERM'], undeletableGB: 250 },
    detail:
      "Windows won't let Tolvanex remove them, and they fill your 250 GB limit, so only your newest match is kept. Delete them yourself to fix this.",
    action: { type: 'open-settings' },
  },
])('$status.lockedFileCount stuck files: $detail', ({ status, detail, action }) => {
  expect(stuckFilesNotice({ ...fine, ...status })).toMatchObject({ detail, action });
});

test('good news leaves by itself, but not while nobody can see it; trouble stays', () => {
  const store = new NoticeStore();
  const titles = () => store.list().map(({ title }) => title);
  // Held before the first notice, so no timer is started for it even though it has a time to live.
  const release = store.hold();
  store.success('Clip saved');
  store.error('Disk full');
  vi.advanceTimersByTime(3_600_000);
  expect(titles()).toEqual(['Disk full', 'Clip saved']);
  // The error is newer than the unseen success, so it wins; the next success is newer still and
  // takes the lead.
  expect(noticeSummary(store.list())?.notice.title).toBe('Disk full');
  store.success('Clip copied');
  expect(noticeSummary(store.list())?.notice.title).toBe('Clip copied');
  // Releasing starts the full 10 seconds, however long the notice has already stood there.
  release();
  vi.advanceTimersByTime(10_000);
  expect(titles()).toEqual(['Disk full']);
});

test('a key replaces its notice whatever the tone; an update keeps the tone', () => {
  const store = new NoticeStore();
  store.working('Saving', { key: 'save' });
  store.update('save', { title: 'Nearly there' });
  expect(store.list()).toMatchObject([{ tone: 'working', title: 'Nearly there' }]);
  store.success('Saved', { key: 'save' });
  // An unknown key changes nothing and adds no notice.
  store.update('gone', { title: 'Nothing' });
  expect(store.list()).toMatchObject([{ tone: 'success', title: 'Saved' }]);
});
