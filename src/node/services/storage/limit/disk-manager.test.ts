/*
 * Runs a whole cleanup of DiskManager against a hand-made library in a temporary folder, then the
 * notices of tellWhenBlocked against a bare event bus. In the first test `convert` plays both the
 * drive and the user: it fails for one match, shrinks others and meanwhile changes protection,
 * open matches and the limit. The second test emits ready-made statuses and compares what was
 * captured and shown.
 */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import type { DiskStatus } from '../../../../shared/records/disk-status.ts';
import type { LibraryVideo } from '../../../../shared/records/library.ts';
import { createAppEvents } from '../../../app-events.ts';
import { OpenMatches } from '../../library/open-matches.ts';
import type { NotificationRequest } from '../../notifications/show-notification.ts';
import { DiskManager } from './disk-manager.ts';
import { tellWhenBlocked } from './tell-when-blocked.ts';

const log = { debug() {}, info() {}, warn() {}, error() {} };

test('a locked match is made up for by the next and told; what is shown, damaged or protected is spared', async () => {
  const outputPath = await mkdtemp(join(tmpdir(), 'tolvanex-disk-'));
  onTestFinished(() => rm(outputPath, { recursive: true }));
  const pathOf = (name: string) => join(outputPath, `${name}.mkv`);
  const openMatches = new OpenMatches();
  openMatches.show(pathOf('shown'));
  // The timestamp gives the order: `a` gets 1 and `e` gets 5. Counting from 0 would make `a` fall
  // back to `created`, which is 1 too, and tie it with `b`.
  const matchOf = (name: string, day: number, more = {}) =>
    ({ path: pathOf(name), size: 1024 ** 3, created: 1, metadata: { timestamp: day + 1 }, ...more }) as LibraryVideo;
  let list = [
    ...['a', 'b', 'c', 'd', 'e'].map((name, day) => matchOf(name, day)),
    matchOf('shown', 0, { size: 0 }),
    matchOf('damaged', 0, { size: 0, isDamaged: true }),
  ];
  const protectedVideos: string[] = [];
  let storageLimitGB = 3;
  const shrunk: string[] = [];
  const appEvents = createAppEvents();
  const statuses: DiskStatus[] = [];
  appEvents.on('diskChecked', (status) => statuses.push(status));
  const disk = new DiskManager({
    library: {
      tree: { lists: { videoTree: [], protectedVideos, protectedFolders: [] } },
      lists: {
        matches: {
          refresh: async () => {},
          get list() {
            return list;
          },
        },
      },
      openMatches,
      convertQueue: {
        status: { jobs: [], done: 0 },
        async convert(path: string, isWanted: () => boolean) {
          // `take` looks for the code in `cause`; `a` then counts as locked and the cleanup goes
          // on to `b`.
          if (path === pathOf('a')) throw new Error('open', { cause: Object.assign(new Error(), { code: 'EBUSY' }) });
          expect(isWanted()).toBe(true);
          // The tree's lists hold this same array, so `isWanted` sees the push at once. Each
          // change is undone again, so that every check tests one reason alone.
          protectedVideos.push(path);
          expect(isWanted()).toBe(false);
          protectedVideos.pop();
          const close = openMatches.show(path);
          expect(isWanted()).toBe(false);
          close();
          // The 5 GB measured before `b`, or the 4 GB before `d`, fit under 9, so the shrink isn't
          // wanted any more.
          storageLimitGB = 9;
          expect(isWanted()).toBe(false);
          storageLimitGB = 3;
          shrunk.push(path);
          list = list.map((video) => (video.path === path ? { ...video, size: 0, audioOnly: true } : video));
          // The user looks at what happens and steps in.
          protectedVideos.push(pathOf('c'));
          return { outcome: 'converted', freedBytes: 1024 ** 3, keptAudio: true };
        },
      },
    } as unknown as ConstructorParameters<typeof DiskManager>[0]['library'],
    settings: { getSettings: () => ({ outputPath, storageLimitGB }) },
    gameState: { isInLiveMatch: () => false },
    appEvents,
    // A clock that stands still keeps the failed try of `a` from expiring, so it isn't tried
    // twice.
    now: () => 1_790_000_000_000,
    ffmpegPath: () => 'ffmpeg',
    log,
  });
  disk.start();
  // `start` has begun a check already, and this call joins it rather than starting a second one.
  await disk.check();
  disk.stop();
  // `a` is locked and `c` was protected once `b` was shrunk, so `d` comes next; `a`, `c` and `e`
  // make up the 3 GB that stay.
  expect(shrunk).toEqual([pathOf('b'), pathOf('d')]);
  expect(statuses.at(-1)).toMatchObject({
    totalSizeGB: 3,
    cleanupBlockedReason: 'LOCKED',
    lockedFileCount: 1,
    undeletableCodes: ['EBUSY'],
    undeletableGB: 1,
    undeletablePaths: [pathOf('a')],
    lastCleanupCount: 2,
    lastCleanupFreedGB: 2,
  });
});

test('the player hears once of each reason why matches are not saved', () => {
  const appEvents = createAppEvents();
  const shown: string[] = [];
  const told: unknown[] = [];
  const stop = tellWhenBlocked({
    appEvents,
    capture: (_event, { reason, recording_blocked }) => told.push([reason, recording_blocked]),
    showNotification: ({ title, body }: NotificationRequest) => shown.push(`${title}: ${body}`) > 0,
    openWindow() {},
    log,
  });
  const check = (isRecordingBlocked: boolean, cleanupBlockedReason?: DiskStatus['cleanupBlockedReason']) =>
    appEvents.emit('diskChecked', {
      limitGB: 50,
      totalSizeGB: 50,
      freeSpaceGB: 0.1,
      isRecordingBlocked,
      cleanupBlockedReason,
    });
  check(false, 'PROTECTED');
  check(false, 'PROTECTED');
  check(true, 'DISK_FULL');
  check(true, 'DISK_FULL');
  // Nothing is blocked here, which clears what was told, so the same reason counts as new in the
  // next check.
  check(false);
  check(true, 'DISK_FULL');
  stop();
  check(true, 'LOCKED');
  expect(told).toEqual([
    ['PROTECTED', false],
    ['DISK_FULL', true],
    ['DISK_FULL', true],
  ]);
  expect(shown).toEqual(Array(2).fill(expect.stringMatching(/^Recording paused: Your drive is almost full \(0.1GB/)));
});
