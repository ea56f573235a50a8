/*
 * Keeps a talk for each connected page and passes messages between them and the window's owner.
 * `add` wires a new socket up and takes it out again when it closes; `tell` reaches every open
 * page, `ask` just one. An `ask` without a page waits until `add` brings one.
 */
import type { Duplex } from 'node:stream';
import type { WebSocket } from 'ws';
import { sharePort, type Talk } from '../../../shared/rpc/shared-port.ts';
import type { ShellNotification, WindowEvent, WindowOptions } from '../desktop-shell.ts';
import { socketPort } from './socket-port.ts';

const notificationsKept = 20;

/** The pages that are open now: one, but for a reload or a second browser tab. */
export class Pages {
  /** How many there have ever been. */
  opened = 0;
  private readonly pages: Talk[] = [];
  private readonly waiting: ((page: Talk) => void)[] = [];
  private readonly activity = new Map<WindowEvent, (() => void)[]>();
  private readonly notifications = new Map<number, ShellNotification>();
  private readonly onEmpty: () => void;
  private lastNotification = 0;

  constructor(onEmpty: () => void) {
    this.onEmpty = onEmpty;
  }

  get count() {
    return this.pages.length;
  }

  add(socket: WebSocket, stream: Duplex, { bridge, onPort }: Pick<WindowOptions, 'bridge' | 'onPort'>) {
    const port = socketPort(socket, stream);
    const { procedures, talk } = sharePort(port);
    for (const [channel, handler] of Object.entries(bridge)) talk.on(channel, handler);
    talk.on('window', (event: WindowEvent) => {
      for (const listener of this.activity.get(event) ?? []) listener();
    });
    talk.on('notification-clicked', (id: number) => this.notifications.get(id)?.onClick?.());
    onPort(procedures);
    this.pages.push(talk);
    this.opened++;
    for (const resolve of this.waiting.splice(0)) resolve(talk);
    // Comes after the push, because `onState` reports the present state at once: for a page not
    // yet listed, `indexOf` would give -1 and `splice` would remove the last entry.
    port.onState((open) => {
      if (open) return;
      this.pages.splice(this.pages.indexOf(talk), 1);
      if (this.pages.length === 0) this.onEmpty();
    });
  }

  on(event: WindowEvent, listener: () => void) {
    this.activity.set(event, [...(this.activity.get(event) ?? []), listener]);
  }

  tell(name: string, ...args: unknown[]) {
    for (const page of this.pages) page.tell(name, ...args);
  }

  /** Asks the newest page, or the next one to open. */
  async ask(name: string, ...args: unknown[]) {
    // This wait has no time limit, so a notification made while no page is open shows up once one
    // opens.
    const page = this.pages.at(-1) ?? (await new Promise<Talk>((resolve) => this.waiting.push(resolve)));
    return page.call(name, ...args);
  }

  notify(notification: ShellNotification) {
    const { title, body, onFailed } = notification;
    const id = ++this.lastNotification;
    // Number 21 pushes out number 1, whose click then does nothing.
    this.notifications.set(id, notification).delete(id - notificationsKept);
    this.ask('notify', { title, body }, id).catch((error: Error) => onFailed?.(error.message));
  }
}
