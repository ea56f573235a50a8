import { readdir, rm, writeFile } from 'node:fs/promises';
import { basename, dirname, extname, join } from 'node:path';
import { matchEndings, sidecarPathOf } from '../../../shared/media-paths.ts';
import type { Settings } from '../../../shared/records/settings.ts';
import type { AppEvents } from '../../app-events.ts';
import type { AppLog } from '../logging/app-log.ts';
import type { SettingsStore } from '../settings/settings-store.ts';
import { isBusyError } from '../storage/files/busy-file.ts';
import { companionsOf } from '../storage/files/companions.ts';
import { deleteWithRetry } from '../storage/files/delete-file.ts';
import { withFileLocked } from '../storage/files/file-lock.ts';
import { isThere } from '../storage/files/is-there.ts';
import type { HeldFiles } from './file-holds.ts';
import { leftMarked } from './left-files.ts';
import type { LibraryTree } from './library-tree.ts';

type Needs = {
  isOurs(videoPath: string): boolean;
  holds: HeldFiles;
  tree: LibraryTree;
  settings: SettingsStore;
  appEvents: AppEvents;
  log: AppLog;
};

const forgottenAfterMs = 5000;

/** Ends the name of a mark beside a match, from its deletion until nothing tells of it any more. */
const deleting = '.deleting';

/** Deletes matches and clips, with all that the app keeps about them. */
export class VideoDeletion {
  private readonly needs: Needs;

  constructor(needs: Needs) {
    this.needs = needs;
  }

  /** Throws, with everything left in place, when the video can't be deleted. */
  async delete(videoPath: string) {
    await this.deleteFiles(videoPath);
    await this.forget([videoPath]);
  }

  /** Answers the videos that are still there. */
  async deleteMany(videoPaths: readonly string[]): Promise<{ errors: string[] }> {
    const results = await Promise.allSettled(videoPaths.map((path) => this.deleteFiles(path)));
    const isDeleted = (_path: string, i: number) => results[i]?.status === 'fulfilled';
    await this.forget(videoPaths.filter(isDeleted));
    return { errors: videoPaths.filter((path, i) => !isDeleted(path, i)) };
  }

  /** What the last run of the app could not. */
  async finishCutOff(folder: string) {
    const gone: string[] = [];
    for (const videoPath of await leftMarked(folder, deleting)) {
      // Where there is a video, it never went, or another match has its name now.
      if (await isThere(videoPath)) await rm(`${videoPath}${deleting}`, { force: true }).catch(() => {});
      else gone.push(videoPath);
    }
    await this.deleteMany(gone);
  }

  private async deleteFiles(videoPath: string) {
    const { isOurs, holds, log } = this.needs;
    const name = basename(videoPath);
    if (!isOurs(videoPath) || !(isMatch(name) || extname(name) === '.mp4')) {
      throw new Error(`${name} is not in the library.`);
    }
    // The window closes what it plays.
    const release = holds.hold(videoPath);
    try {
      await holds.closed(videoPath);
      // A full drive may have no room for it.
      if (isMatch(name)) await writeFile(`${videoPath}${deleting}`, '').catch(() => {});
      await withFileLocked(videoPath, () => deleteWithRetry(videoPath, log.debug));
      // Until the window shows another match, it would open the file that is gone.
      setTimeout(release, forgottenAfterMs).unref();
    } catch (error) {
      release();
      await rm(`${videoPath}${deleting}`, { force: true }).catch(() => {});
      log.error(`Could not delete ${videoPath}:`, error);
      if (!isBusyError(error)) throw error;
      throw new Error(`Another app has ${name} open. Close it there and try again.`, { cause: error });
    }
    const folder = dirname(videoPath);
    const files = await readdir(folder).catch(() => []);
    for (const file of companionsOf(name, files).filter((companion) => isOwnCompanion(name, companion))) {
      const path = join(folder, file);
      // A change under way would write the file anew.
      await withFileLocked(path, () => rm(path, { recursive: true, force: true, maxRetries: 4 })).catch((error) =>
        log.warn(`Deleted ${videoPath}, but couldn't remove ${path}:`, error),
      );
    }
  }

  private async forget(videoPaths: readonly string[]) {
    if (videoPaths.length === 0) return;
    const { tree, settings, appEvents } = this.needs;
    const gone = new Set(videoPaths);
    await tree.change((lists) => ({
      ...lists,
      videoTree: lists.videoTree.filter(({ data }) => !('path' in data && gone.has(data.path))),
      protectedVideos: lists.protectedVideos.filter((path) => !gone.has(path)),
    }));
    const { clipNames, clipYoutubeIds } = settings.getSettings();
    const changes: Settings = {};
    if (videoPaths.some((path) => clipNames?.[path])) changes.clipNames = without(clipNames, gone);
    if (videoPaths.some((path) => clipYoutubeIds?.[path])) changes.clipYoutubeIds = without(clipYoutubeIds, gone);
    if (Object.keys(changes).length > 0) await settings.setSettings(changes);
    for (const path of videoPaths) appEvents.emit('videoDeleted', path);
    appEvents.emit('videoListUpdated');
    appEvents.emit('clipListUpdated');
    for (const path of videoPaths) {
      // A record that another program holds is removed at the next start.
      if (!(await isThere(sidecarPathOf(path)))) await rm(`${path}${deleting}`, { force: true }).catch(() => {});
    }
  }
}

const isMatch = (name: string) => matchEndings.includes(extname(name));

/** What the user put there under the same name, such as a copy in another format, is not ours to delete. */
function isOwnCompanion(video: string, companion: string) {
  const ending = companion.slice(basename(video, extname(video)).length);
  return ending === '.notes' || /\.json(\.gz)?(\.tmp|\.damaged-\d+)?$/.test(ending);
}

const without = (names: Record<string, string> = {}, gone: ReadonlySet<string>) =>
  Object.fromEntries(Object.entries(names).filter(([path]) => !gone.has(path)));
