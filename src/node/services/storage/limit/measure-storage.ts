import { isProtected } from '../../../../shared/library/tree-edits.ts';
import type { DiskStatus } from '../../../../shared/records/disk-status.ts';
import type { LibraryVideo } from '../../../../shared/records/library.ts';
import type { Settings } from '../../../../shared/records/settings.ts';
import type { Library } from '../../library/library.ts';
import { is2D } from '../../library/shrinking/convert-to-2d.ts';
import { isWithinFolder } from '../files/compare-paths.ts';
import { driveSpace } from '../files/drive-space.ts';
import { isFolder } from '../files/is-there.ts';
import { bytesPerGB } from '../files/size-of.ts';
import { libraryPaths } from '../folders.ts';
import { blockedReason, type Cleanup, type CleanupStep, type StoredMatch, totalGB, usedGB } from './cleanup-rules.ts';
import { listKeptDemos } from './kept-demos.ts';
import type { ExtrasGB } from './measure-extras.ts';
import { matchRoomGB, watchedWithinMs, writtenWithinMs } from './tuning.ts';

type Needs = {
  library: Pick<Library, 'tree' | 'lists' | 'openMatches'>;
  settings: { getSettings(): Settings };
  now(): number;
};

export type Measured = Cleanup & { extras: ExtrasGB };

/** Settings that were lost must not cost a match: without a limit only the drive counts. */
export const limitOf = ({ storageLimitGB = 0 }: Settings) => (storageLimitGB > 0 ? storageLimitGB : Infinity);

/** What lies in the storage now. */
export async function measureStorage(
  { library, settings, now }: Needs,
  { tried, stuck }: Pick<Cleanup, 'tried' | 'stuck'>,
  extrasOf: () => Promise<ExtrasGB>,
): Promise<Measured> {
  const { convertTo2DWhenFull = true, demoJobs = [] } = settings.getSettings();
  const folders = libraryPaths(settings.getSettings());
  const { freeGB } = await driveSpace(folders.library);
  await library.lists.matches.refresh();
  // After the matches: at the app's start, the window waits for their list.
  const extras = await extrasOf();
  // The list remembers the matches of a drive that is away: they must not be taken for deleted.
  const listed = (await isFolder(folders.library)) ? (library.lists.matches.list ?? []) : [];
  const keptDemos = await listKeptDemos([folders.demos, folders.keptDemos], demoJobs);
  const { lists } = library.tree;
  const matches = listed
    .filter(({ path }) => isWithinFolder(path, folders.library))
    // A damaged record may still hold notes to rescue.
    .map((video) => {
      const isKept = video.isDamaged || isProtected(lists, video.path);
      return storedMatch(video, { isKept, isOpen: library.openMatches.has(video.path), nowMs: now() });
    });
  return {
    matches,
    keptDemos,
    limitGB: limitOf(settings.getSettings()),
    freeGB,
    shrinks: convertTo2DWhenFull,
    tried: new Map(
      Array.from(tried).filter(([tried]) => [...matches, ...keptDemos].some(({ path }) => path === tried)),
    ),
    stuck,
    extras,
  };
}

type Use = { isKept: boolean; isOpen: boolean; nowMs: number };

function storedMatch(video: LibraryVideo, { isKept, isOpen, nowMs }: Use): StoredMatch {
  const { path, size, created, metadata, videoStartTime, reviewProgress } = video;
  const watchedAt = reviewProgress?.lastWatchedAt ?? 0;
  return {
    path,
    sizeGB: size / bytesPerGB,
    createdMs: metadata.timestamp || videoStartTime || created,
    isProtected: isKept,
    isInUse: isOpen || Date.now() - created < writtenWithinMs || nowMs - watchedAt < watchedWithinMs,
    is2D: is2D(video),
  };
}

/** What the window is told; `step` is what cleaning up does next. */
export function diskStatusOf(measured: Measured, step: CleanupStep | null): DiskStatus {
  const { matches, keptDemos, limitGB, freeGB, tried, extras } = measured;
  const demos = totalGB(keptDemos);
  const locked = matches.filter(({ path }) => tried.get(path));
  return {
    limitGB: Number.isFinite(limitGB) ? limitGB : Math.floor(usedGB(measured) + freeGB),
    totalSizeGB: usedGB(measured),
    protectedGB: totalGB(matches.filter((match) => match.isProtected)),
    freeSpaceGB: freeGB,
    breakdownGB: {
      ...extras,
      recordings: totalGB(matches),
      demos,
      // All demos lie together, those of running jobs too.
      inProgress: Math.max(0, extras.inProgress - demos),
    },
    isRecordingBlocked: !step && freeGB < matchRoomGB,
    cleanupBlockedReason: step ? undefined : blockedReason(measured),
    lockedFileCount: locked.length,
    undeletableCodes: [...new Set(locked.map(({ path }) => tried.get(path)!))],
    undeletableGB: totalGB(locked),
    undeletablePaths: locked.map(({ path }) => path),
  };
}
