import { readdir, readFile, stat } from 'node:fs/promises';
import { basename, extname, join } from 'node:path';
import { newestFirst } from '../../../../shared/library/list-updates.ts';
import { sidecarPathOf } from '../../../../shared/media-paths.ts';
import type { LibraryVideo, VideoTreeNode } from '../../../../shared/records/library.ts';
import type { AppLog } from '../../logging/app-log.ts';
import { isMissingError } from '../../storage/files/missing-file.ts';
import { type Built, inParallel, type Scanned, WatchedList } from '../lists/watched-list.ts';
import type { EventDataLoader } from '../sidecar/event-data-loader.ts';
import { libraryVideoOf } from './library-video.ts';

type Needs = {
  /** The library first, then the folders of matches that wait for it. */
  matchFolders(): string[];
  videoTree(): readonly VideoTreeNode[];
  eventData: EventDataLoader;
  onChanged(): void;
  log: AppLog;
};

type MatchFiles = Scanned & { size: number; created: number; youtubeVideoId?: string };

const videoEndings = ['.mkv', '.mka'];
const filesAtOnce = 16;

/** Every match whose video and sidecar are both there. */
export class MatchList extends WatchedList<MatchFiles, LibraryVideo> {
  private readonly needs: Needs;

  constructor(needs: Needs) {
    super({
      scan: () => this.findMatches(),
      build: (item) => this.read(item),
      assemble: (videos) => videos.toSorted(newestFirst.compare),
      onChanged: needs.onChanged,
    });
    this.needs = needs;
  }

  /** One match by its files; null when it has no sidecar that can be read. */
  async lookUp(videoPath: string): Promise<LibraryVideo | null> {
    const item = await this.findMatch(videoPath, this.youtubeIds());
    return item && (await this.read(item)).entry;
  }

  private youtubeIds() {
    return new Map(
      this.needs.videoTree().flatMap((node) => (node.droppable ? [] : [[node.data.path, node.data.youtubeVideoId]])),
    );
  }

  private async findMatches(): Promise<MatchFiles[] | null> {
    const [library, ...others] = await Promise.allSettled(this.needs.matchFolders().map(listMatches));
    const held = others.flatMap((result) => (result.status === 'fulfilled' ? result.value : []));
    if (library?.status === 'rejected' && held.length === 0) {
      // A library that was never there is empty; one that is gone comes back with its drive.
      if (!isMissingError(library.reason)) this.needs.log.error('Error sending videos:', library.reason);
      return null;
    }
    const paths = library?.status === 'fulfilled' ? [...library.value, ...held] : held;
    const youtubeIds = this.youtubeIds();
    const found = await inParallel(paths, filesAtOnce, (path) => this.findMatch(path, youtubeIds));
    return found.filter((item) => item !== null);
  }

  private async findMatch(key: string, youtubeIds: Map<string, string | undefined>): Promise<MatchFiles | null> {
    try {
      const [video, json] = await Promise.all([stat(key), stat(sidecarPathOf(key))]);
      const youtubeVideoId = youtubeIds.get(key);
      const parts = [json.mtimeMs, json.ctimeMs, json.size, video.mtimeMs, video.size, youtubeVideoId ?? ''];
      return { key, version: parts.join(':'), size: video.size, created: video.mtimeMs, youtubeVideoId };
    } catch (error) {
      if (!isMissingError(error)) this.needs.log.error('Error processing video file:', error);
      return null;
    }
  }

  private async read({ key: path, size, created, youtubeVideoId }: MatchFiles): Promise<Built<LibraryVideo>> {
    const { eventData, log } = this.needs;
    const sidecarPath = sidecarPathOf(path);
    try {
      const loaded = eventData.loadEventData(sidecarPath, await readFile(sidecarPath, 'utf8'));
      if (!loaded) return { entry: null, cacheable: false };
      const entry = libraryVideoOf({ path, name: basename(path), size, created, youtubeVideoId }, loaded.eventData);
      return { entry, cacheable: !loaded.migrated };
    } catch (error) {
      if (!isMissingError(error)) log.error(`Error loading event data from ${sidecarPath}:`, error);
      return { entry: null, cacheable: false };
    }
  }
}

async function listMatches(folder: string): Promise<string[]> {
  const names = new Set(await readdir(folder));
  const isMatch = (name: string) => videoEndings.includes(extname(name)) && names.has(sidecarPathOf(name));
  return [...names].filter(isMatch).map((name) => join(folder, name));
}
