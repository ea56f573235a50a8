/*
 * Drives a `MainWindow` against a small imitation of the shell and compares what it caused, in
 * order. State changes, notifications and messages to the page all go into one `story`, so the
 * tests check the sequence as well as the content.
 */
import { expect, test } from 'vitest';
import type { Settings } from '../../shared/records/settings.ts';
import type { WindowEvent } from '../shell/desktop-shell.ts';
import { MainWindow } from './main-window.ts';

/**
 * Settings are changed in place by `setSettings`, so a second close in the same test sees what the
 * first one stored.
 */
async function openWith(settings: Settings, quitting = false) {
  const listeners = new Map<WindowEvent, () => void>();
  const story: string[] = [];
  let mayClose = () => true;
  const window = new MainWindow({
    shell: {
      openWindow: async () => ({
        // Showing and hiding call the registered listener at once, as the tray state is written
        // from those events and not from `show()` or `hide()`.
        show: () => listeners.get('show')?.(),
        hide: () => listeners.get('hide')?.(),
        setTitleBar() {},
        send: (channel, ...args) => story.push(`${channel} ${args.join(' ')}`),
        on: (event, listener) => void listeners.set(event, listener),
        onClose: (listener) => void (mayClose = listener),
      }),
    },
    instance: { ownsCapture: true, runsBackgroundWork: true, label: undefined, hidden: false, startMinimized: false },
    settings: { getSettings: () => settings, setSettings: async (changes) => Object.assign(settings, changes) },
    gameState: { setState: ({ minimizedToTray }) => story.push(minimizedToTray ? 'in tray' : 'shown') },
    showNotification: ({ kind }) => story.push(kind),
    isQuitting: () => quitting,
    log: { info: () => {} },
  });
  await window.open({ page: async () => new Response(), media: {}, onPort: () => {}, bridge: {} });
  return { window, story, close: () => mayClose() };
}

// Two closes give two hides but one hint: the first sets `trayHintShown`, which the second reads.
test('closing hides the window in the tray and says so once', async () => {
  const { story, close } = await openWith({ onboardingComplete: true });
  expect([close(), close()]).toEqual([false, false]);
  expect(story).toEqual(['in tray', 'tray_hint', 'in tray']);
});

// The empty settings stand for the first run because `onboardingComplete` is missing. An empty
// story means the window was not hidden first.
test.each([
  { name: 'during the first run', settings: {}, quitting: false },
  { name: 'when the user wants it', settings: { onboardingComplete: true, minimizeToTray: false }, quitting: false },
  { name: 'on the way out', settings: { onboardingComplete: true }, quitting: true },
])('the window really closes $name', async ({ settings, quitting }) => {
  const { close, story } = await openWith(settings, quitting);
  expect(close()).toBe(true);
  expect(story).toEqual([]);
});

test('a clicked notification brings the window forward at its match', async () => {
  const { window, story } = await openWith({});
  window.openMatch('m1', 12.5);
  // The window is shown before the message is sent; the last `false` is the default of `recap`.
  expect(story).toEqual(['shown', 'tolvanex:open-match-from-notification m1 12.5 false']);
});
