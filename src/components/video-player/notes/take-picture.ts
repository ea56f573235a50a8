/*
 * Gathers what a note keeps of its moment: a picture, the drawing, and the map, round, tick and
 * players. The moment and the drawing are read at once, while the picture is raced against a time
 * limit. In the 2D view the board is drawn afresh for the tick if the pen's box is known;
 * otherwise the stage itself is captured. The frame, the picture's place within that box, gives
 * both the part of the board to draw and the scale of the strokes.
 */
import { radarSizePx } from '../../../shared/maps/radar-calibration.ts';
import { tickForVideoTime } from '../../../shared/replay/demo-clock.ts';
import { samplePlayerAt } from '../../../shared/replay/player-series.ts';
import type { ArtifactRound } from '../../../shared/records/artifact.ts';
import type { NoteSnapshot, PenStroke } from '../../../shared/records/note.ts';
import { windowBridge } from '../../app/rpc/connection.ts';
import type { BoardFrameRequest, ReplayBoard } from '../minimap/replay-board.ts';
import { type Point, storedFraction } from '../pen/polyline.ts';
import type { ReviewProps } from '../review-parts.ts';
import type { CaptureTarget } from '../stage/capture-target.ts';
import type { Taking } from './composer.ts';
import { boardSnapshot } from './picture/board-snapshot.ts';
import { capturePicture, composeInWorker } from './picture/capture-picture.ts';

type Page = Pick<ReviewProps, 'match' | 'snapshot' | 'clock' | 'captureTarget' | 'replayBoard' | 'pen'> & {
  rounds: readonly ArtifactRound[] | undefined;
  /** As the recording's own events count them. */
  roundAt(seconds: number): number | undefined;
};

const longestPictureMs = 10_000;

/** Takes the picture of a note, on a board with its pin. The moment and the drawing are kept even where there is no picture. */
export function takePicture(page: Page, seconds: number, pin?: Point): Taking | null {
  const target = page.captureTarget();
  if (!target) return null;
  const moment = momentOf(page, target, seconds);
  const space = page.pen.coordSpace();
  const frame = frameOf(target);
  const drawn = () => (frame ? drawingIn(frame, page.pen.book.shown(space)) : []);
  // Fixed now, as the pen may be used or cleared before the picture is there. The returned drawn
  // function reads the strokes afresh at each call instead.
  const drawing = drawn();
  const { promise: taken, resolve: onTaken } = Promise.withResolvers<void>();
  const board = target.view === '2d' ? page.replayBoard() : null;
  const capturing =
    board && frame
      ? pictureOfBoard(board, frame, { tick: moment.tick, videoSeconds: seconds, pin: pin && onRadar(pin) })
      : capturePicture({ target, grab: windowBridge.grabPicture, onTaken });
  // pictureOfBoard isn't given onTaken, so without this line whoever awaits taken would wait
  // forever.
  if (board) onTaken();
  const { width, height } = target.rect;
  // Nothing is drawn while the window is hidden, and the note doesn't wait for that.
  const tooLate = new Promise<null>((resolve) => setTimeout(resolve, longestPictureMs, null));
  // A capture that comes too late is not stopped, only ignored. The aspect is there only with a
  // picture: a stage of 1600 by 800 gives 2.
  const picture = Promise.race([capturing, tooLate]).then((captured) => ({
    snapshot: captured ? { ...moment, aspect: width / height } : moment,
    image: captured?.image ?? null,
    thumb: captured?.thumb ?? null,
    drawing,
  }));
  return { taken, picture, drawn };
}

type BoardMoment = Pick<BoardFrameRequest, 'tick' | 'videoSeconds' | 'pin'>;

/**
 * From fractions of the map to pixels of the radar: 0.5 becomes half of radarSizePx.
 */
const onRadar = ({ x, y }: Point): Point => ({ x: x * radarSizePx, y: y * radarSizePx });

