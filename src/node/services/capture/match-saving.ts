/*
 * Wires together the parts that save matches and passes news between them. The saver asks the
 * recordings for a clip and the recovery for a match's times, then reports back: a success clears
 * the match's failure and either starts the held-match sweep or notes the match's time window,
 * while a failure joins a list that the app is told about. The parts share the saver, the progress
 * and the folders from the settings. `cleanUp` has to run before anything is saved, then `start`,
 * and `stop` ends the work.
 */
import { messageOf } from '../../../shared/error-message.ts';
import type { FailedSave } from '../../../shared/records/failed-save.ts';
import { isFolder } from '../storage/files/is-there.ts';
import { libraryPaths, type profilePaths } from '../storage/folders.ts';
import type { AppEvents } from '../../app-events.ts';
import type { GameStateStore } from '../game/game-state-store.ts';
import type { AppLog } from '../logging/app-log.ts';
import type { Diagnostics } from '../logging/diagnostics.ts';
import type { DiskLane } from '../media/disk-lane.ts';
import type { ShowNotification } from '../notifications/show-notification.ts';
import type { SettingsStore } from '../settings/settings-store.ts';
import { saveRecordingFolder } from './install/check-recording-folder.ts';
import { type RecordingIssue, RecordingWatch } from './recording/recording-watch.ts';
import { saveFailureMessage } from './recording/save-failure.ts';
import type { SteamFacts } from './recording/steam-facts.ts';
import { MissedMatchRecovery } from './recovery/missed-match-recovery.ts';
import { cleanUpSnapshots } from './save/clean-up.ts';
import { HeldMatchSweep } from './save/held-match-sweep.ts';
import { MatchSaver, type MatchSaverNeeds } from './save/match-saver.ts';
import { SaveProgress } from './save/save-progress.ts';
import { cleanUpTemporaryFiles } from './save/temporary-files.ts';
import { addSkippedWindow, readSkippedWindows } from './skipped-windows.ts';

type Needs = {
  paths: ReturnType<typeof profilePaths>;
  settings: SettingsStore;
  steam: SteamFacts;
  /** The issue about Steam's recording in the setup's health. */
  recordingIssue: RecordingIssue;
  reconcileEvents: MatchSaverNeeds['reconcileEvents'];
  holdVideo: MatchSaverNeeds['holdVideo'];
  /** Wall-clock ms; null while CS2 isn't running. */
  cs2RunStartedMs(): number | null;
  gameState: GameStateStore;
  ffmpegPath(): string;
  diskLane: DiskLane;
  showNotification: ShowNotification;
  openExternal(url: string): unknown;
  capture(event: string, properties: Record<string, unknown>): void;
  appEvents: AppEvents;
  diagnostics: Diagnostics;
  now(): number;
  log: AppLog;
};

/** All that happens to a match between its end and the library. */
export class MatchSaving {
  readonly progress: SaveProgress;
  readonly saver: MatchSaver;
  readonly recordings: RecordingWatch;
  readonly missedMatches: MissedMatchRecovery;
  readonly heldMatches: HeldMatchSweep;
  /**
   * Kept in memory only, with at most one entry for each id.
   */
  private failed: FailedSave[] = [];
  private readonly needs: Needs;

