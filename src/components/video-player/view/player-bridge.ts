import type { DemoSync } from '../../../shared/records/demo-snapshot.ts';
import type { PenStroke } from '../../../shared/records/note.ts';
import type { VideoClock } from '../clock/video-clock.ts';
import type { VideoHolder } from '../playback/video-holder.ts';
import type { FollowedValue } from './followed-value.ts';
import type { Scoreboard } from './live-view.ts';
import type { ReplayView, ReplayViewModel, ViewMethod } from './replay-view.ts';

/** The surface that the pen draws on. */
export type DrawSpace = 'board' | 'stage' | 'picture';

/** What the page asks of the layer that is drawn on. */
export type Pen = {
  getState(): object;
  subscribe(listener: () => void): () => void;
  getStrokes(): readonly PenStroke[];
  clear(flag?: boolean): void;
  isOn(): boolean;
  setOn(on: boolean): void;
  coordSpace(): DrawSpace;
};

/** Lets team pages and live rooms drive an open review page. Every answer is the present one. */
export type PlayerBridge = {
  getVideo(): HTMLVideoElement | null;
  /** Calls at once, and again whenever the page has another element or none. */
  subscribeVideo(listener: (video: HTMLVideoElement | null) => void): () => void;
  getDrawState(): object;
  subscribeDrawState(listener: () => void): () => void;
  getReplayView(): ReplayView;
  setReplayView(view: ReplayView, method?: ViewMethod): void;
  getScoreboardState(): Scoreboard;
  applyScoreboardState(visible: boolean, tab: string): void;
  subscribeScoreboardChange(listener: (state: Scoreboard) => void): () => void;
  getSync(): DemoSync | null;
  getVideoStartTimestamp(): number;
  getNudgeMs(): number;
  getDrawCoordSpace(): DrawSpace;
  /** Null without any. */
  getDrawStrokes(): readonly PenStroke[] | null;
  clearDrawStrokes(flag?: boolean): void;
  isDrawMode(): boolean;
  setDrawMode(on: boolean): void;
};

type Page = {
  holder: VideoHolder;
  replayView: ReplayViewModel;
  scoreboard: FollowedValue<Scoreboard>;
  /** Read at each call: they change while the bridge lives. */
  clock(): VideoClock;
  pen(): Pen | undefined;
};

export function createPlayerBridge({ holder, replayView, scoreboard, clock, pen }: Page): PlayerBridge {
  return {
    getVideo: holder.get,
    subscribeVideo: holder.subscribe,
    getDrawState: () => pen()?.getState() ?? {},
    subscribeDrawState: (listener) => pen()?.subscribe(listener) ?? (() => {}),
    getReplayView: replayView.view,
    setReplayView: (view, method) => replayView.setReplayView(view, method),
    getScoreboardState: scoreboard.get,
    applyScoreboardState: (visible, tab) => scoreboard.set({ visible, tab }),
    subscribeScoreboardChange: scoreboard.subscribe,
    getSync: () => clock().sync,
    getVideoStartTimestamp: () => clock().videoStartTime,
    getNudgeMs: () => clock().nudgeMs,
    getDrawCoordSpace: () => pen()?.coordSpace() ?? 'picture',
    getDrawStrokes() {
      const strokes = pen()?.getStrokes();
      return strokes?.length ? strokes : null;
    },
    clearDrawStrokes: (flag) => pen()?.clear(flag),
    isDrawMode: () => pen()?.isOn() ?? false,
    setDrawMode: (on) => pen()?.setOn(on),
  };
}

export type BridgeHolder = { current: PlayerBridge | null };

/** Publishes a page's bridge until the answer is called. A page that has replaced it meanwhile keeps its own. */
export function publishBridge(holder: BridgeHolder, bridge: PlayerBridge): () => void {
  holder.current = bridge;
  return () => {
    if (holder.current === bridge) holder.current = null;
  };
}
