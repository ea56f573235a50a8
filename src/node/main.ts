import { join } from 'node:path';
import packageJson from '../../package.json' with { type: 'json' };
import { type AppEvents, createAppEvents } from './app-events.ts';
import { analyticsToken, readEndpoints } from './endpoints.ts';
import type { InstanceConfig } from './instance.ts';
import { procedures } from './rpc/router.ts';
import { servePort } from './rpc/serve-port.ts';
import { Analytics } from './services/analytics/analytics.ts';
import { RemoteFlags } from './services/analytics/remote-flags.ts';
import { SessionIgnore } from './services/capture/session-ignore.ts';
import { addSkippedWindow } from './services/capture/skipped-windows.ts';
import { GameStateStore } from './services/game/game-state-store.ts';
import type { AppLog } from './services/logging/app-log.ts';
import { createLogs } from './services/logging/create-logs.ts';
import type { Diagnostics } from './services/logging/diagnostics.ts';
import { RemoteLog } from './services/logging/remote-log.ts';
import { MapFiles, mapFolders } from './services/mapcontrol/map-files.ts';
import { createFfmpegPath } from './services/media/ffmpeg-path.ts';
import { FrameTimesStore } from './services/media/frame-times/frame-times-store.ts';
import { createShowNotification, type ShowNotification } from './services/notifications/show-notification.ts';
import { readMachineSeed } from './services/settings/client-id.ts';
import type { SecretStore } from './services/settings/secret-store.ts';
import { openSettings, type SettingsStore } from './services/settings/settings-store.ts';
import { libraryPaths, profilePaths } from './services/storage/folders.ts';
import type { DesktopShell } from './shell/desktop-shell.ts';
import { serveWindowFiles } from './window-files.ts';

/** What the procedures call. */
export type Services = {
  version: string;
  appEvents: AppEvents;
  shell: DesktopShell;
  log: AppLog;
  diagnostics: Diagnostics;
  analytics: Analytics;
  flags: RemoteFlags;
  showNotification: ShowNotification;
  settings: SettingsStore;
  secrets: SecretStore;
  gameState: GameStateStore;
  sessionIgnore: SessionIgnore;
  maps: MapFiles;
  /** Throws when FFmpeg is missing. */
  ffmpegPath(): string;
  frameTimes: FrameTimesStore;
};

export type AppOptions = { shell: DesktopShell; profile: string; instance: InstanceConfig };

/** Builds the services and starts them in their order: the one place that knows it. */
export async function startApp({ shell, profile, instance }: AppOptions) {
  const { version } = packageJson;
  const { packaged } = shell;
  const now = () => shell.now();
  const paths = profilePaths(profile);
  // Only Electron has one.
  const resourcesFolder = (process as { resourcesPath?: string }).resourcesPath;
  const warn: AppLog['warn'] = (...line) => log.warn(...line);
  const remoteLog = new RemoteLog({ version, packaged, now, warn });
  const { log, diagnostics } = createLogs({ folder: paths.logs, packaged, now, sinks: [remoteLog.sink] });
  const endpoints = readEndpoints(warn);
  const online = {
    address: endpoints.analytics,
    token: analyticsToken(),
    version,
    now,
    steamId: () => settings.getSettings().steam64Id ?? settings.getSettings().leetify?.steam64Id,
    warn,
  };
  const appEvents = createAppEvents();
  const analytics = new Analytics(online);
  const capture: Analytics['capture'] = (...event) => analytics.capture(...event);
  await shell.whenReady();
  const { settings, secrets } = openSettings({ paths, vault: shell.secrets, appEvents, log });
  await settings.start();
  const clientId = await settings.getClientId(() => readMachineSeed(log));
  remoteLog.start({ address: endpoints.logs, token: online.token, clientId });
  analytics.start(clientId);
  const gameState = new GameStateStore({ appEvents });
  const sessionIgnore = new SessionIgnore({
    appEvents,
    gameState,
    // No service follows a match's events yet.
    resetLiveEvents() {},
    async skipWindow(window) {
      await addSkippedWindow(libraryPaths(settings.getSettings()).skippedWindows, window);
    },
    capture,
    now,
    log,
  });
  sessionIgnore.start();
  const services: Services = {
    version,
    appEvents,
    shell,
    log,
    diagnostics,
    analytics,
    flags: new RemoteFlags(online),
    showNotification: createShowNotification({
      notify: (notice) => shell.notify(notice),
      hidden: instance.hidden,
      capture,
      log,
    }),
    settings,
    secrets,
    gameState,
    sessionIgnore,
    maps: new MapFiles({
      folders: mapFolders({ profileMaps: paths.maps, scriptFolder: import.meta.dirname, resourcesFolder }),
      log: warn,
    }),
    ffmpegPath: createFfmpegPath({
      env: process.env,
      packaged,
      resourcesFolder,
      workingFolder: process.cwd(),
      scriptFolder: import.meta.dirname,
    }),
    frameTimes: new FrameTimesStore({ folder: paths.frameTimes }),
  };
  await shell.openWindow({
    shown: !instance.startMinimized && !instance.hidden,
    page: serveWindowFiles(join(import.meta.dirname, '../window')),
    media: {},
    onPort: (port) => servePort(procedures, port, services),
    bridge: {},
  });
}
