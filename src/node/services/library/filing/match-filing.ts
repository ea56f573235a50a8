/*
 * Moves matches between folders of the library's tree and between the buckets kept in their
 * sidecars. The two are stored apart: folders, names and the filing memory go through
 * `tree.change`, while a bucket is written into the match's own sidecar under a lock.
 * `setLifecycle` handles a request in that order, and `autoFile` acts on the rule for a demo
 * source. The coaching methods create the student's folder when needed and, unlike the other two,
 * emit no event. The only state kept between calls is the chain of sidecar reads that
 * `setLifecycle` queues on.
 */
import { basename } from 'node:path';
import {
  type CoachingLink,
  coachingLinkFolderId,
  ensureCoachingFolder,
  studentFolderName,
} from '../../../../shared/library/coaching-folders.ts';
import { sidecarPathOf } from '../../../../shared/media-paths.ts';
import type { VideoTreeNode } from '../../../../shared/records/library.ts';
import type { LifecycleBucket, ReviewProgress, Sidecar } from '../../../../shared/records/sidecar.ts';
import type { AppEvents } from '../../../app-events.ts';
import type { AppLog } from '../../logging/app-log.ts';
import { readJson, updateJsonLocked } from '../../storage/files/update-json.ts';
import type { LibraryTree } from '../library-tree.ts';
import { fileMatch, rememberFiling } from './file-match.ts';
import { treeTitle } from './tree-title.ts';

type Needs = {
  isOurs(videoPath: string): boolean;
  tree: LibraryTree;
  appEvents: AppEvents;
  now(): number;
  log: AppLog;
};

/**
 * The optional fields work apart from each other: without `folderId` and `customName` the tree
 * stays as it is, and without `bucket` the sidecar is not written.
 */
export type LifecycleChange = {
  videoPath: string;
  bucket?: LifecycleBucket;
  /** Null for the top. */
  folderId?: string | null;
  /**
   * An empty string gives the match no name of its own, but still counts as a request to file it.
   */
  customName?: string;
  fallbackText?: string;
};

/**
 * `reviewProgress` is missing on success when no bucket was asked for and the sidecar has none.
 */
export type LifecycleOutcome = { success: true; reviewProgress?: ReviewProgress } | { success: false; error: string };

/**
 * `/lib/a.mkv` and `/lib/a.mka` both give `a`; other endings stay on.
 */
const nameOf = (videoPath: string) => basename(videoPath).replace(/\.mk[av]$/, '');

/** Puts matches where the user, or a rule of theirs, wants them. */
export class MatchFiling {
  private readonly needs: Needs;
  /** Ends when every sidecar asked for so far has been read. */
  private reads: Promise<void> = Promise.resolve();

  constructor(needs: Needs) {
    this.needs = needs;
  }

  /**
   * Failures are logged in detail and answered with one fixed text, so callers check `success`
   * instead of catching.
   */
  async setLifecycle(change: LifecycleChange): Promise<LifecycleOutcome> {
    const { appEvents, log } = this.needs;
    try {
      const { videoPath } = change;
      // A path that `isOurs` turns down is not read, and ends in the same error as a missing
      // sidecar.
      const sidecar = this.needs.isOurs(videoPath) ? await this.readInOrder(videoPath) : null;
      if (!sidecar) throw new Error('Video metadata file not found');
      // The folder first: a match that leaves the New pile must have arrived somewhere.
      await this.file(change, sidecar);
      // With a bucket this is the progress just written, otherwise the one read at the start.
      const reviewProgress = change.bucket ? await this.setBucket(videoPath, change.bucket) : sidecar.reviewProgress;
      appEvents.emit('videoListUpdated');
      return { success: true, reviewProgress };
    } catch (error) {
      log.error('Error updating match lifecycle:', error);
      return { success: false, error: "Couldn't update this match" };
    }
  }

