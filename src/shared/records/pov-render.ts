import type { TickSpan } from './basics.ts';

/** A stretch of the demo and the frames of the video that show it. */
export type RenderedSegment = TickSpan & {
  /** First frame in the video. */
  frame: number;
  frames: number;
};

/** The sidecar's `povRender` block: the video shows this player, rendered from the demo. */
export type PovRenderRecord = {
  steamId: string;
  playerName: string;
  startTick: number;
  endTick: number;
  scope: 'full' | 'alive';
  /** Missing when the whole match was rendered. */
  rounds?: number[];
  /** Rising by `startTick`. */
  segments: RenderedSegment[];
  fps: number;
  width: number;
  height: number;
  encoder: string;
  /** `game` from the render, `recorded` from the user's recording, or `mixed`. */
  audio: 'game' | 'recorded' | 'mixed';
  audioShiftMs?: number;
  hlaeVersion: string;
  /** Wall-clock ms. */
  renderedAt: number;
  renderMs: number;
};

/** One kill or death of the match's player, seen by the other side. */
export type TheirViewTake = RenderedSegment & {
  kind: 'kill' | 'death';
  killTick: number;
  round: number;
  victimSteamId: string;
  victimName: string;
  /** Through whose eyes. */
  cameraSteamId: string;
  cameraName: string;
  /** Where the match's player stands in the picture, in its pixels; null while out of sight. */
  track?: ({ x: number; y: number } | null)[];
};

/** The sidecar's `theirView` block; its takes lie in one video beside the match. */
export type TheirViewRecord = {
  kills: TheirViewTake[];
  fps: number;
  width: number;
  height: number;
  /** Wall-clock ms. */
  renderedAt: number;
  /** Path of the video. Added for the screens, never stored. */
  file?: string;
};
