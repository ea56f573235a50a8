import { join } from 'node:path';
import {
  app,
  BrowserWindow,
  ipcMain,
  Menu,
  type MessagePortMain,
  nativeTheme,
  protocol,
  screen,
  session,
  shell,
} from 'electron';
import { packAlone, unpack } from '../../../shared/rpc/codec.ts';
import type { Port } from '../../../shared/rpc/port.ts';
import type { WindowRect } from '../../../shared/rpc/window-bridge.ts';
import type { MediaHandler, ShellWindow, TitleBar, WindowEvent, WindowOptions } from '../desktop-shell.ts';
import { iconPath } from './icon.ts';

export const pageOrigin = 'app://tolvanex';

const preload = join(import.meta.dirname, '../preload/preload.cjs');
const size = { width: 1280, height: 800 };
const titleBarHeight = 40;
const reloadMs = 2000;
/** All that our page may ask the browser for. */
const permissions = new Set(['fullscreen', 'clipboard-sanitized-write']);

/** The app's window, and for developers more of them beside it. */
export class AppWindow implements ShellWindow {
  private readonly main: BrowserWindow;
  private readonly captures = new Map<number, BrowserWindow>();
  private mayClose = () => true;
  private isEnding = false;

  constructor(options: WindowOptions) {
    const { page, media, bridge, onPort, title, shown, drawsHidden } = options;
    protocol.handle('app', page);
    for (const [scheme, handler] of Object.entries(media)) protocol.handle(scheme, readableByPage(handler));
    for (const [channel, handler] of Object.entries(bridge)) this.answer(channel, handler);
    this.answer('tolvanex:dev-capture-window:open', (route: string) => this.openCapture(route, options));
    this.answer('tolvanex:dev-capture-window:close', (id: number) => this.captures.get(id)?.close());
    this.answer('tolvanex:dev-capture-window:close-all', () => {
      for (const capture of this.captures.values()) capture.close();
    });
    this.answer('tolvanex:grab-picture', async (rect: WindowRect) => {
      const picture = await this.main.webContents.capturePage(rect);
      return picture.isEmpty() ? null : picture.toPNG();
    });
    ipcMain.on('tolvanex:port', ({ senderFrame, ports: [port] }) => {
      if (port && isOurs(senderFrame)) onPort(pagePort(port));
    });
    session.defaultSession.setPermissionRequestHandler((_page, permission, decide) =>
      decide(permissions.has(permission)),
    );
    session.defaultSession.setPermissionCheckHandler((_page, permission) => permissions.has(permission));
    // Its shortcuts would take keys that the user may give to the app's own actions.
    if (app.isPackaged) Menu.setApplicationMenu(null);

    nativeTheme.themeSource = options.titleBar.theme;
    this.main = createWindow(options, { title: title ?? 'Tolvanex', show: shown, drawsHidden });
    if (title) this.main.on('page-title-updated', (event) => event.preventDefault());
    this.main.on('close', (event) => {
      if (this.isEnding) return;
      // The window ends with the app, which may first have a match to save.
      event.preventDefault();
      if (!this.mayClose()) return;
      this.main.hide();
      app.quit();
    });
  }

  /** Nobody waits for it: matches are saved whether the page shows or not. */
  load() {
    this.main.loadURL(`${pageOrigin}/`).catch((error) => console.error('The window could not load:', error));
  }

  /** From here on windows really close. */
  end() {
    this.isEnding = true;
  }

  show() {
    if (this.main.isMinimized()) this.main.restore();
    this.main.show();
    this.main.focus();
  }

  hide() {
    this.main.hide();
  }

  setTitleBar({ theme, color, symbolColor }: TitleBar) {
    nativeTheme.themeSource = theme;
    this.main.setBackgroundColor(color);
    if (process.platform !== 'darwin') this.main.setTitleBarOverlay({ color, symbolColor, height: titleBarHeight });
  }

