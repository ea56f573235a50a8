import type { RoundData } from '../../minimap/round-data.ts';
import type { ComposedPicture } from './compose-picture.ts';

export type BoardFrameRequest = {
  round: RoundData;
  tick: number;
  /** Moves what is animated. */
  videoSeconds: number;
  /** `director` looks where the fight is. */
  framing: 'director' | 'map';
  trailExpansion: number;
};

/** What a mounted board offers to whoever wants a picture of another moment than the one it shows. */
export type BoardHandle = {
  isLive(): boolean;
  ready(): boolean;
  renderFrame(canvas: HTMLCanvasElement, request: BoardFrameRequest): void;
  setLivePaused(paused: boolean): void;
  /** Something that takes its time to work out is shown, such as who controls the map. */
  tacticalActive(): boolean;
  isCaughtUp(tick: number): boolean;
};

type Needs = {
  createCanvas(side: number): HTMLCanvasElement;
  encode(canvas: HTMLCanvasElement): Promise<ComposedPicture | null>;
  nextFrame(): Promise<unknown>;
  now(): number;
};

const sidePx = 1024;
const longestStartMs = 4000;
const longestCatchUpMs = 2500;

type Moment = Pick<BoardFrameRequest, 'round' | 'tick' | 'videoSeconds'> & Partial<Pick<BoardFrameRequest, 'framing'>>;

/** A picture of the board at a moment that isn't on screen; null when the board goes away meanwhile. */
export async function boardSnapshot(board: BoardHandle, moment: Moment, needs: Needs): Promise<ComposedPicture | null> {
  const { createCanvas, encode, nextFrame, now } = needs;
  const waitFor = async (isReached: () => boolean, longestMs: number) => {
    const endMs = now() + longestMs;
    while (board.isLive() && !isReached() && now() < endMs) await nextFrame();
  };
  await waitFor(() => board.ready(), longestStartMs);
  if (!board.isLive() || !board.ready()) return null;

  const canvas = createCanvas(sidePx);
  const render = () => {
    board.setLivePaused(true);
    try {
      board.renderFrame(canvas, { framing: 'director', trailExpansion: 1, ...moment });
    } finally {
      board.setLivePaused(false);
    }
  };
  render();
  if (board.tacticalActive() && !board.isCaughtUp(moment.tick)) {
    await waitFor(() => board.isCaughtUp(moment.tick), longestCatchUpMs);
    if (!board.isLive()) return null;
    render();
  }
  return encode(canvas);
}
