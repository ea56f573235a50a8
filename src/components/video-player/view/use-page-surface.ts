import { useCallback, useEffect, useEffectEvent, useRef } from 'react';
import type { VideoClock } from '../clock/video-clock.ts';
import type { Playback } from '../playback/playback.ts';
import { captureTarget } from '../stage/capture-target.ts';
import type { FollowedValue } from './followed-value.ts';
import type { Scoreboard } from './live-view.ts';
import { type BridgeHolder, createPlayerBridge, type Pen, publishBridge } from './player-bridge.ts';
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
  const pen = useRef<Pen>(undefined);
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
        pen: () => pen.current,
      }),
    );
  }, [bridge, playback, replayView, scoreboard]);
  return {
    root,
    setPen: useCallback((next: Pen | undefined) => {
      pen.current = next;
    }, []),
    captureTarget: useCallback(
      () =>
        captureTarget({
          root: root.current,
          video: playback.video,
          pen: pen.current?.getStrokes() ?? null,
          view: replayView.view(),
        }),
      [playback, replayView],
    ),
  };
}
