import type { LiveRoom } from './live-view.ts';
import type { BridgeHolder } from './player-bridge.ts';
import type { ReplayView } from './replay-view.ts';

/** What a page that shows a match inside of itself may ask of it. */
export type ReviewHost = {
  /** Filled while the match is shown. */
  bridge?: BridgeHolder;
  liveRoom?: LiveRoom;
  /** Only the live session changes the view. */
  viewLocked?: boolean;
  /** Shows the full 2D board and nothing else: leaving that calls `onExit`. */
  lockFull2d?: boolean;
  onExit?(): void;
  onViewChange?(view: ReplayView): void;
};
