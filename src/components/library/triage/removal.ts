/*
 * Deletes matches for good, or shrinks them to their 2D data, and tells the user how it went.
 * Deleting hides the matches through the shared status first, then brings back those whose files
 * could not go. Shrinking passes through convert(), which remembers the paths under way so that
 * canShrink() refuses a second request. A single shrink reports through notices, while deletions
 * and shrinking several report through the status line.
 */
import { messageOf } from '../../../shared/error-message.ts';
import { formatSize } from '../../../shared/format-size.ts';
import type { LibraryVideo } from '../../../shared/records/library.ts';
import type { ConvertTo2DOutcome } from '../../../shared/records/video-jobs.ts';
import type { NoticeStore } from '../../notices/notice-store.ts';
import type { UsageEvents } from '../../usage/usage-events.ts';
import { canShrink, isNewMatch } from '../match-facts.ts';
import { matchCount, nameOrCount } from './match-words.ts';
import type { TriageStatus } from './triage-status.ts';

/**
 * Removal takes many of these functions out of the object before calling them, so they must work
 * without their this.
 */
export type RemovalNeeds = {
  status: TriageStatus;
  notices: Pick<NoticeStore, 'success' | 'error'>;
  /** Rejects when the file can't go. */
  deleteMatch(videoPath: string): Promise<unknown>;
  /** Answers the paths that are still there. */
  deleteMatches(videoPaths: string[]): Promise<{ errors: string[] }>;
  /** Rejects with a sentence for the user. */
  convertTo2D(videoPath: string): Promise<ConvertTo2DOutcome>;
  isShrinking(videoPath: string): boolean;
  nameOf(video: LibraryVideo): string;
  /** Whether the match is on the review page. */
  isOpen(video: LibraryVideo): boolean;
  /** Goes on with the new match that follows. */
  openNextNew(after: LibraryVideo): void;
  capture: UsageEvents['capture'];
};

/** Deletes matches, or only their picture. */
export class Removal {
  /** Asked for and not yet in the queue of the main process. */
  private readonly shrinking = new Set<string>();
  private readonly needs: RemovalNeeds;

  constructor(needs: RemovalNeeds) {
    this.needs = needs;
  }

  /**
   * The matches are settled before the first await, so they leave the pile while the files are
   * still being deleted. Paths that failed are unsettled again; those that are gone stay settled
   * here.
   */
  async delete(videos: readonly LibraryVideo[], source: string) {
    const { status, nameOf, capture, isOpen, openNextNew } = this.needs;
    const paths = videos.map(({ path }) => path);
    status.settle(paths, 'delete');
    // A rejected call has become a list of paths by now, so the lines that bring matches back
    // still run.
    const failed = new Set(await this.pathsLeft(paths));
    status.unsettle([...failed]);
    const gone = videos.filter(({ path }) => !failed.has(path));
    if (gone.length > 0) {
      const [only] = videos;
      // What was asked for decides the form, what is gone gives the number: three matches with one
      // failure are reported as a batch of 2.
      const what = videos.length === 1 ? { map_name: only?.metadata.mapName } : { batch: true, count: gone.length };
      capture('VIDEO_DELETED', { source, ...what });
      status.countDeleted(gone.length);
    }
    if (failed.size > 0) {
      const text =
        gone.length > 0
          ? `Deleted ${gone.length}, ${failed.size} still in use. Try those again in a moment.`
          : 'That file is still in use. Try again in a moment.';
      status.notify({ tone: 'error', text });
    } else {
      const freed = gone.reduce((sum, { size }) => sum + size, 0);
      const text = `Deleted ${nameOrCount(gone.map(nameOf))}${gone.length > 1 ? ` · freed ${formatSize(freed)}` : ''}`;
      status.notify({ tone: 'done', text });
    }
    // Moves on when the match on the review page is among those deleted and at least one of them
    // was new. Deleting kept matches alone leaves the page where it is.
    const open = gone.find(isOpen);
    if (open && gone.some(isNewMatch)) openNextNew(open);
  }

  canShrink(video: LibraryVideo) {
    return canShrink(video) && !this.isShrinking(video.path);
  }

