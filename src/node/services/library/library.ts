import { extname } from 'node:path';
import type { Settings } from '../../../shared/records/settings.ts';
import type { AppEvents } from '../../app-events.ts';
import type { GameStateStore } from '../game/game-state-store.ts';
import type { AppLog } from '../logging/app-log.ts';
import type { DiskLane } from '../media/disk-lane.ts';
import { probeMedia } from '../media/probe-media.ts';
import { createStripToAudio } from '../media/strip-to-audio.ts';
import type { SettingsStore } from '../settings/settings-store.ts';
import { HeldFiles } from './file-holds.ts';
import { MatchFiling } from './filing/match-filing.ts';
import { isWithinFolder } from '../storage/files/within-folder.ts';
import { libraryPaths } from '../storage/folders.ts';
import { LibraryTree } from './library-tree.ts';
import { LiveList } from './lists/live-list.ts';
import { MatchList } from './matches/match-list.ts';
import type { CalloutsOf } from './notes/note-places.ts';
import { Notes } from './notes/notes.ts';
import { ConvertQueue } from './shrinking/convert-queue.ts';
import { EventDataLoader } from './sidecar/event-data-loader.ts';

type Needs = {
  paths: { heldMatches: string; povRenders: string };
  settings: SettingsStore;
  gameState: GameStateStore;
  appEvents: AppEvents;
  ffmpegPath(): string;
  diskLane: DiskLane;
  calloutsOf: CalloutsOf;
  now(): number;
  log: AppLog;
};

/** The matches, clips and notes that the app keeps, and what the user has decided about them. */
export class Library {
  readonly tree: LibraryTree;
  readonly filing: MatchFiling;
  readonly matches: MatchList;
  readonly notes: Notes;
  readonly fileHolds: HeldFiles;
  readonly convertQueue: ConvertQueue;
  private readonly matchWatch: LiveList;
  private watched: Settings;
  private readonly needs: Needs;

  constructor(needs: Needs) {
    this.needs = needs;
    const { paths, settings, gameState, appEvents, ffmpegPath, log } = needs;
    const folder = () => libraryPaths(settings.getSettings()).library;
    this.watched = settings.getSettings();
    this.tree = new LibraryTree(needs);
    this.filing = new MatchFiling({ ...needs, tree: this.tree });
    const eventData = new EventDataLoader({ log });
    this.matches = new MatchList({
      matchFolders: () => [folder(), paths.heldMatches],
      videoTree: () => settings.getSettings().videoTree ?? [],
      eventData,
      onChanged: () => appEvents.emit('matchesListed'),
      log,
    });
    this.notes = new Notes({
      ...needs,
      eventData,
      isOurs: (path) => this.mediaFolders.some((ours) => isWithinFolder(path, ours)),
    });
    this.fileHolds = new HeldFiles(() => appEvents.emit('fileHoldsChanged'));
    const isGameRunning = () => gameState.getState().cs2Running;
    this.convertQueue = new ConvertQueue({
      stripToAudio: createStripToAudio({ ...needs, isGameRunning }),
      durationOf: async (path) => (await probeMedia(ffmpegPath(), path)).durationSeconds,
      // No service renders views yet, so no match needs one in place of a render.
      makeSilentTimeline: () => Promise.reject(new Error('There are no silent timelines yet')),
      isRendering: () => false,
      holds: this.fileHolds,
      appEvents,
      log,
    });
    this.matchWatch = new LiveList({
      label: 'Library watcher',
      folder,
      concerns: (name) => ['.json', '.mkv', '.mka'].includes(extname(name)),
      refresh: () => this.matches.refresh(),
      log,
    });
  }

  /** Where media lie that the window may play. */
  get mediaFolders(): string[] {
    const { paths, settings } = this.needs;
    const { library, dataDirectory } = libraryPaths(settings.getSettings());
    return [library, dataDirectory, paths.heldMatches, paths.povRenders];
  }

  start() {
    const { appEvents } = this.needs;
    this.tree.start();
    this.matchWatch.start();
    appEvents.on('videoListUpdated', this.onVideosUpdated);
    appEvents.on('settingsUpdated', this.onSettings);
  }

  stop() {
    const { appEvents } = this.needs;
    appEvents.off('videoListUpdated', this.onVideosUpdated);
    appEvents.off('settingsUpdated', this.onSettings);
    this.matchWatch.stop();
    this.convertQueue.stop();
    this.tree.stop();
  }

  private readonly onVideosUpdated = () => this.matchWatch.refreshSoon();

  private readonly onSettings = (settings: Settings) => {
    const { outputPath, videoTree } = this.watched;
    this.watched = settings;
    if (settings.outputPath !== outputPath) this.matchWatch.start();
    else if (settings.videoTree !== videoTree) this.matchWatch.refreshSoon();
  };
}
