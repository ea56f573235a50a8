import { EventEmitter } from 'node:events';

/** Events of the main process's one bus, each with its arguments. Services add theirs here. */
export type AppEventMap = Record<never, never>;

export type AppEvents = EventEmitter<AppEventMap>;

export function createAppEvents(): AppEvents {
  const events: AppEvents = new EventEmitter();
  // Every open subscription of the window is a listener.
  events.setMaxListeners(0);
  return events;
}
