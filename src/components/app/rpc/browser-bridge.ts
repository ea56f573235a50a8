/*
 * Builds a window bridge on top of one talk channel. Dialogs, notifications and focus requests
 * that come in over it are handled by the page, while focus and visibility changes are told back.
 * Dropped files are uploaded to learn a path for them, and capture windows are popups kept under a
 * number.
 */
import type { Talk } from '../../../shared/rpc/shared-port.ts';
import { type CaptureWindows, createWindowBridge, type WindowBridge } from '../../../shared/rpc/window-bridge.ts';
import { type PageNotification, shellDialogs } from './shell-dialogs.ts';

/** The window bridge where there is no preload script: it travels beside the procedure calls. */
export function createBrowserBridge(talk: Talk): WindowBridge {
  // Looked up in shellDialogs at each call, so a dialog that replaces the default later is used
  // here too.
  talk.on('ask-folder', (title: string, suggestion: string) => shellDialogs.askFolder(title, suggestion));
  talk.on('show-error', (title: string, text: string) => shellDialogs.showError(title, text));
  talk.on('notify', (notification: PageNotification, id: number) =>
    shellDialogs.notify(notification, () => talk.tell('notification-clicked', id)),
  );
  talk.on('show', () => window.focus());
  reportActivity(talk);
  return createWindowBridge(
    {
      invoke: (channel, ...args) => talk.call(channel, ...args),
      listen: (channel, listener) => talk.on(channel, listener),
    },
    {
      localeCountry: new Intl.Locale(navigator.language).region ?? '',
      devCaptureWindow: captureWindows(),
      getPathForFile: keepFile,
    },
  );
}

function reportActivity(talk: Talk) {
  for (const event of ['focus', 'blur']) window.addEventListener(event, () => talk.tell('window', event));
  document.addEventListener('visibilitychange', () => {
    // Switching to another tab hides the document as well, so it also counts as minimizing.
    talk.tell('window', document.hidden ? 'minimize' : 'restore');
  });
}

const keptFiles = new WeakMap<File, Promise<string>>();

/** A browser never tells a path: the main process keeps a copy and answers where. */
function keepFile(file: File): Promise<string> {
  const kept = keptFiles.get(file) ?? sendFile(file);
  // The promise is kept, not its result: a second request for the same File during the upload
  // shares it.
  keptFiles.set(file, kept);
  return kept;
}

async function sendFile(file: File) {
  try {
    const response = await fetch(`/files/${encodeURIComponent(file.name)}`, {
      method: 'POST',
      headers: { 'last-modified': new Date(file.lastModified).toUTCString() },
      body: file,
    });
    // Awaited here so that a body that breaks off while being read still lands in the catch below.
    if (response.ok) return await response.text();
    console.error(`${file.name} could not be taken over: ${await response.text()}`);
  } catch (error) {
    // A dropped folder can't be read, for one.
    console.error(`${file.name} could not be sent:`, error);
  }
  // Success has returned above. Forgetting a failed upload lets the next request for this File
  // send it again.
  keptFiles.delete(file);
  return '';
}

function captureWindows(): CaptureWindows {
  const windows = new Map<number, Window>();
  let lastId = 0;
  const close = async (id: number) => {
    windows.get(id)?.close();
    windows.delete(id);
  };
  return {
    async open(route) {
      const opened = window.open(`/#${route}`, '', 'popup,width=1280,height=800');
      if (!opened) throw new Error('The browser did not allow another window.');
      // Numbers start at 1 and aren't used again after a close, so a stale one can't close a newer
      // window.
      windows.set(++lastId, opened);
      return lastId;
    },
    close,
    async closeAll() {
      await Promise.all([...windows.keys()].map(close));
    },
  };
}
