/*
 * Builds the services that look after matches, clips and notes, and links them through callbacks
 * and app events. Most get the same needs plus `isOurs`, which tells whether a path lies in one of
 * the app's media folders. When matches or clips have been listed, handlers here carry the user's
 * decisions over to files that have moved, and changes to folders and protection are saved through
 * the tree. The constructor only connects the parts: listening begins with `start` and ends with
 * `stop`.
 */
import { type Protection, setProtected, type TreeLists } from '../../../shared/library/tree-edits.ts';
import type { AppEvents } from '../../app-events.ts';
import type { SilentTimelines } from '../demo/timeline/silent-timelines.ts';
import type { GameStateStore } from '../game/game-state-store.ts';
import type { AppLog } from '../logging/app-log.ts';
import type { DiskLane } from '../media/disk-lane.ts';
import { audioStreamTitles, probeMedia } from '../media/probe-media.ts';
import { createStripToAudio } from '../media/strip-to-audio.ts';
import type { SettingsStore } from '../settings/settings-store.ts';
import { DiskManager } from '../storage/limit/disk-manager.ts';
import { isWithinFolder } from '../storage/files/compare-paths.ts';
import { libraryPaths } from '../storage/folders.ts';
import { ClipExporter } from './clips/clip-exporter.ts';
import { followMovedClips, nameClip } from './clips/name-clip.ts';
import { HeldFiles } from './file-holds.ts';
import { MatchFiling } from './filing/match-filing.ts';
import { followMovedMatches } from './filing/moved-matches.ts';
import { LibraryLists } from './library-lists.ts';
import { LibraryTree } from './library-tree.ts';
import type { CalloutsOf } from './notes/note-places.ts';
import { Notes } from './notes/notes.ts';
import { OpenMatches } from './open-matches.ts';
import { ReviewProgressStore } from './review-progress.ts';
import { ConvertQueue } from './shrinking/convert-queue.ts';
import { EventDataLoader } from './sidecar/event-data-loader.ts';
import { VideoDeletion } from './video-deletion.ts';

/**
 * Settings, game state and the path of ffmpeg are asked for at the moment of use, so a service
 * built once still follows later changes.
 */
type Needs = {
  paths: { heldMatches: string; povRenders: string; emptyNotes: string; matchCache: string };
  settings: SettingsStore;
  gameState: GameStateStore;
  appEvents: AppEvents;
  ffmpegPath(): string;
  silentTimelines: Pick<SilentTimelines, 'make'>;
  diskLane: DiskLane;
  calloutsOf: CalloutsOf;
  now(): number;
  log: AppLog;
};

/** The matches, clips and notes that the app keeps, and what the user has decided about them. */
export class Library {
  readonly tree: LibraryTree;
  readonly filing: MatchFiling;
  readonly lists: LibraryLists;
  readonly notes: Notes;
  readonly reviewProgress: ReviewProgressStore;
  readonly clipExporter: ClipExporter;
  readonly fileHolds: HeldFiles;
  readonly openMatches = new OpenMatches();
  readonly convertQueue: ConvertQueue;
  readonly deletion: VideoDeletion;
  readonly disk: DiskManager;
  private readonly needs: Needs;

