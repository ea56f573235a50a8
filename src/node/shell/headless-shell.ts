/*
 * Runs the app on the plain shell's lock, secrets and quitting, while procedure calls go through a
 * port on standard input and output. Opening the window hands that port to the app and returns an
 * object that remembers whether it is shown. Requests are read from `listen` on, so the app must
 * have set its listener on the port before that call, or the first ones are lost.
 */
import type { DesktopShell, ShellWindow, WindowEvent, WindowOptions } from './desktop-shell.ts';
import { HeadlessPort } from './headless-port.ts';
import { createPlainShell } from './plain-shell.ts';

export type HeadlessShell = DesktopShell & {
  /** Answers from here on. */
  listen(): void;
};

/** The app without a window, driven over standard input and output. */
export async function createHeadlessShell(profile: string): Promise<HeadlessShell | undefined> {
  const port = new HeadlessPort();
  let clockAheadMs = 0;
  const shell = await createPlainShell({ profile, onSecondStart() {}, onEnd() {} });
  return (
    shell && {
      ...shell,
      kind: 'headless',
      now: () => Date.now() + clockAheadMs,
      async openWindow({ shown, onPort }) {
        onPort(port);
        return pretendWindow(shown);
      },
      notify: () => true,
      showError: (title, text) => console.error(`${title}: ${text}`),
      pickFolder: async () => undefined,
      async openExternal(url) {
        if (URL.parse(url)?.protocol !== 'https:') throw new Error('Only https addresses open outside the app.');
      },
      showInFolder() {},
      copyFiles: async () => false,
      listen() {
        // Keeps a distance, not a fixed time, so the clock runs on: set to 5000 when the real one
        // says 2000, it stays 3000 ahead.
        port.start({ setClock: (now) => (clockAheadMs = now - Date.now()), onEnd: shell.quit });
      },
    }
  );
}

/** Hides and shows as a real one would, for whoever follows it. */
function pretendWindow(shown: WindowOptions['shown']): ShellWindow {
  const listeners = new Map<WindowEvent, (() => void)[]>();
  let isShown = shown;
  const change = (toShown: boolean) => {
    // Listeners hear changes alone: showing a shown window tells nobody.
    if (isShown === toShown) return;
    isShown = toShown;
    for (const listener of listeners.get(toShown ? 'show' : 'hide') ?? []) listener();
  };
  return {
    show: () => change(true),
    hide: () => change(false),
    setTitleBar() {},
    send() {},
    on: (event, listener) => void listeners.set(event, [...(listeners.get(event) ?? []), listener]),
    onClose() {},
  };
}
