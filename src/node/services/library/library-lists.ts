/*
 * Connects the lists of matches, clips and notes with the folders they are read from. Folder
 * watches refresh the lists, and each list reports a change as an app event of its own. Events
 * about videos, clips and settings come in the other way and are passed to the watches, so both
 * causes end in the same refresh functions. Notes stay unread until `followNotes` is called for
 * the first time.
 */
import { extname } from 'node:path';
import { matchEndings } from '../../../shared/media-paths.ts';
import type { Settings } from '../../../shared/records/settings.ts';
import type { AppEvents } from '../../app-events.ts';
import type { AppLog } from '../logging/app-log.ts';
import type { SettingsStore } from '../settings/settings-store.ts';
import { libraryPaths } from '../storage/folders.ts';
import { ClipList } from './clips/clip-list.ts';
import { LiveList } from './lists/live-list.ts';
import { MatchCache } from './matches/match-cache.ts';
import { MatchList } from './matches/match-list.ts';
import { EmptyNotesIndex } from './notes/empty-notes-index.ts';
import type { CalloutsOf } from './notes/note-places.ts';
import { NotesList } from './notes/notes-list.ts';
import type { EventDataLoader } from './sidecar/event-data-loader.ts';

type Needs = {
  paths: { heldMatches: string; emptyNotes: string; matchCache: string };
  settings: SettingsStore;
  appEvents: AppEvents;
  eventData: EventDataLoader;
  calloutsOf: CalloutsOf;
  log: AppLog;
};

/** What the library holds, kept true to its folders. */
export class LibraryLists {
  readonly matches: MatchList;
  readonly clips: ClipList;
  /**
   * Handed out through `followNotes` alone, because that call has to switch the refreshing on.
   */
  private readonly notes: NotesList;
  private readonly libraryWatch: LiveList;
  private readonly clipWatch: LiveList;
  private readonly proWatch: LiveList;
  /**
   * Goes from false to true once; `stop` does not reset it.
   */
  private followsNotes = false;
  /**
   * The settings seen last, against which `onSettings` compares new ones.
   */
  private watched: Settings;
  private readonly needs: Needs;

  constructor(needs: Needs) {
    this.needs = needs;
    const { paths, settings, appEvents, log } = needs;
    // A function, so that each use reads the current settings and a changed output path needs no
    // new lists.
    const folders = () => libraryPaths(settings.getSettings());
    // Matches and notes are read from both folders, while the library watch below looks at the
    // first alone.
    const matchFolders = () => [folders().library, paths.heldMatches];
    this.watched = settings.getSettings();

    this.matches = new MatchList({
      ...needs,
      matchFolders,
      cache: new MatchCache({ path: paths.matchCache, log }),
      videoTree: () => settings.getSettings().videoTree ?? [],
      onChanged: () => appEvents.emit('matchesListed'),
    });
    this.clips = new ClipList({
      folder: () => folders().clips,
      names: () => settings.getSettings(),
      onChanged: () => appEvents.emit('clipsListed'),
      log,
    });
    this.notes = new NotesList({
      ...needs,
      matchFolders,
      proFolder: () => folders().pros,
      index: new EmptyNotesIndex({ path: paths.emptyNotes, log }),
      onChanged: () => appEvents.emit('notesListed'),
    });

    this.libraryWatch = new LiveList({
      label: 'Library watcher',
      folder: () => folders().library,
      // `LibraryFolder` makes it, and tells when it can't.
      mayBeMissing: true,
      // Only the last ending counts: `a.json` is judged by `.json`, but `a.json.tmp` by `.tmp`.
      concerns: (name) => ['.json', ...matchEndings].includes(extname(name)),
      // Matches are refreshed by the names that changed. Notes live in the same sidecars, so they
      // are refreshed along with them once they are followed.
      refresh: (names) => Promise.all([this.matches.refresh(names), this.refreshNotes()]),
      log,
    });
    this.clipWatch = new LiveList({
      label: 'Clips watcher',
      folder: () => folders().clips,
      mayBeMissing: true,
      concerns: (name) => extname(name) === '.mp4',
      refresh: () => this.clips.refresh(),
      log,
    });
    this.proWatch = new LiveList({
      label: 'Pros notes watcher',
      folder: () => folders().pros,
      mayBeMissing: true,
      // No name is filtered out here, unlike in the other two watches.
      concerns: () => true,
      refresh: () => this.refreshNotes(),
      log,
    });
  }

  /**
   * Leaves out the pros watch, which waits for `followNotes`.
   */
  start() {
    const { appEvents } = this.needs;
    this.libraryWatch.start();
    this.clipWatch.start();
    appEvents.on('videoListUpdated', this.onVideos);
    appEvents.on('clipListUpdated', this.onClips);
    appEvents.on('settingsUpdated', this.onSettings);
  }

  stop() {
    const { appEvents } = this.needs;
    appEvents.off('videoListUpdated', this.onVideos);
    appEvents.off('clipListUpdated', this.onClips);
    appEvents.off('settingsUpdated', this.onSettings);
    for (const watch of [this.libraryWatch, this.clipWatch, this.proWatch]) watch.stop();
  }

  /** Kept from the first call on: most users never open their notebook, and it takes a look into every match. */
  followNotes() {
    if (!this.followsNotes) {
      // Set before the watch starts, since a refresh does nothing while this is false.
      this.followsNotes = true;
      this.proWatch.start();
    }
    return this.notes.list;
  }

  /** For matches that lie too deep for the watches. */
  notesChanged() {
    // Borrows the pros watch for its delayed refresh, which ends in `refreshNotes` and so has no
    // effect before the notes are followed.
    this.proWatch.refreshSoon();
  }

  private async refreshNotes() {
    if (this.followsNotes) await this.notes.refresh();
  }

  /**
   * Arrow functions in fields keep `this` and stay the same object, which `off` needs to find what
   * `on` was given.
   */
  private readonly onVideos = () => this.libraryWatch.refreshSoon();
  private readonly onClips = () => this.clipWatch.refreshSoon();

  private readonly onSettings = (settings: Settings) => {
    const before = this.watched;
    // Replaced before the comparisons, so the early return below also leaves the new settings as
    // the next baseline.
    this.watched = settings;
    // The watched folders follow from the settings, so the watches are started again instead of
    // being asked to refresh, the pros watch only if it was in use.
    if (settings.outputPath !== before.outputPath) {
      this.libraryWatch.start();
      this.clipWatch.start();
      if (this.followsNotes) this.proWatch.start();
      return;
    }
    // Compared by identity: a tree or name list counts as changed when it is another object, and
    // other settings cause no refresh.
    if (settings.videoTree !== before.videoTree) this.onVideos();
    if (settings.clipNames !== before.clipNames || settings.clipYoutubeIds !== before.clipYoutubeIds) this.onClips();
  };
}
