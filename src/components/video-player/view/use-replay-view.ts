/*
 * Keeps one ReplayViewModel for the page and feeds it from React: the current host after each
 * render, the opening view for each match, and the two shortcuts. Changes flow back through the
 * host, to usage, the page's callbacks and the live room.
 */
import { useEffect, useState } from 'react';
import { useLocation } from 'react-router';
import { useShortcut } from '../../keys/use-shortcut.ts';
import { usage } from '../../usage/usage.ts';
import type { FollowedValue } from './followed-value.ts';
import { type Scoreboard, sendLiveView } from './live-view.ts';
import { ReplayViewModel, type ViewHost } from './replay-view.ts';
import type { ReviewHost } from './review-host.ts';

type Options = {
  videoPath: string;
  povSteamId: string | undefined;
  hasReplay: boolean;
  /** Without a recording to look at the board is all there is. */
  hasPicture: boolean;
  scoreboard: FollowedValue<Scoreboard>;
  host: ReviewHost;
};

const capture: ViewHost['capture'] = (event, properties) => usage.capture(event, properties);

/** The page's view, and the keys that change it. */
export function useReplayView(options: Options): ReplayViewModel {
  const { videoPath, hasReplay, hasPicture, host } = options;
  const [model] = useState(() => new ReplayViewModel({ capture }));
  // The model outlives many renders and must never act on an old one.
  useEffect(() => {
    // The scoreboard is taken out because sendLiveView wants its value at the time of sending, not
    // the followed object.
    const { scoreboard, ...shown } = options;
    model.setHost({
      ...host,
      capture,
      // `hasTheirView` is false here, so the room's own summary alone decides whether their view
      // is allowed.
      sendLiveView: (mode) =>
        sendLiveView(host.liveRoom, { ...shown, mode, scoreboard: scoreboard.get(), hasTheirView: false }),
    });
  });
  const { search } = useLocation();
  const opensFull = !hasPicture || host.lockFull2d || new URLSearchParams(search).get('replay') === 'full';
  useEffect(() => {
    // Restoring tells neither usage nor the live room. The other branch sets only the size, so
    // whether the board is on, and which one, carries over to the next match.
    if (opensFull) model.restore({ shown: true, mode: 'full', board: '2d' });
    else model.restore({ mode: 'overlay' });
  }, [model, videoPath, opensFull]);
  // A locked view takes no keys, and without a recording there is nothing to switch to.
  const enabled = hasReplay && hasPicture && !host.viewLocked;
  useShortcut('view.toggleMapMode', () => model.toggleMapMode(), { enabled });
  useShortcut('view.toggleReplay', () => model.toggleReplay(), { enabled });
  return model;
}
