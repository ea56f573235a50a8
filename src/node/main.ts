import { join } from 'node:path';
import packageJson from '../../package.json' with { type: 'json' };
import { type AppEvents, createAppEvents } from './app-events.ts';
import type { InstanceConfig } from './instance.ts';
import { procedures } from './rpc/router.ts';
import { servePort } from './rpc/serve-port.ts';
import { GameStateStore } from './services/game/game-state-store.ts';
import type { AppLog } from './services/logging/app-log.ts';
import { createLogs } from './services/logging/create-logs.ts';
import { createFfmpegPath } from './services/media/ffmpeg-path.ts';
import { FrameTimesStore } from './services/media/frame-times/frame-times-store.ts';
import type { SecretStore } from './services/settings/secret-store.ts';
import { openSettings, type SettingsStore } from './services/settings/settings-store.ts';
import { profilePaths } from './services/storage/folders.ts';
import type { DesktopShell } from './shell/desktop-shell.ts';
import { serveWindowFiles } from './window-files.ts';

/** What the procedures call. */
export type Services = {
  version: string;
  appEvents: AppEvents;
  shell: DesktopShell;
  log: AppLog;
  settings: SettingsStore;
  secrets: SecretStore;
  gameState: GameStateStore;
  /** Throws when FFmpeg is missing. */
  ffmpegPath(): string;
  frameTimes: FrameTimesStore;
};

export type AppOptions = { shell: DesktopShell; profile: string; instance: InstanceConfig };

/** Builds the services and starts them in their order: the one place that knows it. */
export async function startApp({ shell, profile, instance }: AppOptions) {
  const paths = profilePaths(profile);
  const { log } = createLogs({ folder: paths.logs, packaged: shell.packaged, now: shell.now });
  const appEvents = createAppEvents();
  await shell.whenReady();
  const { settings, secrets } = openSettings({ paths, vault: shell.secrets, appEvents, log });
  await settings.start();
  const services: Services = {
    version: packageJson.version,
    appEvents,
    shell,
    log,
    settings,
    secrets,
    gameState: new GameStateStore({ appEvents }),
    ffmpegPath: createFfmpegPath({
      env: process.env,
      packaged: shell.packaged,
      // Only Electron has one.
      resourcesFolder: (process as { resourcesPath?: string }).resourcesPath,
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
