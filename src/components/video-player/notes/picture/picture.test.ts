/*
 * Checks when a picture is made and when there is none, without a real stage, board or canvas.
 * Covers are clipped as plain rectangles, while board snapshots run against a fake board whose
 * readiness depends on a frame counter.
 */
import { expect, test } from 'vitest';
import type { CaptureTarget } from '../../stage/capture-target.ts';
import type { RoundData } from '../../minimap/round-data.ts';
import { type BoardHandle, boardSnapshot } from './board-snapshot.ts';
import { capturePicture } from './capture-picture.ts';
import { clip } from './cover-plan.ts';

test('a stage too small to show anything has no picture', async () => {
  const target = { rect: { x: 0, y: 0, width: 7, height: 100 }, sources: {} } as unknown as CaptureTarget;
  let taken = 0;
  expect(await capturePicture({ target, onTaken: () => taken++ })).toBeNull();
  // Taken is reported once even though no picture comes, so whoever waits for it can go on.
  expect(taken).toBe(1);
});

/**
 * What is kept counts from the stage's own corner: a cover at x 110 on a stage that begins at 100
 * is kept at x 10.
 */
const stage = { x: 100, y: 50, width: 200, height: 100 };
test.each([
  { name: 'inside', rect: { x: 110, y: 60, width: 10, height: 10 }, kept: { x: 10, y: 10, width: 10, height: 10 } },
  { name: 'over a corner', rect: { x: 0, y: 0, width: 120, height: 60 }, kept: { x: 0, y: 0, width: 20, height: 10 } },
  { name: 'beside', rect: { x: 300, y: 60, width: 10, height: 10 }, kept: undefined },
])('a cover $name of the stage', ({ rect, kept }) => expect(clip(rect, stage)).toEqual(kept));

const moment = { round: {} as RoundData, tick: 640, videoSeconds: 10, region: { x0: 0, y0: 0, x1: 512, y1: 1024 } };
const picture = { image: new Uint8Array(1), thumb: null };

/** A board that is ready, and has caught up, after some frames. */
function waitingBoard({ readyAt = 0, caughtUpAt = 0, goneAt = Infinity }) {
  // The only clock here: nextFrame moves it on by one and now() makes 16 ms of each, so no real
  // time passes.
  let frame = 0;
  const done: string[] = [];
  const board: BoardHandle = {
    isLive: () => frame < goneAt,
    ready: () => frame >= readyAt,
    renderFrame: ({ width, height }) => done.push(`${width}x${height} at ${frame}`),
    setLivePaused: (paused) => done.push(paused ? 'pause' : 'go on'),
    isCaughtUp: () => frame >= caughtUpAt,
  };
  const needs = {
    createCanvas: (width: number, height: number) => ({ width, height }) as HTMLCanvasElement,
    encode: async () => picture,
    nextFrame: async () => frame++,
    now: () => frame * 16,
  };
  return { board, done, snapshot: () => boardSnapshot(board, moment, needs) };
}

test('a picture of the board waits for what it shows, and lets the live board go on', async () => {
  const { done, snapshot } = waitingBoard({ readyAt: 2, caughtUpAt: 5 });
  expect(await snapshot()).toBe(picture);
  // Drawn once when ready, at frame 2, and again when caught up, at frame 5. The live board is
  // paused only around each drawing, not during the wait.
  expect(done).toEqual(['pause', '512x1024 at 2', 'go on', 'pause', '512x1024 at 5', 'go on']);
});

// The board goes at frame 4, before frame 9 makes it ready or caught up, so either wait has to end
// with null.
test.each([
  { readyAt: 9, goneAt: 4 },
  { caughtUpAt: 9, goneAt: 4 },
])('no picture of a board that is gone: %j', async (options) =>
  expect(await waitingBoard(options).snapshot()).toBeNull(),
);