  constructor(needs: Needs) {
    this.needs = needs;
    const { settings, gameState, appEvents, ffmpegPath, log } = needs;
    // Wrapped in an arrow function so that it keeps its `this` when the services call it on their
    // own.
    const isOurs = (path: string) => this.isOurs(path);
    const isGameRunning = () => gameState.getState().cs2Running;
    const eventData = new EventDataLoader({ log });
    // The order matters from here on: filing and deletion are handed the tree itself, so it has to
    // exist before them.
    this.tree = new LibraryTree(needs);
    this.filing = new MatchFiling({ ...needs, isOurs, tree: this.tree });
    this.lists = new LibraryLists({ ...needs, eventData });
    // `onChanged` looks up `this.lists` only when it is called.
    this.notes = new Notes({ ...needs, isOurs, eventData, onChanged: () => this.lists.notesChanged() });
    this.reviewProgress = new ReviewProgressStore({ ...needs, isOurs });
    this.clipExporter = new ClipExporter({
      ...needs,
      isOurs,
      isGameRunning,
      // A function, so that a clips folder changed in the settings is used without building the
      // exporter anew.
      folder: () => libraryPaths(settings.getSettings()).clips,
      // The name is stored before the event goes out, so whoever reads the clips on hearing it
      // finds the name already there. Without a name only the event is sent.
      onExported: async (path, name) => {
        if (name) await nameClip(settings, path, name);
        appEvents.emit('clipListUpdated');
      },
    });
    // Must come before the convert queue and the deletion: both get this same object, so that each
    // sees the files the other holds.
    this.fileHolds = new HeldFiles(() => appEvents.emit('fileHoldsChanged'));
    this.convertQueue = new ConvertQueue({
      isOurs,
      stripToAudio: createStripToAudio({ ...needs, isGameRunning }),
      hasSound: async (path) => (await audioStreamTitles(ffmpegPath(), path)).length > 0,
      // A file whose video codec the probe can't name counts as having no picture.
      hasPicture: async (path) => (await probeMedia(ffmpegPath(), path)).videoCodec !== 'unknown',
      durationOf: async (path) => (await probeMedia(ffmpegPath(), path)).durationSeconds,
      makeSilentTimeline: (...match) => needs.silentTimelines.make(...match),
      isRendering: () => false,
      holds: this.fileHolds,
      appEvents,
      log,
    });
    this.deletion = new VideoDeletion({ ...needs, isOurs, holds: this.fileHolds, tree: this.tree });
    // Comes last because it is handed the whole library, whose other services are set by now.
    this.disk = new DiskManager({ ...needs, library: this });
  }

  /** Where media lie that the window may play. */
  get mediaFolders(): string[] {
    // Worked out anew at each call, so a library folder changed in the settings counts at once,
    // for `isOurs` too.
    const { paths, settings } = this.needs;
    const { library, dataDirectory } = libraryPaths(settings.getSettings());
    return [library, dataDirectory, paths.heldMatches, paths.povRenders];
  }

  isOurs(path: string) {
    // One of the four folders is enough.
    return this.mediaFolders.some((folder) => isWithinFolder(path, folder));
  }

  /** Notes at once which matches are meant: the user may rename their files at any time. */
  setProtected(protection: Protection) {
    // Protection and moves are worked out in one step without waiting, on the same lists, and so
    // are saved together.
    return this.tree.change((lists) => this.withMoves(setProtected(lists, protection)));
  }

  private withMoves(lists: TreeLists) {
    // While matches are still being read, one that isn't listed yet would look as if it were gone.
    // So moves are followed only with a whole list, and until then the lists go back untouched.
    const { list = [], isWhole } = this.lists.matches;
    return isWhole ? followMovedMatches(lists, list) : lists;
  }

  /**
   * A field and not a method, because `stop` must hand `off` the very function that `on` was
   * given. Lists that come back as the same objects cause no write, so a listing without moves
   * saves nothing.
   */
  private readonly followMoves = () => void this.tree.change((lists) => this.withMoves(lists));

  private readonly followClips = () => {
    // Before the first listing there is no list, and an empty one is passed.
    void followMovedClips(this.needs.settings, this.lists.clips.list?.map(({ path }) => path) ?? []);
  };

  start() {
    // The handlers are in place before the lists start, so that the first listing isn't missed.
    // The tree starts before the lists too, and so tidies the stored folders first.
    this.needs.appEvents.on('matchesListed', this.followMoves);
    this.needs.appEvents.on('clipsListed', this.followClips);
    this.tree.start();
    this.lists.start();
  }

  stop() {
    // The handlers go first, so that nothing listed while the rest is stopping changes the
    // settings any more.
    this.needs.appEvents.off('matchesListed', this.followMoves);
    this.needs.appEvents.off('clipsListed', this.followClips);
    this.disk.stop();
    this.clipExporter.cancel();
    this.convertQueue.stop();
    this.lists.stop();
    this.tree.stop();
  }
}
