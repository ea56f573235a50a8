/*
 * Finds the videos that have a sidecar beside them and turns them into list entries. The base
 * class drives this through the callbacks given to its constructor: a scan yields files with a
 * version, the build reads files into entries, and the assembly sorts them. A scan looks at just
 * the named matches if it can, otherwise at all folders; both leave their result in `found`, from
 * which the next partial scan starts. Large builds are shared out to worker processes, and what
 * those can't settle is read here.
 */
import { readdir } from 'node:fs/promises';
import { availableParallelism } from 'node:os';
import { basename, extname, join } from 'node:path';
import { type KeptVideo, keptVideo } from '../../../../shared/library/kept-video.ts';
import { newestFirst } from '../../../../shared/library/list-updates.ts';
import { matchEndings, sidecarPathOf } from '../../../../shared/media-paths.ts';
import type { VideoTreeNode } from '../../../../shared/records/library.ts';
import { askWorker } from '../../../processes/ask-worker.ts';
import type { AppLog } from '../../logging/app-log.ts';
import { isMissingError } from '../../storage/files/is-there.ts';
import { statAll } from '../../storage/files/stat-all.ts';
import { type Built, inParallel, type Scanned, WatchedList } from '../lists/watched-list.ts';
import type { EventDataLoader } from '../sidecar/event-data-loader.ts';
import type { MatchCache } from './match-cache.ts';
import { type MatchFile, type ReadAhead, readMatch } from './read-match.ts';

type Needs = {
  /** The library first, then the folders of matches that wait for it. */
  matchFolders(): string[];
  videoTree(): readonly VideoTreeNode[];
  eventData: EventDataLoader;
  cache: MatchCache;
  onChanged(): void;
  log: AppLog;
};

/** To start another process for fewer takes longer than to read them. */
const matchesPerWorker = 100;
const maxWorkers = 4;
/** Beyond these, a look at all matches is as quick. */
const changesAtOnce = 50;

/** Every match whose video and sidecar are both there. */
export class MatchList extends WatchedList<MatchFile & Scanned, KeptVideo> {
  /**
   * The last scan's result. Undefined until a full scan has succeeded, and until then named
   * changes can't be applied.
   */
  private found: readonly (MatchFile & Scanned)[] | undefined;
  /**
   * The library folder that was last listed with success. It tells a drive that is away from a
   * move to another library.
   */
  private listedFolder: string | undefined;
  private readonly needs: Needs;

  constructor(needs: Needs) {
    super({
      // Only undefined leads on to the full scan: an empty array from `findChanges` is an answer
      // too.
      scan: async (names) => (names && (await this.findChanges(names))) ?? this.findMatches(),
      build: (files, known) => this.read(files, (path) => known.get(path)?.entry ?? undefined),
      assemble: (videos) => videos.toSorted(newestFirst.compare),
      onChanged: needs.onChanged,
      load: () => needs.cache.load(),
      save: (known) => needs.cache.save(known),
    });
    // The callbacks above use `this.needs`, so none of them may run before the base constructor
    // has returned.
    this.needs = needs;
  }

  /** Undefined where only a look at all of them tells. */
  private async findChanges(names: ReadonlySet<string>) {
    // Names are looked up in the library only, not in the folders of waiting matches.
    const [library = ''] = this.needs.matchFolders();
    if (!this.found || names.size > changesAtOnce) return undefined;
    // "3.json" and "3.mkv" both become "3", so a change to either file leads to the same match.
    const titles = new Set([...names].map((name) => basename(name, extname(name))));
    // The name doesn't tell the video's ending, so each one is tried; `describe` drops those that
    // don't exist.
    const paths = new Set([...titles].flatMap((title) => matchEndings.map((ending) => join(library, title + ending))));
    const [before, others] = [true, false].map((isChanged) =>
      this.found!.filter(({ key }) => paths.has(key) === isChanged),
    );
    const changed = await this.describe([...paths]);
    // A match that is gone may have gone with its drive.
    if (changed.length < before!.length) return undefined;
    // The changed ones go to the end, whatever their age: the order is made in `assemble`.
    return (this.found = [...others!, ...changed]);
  }

