/*
 * Takes the profile's lock first and, once it holds it, builds a shell on Node alone. Two lists of
 * listeners link its parts: one is asked whether the app may quit, the other hears the arguments
 * of later starts, which the lock passes on. A call and a signal quit by the same path, which ends
 * the process.
 */
import type { DesktopShell } from './desktop-shell.ts';
import { keyFileVault } from './key-file-vault.ts';
import { lockProfile } from './profile-lock.ts';
import { copyFilesToClipboard, openInBrowser, showInFileManager } from './system-programs.ts';

type Options = {
  profile: string;
  /** The user started the app once more. */
  onSecondStart(): void;
  /** The app ends now. */
  onEnd(): void;
};

type WindowParts = 'kind' | 'openWindow' | 'notify' | 'showError' | 'pickFolder';

/** What the shells in plain Node have in common: all but the window. Nothing when the app runs already. */
export async function createPlainShell({ profile, onSecondStart, onEnd }: Options) {
  const quitListeners: (() => boolean)[] = [];
  const startListeners: ((args: readonly string[]) => void)[] = [];
  const lock = await lockProfile({
    profile,
    args: process.argv.slice(2),
    onSecondStart(args) {
      onSecondStart();
      for (const listener of startListeners) listener(args);
    },
  });
  if (!lock) return undefined;

  let ended = false;
  const quit = () => {
    // The first listener to answer false stops the quitting, and those after it aren't asked.
    // `ended` keeps the steps below from running twice.
    if (ended || !quitListeners.every((listener) => listener())) return;
    ended = true;
    onEnd();
    lock.release();
    process.exit();
  };
  // With a handler set, Node no longer exits by itself on these signals, so a listener's false
  // keeps the app running.
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, quit);

  const shell: Omit<DesktopShell, WindowParts> = {
    packaged: false,
    now: () => Date.now(),
    whenReady: async () => {},
    setTray() {},
    setLoginItem: () => false,
    onDeepLink(scheme, listener) {
      const report = (args: readonly string[]) => {
        const link = args.find((arg) => arg.startsWith(`${scheme}:`));
        if (link) listener(link);
      };
      startListeners.push(report);
      // A link may have started this very process, so its own arguments are looked through at
      // once; those of later starts come through `startListeners`.
      report(process.argv.slice(2));
    },
    secrets: keyFileVault(profile),
    // No sign-in window here: an empty session, so callers see "signed out".
    loginSession: () => ({
      signIn: async () => {},
      fetch: (url, init) => fetch(url, init),
      cookies: async () => [],
      setCookie: async () => {},
      removeCookie: async () => {},
      flush: async () => {},
      clear: async () => {},
    }),
    openExternal: openInBrowser,
    showInFolder: (path) => void showInFileManager(path).catch((error) => console.error('No file manager:', error)),
    copyFiles: copyFilesToClipboard,
    onQuit: (listener) => void quitListeners.push(listener),
    quit,
  };
  return shell;
}