  send(channel: string, ...args: unknown[]) {
    this.main.webContents.send(channel, ...args);
  }

  on(event: WindowEvent, listener: () => void) {
    // Each event has a signature of its own; none of their arguments is of use here.
    this.main.on(event as 'show', listener);
  }

  onClose(listener: () => boolean) {
    this.mayClose = listener;
  }

  /** Windows shuts down or the user signs out: there is no asking any more. */
  onSessionEnd(listener: () => void) {
    this.main.on('session-end', listener);
  }

  /** Electron passes on a failure's text only with words of its own around it: the preload script throws it anew. */
  private answer(channel: string, handler: (...args: never[]) => unknown) {
    ipcMain.handle(channel, async ({ senderFrame }, ...args) => {
      if (!isOurs(senderFrame)) return { error: 'Only the app itself may ask this.' };
      try {
        return { value: await handler(...(args as never[])) };
      } catch (error) {
        return { error: error instanceof Error ? error.message : String(error) };
      }
    });
  }

  private async openCapture(route: string, options: WindowOptions) {
    const window = createWindow(options, { title: `Tolvanex ${route}`, show: true, drawsHidden: true });
    const { id } = window;
    this.captures.set(id, window);
    window.on('closed', () => this.captures.delete(id));
    await window.loadURL(`${pageOrigin}/#${route}`);
    return id;
  }
}

type Look = { title: string; show: boolean; drawsHidden: boolean };

function createWindow({ titleBar }: WindowOptions, { title, show, drawsHidden }: Look) {
  const { color, symbolColor } = titleBar;
  // A laptop that enlarges everything has less room: the window's buttons would lie beyond its edge.
  const room = screen.getPrimaryDisplay().workAreaSize;
  const [width, height] = [Math.min(size.width, room.width), Math.min(size.height, room.height)];
  const window = new BrowserWindow({
    width,
    height,
    minWidth: width,
    minHeight: height,
    title,
    show,
    icon: iconPath,
    backgroundColor: color,
    titleBarStyle: 'hidden',
    titleBarOverlay: { color, symbolColor, height: titleBarHeight },
    webPreferences: {
      preload,
      sandbox: true,
      contextIsolation: true,
      nodeIntegration: false,
      backgroundThrottling: !drawsHidden,
      additionalArguments: [`--locale-country=${app.getLocaleCountryCode()}`],
    },
  });
  window.setMenuBarVisibility(false);
  const { webContents } = window;
  // The system may end the page for its memory, and nobody would look at an empty window again.
  webContents.on('render-process-gone', () => {
    setTimeout(() => {
      if (!window.isDestroyed()) webContents.reload();
    }, reloadMs);
  });
  webContents.setWindowOpenHandler(({ url }) => {
    if (URL.parse(url)?.protocol === 'https:') void shell.openExternal(url);
    return { action: 'deny' };
  });
  webContents.on('will-frame-navigate', (event) => {
    // A reload is the only way a page may go.
    if (!event.url.startsWith(`${pageOrigin}/`)) event.preventDefault();
  });
  return window;
}

const isOurs = (frame: Electron.WebFrameMain | null) => frame?.parent === null && frame.origin === pageOrigin;

/** Pictures are cut out of playing videos, which takes their server's consent. */
const readableByPage =
  (handler: MediaHandler): MediaHandler =>
  async (request) => {
    const response = await handler(request);
    response.headers.set('access-control-allow-origin', pageOrigin);
    return response;
  };

/** Packed as over the browser shell's connection: what a procedure answers arrives alike in every shell. */
function pagePort(port: MessagePortMain): Port {
  port.start();
  return {
    post: (message) => port.postMessage(packAlone(message)),
    onMessage: (listener) => void port.on('message', ({ data }) => listener(unpack(data as Uint8Array))),
    onState(listener) {
      listener(true);
      port.on('close', () => listener(false));
    },
  };
}
