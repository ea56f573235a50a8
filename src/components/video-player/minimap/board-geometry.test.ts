/*
 * Checks the board's geometry and settings with plain numbers, without a canvas or a page: the
 * view and its camera, the floating minimap, the frame in device pixels, the calibration made from
 * players, and what gets written. Each part is called directly, and the expected numbers show its
 * margins and limits.
 */
import { describe, expect, test } from 'vitest';
import { actionRegion, followAction } from './auto-camera.ts';
import { type BoardViewState, BoardViewModel, plainBoardView } from './board-view-model.ts';
import {
  betweenViews,
  cameraOfView,
  fitView,
  freeArea,
  homeView,
  limitView,
  viewOfCamera,
  zoomAt,
} from './board-view.ts';
import { fallbackCalibration } from './ground/fallback-calibration.ts';
import { frameGeometry } from './frame-geometry.ts';
import { dragMinimap, fitMinimap } from './minimap-placement.ts';

const side = 512;
const rect = (left: number, top: number, width: number, height: number) => ({
  left,
  top,
  width,
  height,
  right: left + width,
  bottom: top + height,
});

describe('the view', () => {
  test('zooms around the pointer and keeps its limits', () => {
    // The board point under the pointer is (200 + 100) / 2 = 150 before the zoom and has to be 150
    // after it, at scale 3.
    const view = zoomAt({ scale: 2, x: -100, y: -50 }, side, 200, 100, 1.5);
    expect((200 - view.x) / view.scale).toBeCloseTo((200 + 100) / 2);
    expect(zoomAt(homeView, side, 0, 0, 100).scale).toBe(8);
    // At scale 1 the map can be pushed half a side, 256, each way, so its edge gets no farther
    // than the middle.
    expect(limitView({ scale: 1, x: 5000, y: -5000 }, side)).toEqual({ scale: 1, x: 256, y: -256 });
  });

  test('is the same on a board of another size', () => {
    // The camera carries no pixels: on a board twice as wide the scale stays and the offsets
    // double.
    const camera = cameraOfView({ scale: 2, x: -100, y: -50 }, side);
    expect(viewOfCamera(camera, 2 * side)).toEqual({ scale: 2, x: -200, y: -100 });
  });

  test('fits a region, never closer than is useful', () => {
    const area = freeArea(rect(0, 0, side, side));
    expect(area).toEqual({ left: 40, top: 28, right: 484, bottom: 484 });
    // Regions are in radar pixels, 1024 to a side. The middle, 505, lies at 252.5 on a side of
    // 512, and has to land in the middle of the free area, (40 + 484) / 2 = 262.
    const small = fitView({ x0: 500, y0: 500, x1: 510, y1: 510 }, side, area);
    expect(small.scale).toBe(2.4);
    expect(small.x + 252.5 * 2.4).toBeCloseTo(262);
    expect(fitView({ x0: 0, y0: 0, x1: 2000, y1: 100 }, side, area).scale).toBe(0.75);
    // The cover takes 0 to 100 across and 50 to 350 down within the square. The area starts right
    // of it, at 100 + 40, and keeps to its height: 50 + 28 to 350 - 28.
    expect(freeArea(rect(10, 0, side, side), rect(10, 50, 100, 300))).toEqual({
      left: 140,
      top: 78,
      right: 484,
      bottom: 322,
    });
  });

  test('moves there in a third of a second', () => {
    const to = { scale: 4, x: -300, y: -200 };
    expect(betweenViews(homeView, to, side, 0)).toEqual(homeView);
    expect(betweenViews(homeView, to, side, 320)).toEqual(to);
    // Half the time covers 0.875 of the way, as 1 - 0.5 cubed, and the scale grows by powers:
    // about 3.36, not 3.6.
    expect(betweenViews(homeView, to, side, 160).scale).toBeCloseTo(4 ** 0.875);
  });

  test('follows the fight, and rests while it still shows it', () => {
    const actor = (teamNum: number, x: number) => ({
      truePx: x / 5,
      truePy: 500,
      smp: { x, y: 0 } as never,
      pl: { teamNum } as never,
    });
    // Only the last two are enemies within reach, 500 units apart. They stand at 600 and 700 on
    // the radar, and the margin of 90 makes that 510 to 790; the first player is left out.
    const players = [actor(2, 0), actor(2, 3000), actor(3, 3500)];
    const region = actionRegion(players, undefined)!;
    expect(region).toMatchObject({ x0: 510, x1: 790 });
    const area = freeArea(rect(0, 0, side, side));
    const view = followAction(homeView, region, side, area)!;
    expect(view.scale).toBeGreaterThan(1.5);
    // Ten more pixels shift the middle by 5 of 1024, far below what the camera tolerates.
    expect(followAction(view, { ...region, x1: region.x1 + 10 }, side, area)).toBeUndefined();
    expect(actionRegion([], undefined)).toBeUndefined();
  });
});

