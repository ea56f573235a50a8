import type { ReplayView } from './replay-view.ts';

export type Scoreboard = { visible: boolean; tab: string };

type ViewSnapshot = {
  videoPath: string;
  mode: ReplayView;
  povSteamId: string | undefined;
  scoreboardVisible: boolean;
  scoreboardTab: string;
  theirViewAllowed: boolean;
  prevView: unknown;
};

/** A live session in which one leads and the others see the same. */
export type LiveRoom = {
  isLeaderFor(videoPath: string): boolean;
  /** False where this client may not take control back. */
  reclaimControlFor(videoPath: string, options: { publishSnapshot: boolean }): boolean;
  getSummary(): { studentTheirViewReady?: 'rendered' | (string & {}) };
  getState(): { view: unknown };
  sendView(view: ViewSnapshot): void;
};

type Shown = {
  videoPath: string | undefined;
  mode: ReplayView;
  povSteamId: string | undefined;
  scoreboard: Scoreboard;
  /** The takes from the other side are there. */
  hasTheirView: boolean;
};

/** Shows the others what this client has switched to, as far as it leads. */
export function sendLiveView(room: LiveRoom | undefined, shown: Shown) {
  const { videoPath, mode, povSteamId, scoreboard, hasTheirView } = shown;
  if (!room || !videoPath) return;
  if (!room.isLeaderFor(videoPath) && !room.reclaimControlFor(videoPath, { publishSnapshot: false })) return;
  room.sendView({
    videoPath,
    mode,
    povSteamId,
    scoreboardVisible: scoreboard.visible,
    scoreboardTab: scoreboard.tab,
    theirViewAllowed: hasTheirView || room.getSummary().studentTheirViewReady === 'rendered',
    prevView: room.getState().view,
  });
}
