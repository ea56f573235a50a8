/*
 * Lists the matches that have notes by scanning the match folders and each folder of pro matches
 * for sidecars. findSidecars gives every file a version, read turns one file into an entry or
 * null, and assemble sorts the entries. Parsing is the slow part, so read first asks the index of
 * empty files, then searches the raw bytes, and loads the sidecar only if both leave it open.
 */
import { readdir, readFile } from 'node:fs/promises';
import { basename, extname, join } from 'node:path';
import { latestMatchFirst } from '../../../../shared/library/list-updates.ts';
import { matchEndings } from '../../../../shared/media-paths.ts';
import type { LibraryNotes } from '../../../../shared/records/library.ts';
import type { AppLog } from '../../logging/app-log.ts';
import { isMissingError } from '../../storage/files/is-there.ts';
import { statAll } from '../../storage/files/stat-all.ts';
import { type Built, inParallel, type Scanned, WatchedList } from '../lists/watched-list.ts';
import type { EventDataLoader } from '../sidecar/event-data-loader.ts';
import type { EmptyNotesIndex } from './empty-notes-index.ts';
import { listedNotesOf } from './listed-notes.ts';
import type { CalloutsOf } from './note-places.ts';

type Needs = {
  matchFolders(): string[];
  /** Holds one folder a match. */
  proFolder(): string;
  eventData: EventDataLoader;
  index: EmptyNotesIndex;
  calloutsOf: CalloutsOf;
  onChanged(): void;
  log: AppLog;
};

type NotesFile = Scanned & { videoPath: string; videoExists: boolean };

/** The notes of every match, also of those whose video is gone. */
export class NotesList extends WatchedList<NotesFile, LibraryNotes> {
  /**
   * The sidecars of the last scan that succeeded; a failed scan leaves them as they were. They are
   * handed to the index with each save.
   */
  private keys: ReadonlySet<string> = new Set();
  private readonly needs: Needs;

  constructor(needs: Needs) {
    super({
      scan: () => this.findSidecars(),
      build: (items) => inParallel(items, (item) => this.read(item)),
      assemble: (matches) => {
        needs.index.save(this.keys);
        return matches.toSorted(latestMatchFirst.compare);
      },
      onChanged: needs.onChanged,
    });
    this.needs = needs;
  }

  private async findSidecars(): Promise<NotesFile[]> {
    const { matchFolders, proFolder, index, log } = this.needs;
    // read asks the index about each file, so it must be loaded before the scan hands over any.
    await index.load();
    try {
      const proFolders = await listFolder(proFolder());
      const folders = [...matchFolders(), ...proFolders.map((name) => join(proFolder(), name))];
      const found = (await inParallel(folders, listSidecars)).flat();
      const facts = await statAll(found.map(({ key }) => key));
      // facts[i] belongs to found[i]. A file that vanished or couldn't be examined since the
      // folder was listed is left out.
      const there = found.flatMap((file, i) => {
        const fact = facts[i];
        if (!fact || fact instanceof Error) return [];
        // The video's presence is part of the version, because the entry shows it and the sidecar
        // itself doesn't change when a video comes or goes.
        return { ...file, version: [fact.mtimeMs, fact.ctimeMs, fact.size, file.videoExists].join(':') };
      });
      this.keys = new Set(there.map(({ key }) => key));
      return there;
    } catch (error) {
      log.error('Error getting all notes:', error);
      return [];
    }
  }

  private async read({ key, version, videoPath, videoExists }: NotesFile): Promise<Built<LibraryNotes>> {
    const { index, eventData, calloutsOf, log } = this.needs;
    if (index.isEmpty(key, version)) return { entry: null, cacheable: true };
    try {
      const content = await readFile(key);
      if (!mayHoldNotes(content)) {
        index.add(key, version);
        return { entry: null, cacheable: true };
      }
      const loaded = eventData.loadEventData(key, content.toString());
      // A file that couldn't be loaded may be readable next time, so its null is not to be kept.
      if (!loaded) return { entry: null, cacheable: false };
      const cacheable = !loaded.migrated;
      const notes = listedNotesOf(videoPath, loaded.eventData, calloutsOf);
      // Notes may be there and yet none to list, for example when all are deleted. The byte search
      // can't tell that, so the index remembers it for this version.
      if (notes.length === 0) {
        if (cacheable) index.add(key, version);
        return { entry: null, cacheable };
      }
      const { metadata = null, proMatch } = loaded.eventData;
      const videoName = basename(videoPath, extname(videoPath));
      return { entry: { videoName, videoPath, videoExists, metadata, proMatch, notes }, cacheable };
    } catch (error) {
      // A sidecar deleted between scan and read is no error worth logging.
      if (!isMissingError(error)) log.error(`Error reading file ${key}:`, error);
      return { entry: null, cacheable: false };
    }
  }
}

const listFolder = (folder: string): Promise<string[]> =>
  readdir(folder).catch((error) => {
    // ENOTDIR comes up when a plain file lies among the pro match folders.
    if (isMissingError(error) || error.code === 'ENOTDIR') return [];
    throw error;
  });

async function listSidecars(folder: string): Promise<Omit<NotesFile, 'version'>[]> {
  const names = new Set(await listFolder(folder));
  return [...names]
    .filter((name) => name.endsWith('.json'))
    .map((name) => {
      const title = basename(name, '.json');
      // With several videos of one title, the first of matchEndings wins. Without one, the path
      // ends in .mkv so that the notes still have a video path to go by.
      const video = matchEndings.map((ending) => title + ending).find((file) => names.has(file));
      return {
        key: join(folder, name),
        videoPath: join(folder, video ?? `${title}.mkv`),
        videoExists: video !== undefined,
      };
    });
}

/** Most sidecars hold none, and to parse them would take far longer. */
function mayHoldNotes(content: Buffer): boolean {
  const key = '"notes"';
  for (let at = content.indexOf(key); at >= 0; at = content.indexOf(key, at + 1)) {
    // Latin1 turns each byte into one character, so cutting after 64 bytes can't split one.
    // Without white space, ':[{"v"' means notes, while ':[]' and ':null' mean none. A bare ':' or
    // ':[' means that the 64 bytes ended too early to tell, which counts as a yes. A "notes" that
    // is a value has no colon after it, and the search goes on.
    const after = content.toString('latin1', at + key.length, at + key.length + 64).replace(/\s/g, '');
    if (/^:\[?$|^:\[[^\]]/.test(after)) return true;
  }
  return false;
}