  /** By the rule for the match's demo source. What the user has put into a folder by hand stays there. */
  async autoFile(videoPath: string) {
    const { tree, appEvents, log } = this.needs;
    const sidecar = await readJson<Sidecar>(sidecarPathOf(videoPath));
    const source = sidecar?.demo?.source;
    // Covers a missing sidecar as well: without a source there is no rule to look up.
    if (!source) return;
    // Set inside the change and read after it, to tell whether a rule applied.
    let folder: VideoTreeNode | undefined;
    await tree.change((lists) => {
      const { videoTree, autoFileRules } = lists;
      // A node at the top has the parent `''` and does not count as filed, so a rule may still
      // move it.
      const isFiled = videoTree.some((node) => !node.droppable && node.data.path === videoPath && node.parent !== '');
      // The rule's id must belong to a folder in the tree; a rule for a folder that is gone finds
      // nothing.
      folder = videoTree.find(({ droppable, id }) => droppable && id === autoFileRules[source]);
      if (isFiled) folder = undefined;
      if (!folder) return lists;
      const filed = fileMatch(lists, {
        path: videoPath,
        nodeId: sidecar.metadata?.id || videoPath,
        fallbackText: treeTitle(sidecar, `${nameOf(videoPath)}.json`),
        parent: folder.id,
      });
      // Builds on the lists that `fileMatch` returned, so the move and its memory land in one
      // change.
      return rememberFiling(filed, folder.id, source);
    });
    if (!folder) return;
    log.info(`Auto-filed ${basename(videoPath)} into ${folder.text} (rule: ${source})`);
    appEvents.emit('videoListUpdated');
  }

  /** Answers the student's folder. */
  async coachingFolder(link: CoachingLink): Promise<string> {
    await this.needs.tree.change((lists) => ensureCoachingFolder(lists, link));
    // The id follows from the link alone, so it needs no lookup in the changed lists.
    return coachingLinkFolderId(link.linkId);
  }

  /**
   * Creates the folder and files the match in one change, so the parent is in the lists before the
   * match is put under it.
   */
  async fileUnderCoaching(match: CoachingLink & { videoPath: string; nodeId: string; fallbackText: string }) {
    const { videoPath: path, nodeId, fallbackText } = match;
    const parent = coachingLinkFolderId(match.linkId);
    await this.needs.tree.change((lists) =>
      fileMatch(ensureCoachingFolder(lists, match), { path, nodeId, fallbackText, parent }),
    );
    this.needs.log.info(`[coaching] filed ${basename(path)} under Coaching/${studentFolderName(match)}`);
    return parent;
  }

  /** Matches that are filed together are read at the same time, but keep their order in the folder. */
  private async readInOrder(videoPath: string) {
    // Taken before `reads` is replaced, with no await between, so that calls made together line
    // up. For A and then B, both reads start at once, but B goes on only after A's read has
    // settled.
    const before = this.reads;
    const reading = readJson<Sidecar>(sidecarPathOf(videoPath));
    // Without an outcome: each would hold all sidecars before it.
    this.reads = Promise.allSettled([before, reading]).then(() => {});
    // Never rejects, so one unreadable sidecar does not fail the matches queued behind it. A
    // failure of `reading` itself reaches the caller through the return.
    await before;
    return reading;
  }

  private async file(change: LifecycleChange, { metadata, demo }: Sidecar) {
    const { videoPath, folderId, customName, fallbackText } = change;
    // Tests for undefined alone, because null is a real choice: the top of the tree.
    if (folderId === undefined && customName === undefined) return;
    const outcome = await this.needs.tree.change((lists) => {
      // Null turns into `''`, the parent of nodes at the top, while undefined is passed on, so a
      // mere rename names no folder.
      const filed = fileMatch(lists, {
        path: videoPath,
        nodeId: metadata?.id || videoPath,
        fallbackText: fallbackText || nameOf(videoPath),
        parent: folderId === null ? '' : folderId,
        text: customName || undefined,
      });
      // Only a real folder is remembered for the source; a move to the top or a rename is not.
      return folderId ? rememberFiling(filed, folderId, demo?.source) : filed;
    });
    // Thrown so that `setLifecycle` stops before it writes the bucket.
    if (!outcome.success) throw new Error(outcome.error);
  }

  private async setBucket(videoPath: string, bucket: LifecycleBucket) {
    // Read once, so that a defaulted `lastWatchedAt` equals `bucketAssignedAt`.
    const now = this.needs.now();
    let reviewProgress: ReviewProgress | undefined;
    await updateJsonLocked<Sidecar>(sidecarPathOf(videoPath), (current) => {
      if (!current) return null;
      // Starts from the sidecar as it is under the lock, not from the earlier read, so progress
      // saved in between is kept. With only `watchedSeconds: 40` stored, the total becomes 0 and
      // the last watch becomes now.
      const { watchedSeconds = 0, totalSeconds = 0, lastWatchedAt = now } = current.reviewProgress ?? {};
      // Built from these five fields alone: a field added to `ReviewProgress` must be listed here
      // to survive a change of bucket.
      reviewProgress = { watchedSeconds, totalSeconds, lastWatchedAt, bucket, bucketAssignedAt: now };
      return { ...current, reviewProgress };
    });
    // Still unset when the sidecar was gone by the time the lock was held.
    if (!reviewProgress) throw new Error('Video metadata file not found');
    return reviewProgress;
  }
}