  /**
   * Null leaves the list as it stands, while an empty array clears it.
   */
  private async findMatches() {
    const folders = this.needs.matchFolders();
    // One folder that can't be listed must not lose the matches of the others.
    const [library, ...others] = await Promise.allSettled(folders.map(listMatches));
    const held = others.flatMap((result) => (result.status === 'fulfilled' ? result.value : []));
    if (library?.status === 'rejected' && held.length === 0) {
      // A library that was never there is empty; one that is gone comes back with its drive.
      if (!isMissingError(library.reason)) this.needs.log.error('Error sending videos:', library.reason);
      return this.listedFolder === undefined || this.listedFolder === folders[0] ? null : [];
    }
    if (library?.status === 'fulfilled') this.listedFolder = folders[0];
    const found = await this.describe(library?.status === 'fulfilled' ? [...library.value, ...held] : held);
    // Sorted here as well as in `assemble`, so that the newest are first in line to be read.
    return (this.found = found.toSorted((a, b) => b.created - a.created));
  }

  private async describe(videoPaths: readonly string[]): Promise<(MatchFile & Scanned)[]> {
    const youtubeIds = new Map(
      this.needs.videoTree().flatMap((node) => (node.droppable ? [] : [[node.data.path, node.data.youtubeVideoId]])),
    );
    // Two paths for each video, side by side: video 3 has its own result at 6 and its sidecar's at
    // 7.
    const found = await statAll(videoPaths.flatMap((path) => [path, sidecarPathOf(path)]));
    return videoPaths.flatMap((key, i) => {
      const [video, json] = found.slice(i * 2, i * 2 + 2);
      const failure = [video, json].find((result) => result instanceof Error);
      if (failure && !isMissingError(failure)) this.needs.log.error('Error processing video file:', failure);
      if (!video || !json || video instanceof Error || json instanceof Error) return [];
      const youtubeVideoId = youtubeIds.get(key);
      // Whatever can change an entry has to be in here, or a kept entry would outlive the change.
      // The YouTube id comes from the video tree, so no file time would show it.
      const parts = [json.mtimeMs, json.ctimeMs, json.size, video.mtimeMs, video.size, youtubeVideoId ?? ''];
      // `created` is the time the video was last modified.
      return { key, version: parts.join(':'), size: video.size, created: video.mtimeMs, youtubeVideoId };
    });
  }

  private async read(
    files: readonly (MatchFile & Scanned)[],
    before: (path: string) => KeptVideo | undefined,
  ): Promise<Built<KeptVideo>[]> {
    const { eventData, log } = this.needs;
    // Below 100 files `ahead` is empty, so each file is read in this process.
    const ahead = files.length >= matchesPerWorker ? await this.readAhead(files) : [];
    return inParallel([...files.entries()], async ([i, file]) => {
      // Null from a worker means that the match needs more than reading. `readMatch` then does it
      // in full, with the former entry at hand in case the record is damaged.
      const known = ahead[i];
      return known ? { entry: known, cacheable: true } : readMatch(file, before(file.key), eventData, log);
    });
  }

  /** A whole library at once is too much for the process that everything waits for. */
  private async readAhead(files: readonly MatchFile[]): Promise<(KeptVideo | null)[]> {
    const { log } = this.needs;
    // At least one, since there are 100 files or more. With 450 files and enough processors it is
    // 4, with shares of 113, 113, 113 and 111.
    const workerCount = Math.min(maxWorkers, availableParallelism(), Math.floor(files.length / matchesPerWorker));
    const share = Math.ceil(files.length / workerCount);
    const shares = Array.from({ length: workerCount }, (_, i) => files.slice(i * share, (i + 1) * share));
    const worker = join(import.meta.dirname, 'match-reader-worker');
    const answers = await Promise.all(
      shares.map(async (part) => {
        try {
          // The worker can't write to this log, so its lines come back with the answer.
          const { matches, lines } = await askWorker<ReadAhead>(worker, part);
          for (const { level, line } of lines) log[level](line);
          return matches.map((match) => match && keptVideo(match));
        } catch (error) {
          log.warn('Matches are read one by one:', error);
          // One null for each file keeps the later shares in line with `files`, whose index `read`
          // relies on.
          return part.map(() => null);
        }
      }),
    );
    return answers.flat();
  }
}

/**
 * Rejects if the folder can't be read; `findMatches` needs that to tell a missing library from an
 * empty one.
 */
async function listMatches(folder: string): Promise<string[]> {
  const names = new Set(await readdir(folder));
  const isMatch = (name: string) => matchEndings.includes(extname(name)) && names.has(sidecarPathOf(name));
  return [...names].filter(isMatch).map((name) => join(folder, name));
}
