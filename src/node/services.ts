/*
 * Wires the main process together by hand: `buildServices` constructs the services in order of
 * need and returns them in one record. What exists already is passed as a value; what is built
 * later, or must be read afresh, is passed as an arrow function. Logs and settings come early
 * because most of the rest takes them, then capture, library and demos. Saving, game watching and
 * the library refer to each other, so an arrow that names a later constant must not be called
 * until that constant is assigned.
 */
import { join } from 'node:path';
import packageJson from '../../package.json' with { type: 'json' };
import { type AppEvents, createAppEvents } from './app-events.ts';
import { analyticsToken, type Endpoints, readEndpoints } from './endpoints.ts';
import type { InstanceConfig } from './instance.ts';
import { Analytics } from './services/analytics/analytics.ts';
import { RemoteFlags } from './services/analytics/remote-flags.ts';
import { GameWatch } from './services/capture/game-watch.ts';
import { MatchSaving } from './services/capture/match-saving.ts';
import { steamIdOf } from './services/capture/install/steam-accounts.ts';
import { openSteamInstall } from './services/capture/install/steam-install.ts';
import { reconcileWithSteam } from './services/capture/live-events/reconcile-with-steam.ts';
import { SessionIgnore, type TimeWindow } from './services/capture/session-ignore.ts';
import { addSkippedWindow } from './services/capture/skipped-windows.ts';
import { ArtifactReader } from './services/demo/artifact/artifact-reader.ts';
import { Demos } from './services/demo/demos.ts';
import { SilentTimelines } from './services/demo/timeline/silent-timelines.ts';
import { GameStateStore } from './services/game/game-state-store.ts';
import { Library } from './services/library/library.ts';
import type { AppLog } from './services/logging/app-log.ts';
import { createLogs } from './services/logging/create-logs.ts';
import type { Diagnostics } from './services/logging/diagnostics.ts';
import { RemoteLog } from './services/logging/remote-log.ts';
import { MapFiles, mapFolders } from './services/mapcontrol/map-files.ts';
import { createDiskLane, type DiskLane } from './services/media/disk-lane.ts';
import { createFfmpegPath } from './services/media/ffmpeg-path.ts';
import { FrameTimesStore } from './services/media/frame-times/frame-times-store.ts';
import { createShowNotification, type ShowNotification } from './services/notifications/show-notification.ts';
import type { SecretStore } from './services/settings/secret-store.ts';
import { openSettings, type SettingsStore } from './services/settings/settings-store.ts';
import { StoredRecord } from './services/settings/stored-record.ts';
import { MemoryMonitor } from './services/health/memory-monitor.ts';
import { SetupHealth } from './services/health/setup-health.ts';
import { libraryPaths, profilePaths } from './services/storage/folders.ts';
import { CoachingManager, TeamCloudSync } from './services/team/online-rooms.ts';
import type { DesktopShell } from './shell/desktop-shell.ts';

/** Every service of the main process, built but not started. Procedures get this record too. */
export type Services = {
  version: string;
  paths: ReturnType<typeof profilePaths>;
  endpoints: Endpoints;
  appEvents: AppEvents;
  shell: DesktopShell;
  log: AppLog;
  diagnostics: Diagnostics;
  remoteLog: RemoteLog;
  analytics: Analytics;
  flags: RemoteFlags;
  showNotification: ShowNotification;
  settings: SettingsStore;
  secrets: SecretStore;
  windowMemory: StoredRecord<Record<string, unknown>>;
  gameState: GameStateStore;
  sessionIgnore: SessionIgnore;
  gameWatch: GameWatch;
  matchSaving: MatchSaving;
  setupHealth: SetupHealth;
  library: Library;
  demos: Demos;
  artifacts: ArtifactReader;
  maps: MapFiles;
  /** Throws when FFmpeg is missing. */
  ffmpegPath(): string;
  diskLane: DiskLane;
  frameTimes: FrameTimesStore;
  coaching: CoachingManager;
  teamCloud: TeamCloudSync;
  memoryMonitor: MemoryMonitor;
};