  constructor(needs: Needs) {
    this.needs = needs;
    const { paths, settings, steam, gameState, appEvents } = needs;
    const isGameRunning = () => gameState.getState().cs2Running;
    // Read from the settings at each call, so a library that the user moves counts at once for all
    // the closures below.
    const folders = () => libraryPaths(settings.getSettings());
    const library = () => folders().library;

    // The order of these assignments matters where a part is handed over as a value: the saver
    // takes `progress`, the sweep takes `saver.inFlight` and the recovery takes `saver`. Parts
    // that are built later may only be reached through closures.
    this.progress = new SaveProgress({
      ...needs,
      isGameRunning,
      onChange: (status) => appEvents.emit('processingStatus', status),
    });
    this.recordings = new RecordingWatch({
      ...needs,
      ...steam,
      // Has to follow the spreads: it replaces the store from `needs` with a function that gives
      // the current state.
      gameState: () => gameState.getState(),
      savedRoot: () => settings.getSettings().recordingPath,
      saveRecordingRoot: (root, reason) => saveRecordingFolder(needs, root, reason),
      latestCopy: () => this.progress.latestCopy,
      issue: needs.recordingIssue,
    });
    this.saver = new MatchSaver({
      ...needs,
      ...paths,
      progress: this.progress,
      isGameRunning,
      library,
      // `missedMatches` is still undefined here. The arrow looks it up when a save runs, long
      // after the constructor is done; passing the method itself would throw.
      timesOf: (match, eventsPath) => this.missedMatches.timesOf(match, eventsPath),
      findRecording: (match) => this.recordings.findRecording(match),
      onSaved: async ({ id, session, held }) => {
        this.dismissFailedSaves([id]);
        // A match that the user deletes must not come back.
        const window = { startMs: session.gameStartTime, endMs: session.gameEndTime };
        // The sweep isn't awaited, so this save ends without waiting for it. No window is noted
        // for a held match here.
        if (held) void this.heldMatches.run();
        else await addSkippedWindow(folders().skippedWindows, window);
      },
      onFailed: ({ map, gameEndTime }, id, error) => {
        const rawError = messageOf(error);
        const failure = { id, mapName: map, matchEndedAt: gameEndTime, message: saveFailureMessage(error), rawError };
        // A match that fails again replaces its old entry and moves to the end. The list is built
        // anew rather than changed, so one handed out earlier by `getFailedSaves` stays as it was.
        this.failed = [...this.failed.filter((one) => one.id !== id), failure];
        appEvents.emit('failedSavesChanged');
      },
    });
    this.heldMatches = new HeldMatchSweep({
      ...needs,
      heldFolders: [paths.heldMatches],
      library,
      inFlight: this.saver.inFlight,
      isGameRunning,
    });
    this.missedMatches = new MissedMatchRecovery({
      ...needs,
      saver: this.saver,
      // Only the roots for the player's own account are searched for missed matches, whereas
      // `cleanUp` asks for those of all accounts.
      recordingRoots: () => steam.recordingRoots(null, { allAccounts: false }),
      playerAccount: steam.playerAccount,
      matchFolders: () => [library(), paths.heldMatches],
      isLibraryThere: () => isFolder(library()),
      skippedWindows: () => readSkippedWindows(folders().skippedWindows),
      eventsFolder: paths.capture,
      // A match that the last run of the app has followed may go on, though no post has told yet.
      isInLiveMatch: () => gameState.isInLiveMatch() || gameState.getState().gameStartTime !== null,
    });
  }

  /** Before anything is saved. `snapshots`: this process records matches, so the pinned chunks are its own. */
  async cleanUp({ snapshots }: { snapshots: boolean }) {
    const { settings, steam, log } = this.needs;
    const { recordingPath } = settings.getSettings();
    if (snapshots) {
      const roots = await steam.recordingRoots(null, { allAccounts: true });
      // Without a recording path the empty array vanishes in `flat()`, so no null gets among the
      // folders.
      const folders = [...roots.map(({ root }) => root), recordingPath ?? []].flat();
      await cleanUpSnapshots(folders, () => this.saver.pendingJobs(), log);
      await this.saver.removeUnfinished();
    }
    await cleanUpTemporaryFiles(log);
  }

  /** Finishes what the last exit cut off, then looks for what the app has missed. */
  async start(options: { startMinimized: boolean }) {
    // A failure here is logged and swallowed, since otherwise neither the search for missed
    // matches nor the sweep would begin.
    await this.saver
      .finishPendingSaves()
      .catch((error) => this.needs.log.error('Finishing cut-off saves failed:', error));
    this.missedMatches.start(options);
    await this.heldMatches.run();
  }

  stop() {
    this.missedMatches.shutdown();
    this.heldMatches.stop();
    this.recordings.stop();
    this.saver.stop();
  }

  getFailedSaves() {
    return this.failed;
  }

  dismissFailedSaves(ids: readonly string[]) {
    // Each successful save calls this, mostly for an id that never failed. Leaving early spares
    // the listeners an event without a change.
    if (!this.failed.some(({ id }) => ids.includes(id))) return;
    this.failed = this.failed.filter(({ id }) => !ids.includes(id));
    this.needs.appEvents.emit('failedSavesChanged');
  }
}
