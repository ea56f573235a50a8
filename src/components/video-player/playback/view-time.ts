import { useEffect, useEffectEvent } from 'react';
import { usage } from '../../usage/usage.ts';
import type { ReplayView } from '../view/replay-view.ts';

/** After this long without a hand on mouse or keyboard nobody may be watching. */
const idleMs = 60_000;

export type ViewSample = { view: ReplayView; playing: boolean; visible: boolean; focused: boolean; idleMs: number };

/** How many seconds a match was looked at, and how. */
class ViewTimeTracker {
  private seconds: Record<string, number> = {};

  add({ view, playing, visible, focused, idleMs: idle }: ViewSample) {
    if (!visible) return;
    this.count(`${view}_seconds`);
    if (playing) this.count('playing_seconds');
    if (focused && (playing || idle < idleMs)) this.count('active_seconds');
  }

  /** What was counted since the last time; nothing when there was nothing. */
  take(): Record<string, number> | undefined {
    const { seconds } = this;
    this.seconds = {};
    return Object.keys(seconds).length > 0 ? seconds : undefined;
  }

  private count(name: string) {
    this.seconds[name] = (this.seconds[name] ?? 0) + 1;
  }
}

type Page = {
  defaultView: ReplayView;
  hasReplay: boolean;
  /** The match has loaded as far as it will. */
  settled: boolean;
  view: ReplayView;
  playing: boolean;
};

/** Reports how long each match is watched. `readPage` is asked every second. */
export function useViewTime(videoPath: string, readPage: () => Page) {
  const read = useEffectEvent(readPage);
  useEffect(() => {
    const tracker = new ViewTimeTracker();
    const openedBy = usage.takeLeft();
    let part = 0;
    let isArmed = false;
    let activeAtMs = performance.now();
    // As it was last seen: when a match is left, the page shows the next one already.
    let page: Page | undefined;
    const send = () => {
      const seconds = tracker.take();
      if (!seconds || !page) return;
      const { defaultView, hasReplay } = page;
      usage.captureAtOnce('MATCH_VIEW_TIME', {
        ...seconds,
        opened_by: openedBy,
        default_view: defaultView,
        has_replay: hasReplay,
        part: ++part,
      });
    };
    const listening = new AbortController();
    const { signal } = listening;
    for (const event of ['pointerdown', 'pointermove', 'wheel', 'keydown']) {
      window.addEventListener(event, () => (activeAtMs = performance.now()), { signal, passive: true, capture: true });
    }
    document.addEventListener('visibilitychange', () => document.hidden && send(), { signal });
    window.addEventListener('pagehide', send, { signal });
    const timer = setInterval(() => {
      const { settled, view, playing } = (page = read());
      if (!settled) return;
      if (isArmed) {
        tracker.add({
          view,
          playing,
          visible: !document.hidden,
          focused: document.hasFocus(),
          idleMs: performance.now() - activeAtMs,
        });
      }
      isArmed = true;
    }, 1000);
    return () => {
      clearInterval(timer);
      listening.abort();
      send();
    };
  }, [videoPath]);
}
