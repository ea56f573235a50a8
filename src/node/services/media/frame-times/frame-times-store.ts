/*
 * Finds a video's frame times in memory first, then in a small file in the folder, and reads the
 * video only when neither has them. The size and modification time taken at the start of a call go
 * along to both places, so a changed video isn't answered from its old entry in memory. What was
 * read is saved before the call returns, and the folder is then trimmed.
 */
import { createHash } from 'node:crypto';
import { readdir, rm, stat } from 'node:fs/promises';
import { extname, join } from 'node:path';
import { askWorker } from '../../../processes/ask-worker.ts';
import { pathKey } from '../../storage/files/compare-paths.ts';
import { frameTimesInMemory, frameTimesOnDisk } from '../tuning.ts';
import { loadFrameTimes, saveFrameTimes, type VideoStamp } from './frame-times-file.ts';

type Needs = {
  /** Holds one small file a video. */
  folder: string;
  /** Reads the video itself, in a worker unless told otherwise. */
  readFrameTimes?(videoPath: string): Promise<Int32Array | null>;
};

const askFrameTimesWorker = (videoPath: string) =>
  askWorker<Int32Array | null>(join(import.meta.dirname, 'frame-times-worker'), videoPath);

/**
 * Holds the promise, not its result, so calls that come during a read share it.
 */
type Entry = VideoStamp & { times: Promise<Int32Array | null> };

export class FrameTimesStore {
  private readonly recent = new Map<string, Entry>();
  private readonly needs: Required<Needs>;

  constructor({ folder, readFrameTimes = askFrameTimesWorker }: Needs) {
    this.needs = { folder, readFrameTimes };
  }

  /** When each frame of a match video shows, in ms, rising; null for other files. */
  async frameTimes(videoPath: string): Promise<Int32Array | null> {
    if (extname(videoPath).toLowerCase() !== '.mkv') return null;
    const video = await stat(videoPath).catch(() => null);
    if (!video) return null;
    const { size, mtimeMs } = video;

    const key = pathKey(videoPath);
    let entry = this.recent.get(key);
    // With no entry, `undefined` differs from any size, so this covers the first call too.
    if (entry?.size !== size || entry.mtimeMs !== mtimeMs) {
      entry = { size, mtimeMs, times: this.load(videoPath, { size, mtimeMs }) };
    }
    // A map keeps the order of insertion. Putting the key back at the end makes the first key the
    // one unused for longest.
    this.recent.delete(key);
    this.recent.set(key, entry);
    const [oldest] = this.recent.keys();
    if (this.recent.size > frameTimesInMemory) this.recent.delete(oldest!);
    // A failed load is forgotten, so the next call tries again. A null that was loaded stays until
    // the file changes.
    return entry.times.catch(() => {
      this.recent.delete(key);
      return null;
    });
  }

  private async load(videoPath: string, stamp: VideoStamp) {
    const name = createHash('sha256').update(pathKey(videoPath)).digest('hex').slice(0, 32);
    const path = join(this.needs.folder, `${name}.frames`);
    const kept = await loadFrameTimes(path, stamp);
    if (kept) return kept;
    const times = await this.needs.readFrameTimes(videoPath);
    if (times) {
      await saveFrameTimes(path, stamp, times)
        .then(() => this.dropOldest())
        // A full disk costs only the next read.
        .catch(() => {});
    }
    return times;
  }

  private async dropOldest() {
    const { folder } = this.needs;
    const names = await readdir(folder);
    if (names.length <= frameTimesOnDisk) return;
    const files = await Promise.all(
      names.map(async (name) => ({ name, mtimeMs: (await stat(join(folder, name))).mtimeMs })),
    );
    const newestFirst = files.toSorted((a, b) => b.mtimeMs - a.mtimeMs);
    // `force` lets a file pass that is already gone.
    await Promise.all(newestFirst.slice(frameTimesOnDisk).map(({ name }) => rm(join(folder, name), { force: true })));
  }
}
