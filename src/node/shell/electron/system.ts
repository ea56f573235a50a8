import { app, Menu, nativeImage, Notification, Tray } from 'electron';
import type { ShellNotification, TrayItem } from '../desktop-shell.ts';
import { iconPath } from './icon.ts';

const notificationsKept = 10;
const shown: Notification[] = [];

/** Notifications that are still on the screen must not be collected: their clicks would get lost. */
export function notify({ title, body, toastXml, onClick, onFailed }: ShellNotification): boolean {
  if (!Notification.isSupported()) return false;
  const notification = new Notification({ title, body, toastXml });
  notification.on('click', () => onClick?.());
  notification.on('failed', (_event, reason) => onFailed?.(reason));
  shown.push(notification);
  if (shown.length > notificationsKept) shown.shift();
  notification.show();
  return true;
}

let tray: Tray | undefined;
let onTrayClick = () => {};

export function setTray({ tooltip, items, onClick }: { tooltip: string; items: TrayItem[]; onClick(): void }) {
  onTrayClick = onClick;
  if (!tray) {
    tray = new Tray(nativeImage.createFromPath(iconPath));
    tray.on('click', () => onTrayClick());
  }
  tray.setToolTip(tooltip);
  tray.setContextMenu(Menu.buildFromTemplate(items.map(menuItem)));
}

function menuItem(item: TrayItem): Electron.MenuItemConstructorOptions {
  if (item === 'separator') return { type: 'separator' };
  const { label, checked, enabled, click } = item;
  const type = checked === undefined ? 'normal' : 'checkbox';
  return { label, type, checked, enabled, click: (clicked) => click(clicked.checked) };
}

/** Started with the system, the app stays in the tray. */
const args = ['--hidden'];

export function setLoginItem(on: boolean): boolean {
  // A checkout must not start with the system.
  if (!app.isPackaged) return false;
  // Written anew, it would undo what the user has chosen in the Task Manager.
  if (app.getLoginItemSettings({ args }).openAtLogin !== on) app.setLoginItemSettings({ openAtLogin: on, args });
  return app.getLoginItemSettings({ args }).openAtLogin === on;
}
