/*
 * Mounts one BoardCanvas on the map and rounds that `match.json` names, and hangs an object on
 * `window` through which a test drives it. A test sets `seconds`, which the board reads as its
 * clock, wakes the board and waits for frames until it rests, so a picture belongs to a tick and
 * not to real time. Changes go into the shared `inputs` and reach the board through `render`. The
 * two pixel measures draw a tick without and with one thing and compare the pictures.
 */
import { createRoot } from 'react-dom/client';
import '../../../src/components/app/styles.css';
import { applyThemePreset } from '../../../src/components/theme/apply-theme.ts';
import { currentThemePalette } from '../../../src/components/theme/theme-palettes.ts';
import { BoardCanvas } from '../../../src/components/video-player/minimap/board-canvas.tsx';
import { sightClass } from '../../../src/components/video-player/minimap/ground/los-raster.ts';
import { readMapData } from '../../../src/components/video-player/minimap/ground/read-map-data.ts';
import { radarBitmap } from '../../../src/components/video-player/minimap/ground/radar-cache.ts';
import type { BoardInputs, ReplayBoard } from '../../../src/components/video-player/minimap/replay-board.ts';
import { RoundStore } from '../../../src/components/video-player/minimap/round-data.ts';
import { parseMapFacts } from '../../../src/shared/maps/map-facts.ts';
import type { RadarPoint } from '../../../src/shared/maps/radar-calibration.ts';
import type { ArtifactRound, ArtifactRoundSlice } from '../../../src/shared/records/artifact.ts';
import type { ThemeMode } from '../../../src/shared/theme/presets.ts';
import type { MatchOnPage } from '../board-page.ts';

/** What tests do with the page: a board whose clock they hold. */
export type BoardOnPage = {
  board: ReplayBoard;
  /** Shows a tick, with its round and its clouds all there. */
  show(tick: number): Promise<void>;
  update(inputs: Partial<BoardInputs>): void;
  setMode(mode: ThemeMode): void;
  /** Plays from a tick at 120 pictures a second. Answers how long each took, beside a bare copy of the canvas. */
  timePaints(tick: number, count: number): Promise<{ paints: number[]; bare: number[]; players: number }>;
  /** Goes to a round that isn't loaded yet. Answers the ms until its first picture stood there. */
  timeRound(round: number, tick: number): Promise<number>;
  /** Where the smoke of an entity can be seen, in radar pixels: what changes when it is left out. */
  smokePixels(tick: number, entityId: number): Promise<RadarPoint[]>;
  /** Where the board is coloured when a team sees the ground around a world point. */
  seenPixels(tick: number, point: RadarPoint, reachUnits: number): Promise<RadarPoint[]>;
};

declare global {
  interface Window {
    boardOnPage: BoardOnPage;
  }
}

/**
 * A file the server doesn't have gives null instead of an error, so a map can lack any of its
 * parts.
 */
const bytesOf = async (name: string) => {
  const answer = await fetch(name);
  return answer.ok ? new Uint8Array(await answer.arrayBuffer()) : null;
};

const match = (await (await fetch('match.json')).json()) as MatchOnPage;
const { mapName, povSteamId } = match;
const rounds: ArtifactRound[] = match.rounds;
const facts = await bytesOf(`${mapName}.map.json`);
const radars = await Promise.all(match.radars.map((name) => bytesOf(`${name}.radar.png`)));
const map = readMapData(mapName, {
  nav: await bytesOf(`${mapName}.nav12.bin`),
  callouts: await bytesOf(`${mapName}.callouts.bin`),
  facts: facts && parseMapFacts(new TextDecoder().decode(facts)),
  radars,
});
// A canvas doesn't redraw its text when a font arrives late, so fonts and radars are waited for
// before the first render.
await Promise.all(map.radars.filter((address) => address !== undefined).map(radarBitmap));
await Promise.all([500, 600, 700].map((weight) => document.fonts.load(`${weight} 12px "IBM Plex Sans Variable"`)));

/**
 * The time the board gets from `now`. With the sync below, 640 here is tick 640.
 */
let seconds = 0;
/**
 * Kept as text, so that each store parses rounds of its own: `smokePixels` changes a round's data
 * in place, and `timeRound` measures parsing but no network.
 */
const files = await Promise.all(rounds.map(async ({ round }) => (await fetch(`round-${round}.json`)).text()));
/**
 * A round must be one of `rounds`, or there is no text to parse. The second callback reads `page`,
 * which is set further down, so it must not run while the module is still being set up.
 */
const openRounds = () =>
  new RoundStore(
    async (round) => JSON.parse(files[rounds.findIndex((each) => each.round === round)]!) as ArtifactRoundSlice,
    () => page.board?.wake(),
  );
/**
 * The palette and reduced motion are left out because `render` doesn't pass them. `timePaints`
 * adds them where it updates the board directly.
 */
const inputs: Omit<BoardInputs, 'palette' | 'reducedMotion'> = {
  video: null,
  now: () => seconds,
  clock: {
    // A second of this video is a tick of the match.
    sync: {
      syncVersion: 3,
      roundOffset: 0,
      gsiLagMs: 0,
      tickrate: 1,
      anchors: [{ round: 0, tick: 0, wallMs: 0 }],
      quality: { grade: 'good', pairedEvents: 0, medianAbsMs: 0, p95AbsMs: 0 },
    },
    videoStartTime: 0,
    nudgeMs: 0,
  },
  mapName,
  map,
  rounds,
  roundsFailed: false,
  isGameRunning: false,
  store: openRounds(),
  mode: 'full',
  povSteamId,
  levelPin: null,
  trail: { seconds: 4, strength: 1 },
  autoCamera: false,
  mapControl: {},
};

