import type { BoardFrameRequest } from '../../minimap/replay-board.ts';
import type { ComposedPicture } from './compose-picture.ts';

/** What a mounted board offers to whoever wants a picture of it that is not the one on the page. */
export type BoardHandle = {
  isLive(): boolean;
  ready(): boolean;
  renderFrame(canvas: HTMLCanvasElement, request: BoardFrameRequest): void;
  setLivePaused(isPaused: boolean): void;
  /** All that takes its time to work out is there. */
  isCaughtUp(): boolean;
};

type Needs = {
  createCanvas(width: number, height: number): HTMLCanvasElement;
  encode(canvas: HTMLCanvasElement): Promise<ComposedPicture | null>;
  nextFrame(): Promise<unknown>;
  now(): number;
};

const longestSidePx = 1024;
const longestStartMs = 4000;
const longestCatchUpMs = 2500;

/** A picture of a part of the board's map, drawn for itself; null when the board goes away meanwhile. */
export async function boardSnapshot(
  board: BoardHandle,
  request: BoardFrameRequest,
  { createCanvas, encode, nextFrame, now }: Needs,
): Promise<ComposedPicture | null> {
  const waitFor = async (isReached: () => boolean, longestMs: number) => {
    const endMs = now() + longestMs;
    while (board.isLive() && !isReached() && now() < endMs) await nextFrame();
  };
  await waitFor(() => board.ready(), longestStartMs);
  if (!board.isLive()) return null;

  const { x0, y0, x1, y1 } = request.region;
  const scale = longestSidePx / Math.max(x1 - x0, y1 - y0);
  const canvas = createCanvas(Math.round((x1 - x0) * scale), Math.round((y1 - y0) * scale));
  const render = () => {
    board.setLivePaused(true);
    try {
      board.renderFrame(canvas, request);
    } finally {
      board.setLivePaused(false);
    }
  };
  render();
  if (!board.isCaughtUp()) {
    await waitFor(() => board.isCaughtUp(), longestCatchUpMs);
    if (!board.isLive()) return null;
    render();
  }
  return encode(canvas);
}