  /**
   * The set covers the time from the request until convertTo2D settles, the other check covers
   * jobs that were begun elsewhere or are already in the queue.
   */
  isShrinking(path: string) {
    return this.shrinking.has(path) || this.needs.isShrinking(path);
  }

  async shrink(video: LibraryVideo) {
    const { notices, nameOf } = this.needs;
    const { path } = video;
    // Comes before the usage event, so that a repeated request is neither counted nor sent.
    if (!this.canShrink(video)) return;
    this.captureShrink([video]);
    const options = { key: `convert:${path}`, icon: 'convert', videoPath: path } as const;
    try {
      const result = await this.convert(path);
      // Nothing was freed, so there is nothing to announce.
      if (result.outcome === 'already-2d') return;
      const rest = result.keptAudio
        ? 'Audio, notes, and the 2D replay are still here.'
        : 'Notes and the 2D replay are still here.';
      notices.success('Shrunk to 2D', { ...options, detail: `Freed ${formatSize(result.freedBytes)}. ${rest}` });
    } catch (error) {
      notices.error(`Couldn't shrink ${nameOf(video)}`, { ...options, detail: messageOf(error) });
    }
  }

  async shrinkAll(videos: readonly LibraryVideo[]) {
    const { status, nameOf } = this.needs;
    this.captureShrink(videos);
    const what = nameOrCount(videos.map(nameOf));
    status.notify({ tone: 'working', text: `Shrinking ${what} to 2D` });
    // One failure must not hide the results of the others, so each answer is waited for.
    const answers = await Promise.allSettled(videos.map(({ path }) => this.convert(path)));
    const errors = answers.flatMap((answer) => (answer.status === 'rejected' ? messageOf(answer.reason) : []));
    // Matches that were 2D already count neither as errors nor as shrunk.
    const freed = answers.flatMap((answer) =>
      answer.status === 'fulfilled' && answer.value.outcome === 'converted' ? answer.value.freedBytes : [],
    );
    if (errors.length > 0) {
      console.warn('Failed to convert to 2D:', ...errors);
      // With 5 matches, 3 shrunk and 2 refused for the same reason, this reads "Shrunk 3 of 5 to
      // 2D." and the set below gives the reason once.
      const start = freed.length > 0 ? `Shrunk ${freed.length} of ${videos.length} to 2D.` : `Couldn't shrink ${what}.`;
      return status.notify({ tone: 'error', text: [start, ...new Set(errors)].join(' ') });
    }
    if (freed.length === 0) {
      return status.notify({
        tone: 'done',
        text: videos.length === 1 ? `${what} is already 2D only` : 'Those are already 2D only',
      });
    }
    const size = formatSize(freed.reduce((sum, bytes) => sum + bytes, 0));
    // If 3 of 5 were shrunk and the rest were 2D before, this says "3 matches" instead of naming
    // what was asked for.
    const shrunk = freed.length === videos.length ? what : matchCount(freed.length);
    status.notify({ tone: 'done', text: `Shrunk ${shrunk} to 2D · freed ${size}` });
  }

  private async convert(path: string) {
    this.shrinking.add(path);
    try {
      // The await matters: without it the finally block would remove the path while the conversion
      // still runs.
      return await this.needs.convertTo2D(path);
    } finally {
      this.shrinking.delete(path);
    }
  }

  private captureShrink(videos: readonly LibraryVideo[]) {
    const [only] = videos;
    const what =
      videos.length === 1 && only
        ? { map_name: only.metadata.mapName, size_bytes: only.size, pov_render: Boolean(only.povRender) }
        : { batch: true, count: videos.length };
    this.needs.capture('VIDEO_CONVERTED_TO_2D_ONLY', what);
  }

  /**
   * Answers the paths that were not deleted and turns a rejection into that answer too. If the
   * call for several matches rejects as a whole, none of them is taken as gone.
   */
  private async pathsLeft(paths: string[]): Promise<string[]> {
    const { deleteMatch, deleteMatches } = this.needs;
    const [only] = paths;
    try {
      if (paths.length === 1 && only) await deleteMatch(only);
      else return (await deleteMatches(paths)).errors;
      return [];
    } catch (error) {
      console.warn(paths.length === 1 ? 'Failed to delete match:' : 'Failed to delete matches:', error);
      return paths;
    }
  }
}
