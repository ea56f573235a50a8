import type { Port } from '../../shared/rpc/port.ts';
import type { ResolvedTheme } from '../../shared/theme/theme.ts';

export type MediaHandler = (request: Request) => Promise<Response>;

export type TrayItem =
  | { label: string; checked?: boolean; enabled?: boolean; click(checked: boolean): void }
  | 'separator';

export type ShellNotification = {
  title: string;
  body: string;
  /** Windows shows this layout in place of title and body. */
  toastXml?: string;
  onClick?(): void;
  /** The system refused it. */
  onFailed?(reason: string): void;
};

/** The window's bar with its buttons, in the colours of the page below it. */
export type TitleBar = ResolvedTheme['titleBar'];

export type WindowOptions = {
  /** Fixed title; without one the page's own title shows. */
  title?: string;
  titleBar: TitleBar;
  /** False keeps the window hidden until `show`. */
  shown: boolean;
  /** Draws at full pace while hidden too, for whoever looks at it from outside. */
  drawsHidden: boolean;
  /** Serves the window's own files. */
  page: MediaHandler;
  /** Handlers by URL scheme, such as `file-stream`. */
  media: Record<string, MediaHandler>;
  /** Each loaded page gets a port of its own for procedure calls. */
  onPort(port: Port): void;
  /** Calls of the window bridge, by channel. */
  bridge: Record<string, (...args: never[]) => unknown>;
};

export type WindowEvent = 'focus' | 'blur' | 'show' | 'hide' | 'minimize' | 'restore';

export interface ShellWindow {
  show(): void;
  hide(): void;
  setTitleBar(titleBar: TitleBar): void;
  /** Sends to every listener that the page has on this bridge channel. */
  send(channel: string, ...args: unknown[]): void;
  on(event: WindowEvent, listener: () => void): void;
  /** The listener answers whether the window may close; without a tray it always may. */
  onClose(listener: () => boolean): void;
}

export type LoginCookie = {
  name: string;
  value: string;
  domain?: string;
  path?: string;
  /** Sent to its own host only, not to those below it. */
  hostOnly?: boolean;
  httpOnly?: boolean;
  secure?: boolean;
  /** Seconds since 1970; without it the cookie ends with the app. */
  expires?: number;
};

/** A browser session kept between starts, for a web sign-in. */
export interface LoginSession {
  /** Shows the page in a window of its own until the user closes it. */
  signIn(url: string, title: string): Promise<void>;
  fetch(url: string, init?: RequestInit): Promise<Response>;
  cookies(url: string): Promise<LoginCookie[]>;
  setCookie(url: string, cookie: LoginCookie): Promise<void>;
  removeCookie(url: string, name: string): Promise<void>;
  /** Writes to the disk what otherwise waits half a minute. */
  flush(): Promise<void>;
  clear(): Promise<void>;
}

export interface SecretVault {
  /** False when the system offers no encryption: then nothing secret is kept. */
  available(): boolean;
  encrypt(text: string): Buffer;
  decrypt(secret: Buffer): string;
}

/** All that differs between the Electron app, the browser shell and the headless one. */
export interface DesktopShell {
  readonly kind: 'electron' | 'browser' | 'headless';
  /** An installed build, not a checkout. */
  readonly packaged: boolean;
  /** Wall clock in ms; tests set it. Durations and timers stay real. */
  now(): number;
  whenReady(): Promise<void>;
  openWindow(options: WindowOptions): Promise<ShellWindow>;
  setTray(tray: { tooltip: string; items: TrayItem[]; onClick(): void }): void;
  /** False when the system has no notifications. */
  notify(notification: ShellNotification): boolean;
  /** Shows the message without holding the event loop. */
  showError(title: string, text: string): void;
  /** False when the system refuses. */
  setLoginItem(on: boolean): boolean;
  /** Makes the app the handler of a URL scheme; the link that started the app is reported too. */
  onDeepLink(scheme: string, listener: (url: string) => void): void;
  readonly secrets: SecretVault;
  loginSession(name: string): LoginSession;
  pickFolder(title: string): Promise<string | undefined>;
  openExternal(url: string): Promise<void>;
  showInFolder(path: string): void;
  /** Puts files on the clipboard, ready to paste into a chat or a folder. False when the system can't. */
  copyFiles(paths: string[]): Promise<boolean>;
  /** The listener answers whether the quit may go on; a refused quit is asked for again with `quit`. */
  onQuit(listener: () => boolean): void;
  quit(): void;
}