/** What something adds to the picture, in radar pixels. */
async function changedPixels(tick: number, put: (isThere: boolean) => void): Promise<RadarPoint[]> {
  const { canvas } = page.board;
  const pictureWith = async (isThere: boolean) => {
    put(isThere);
    await page.show(tick);
    return canvas.getContext('2d')!.getImageData(0, 0, canvas.width, canvas.height).data;
  };
  // One after the other, since both use the same canvas and clock. The full picture comes last,
  // which leaves the thing in its place afterwards.
  const [without, full] = [await pictureWith(false), await pictureWith(true)];
  const { scale, left, top } = page.board.mapPlace!;
  const found = [];
  for (let at = 0; at < full.length; at += 4) {
    // Compares red alone, the first of a pixel's four bytes, and passes over differences below 6.
    if (Math.abs(full[at]! - without[at]!) < 6) continue;
    // On a canvas 800 wide, byte 6408 is pixel 1602, so x is 2 and y is 2.
    const x = (at / 4) % canvas.width;
    const y = Math.floor(at / 4 / canvas.width);
    // Takes the middle of the pixel and undoes the map's placement: with `left` 100 and `scale` 2,
    // x 300 becomes 100.25.
    found.push({ x: (x + 0.5 - left) / scale, y: (y + 0.5 - top) / scale });
  }
  return found;
}

const frame = () => new Promise((resolve) => requestAnimationFrame(resolve));
const page: BoardOnPage = (window.boardOnPage = {
  board: undefined as unknown as ReplayBoard,
  async show(tick) {
    seconds = tick;
    page.board.wake();
    // Waits before it asks, so at least one frame passes even if the board still says that it
    // rests.
    do await frame();
    while (!page.board.isResting);
  },
  // Returns before the new picture is there. `changedPixels` therefore calls `show` after it.
  update(changes) {
    Object.assign(inputs, changes);
    render();
  },
  setMode(mode) {
    applyThemePreset(document.documentElement, 'fathom', mode);
    render();
  },
  async timePaints(tick, count) {
    const { board } = page;
    const ctx = board.canvas.getContext('2d')!;
    const copy = new OffscreenCanvas(board.canvas.width, board.canvas.height);
    const copied = copy.getContext('2d')!;
    const time = (paint: () => void, drawn: typeof ctx | typeof copied) => {
      performance.mark('paint');
      const startMs = performance.now();
      paint();
      // Without this the drawing would only be noted down, and done after the measure.
      drawn.getImageData(0, 0, 1, 1);
      const ms = performance.now() - startMs;
      performance.mark('painted');
      return ms;
    };
    // Has just these two fields of a video. The board is updated directly, so it has them before
    // the first paint, without waiting for React.
    inputs.video = { paused: false, playbackRate: 1 } as HTMLVideoElement;
    board.update({ ...inputs, palette: currentThemePalette(), reducedMotion: false });
    const [paints, bare]: [number[], number[]] = [[], []];
    for (let i = 0; i < count; i++) {
      await new Promise((resolve) => setTimeout(resolve, 1000 / 120));
      // 64 ticks a second spread over 120 pictures: picture 60 lies 32 ticks after the first.
      seconds = tick + (i * 64) / 120;
      board.rest();
      paints.push(time(() => board.paint(performance.now()), ctx));
      bare.push(time(() => copied.drawImage(board.canvas, 0, 0), copied));
    }
    inputs.video = null;
    render();
    return { paints, bare, players: board.painted!.dots.length };
  },
  async smokePixels(tick, entityId) {
    const round = async () => {
      await page.show(tick);
      return page.board.painted!.round.data;
    };
    // The tick is shown first, because only then does `painted` hold the round that the smoke
    // belongs to.
    const data = await round();
    const { utility } = data;
    return changedPixels(tick, (isThere) => {
      // Utility without voxels stays in both pictures. An unknown entity leaves nothing out.
      data.utility = isThere ? utility : utility!.filter(({ smokeVoxels }) => smokeVoxels?.entityId !== entityId);
    });
  },
  async seenPixels(tick, { x, y }, reachUnits) {
    const nav = map.grid!;
    // Measures from the middle of a cell. Rows count downwards from `originY`: with origin 1000
    // and cells of 12 units, row 10 has its middle at 1000 - 126 = 874.
    const isNear = (cell: number) =>
      Math.hypot(
        nav.originX + (nav.cellIx[cell]! + 0.5) * nav.gridWorld - x,
        nav.originY - (nav.cellIy[cell]! + 0.5) * nav.gridWorld - y,
      ) < reachUnits;
    const classes = [Uint8Array.from(nav.cellIx, (_, cell) => (isNear(cell) ? sightClass.ct : sightClass.none))];
    const seen = { nav, classes, fogMask: { CT: true, T: false }, key: `${x} ${y}` };
    return changedPixels(tick, (isThere) => page.update({ mapControl: isThere ? { seen } : {} }));
  },
  async timeRound(round, tick) {
    page.update({ store: openRounds() });
    // Gives React a frame to hand over the empty store before the measure starts.
    await frame();
    const startMs = performance.now();
    seconds = tick;
    page.board.wake();
    // An older round may still be painted, so the number is compared. A round that is never
    // painted would keep this waiting.
    do await frame();
    while (page.board.painted?.round.data.round.round !== round);
    return performance.now() - startMs;
  },
});

const root = createRoot(document.getElementById('root') as HTMLElement);
/**
 * React answers null when the canvas goes; the last board is then kept.
 */
const onBoard = (board: ReplayBoard | null) => {
  if (board) page.board = board;
};
const render = () =>
  root.render(
    <main className="fixed inset-0 bg-board-bg">
      <BoardCanvas {...inputs} onBoard={onBoard} />
    </main>,
  );
applyThemePreset(document.documentElement, 'fathom', 'dark');
render();
