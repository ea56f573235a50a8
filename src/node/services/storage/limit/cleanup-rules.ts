import type { DiskStatus } from '../../../../shared/records/disk-status.ts';
import { matchRoomGB, videoRoomGB } from './tuning.ts';

export type StoredMatch = {
  path: string;
  sizeGB: number;
  /** When it was played, wall-clock ms. */
  createdMs: number;
  isProtected: boolean;
  /** Being written or watched. */
  isInUse: boolean;
  /** Without a picture that could go. */
  is2D: boolean;
};

/** A demo file that is kept to build its replay anew. */
export type KeptDemo = { path: string; sizeGB: number; /** Wall-clock ms. */ keptMs: number };

export type Cleanup = {
  matches: readonly StoredMatch[];
  keptDemos: readonly KeptDemo[];
  /** Infinity without one. */
  limitGB: number;
  /** On the library's drive. */
  freeGB: number;
  /** Matches are shrunk to 2D and sound rather than deleted. */
  shrinks: boolean;
  /** Matches and demos that had their turn, with the error code of those that are open elsewhere. */
  tried: ReadonlyMap<string, string | null>;
  /** Those of them that will never go, such as a broken video that can't be shrunk. */
  stuck: ReadonlySet<string>;
};

export type CleanupStep = { action: 'shrink' | 'delete' | 'drop-demo'; path: string };

export const totalGB = (files: readonly { sizeGB: number }[]) => files.reduce((sum, { sizeGB }) => sum + sizeGB, 0);

export const usedGB = ({ matches, keptDemos }: Pick<Cleanup, 'matches' | 'keptDemos'>) =>
  totalGB(matches) + totalGB(keptDemos);

const isOverLimit = (cleanup: Cleanup) => usedGB(cleanup) > cleanup.limitGB;
const isDriveFull = ({ freeGB }: Cleanup) => freeGB < videoRoomGB;

/** All that cleaning up may ever take: never what the user protects, nor the newest match. */
function clearable({ matches }: Cleanup): StoredMatch[] {
  const withPicture = matches.filter((match) => !match.is2D);
  const oldestFirst = withPicture.toSorted((a, b) => a.createdMs - b.createdMs || (a.path < b.path ? -1 : 1));
  return oldestFirst.slice(0, -1).filter((match) => !match.isProtected);
}

/** What to do next to get under the limit; null when that is done or nothing helps. */
export function nextCleanupStep(cleanup: Cleanup): CleanupStep | null {
  if (!isOverLimit(cleanup) && !isDriveFull(cleanup)) return null;
  const untried = ({ path }: { path: string }) => !cleanup.tried.has(path);
  const videos = clearable(cleanup).filter(({ path }) => !cleanup.stuck.has(path));
  if (videos.length === 0) {
    // Their sources let them expire: demos go last, and not for a match that only could not be cleared this time.
    const [oldest] = cleanup.keptDemos.filter(untried).toSorted((a, b) => a.keptMs - b.keptMs);
    return oldest ? { action: 'drop-demo', path: oldest.path } : null;
  }
  const match = videos.find((video) => !video.isInUse && untried(video));
  if (!match) return null;
  // The smaller copy is written before the video goes.
  const canShrink = cleanup.shrinks && cleanup.freeGB >= matchRoomGB;
  return { action: canShrink ? 'shrink' : 'delete', path: match.path };
}

/** Why the storage isn't as the user wants it, once no step is left. */
export function blockedReason(cleanup: Cleanup): DiskStatus['cleanupBlockedReason'] {
  if (Array.from(cleanup.tried.values()).some((code) => code !== null)) return 'LOCKED';
  if (isDriveFull(cleanup)) return 'DISK_FULL';
  return isOverLimit(cleanup) && clearable(cleanup).length === 0 ? 'PROTECTED' : undefined;
}
