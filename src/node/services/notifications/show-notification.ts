/*
 * Wraps the system's notifications in one function that also logs and reports usage. A request
 * that passes the hidden check goes to `notify` with two callbacks, one for a click and one for a
 * refusal. The events told on these paths share the request's kind and props.
 */
import type { AppLog } from '../logging/app-log.ts';

export type NotificationRequest = {
  kind:
    | 'match_ready'
    | 'replay_ready'
    | 'coach_live_started'
    | 'coach_notes_received'
    | 'recording_never_set_up'
    | 'recording_blocked'
    | 'quit_hold'
    | 'tray_hint'
    | 'link_unavailable';
  title: string;
  body: string;
  /** A richer layout for Windows. */
  toastXml?: string;
  /** Sent along with its usage events. */
  props?: Record<string, unknown>;
  /**
   * May be async: a promise it returns is awaited, and a rejection ends in the log.
   */
  onClick?(): unknown;
};

type ShellNotice = {
  title: string;
  body: string;
  toastXml?: string;
  onClick(): void;
  onFailed(reason: string): void;
};

type Needs = {
  /** False where the system has no notifications. */
  notify(notice: ShellNotice): boolean;
  /** A developer's hidden instance stays silent. */
  hidden: boolean;
  capture(event: string, properties: Record<string, unknown>): void;
  log: AppLog;
};

/** Gives the one function for desktop notifications. It answers whether one was shown, and never fails. */
export function createShowNotification({ notify, hidden, capture, log }: Needs) {
  return function showNotification({ kind, title, body, toastXml, props, onClick }: NotificationRequest): boolean {
    if (hidden) {
      log.info(`[notify] ${kind} not shown, the window is hidden: ${title}`);
      return false;
    }
    const shownAtMs = performance.now();
    // `kind` is spread after `props`, so a `kind` among the props can't replace the real one.
    const tell = (event: string, more?: Record<string, unknown>) => capture(event, { ...props, kind, ...more });
    const click = async () => {
      // Told before the handler runs, so a click counts even if its handler fails. A click after
      // 2600 ms is sent as 3.
      tell('NOTIFICATION_CLICKED', { seconds_to_click: Math.round((performance.now() - shownAtMs) / 1000) });
      try {
        await onClick?.();
      } catch (error) {
        log.warn(`[notify] ${kind} click handler failed:`, error);
      }
    };
    try {
      const shown = notify({
        title,
        body,
        toastXml,
        onClick: () => void click(),
        // Can come after `notify` answered true, so one notification may be told as shown and then
        // as failed.
        onFailed(reason) {
          log.warn(`[notify] Windows refused the ${kind} notification: ${reason}`);
          tell('NOTIFICATION_FAILED', { error: reason });
        },
      });
      if (!shown) return false;
      tell('NOTIFICATION_SHOWN');
      log.info(`[notify] ${kind}: ${title}`);
      return true;
    } catch (error) {
      log.warn(`[notify] could not show the ${kind} notification:`, error);
      return false;
    }
  };
}

export type ShowNotification = ReturnType<typeof createShowNotification>;
