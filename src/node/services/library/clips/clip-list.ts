/*
 * Lists the MP4 files of the clips folder, newest first, with the names and YouTube ids that the
 * settings hold for them. The scan does all the work: it reads each file's facts and builds the
 * finished entry, which the `build` step only passes on. Each file also gets a key and a version,
 * by which a changed clip can be told from an unchanged one.
 */
import { readdir, stat } from 'node:fs/promises';
import { extname, join } from 'node:path';
import { readClipName } from '../../../../shared/library/clip-names.ts';
import { newestFirst } from '../../../../shared/library/list-updates.ts';
import type { LibraryClip } from '../../../../shared/records/library.ts';
import type { Settings } from '../../../../shared/records/settings.ts';
import type { AppLog } from '../../logging/app-log.ts';
import { isMissingError } from '../../storage/files/is-there.ts';
import { inParallel, type Scanned, WatchedList } from '../lists/watched-list.ts';

type Needs = {
  folder(): string;
  names(): Pick<Settings, 'clipNames' | 'clipYoutubeIds'>;
  onChanged(): void;
  log: AppLog;
};

type ClipFile = Scanned & { clip: LibraryClip };

/** The clips in their folder. */
export class ClipList extends WatchedList<ClipFile, LibraryClip> {
  private readonly needs: Needs;

  constructor(needs: Needs) {
    super({
      // Arrow functions, because `needs` is set only after `super` has returned.
      scan: () => this.findClips(),
      build: async (files) => files.map(({ clip }) => ({ entry: clip, cacheable: true })),
      assemble: (clips) => clips.toSorted(newestFirst.compare),
      onChanged: needs.onChanged,
    });
    this.needs = needs;
  }

  private async findClips(): Promise<ClipFile[]> {
    const { folder, log } = this.needs;
    try {
      // Takes .MP4 as well, and leaves out exports under way, whose names end differently.
      const names = (await readdir(folder())).filter((name) => extname(name).toLowerCase() === '.mp4');
      const found = await inParallel(names, (name) => this.read(name));
      return found.filter((item) => item !== null);
    } catch (error) {
      // Without the folder there are simply no clips yet, which is no error to log.
      if (!isMissingError(error)) log.error('Error sending clips:', error);
      return [];
    }
  }

  private async read(name: string): Promise<ClipFile | null> {
    const path = join(this.needs.folder(), name);
    try {
      const { mtimeMs, size } = await stat(path);
      const created = Math.floor(mtimeMs);
      const { clipNames, clipYoutubeIds } = this.needs.names();
      // Source and times are read from the file's name, so no video has to be opened for its
      // length.
      const { videoName, startSec, endSec } = readClipName(name);
      const [customName, youtubeVideoId] = [clipNames?.[path], clipYoutubeIds?.[path]];
      const clip: LibraryClip = {
        id: `clip-${created}`,
        path,
        name,
        size,
        created,
        duration: Math.max(0, endSec - startSec),
        sourceVideoName: videoName,
        customName,
        youtubeVideoId,
      };
      // The name and the YouTube id live in the settings: changing them leaves the file as it was,
      // so they have to be part of the version.
      return { key: path, version: JSON.stringify([created, size, customName, youtubeVideoId]), clip };
    } catch (error) {
      // A clip deleted between the listing and this look just drops out.
      if (!isMissingError(error)) this.needs.log.error('Error processing clip file:', error);
      return null;
    }
  }
}