describe('the minimap', () => {
  const area = { width: 800, height: 600 };
  const drag = { pointerId: 1, startX: 0, startY: 0, origX: 100, origY: 100, origSize: 300 };
  // The minimap has a bar of 26 px besides its square. So the lowest y is 600 - 300 - 26 = 274,
  // and the largest size from y 100 is 600 - 100 - 26 = 474.
  test.each([
    { name: 'moves', kind: 'move', to: [50, -20], placement: { x: 150, y: 80, size: 300 } },
    { name: 'stops with its bar inside', kind: 'move', to: [900, 900], placement: { x: 500, y: 274, size: 300 } },
    { name: 'grows with the farther way', kind: 'resize', to: [10, 60], placement: { x: 100, y: 100, size: 360 } },
    {
      name: 'grows no further than there is room',
      kind: 'resize',
      to: [900, 0],
      placement: { x: 100, y: 100, size: 474 },
    },
    { name: 'stays large enough to read', kind: 'resize', to: [-200, -200], placement: { x: 100, y: 100, size: 220 } },
  ] as const)('$name', ({ kind, to: [clientX, clientY], placement }) => {
    expect(dragMinimap({ ...drag, kind }, { pointerId: 1, clientX, clientY }, area)).toEqual(placement);
    // A second finger must not move a drag that another pointer began.
    expect(dragMinimap({ ...drag, kind }, { pointerId: 2, clientX, clientY }, area)).toBeUndefined();
  });

  test('fits into a window that has shrunk', () => {
    // The height decides the size, 300 - 26 = 274, and x then gives way to 500 - 274 = 226.
    expect(fitMinimap({ x: 700, y: 500, size: 400 }, { width: 500, height: 300 })).toEqual({ x: 226, y: 0, size: 274 });
  });
});

describe('the frame', () => {
  const layout = {
    canvas: rect(100, 40, 1000, 500),
    square: rect(350, 40, 500, 500),
    roster: rect(110, 50, 200, 300),
    rosterShown: true,
  };
  // Twice the layout's CSS size, so distances from the canvas corner double: the square's left
  // edge is (350 - 100) * 2 = 500.
  const canvas = { width: 2000, height: 1000 };

  test('is the square in device pixels, with what lies over it', () => {
    const insets = { right: 100, bottom: 50, parentHeight: 500 };
    const geometry = frameGeometry(layout, canvas, { mode: 'full', insets });
    expect(geometry).toMatchObject({ frame: { x: 500, y: 0, side: 1000 }, cssSide: 500, rasterSide: 1000 });
    expect(geometry.clockAvoid).toEqual([{ x0: 20, y0: 20, x1: 420, y1: 620 }]);
    expect(geometry.tagAvoid).toEqual(geometry.clockAvoid);
    // The insets are CSS pixels too: (1000 - 100) * 2 = 1800 and (500 - 50) * 2 = 900.
    expect(geometry.textArea).toEqual({ x0: 0, y0: 0, x1: 1800, y1: 900 });
    const folded = frameGeometry({ ...layout, rosterShown: false }, canvas, { mode: 'overlay' });
    expect([folded.tagAvoid, folded.textArea]).toEqual([undefined, undefined]);
  });

  test('is the whole canvas before anything was measured', () => {
    expect(frameGeometry(undefined, canvas, { mode: 'full' }).frame).toEqual({ x: 500, y: 0, side: 1000 });
  });
});

test('a map without a radar gets a square around its players', () => {
  const calibrationOf = (x: number[], y: number[]) => fallbackCalibration({ ticks: { x, y } as never });
  // The wider span decides: 2000 plus 300 on both sides is 2600 units, over 1024 pixels. Both axes
  // are centered, so posY is 500 + 1300. Without players it is 1024 units around the origin.
  expect(calibrationOf([0, 2000], [0, 1000])).toMatchObject({ posX: -300, posY: 1800, scale: 2.5390625, levels: [] });
  expect(calibrationOf([], [])).toMatchObject({ posX: -512, posY: 512, scale: 1 });
});

test('only what the user changes on this board is kept', () => {
  const written: BoardViewState[] = [];
  let follows = false;
  const model = new BoardViewModel(
    { ...plainBoardView, showTrails: false },
    { mayWrite: () => !follows, write: (view) => void written.push(view) },
  );
  // Applied changes aren't written by themselves, but the next change writes the whole state, with
  // autoCamera in it.
  model.apply({ autoCamera: true });
  expect(written).toEqual([]);
  model.change({ showTrails: true });
  follows = true;
  model.change({ levelPin2d: 1 });
  expect(written).toEqual([{ ...plainBoardView, autoCamera: true }]);
  // While following, a change still shows on this board; it just isn't written.
  expect(model.get().levelPin2d).toBe(1);
});