/** The board's map as the page shows it, without what lies over it. */
async function pictureOfBoard(board: ReplayBoard, { x, y, width, height }: Frame, moment: BoardMoment) {
  // Opposite corners, not a corner and a size: a frame at x 0.25 with width 0.5 reaches from 0.25
  // to 0.75 of the radar.
  const [from, to] = [onRadar({ x, y }), onRadar({ x: x + width, y: y + height })];
  const region = { x0: from.x, y0: from.y, x1: to.x, y1: to.y };
  return boardSnapshot(board, { ...moment, round: board.roundAt(moment.tick), region }, snapshotNeeds).catch(
    (error: unknown) => {
      console.warn('The picture of a note could not be drawn:', error);
      return null;
    },
  );
}

/**
 * What boardSnapshot needs from the browser, passed in so that tests can count frames by
 * themselves.
 */
const snapshotNeeds = {
  createCanvas: (width: number, height: number) => Object.assign(document.createElement('canvas'), { width, height }),
  async encode(canvas: HTMLCanvasElement) {
    const { width, height } = canvas;
    // A canvas element can't be posted to a worker, but a bitmap of it can.
    const layers = [{ source: await createImageBitmap(canvas), rect: { x: 0, y: 0, width, height } }];
    return composeInWorker({ width, height, scale: 1, ground: 'black', layers });
  },
  nextFrame: () => new Promise((resolve) => requestAnimationFrame(resolve)),
  now: () => performance.now(),
};

/** Where a picture lies on what is drawn on, in fractions of that. */
type Frame = { x: number; y: number; width: number; height: number };

/**
 * With a pen box at left 100 and 800 wide, a picture at x 300 and 400 wide gets x 0.25 and width
 * 0.5.
 */
function frameOf({ rect, sources: { pen } }: CaptureTarget): Frame | undefined {
  if (!pen) return undefined;
  const { left, top, width, height } = pen.box;
  return {
    x: (rect.x - left) / width,
    y: (rect.y - top) / height,
    width: rect.width / width,
    height: rect.height / height,
  };
}

/**
 * Points alternate x and y, so odd indexes are y. In a frame at x 0.25 with width 0.5, a stroke's
 * x of 0.375 becomes (0.375 - 0.25) / 0.5 = 0.25 of the picture.
 */
const drawingIn = ({ x, y, width, height }: Frame, strokes: readonly PenStroke[]): PenStroke[] =>
  strokes.map(({ color, points }) => ({
    color,
    points: points.map((value, i) => storedFraction(i % 2 ? (value - y) / height : (value - x) / width)),
  }));

function momentOf(page: Page, { view }: CaptureTarget, seconds: number): NoteSnapshot {
  const { match, snapshot, clock, rounds, roundAt } = page;
  const { sync } = clock;
  const tick = sync ? tickForVideoTime(sync, seconds, 'world', clock) : 0;
  // Both end ticks belong to the round. Without a sync the tick is just 0 and could match a round
  // by chance, so the result is then dropped below and roundAt decides, as it does for a tick
  // between rounds.
  const round = rounds?.find(({ startTick, endTick }) => startTick <= tick && tick <= endTick)?.round;
  const moment = {
    v: 1 as const,
    map: snapshot?.mapName ?? match.metadata.mapName ?? '',
    round: (sync && round) ?? roundAt(seconds) ?? 0,
    tick,
  };
  // The player's own view never gets positions, even if the board is there. Without a round on the
  // board the note is of a plain frame too.
  const shown = view === 'pov' ? undefined : page.replayBoard()?.roundAt(tick);
  if (!shown) return { ...moment, kind: 'frame' };
  const players = shown.ser.flatMap((series) => {
    const sample = samplePlayerAt(series, tick);
    // Players who are dead or have no sample at this tick are left out, so the list may be empty.
    return sample?.alive ? [{ steamId: series.steamId, x: sample.x, y: sample.y, z: sample.z }] : [];
  });
  return { ...moment, kind: 'positions', players, povSteamId: snapshot?.povSteamId ?? match.povPlayerSteamId };
}
