import { join } from 'node:path';
import packageJson from '../../package.json' with { type: 'json' };
import { type AppEvents, createAppEvents } from './app-events.ts';
import type { InstanceConfig } from './instance.ts';
import { procedures } from './rpc/router.ts';
import { servePort } from './rpc/serve-port.ts';
import type { DesktopShell } from './shell/desktop-shell.ts';
import { serveWindowFiles } from './window-files.ts';

/** What the procedures call. */
export type Services = {
  version: string;
  appEvents: AppEvents;
  shell: DesktopShell;
};

export type AppOptions = { shell: DesktopShell; profile: string; instance: InstanceConfig };

/** Builds the services and starts them in their order: the one place that knows it. */
export async function startApp({ shell, instance }: AppOptions) {
  const services: Services = { version: packageJson.version, appEvents: createAppEvents(), shell };
  await shell.whenReady();
  await shell.openWindow({
    shown: !instance.startMinimized && !instance.hidden,
    page: serveWindowFiles(join(import.meta.dirname, '../window')),
    media: {},
    onPort: (port) => servePort(procedures, port, services),
    bridge: {},
  });
}
