/*
 * Creates the page's pen, keeps hold of its root element and board, and opens both to the outside
 * in two ways. While a bridge holder is given, an effect publishes a player bridge in it and takes
 * it back on cleanup. The returned captureTarget gathers root, video, strokes, board and view at
 * the moment it is called.
 */
import { useCallback, useEffect, useEffectEvent, useRef, useState } from 'react';
import type { VideoClock } from '../clock/video-clock.ts';
import type { ReplayBoard } from '../minimap/replay-board.ts';
import { drawnBox } from '../pen/drawn-box.ts';
import { PenModel } from '../pen/pen.ts';
import type { Playback } from '../playback/playback.ts';
import { captureTarget } from '../stage/capture-target.ts';
import type { FollowedValue } from './followed-value.ts';
import type { Scoreboard } from './live-view.ts';
import { type BridgeHolder, createPlayerBridge, publishBridge } from './player-bridge.ts';
import type { ReplayViewModel } from './replay-view.ts';

type Page = {
  playback: Playback;
  replayView: ReplayViewModel;
  scoreboard: FollowedValue<Scoreboard>;
  clock: VideoClock;
  bridge: BridgeHolder | undefined;
};

/** How others get at the page: notes take its picture, team pages and live rooms drive it. */
export function usePageSurface({ playback, replayView, scoreboard, clock, bridge }: Page) {
  const root = useRef<HTMLDivElement>(null);
  // The initializer runs once per mount, so strokes and subscriptions stay with one pen across
  // renders.
  const [pen] = useState(() => new PenModel());
  const board = useRef<ReplayBoard>(null);
  // Gives the bridge the latest clock without making it a dependency. Otherwise every new clock
  // would publish another bridge, and whoever held the old one would be left with it.
  const readClock = useEffectEvent(() => clock);
  useEffect(() => {
    if (!bridge) return undefined;
    return publishBridge(
      bridge,
      createPlayerBridge({
        holder: playback.holder,
        replayView,
        scoreboard,
        clock: () => readClock(),
        pen: () => pen,
      }),
    );
  }, [bridge, playback, replayView, scoreboard, pen]);
  return {
    root,
    pen,
    replayBoard: useCallback(() => board.current, []),
    setReplayBoard: useCallback((shown: ReplayBoard | null) => {
      // A ref and not state: a new board causes no render and is simply found at the next read.
      board.current = shown;
    }, []),
    captureTarget: useCallback(() => {
      // With no root there is no box, and the picture is then taken without strokes.
      const box = root.current && drawnBox(pen.coordSpace(), root.current, board.current);
      return captureTarget({
        root: root.current,
        video: playback.video,
        pen: box ? { strokes: pen.getStrokes(), box } : null,
        board: board.current,
        view: replayView.view(),
      });
    }, [playback, replayView, pen]),
  };
}
