/*
 * Joins a plain shell with a browser window: the shell runs the app, while windows, notifications
 * and questions go to the browser's pages. Either end closes the other, as a closed window quits
 * the shell and the shell's end closes the window.
 */
import { stat } from 'node:fs/promises';
import { isAbsolute } from 'node:path';
import { BrowserWindow } from './browser/browser-window.ts';
import type { DesktopShell } from './desktop-shell.ts';
import { createPlainShell } from './plain-shell.ts';

type Options = { profile: string; startBrowser: boolean };

/** The same app in plain Node, its window in an installed browser. Nothing when it runs already: then that one comes forward. */
export async function createBrowserShell({ profile, startBrowser }: Options): Promise<DesktopShell | undefined> {
  const window = new BrowserWindow({ profile, startBrowser, onClosed: () => shell?.quit() });
  const { pages } = window;
  const shell = await createPlainShell({
    profile,
    onSecondStart: () => window.show(),
    onEnd: () => window.close(),
  });
  // The members below come after the spread and so replace those of the plain shell.
  return (
    shell && {
      ...shell,
      kind: 'browser',
      openWindow: (options) => window.open(options),
      notify(notification) {
        pages.notify(notification);
        return true;
      },
      showError(title, text) {
        console.error(`${title}: ${text}`);
        // The text is in the console already, so a page that can't show it is ignored.
        pages.ask('show-error', title, text).catch(() => {});
      },
      async pickFolder(title) {
        let question = title;
        let typed = '';
        for (;;) {
          const answer = (await pages.ask('ask-folder', question, typed)) as string | null;
          typed = answer?.trim() ?? '';
          if (!typed) return undefined;
          if (isAbsolute(typed) && (await isFolder(typed))) return typed;
          // Typing `clips` fails as a relative path: the question comes back with this text and
          // `clips` filled in. An empty or cancelled answer ends the loop.
          question = `There is no folder ${typed}. Give its whole path.`;
        }
      },
    }
  );
}

const isFolder = (path: string) =>
  stat(path).then(
    (found) => found.isDirectory(),
    () => false,
  );
