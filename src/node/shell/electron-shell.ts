import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { app, dialog, protocol, safeStorage, shell } from 'electron';
import type { DesktopShell } from './desktop-shell.ts';
import { AppWindow } from './electron/app-window.ts';
import { loginSession } from './electron/login-session.ts';
import { notify, setLoginItem, setTray } from './electron/system.ts';
import { lockProfile } from './profile-lock.ts';
import { copyFilesToClipboard } from './system-programs.ts';

type Options = { profile: string; mediaSchemes: readonly string[] };

/** Call it before Electron is ready: schemes and folders can't be set later. Nothing when the app runs already. */
export function createElectronShell({ profile, mediaSchemes }: Options): DesktopShell | undefined {
  const browserFolder = join(profile, 'browser');
  mkdirSync(browserFolder, { recursive: true });
  app.setPath('userData', profile);
  app.setPath('sessionData', browserFolder);
  app.setAppUserModelId('com.tolvanex.app');
  if (!app.requestSingleInstanceLock()) {
    app.quit();
    return undefined;
  }
  const privileges = { secure: true, supportFetchAPI: true, stream: true };
  protocol.registerSchemesAsPrivileged([
    { scheme: 'app', privileges: { ...privileges, standard: true, codeCache: true } },
    // Not standard: that would rewrite file-stream://file://C:/x, and media addresses stay as they are written.
    ...mediaSchemes.map((scheme) => ({ scheme, privileges: { ...privileges, corsEnabled: true } })),
  ]);

  const quitListeners: (() => boolean)[] = [];
  const mayQuit = () => quitListeners.every((listener) => listener());
  const linkListeners: ((link: string) => void)[] = [];
  const links = process.argv.slice(1);
  let window: AppWindow | undefined;
  const hear = (args: readonly string[]) => {
    window?.show();
    // Links that come before anybody listens are kept for whoever does.
    links.push(...args);
    for (const listener of linkListeners) for (const link of args) listener(link);
  };
  app.on('second-instance', (_event, args) => hear(args.slice(1)));
  app.on('open-url', (_event, link) => hear([link]));
  app.on('before-quit', (event) => {
    if (mayQuit()) window?.end();
    else event.preventDefault();
  });

  return {
    kind: 'electron',
    packaged: app.isPackaged,
    now: () => Date.now(),
    async whenReady() {
      await app.whenReady();
      // Another shell may run with this profile, started from a checkout.
      const lock = await lockProfile({ profile, args: process.argv.slice(1), onSecondStart: hear });
      if (lock) return void app.on('quit', lock.release);
      app.exit();
      // It takes a moment, in which nothing may go on.
      await new Promise(() => {});
    },
    async openWindow(options) {
      window = new AppWindow(options);
      // Asked a second time, the app doesn't wait for a save: the next start finishes it.
      window.onSessionEnd(() => mayQuit() || mayQuit());
      window.load();
      return window;
    },
    setTray,
    notify,
    // The box with one button that Electron has for errors would hold the event loop.
    showError: (title, text) => void dialog.showMessageBox({ type: 'error', title, message: title, detail: text }),
    setLoginItem,
    onDeepLink(scheme, listener) {
      // A checkout would take the links away from the installed app.
      if (app.isPackaged) app.setAsDefaultProtocolClient(scheme);
      const report = (link: string) => {
        if (link.startsWith(`${scheme}:`)) listener(link);
      };
      linkListeners.push(report);
      for (const link of links) report(link);
    },
    // The newer asynchronous functions read what these write, but every reader of a secret would have to wait.
    secrets: {
      available: () => safeStorage.isEncryptionAvailable(),
      encrypt: (text) => safeStorage.encryptString(text),
      decrypt: (secret) => safeStorage.decryptString(secret),
    },
    loginSession,
    async pickFolder(title) {
      const { filePaths } = await dialog.showOpenDialog({ title, properties: ['openDirectory', 'createDirectory'] });
      return filePaths[0];
    },
    async openExternal(url) {
      if (URL.parse(url)?.protocol !== 'https:') throw new Error('Only https addresses open outside the app.');
      await shell.openExternal(url);
    },
    showInFolder: (path) => shell.showItemInFolder(path),
    copyFiles: copyFilesToClipboard,
    onQuit: (listener) => void quitListeners.push(listener),
    quit: () => app.quit(),
  };
}