/**
 * `profile` is a folder: `profilePaths` derives the app's paths from it, and the memory monitor
 * gets it as it is. Of `instance`, only `hidden` is read here.
 */
export type AppOptions = { shell: DesktopShell; profile: string; instance: InstanceConfig };

export function buildServices({ shell, profile, instance }: AppOptions): Services {
  const { version } = packageJson;
  const { packaged } = shell;
  // Calls through `shell`, so the method keeps its `this` when the clock is handed around.
  const now = () => shell.now();
  const paths = profilePaths(profile);
  // Only Electron has one.
  const resourcesFolder = (process as { resourcesPath?: string }).resourcesPath;
  // One emitter for the whole record: a service hears another's events only because both hold this
  // same object.
  const appEvents = createAppEvents();

  // The remote log needs `warn`, and the log needs the remote log's sink, so neither can come
  // first. This arrow breaks the circle by looking up `log` when called; a call before
  // `createLogs` has returned would throw a ReferenceError.
  const warn: AppLog['warn'] = (...line) => log.warn(...line);
  const remoteLog = new RemoteLog({ version, packaged, now, warn });
  const { log, diagnostics } = createLogs({ folder: paths.logs, packaged, now, sinks: [remoteLog.sink] });
  // Has to follow `createLogs`, since `warn` may be used during this very call.
  const endpoints = readEndpoints(warn);
  const { settings, secrets } = openSettings({ paths, vault: shell.secrets, appEvents, log });
  // Shared by `Analytics` and `RemoteFlags`, so events and flag requests go to the same address
  // under the same person.
  const online = {
    address: endpoints.analytics,
    token: analyticsToken(),
    version,
    now,
    // Read from the settings at each call, so an id that is saved later counts from then on. The
    // user's own `steam64Id` wins; the one under `leetify` is used only when the first is null or
    // undefined.
    steamId: () => settings.getSettings().steam64Id ?? settings.getSettings().leetify?.steam64Id,
    warn,
  };
  const analytics = new Analytics(online);
  // Passing `analytics.capture` bare would lose its `this`, which the method needs to reach its
  // sender.
  const capture: Analytics['capture'] = (...event) => analytics.capture(...event);
  const showNotification = createShowNotification({
    notify: (notice) => shell.notify(notice),
    hidden: instance.hidden,
    capture,
    log,
  });

  const gameState = new GameStateStore({ appEvents });
  // The path is worked out from the current settings for each window, so a changed library
  // location applies to the next one without a rebuild.
  const skipWindow = async (window: TimeWindow) => {
    await addSkippedWindow(libraryPaths(settings.getSettings()).skippedWindows, window);
  };
  const sessionIgnore = new SessionIgnore({
    appEvents,
    gameState,
    // `gameWatch` is built further down and itself takes `sessionIgnore`, so only a late lookup
    // can join the two.
    resetLiveEvents: () => gameWatch.resetLiveEvents(),
    skipWindow,
    capture,
    now,
    log,
  });
  const ffmpegPath = createFfmpegPath({
    env: process.env,
    packaged,
    resourcesFolder,
    workingFolder: process.cwd(),
    scriptFolder: import.meta.dirname,
  });
  // Match saving and the library must get this same lane; a second call here would give them
  // separate ones.
  const diskLane = createDiskLane();
  const steam = openSteamInstall({ settings, diagnostics });
  const setupHealth = new SetupHealth({
    // A function rather than a value: `gameWatch` doesn't exist yet, and its connection can change
    // later.
    connection: () => gameWatch.connection,
    appEvents,
    diagnostics,
    now,
  });
  // Comes before `gameWatch` because its `saver` and `recordings` are used in the callbacks there.
  // What it needs back from `gameWatch` and `library` is looked up late.
  const matchSaving = new MatchSaving({
    paths,
    settings,
    gameState,
    ffmpegPath,
    diskLane,
    showNotification,
    openExternal: (url) => shell.openExternal(url),
    capture,
    appEvents,
    diagnostics,
    now,
    log,
    steam: steam.facts,
    reconcileEvents: (eventsPath, job) => reconcileWithSteam(eventsPath, job, { now, log }),
    holdVideo: (videoPath) => library.fileHolds.hold(videoPath),
    // Reads the field at each call, so it gives the start of the present run, or null while the
    // game is closed.
    cs2RunStartedMs: () => gameWatch.runStartedMs,
    recordingIssue: setupHealth.issueOf('recording'),
  });
  const { saver, recordings } = matchSaving;
  const gameWatch = new GameWatch({
    steam,
    assetFolders: [
      join(import.meta.dirname, '../../assets'),
      ...(resourcesFolder ? [join(resourcesFolder, 'assets')] : []),
    ],
    packaged,
    eventsFolder: paths.capture,
    settings,
    gameState,
    sessionIgnore,
    appEvents,
    // `void` drops the promise: the check goes on by itself and `gameWatch` doesn't wait for it.
    onGameOpened: () => void recordings.checkRecordingSetting('cs2-launch'),
    onMatchStarted: (gameStartTime) => recordings.matchStarted(gameStartTime),
    saveMatch: (match, eventsPath) => saver.save(match, eventsPath),
    skipWindow,
    // Each pending save names its event file in `snapshotPath`. Two pending jobs give two paths,
    // none gives an empty list.
    eventFilesInUse: async () => (await saver.pendingJobs()).map(({ snapshotPath }) => snapshotPath),
    capture,
    diagnostics,
    now,
    log,
  });
  const maps = new MapFiles({
    folders: mapFolders({ profileMaps: paths.maps, scriptFolder: import.meta.dirname, resourcesFolder }),
    log: warn,
  });
  const silentTimelines = new SilentTimelines({ templatePath: paths.silentTemplate, ffmpegPath, log });
  // Gets the same `silentTimelines` as `Demos` below, and the same disk lane and FFmpeg lookup as
  // match saving.
  const library = new Library({
    paths,
    settings,
    gameState,
    appEvents,
    ffmpegPath,
    silentTimelines,
    diskLane,
    calloutsOf: (map) => maps.loadCallouts(map),
    now,
    log,
  });
  const artifacts = new ArtifactReader({ warn });
  // The title and body are the caller's; the kind is fixed. Coaching and team sync share it and
  // don't wait for the notification.
  const tell = (title: string, body: string) => void showNotification({ kind: 'link_unavailable', title, body });

  // Services that nothing above refers to are built right in the record.
  return {
    version,
    paths,
    endpoints,
    appEvents,
    shell,
    log,
    diagnostics,
    remoteLog,
    analytics,
    flags: new RemoteFlags(online),
    showNotification,
    settings,
    secrets,
    windowMemory: new StoredRecord({ path: paths.windowMemoryFile, log }),
    gameState,
    sessionIgnore,
    gameWatch,
    matchSaving,
    setupHealth,
    library,
    demos: new Demos({
      settings,
      gameState,
      appEvents,
      artifacts,
      isOurs: (path) => library.isOurs(path),
      // Without an account the answer is undefined, and `steamIdOf` is not called.
      async signedInPlayer() {
        const account = await steam.facts.playerAccount(null);
        return account ? steamIdOf(account.id) : undefined;
      },
      // Refreshes first, so the answer doesn't rest on an older listing. A list that is still
      // unset becomes an empty array.
      async matches() {
        await library.lists.matches.refresh();
        return library.lists.matches.list ?? [];
      },
      silentTimelines,
      // Online sources come here.
      finders: [],
      // Answers null for any demo, so no date comes from here.
      dateDemo: () => Promise.resolve(null),
      now,
      log,
    }),
    artifacts,
    maps,
    ffmpegPath,
    diskLane,
    frameTimes: new FrameTimesStore({ folder: paths.frameTimes }),
    coaching: new CoachingManager({ tell }),
    teamCloud: new TeamCloudSync({ tell }),
    memoryMonitor: new MemoryMonitor({ appEvents, folder: profile, now, capture, log }),
  };
}
