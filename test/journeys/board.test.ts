/*
 * Compares what the 2D board draws with the generated match behind it, mostly by reading pixels.
 * The first test runs the whole app: it seeks in the video, reads from the picture which tick it
 * shows, and looks for the players' dots where they stood at that tick. The other tests share one
 * page with nothing but the board, so a mode set by one is still set in the next. What that page
 * reported as errors is checked once, after all of them.
 */
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, expect, test, vi } from 'vitest';
import { radarCalibrationOf, radarToWorld, worldToRadar } from '../../src/shared/maps/radar-calibration.ts';
import { writeMapFiles } from '../pretend/maps/map-maker.ts';
import { symbols } from '../pretend/maps/plan.ts';
import type { PlayedMatch } from '../pretend/match-maker/played-match.ts';
import { writtenTickRow } from '../pretend/match-maker/to-video.ts';
import { writeMatch } from '../pretend/match-maker/write-match.ts';
import { seededRandom } from '../pretend/random.ts';
import { openBoardPage } from './board-page.ts';
import { journey } from './journey.ts';
import { shownTick } from './shown-tick.ts';

const cal = radarCalibrationOf('de_mirage')!;

/** Everyone alive at a tick who stands clear of the others, on the radar. */
function clearPlayers({ tracks }: PlayedMatch, tick: number) {
  const alive = tracks
    .filter(({ health }) => health[tick]! > 0)
    .map(({ x, y }) => worldToRadar(cal, x[tick]!, y[tick]!));
  // Players close together cover each other's dots, and findDots could take a neighbour's ring for
  // the wanted one. Both of such a pair are left out.
  return alive.filter((one) =>
    alive.every((other) => other === one || Math.hypot(other.x - one.x, other.y - one.y) > 70),
  );
}

/** Looks for a dot's ring near each point of the board. Answers how far off it is, in pixels. */
const findDots = (page: Page, points: { x: number; y: number }[]) =>
  page.getByRole('img', { name: '2D replay' }).evaluate((element, wanted) => {
    const canvas = element as HTMLCanvasElement;
    const { width, height } = canvas;
    const { data } = canvas.getContext('2d')!.getImageData(0, 0, width, height);
    const isDot = (x: number, y: number) => {
      // Four bytes for each pixel, row after row: x = 3, y = 2 on a canvas 600 wide begins at (2 *
      // 600 + 3) * 4 = 4812.
      const at = (Math.round(y) * width + Math.round(x)) * 4;
      const [red, green, blue] = [data[at]!, data[at + 1]!, data[at + 2]!];
      // Takes strong blue or yellow to orange. White fails both tests: it has too much red for the
      // first and too much blue for the second.
      return (blue > 190 && red < 170) || (red > 190 && blue < 140 && green > 140);
    };
    const scale = height / 1024;
    return wanted.map(({ x, y }) => {
      // The radar is 1024 wide and high, fills the canvas's height and stands in its middle. On
      // 800 x 512 the scale is 0.5, and x = 100 lands at 144 + 50 = 194. This holds only while the
      // whole map is shown.
      const centerX = (width - height) / 2 + x * scale;
      let [best, off] = [0, Infinity];
      for (let dy = -8; dy <= 8; dy++) {
        for (let dx = -8; dx <= 8; dx++) {
          // Tries circles of each radius around each centre up to 8 px away in either direction,
          // and counts how many of about 32 points on them have a dot's colour.
          for (let radius = 8; radius <= 17; radius++) {
            let found = 0;
            for (let angle = 0; angle < 2 * Math.PI; angle += Math.PI / 16) {
              const at = [centerX + dx + Math.cos(angle) * radius, y * scale + dy + Math.sin(angle) * radius] as const;
              found += Number(isDot(...at));
            }
            const distance = Math.hypot(dx, dy);
            // Inside a filled dot many circles score the same. The tie goes to the centre nearest
            // to the expected point, so the size of a dot doesn't count as an error.
            if (found > best || (found === best && distance < off)) [best, off] = [found, distance];
          }
        }
      }
      // Names and marks may lie over a part of it.
      return best >= 22 ? off : Infinity;
    });
  }, points);

journey(
  'the board shows everyone where they are when the recording shows it',
  async ({ pc, app }) => {
    const library = join(pc.folder, 'My matches');
    pc.writeSettings({ onboardingComplete: true, outputPath: library });
    const { played, videoPath } = await writeMatch(library, { rounds: 3 });
    writeMapFiles(join(pc.profile, 'maps'), played.map);
    await app.open();
    const { page } = app;
    await page.evaluate((path) => {
      location.hash = `#/review/${encodeURIComponent(path)}`;
    }, videoPath);
    await page.getByRole('button', { name: 'Show the whole map' }).click();
    await page.getByRole('img', { name: /2D replay, / }).waitFor();

    // The picture has to stand still while the tick is read and the dots are searched.
    await page.locator('video').evaluate((video) => (video as HTMLVideoElement).pause());

    // A fixed seed gives the same 50 moments in each run, so a miss can be repeated.
    const random = seededRandom(5);
    const last = played.rounds.at(-1)!.endTick - 64;
    const misses: string[] = [];
    let checked = 0;
    for (let seek = 0; seek < 50; seek++) {
      // The video runs at 64 ticks a second from tick 0, so tick 3200 is at 50 s. The last second
      // of the last round is left out.
      const seconds = (played.rounds[0]!.startTick + random() * (last - played.rounds[0]!.startTick)) / 64;
      await page.locator('video').evaluate(async (element, to) => {
        const video = element as HTMLVideoElement;
        // Listens before the time is set, so the end of the seek can't be missed.
        const seeked = new Promise((resolve) => video.addEventListener('seeked', resolve, { once: true }));
        video.currentTime = to;
        await seeked;
      }, seconds);
      // A busy machine shows the frame a little later.
      const look = async () => {
        // The tick comes from the picture and not from the wanted time: the video lands on a whole
        // frame, which may lie beside it.
        const tick = (await shownTick(page, writtenTickRow))!;
        const players = clearPlayers(played, tick);
        // The 0 covers a tick at which nobody stands clear; the maximum of nothing would be
        // -Infinity.
        return { tick, players: players.length, off: Math.max(0, ...(await findDots(page, players))) };
      };
      const inStep = async () => {
        const seen = await look();
        expect(seen.off).toBeLessThanOrEqual(3);
        return seen;
      };
      // Looks again for up to 5 s until all dots are within 3 px. After that, one last look
      // without the expectation supplies the numbers, so the miss is noted and the other seeks
      // still run.
      const { tick, players, off } = await vi.waitFor(inStep, 5000).catch(look);
      if (off > 3) misses.push(`${off} px off at tick ${tick}`);
      checked += players;
    }
    await app.screenshot('board');
    expect(misses).toEqual([]);
    // More than three players per seek on average. Without this the test would pass when hardly
    // anybody stood clear.
    expect(checked).toBeGreaterThan(150);
  },
  180_000,
);

const board = await openBoardPage({ rounds: 5, width: 600, height: 600 });
afterAll(async () => {
  await board.close();
  // Comes after closing, so it also covers what the last test caused.
  expect(board.errors).toEqual([]);
});

/** Cells that smoke can reach from a point without passing a wall, by the way it takes. */
function reachedCells({ plan }: PlayedMatch['map']['ground'], x: number, y: number, reachUnits: number) {
  const { rows } = plan.floors[0]!;
  // Rows count downwards from the top while y grows upwards. With left 0, top 100 and cells of 50,
  // the point (120, 20) lies in column 2, row 1.
  const start = [Math.floor((x - plan.left) / plan.cellSize), Math.floor((plan.top - y) / plan.cellSize)] as const;
  const reached = new Map([[start.join(), { column: start[0], row: start[1], way: 0 }]]);
  // A Map also visits entries added during the loop, so it serves as the queue of a breadth-first
  // search. All steps are equally long, so a cell is first reached by its shortest way.
  for (const { column, row, way } of reached.values()) {
    for (const [dx, dy] of [
      [1, 0],
      [-1, 0],
      [0, 1],
      [0, -1],
    ] as const) {
      const next = { column: column + dx, row: row + dy, way: way + plan.cellSize };
      const key = `${next.column},${next.row}`;
      // What lies outside the plan counts as wall, so the search ends at its edges.
      const cell = rows[next.row]?.[next.column] ?? symbols.wall;
      if (cell !== symbols.wall && next.way <= reachUnits && !reached.has(key)) reached.set(key, next);
    }
  }
  // Gives each cell's left edge and upper edge; it reaches one cell size to the right and
  // downwards from there.
  return [...reached.values()].map(({ column, row }) => ({
    x0: plan.left + column * plan.cellSize,
    y1: plan.top - row * plan.cellSize,
  }));
}

test('no smoke shows behind a wall', async () => {
  const { page, played, artifact } = board;
  const { cellSize } = played.map.ground.plan;
  // Without names and tags, smoke is all that differs.
  await page.evaluate(() => window.boardOnPage.update({ mode: 'overlay', trail: undefined }));
  // From high ground a cloud reaches over the walls, as it does in the game.
  const smokes = artifact.utility!.filter(({ kind, z }) => kind === 'smoke' && z < 60);
  // Guards against a match with hardly any smokes, in which the loop would prove little.
  expect(smokes.length).toBeGreaterThan(5);
  const leaks: string[] = [];
  let seen = 0;
  for (const { startTick, smokeVoxels } of smokes) {
    const { x, y } = smokeVoxels!.origin;
    const pixels = await page.evaluate(
      ([tick, id]) => window.boardOnPage.smokePixels(tick!, id!),
      [startTick + 500, smokeVoxels!.entityId],
    );
    const cells = reachedCells(played.map.ground, x, y, 700);
    const behind = pixels.filter((pixel) => {
      const at = radarToWorld(cal, pixel);
      const awayFrom = ({ x0, y1 }: (typeof cells)[number]) =>
        Math.hypot(Math.max(x0 - at.x, 0, at.x - x0 - cellSize), Math.max(y1 - cellSize - at.y, 0, at.y - y1));
      // The edge of the cloud is soft, and a pixel covers nine units.
      return Math.min(...cells.map(awayFrom)) > 30;
    });
    seen += pixels.length;
    if (behind.length) leaks.push(`${behind.length} of ${pixels.length} pixels at tick ${startTick + 500}`);
  }
  expect(leaks).toEqual([]);
  // An average of 200 pixels per cloud shows that smoke was drawn at all; without any, there would
  // be no leaks either.
  expect(seen / smokes.length).toBeGreaterThan(200);
});

test('the ground that a team sees is coloured where it lies, and nothing off the map', async () => {
  const { page, played, artifact } = board;
  const [x, y] = played.map.facts.regions.house!.center!;
  const tick = artifact.rounds[1]!.freezeEndTick;
  const pixels = await page.evaluate(([at, point]) => window.boardOnPage.seenPixels(at, point, 150), [
    tick,
    { x, y },
  ] as const);
  const center = worldToRadar(cal, x, y);
  const distances = pixels.map((pixel) => Math.hypot(pixel.x - center.x, pixel.y - center.y));
  expect(distances.length).toBeGreaterThan(500);
  // 150 units, and the soft edge.
  expect(Math.max(...distances)).toBeLessThan(38);
  // The coloured ground has to reach the point itself. Together with the limit above, this rules
  // out a patch that is shifted or missing its middle.
  expect(Math.min(...distances)).toBeLessThan(2);
});

test('the board rests while nothing moves', async () => {
  const { page, artifact } = board;
  await page.evaluate((tick) => window.boardOnPage.show(tick), artifact.rounds[1]!.freezeEndTick);
  // Gives the board time to finish drawing the new tick before it is asked whether it rests.
  await page.waitForTimeout(300);
  expect(await page.evaluate(() => window.boardOnPage.board.isResting)).toBe(true);
});

test('a double click leads back to the whole map, and that is kept', async () => {
  const { page } = board;
  await page.evaluate(() => {
    const kept: unknown[] = [];
    // The callback runs inside the page and can't reach the test's variables, so the cameras are
    // gathered on `window` and read from there.
    Object.assign(window, { kept });
    window.boardOnPage.update({ mode: 'full', onCamera: (camera) => void kept.push(camera) });
  });
  const lastKept = () => page.evaluate(() => (window as unknown as { kept: unknown[] }).kept.at(-1));
  await page.mouse.move(200, 200);
  await page.mouse.wheel(0, -400);
  // The camera is reported some time after the wheel turns, hence the polling. This step also
  // makes sure there is a zoom to undo.
  await expect.poll(lastKept).toMatchObject({ zoom: expect.closeTo(1.82, 2) });
  await page.mouse.dblclick(200, 200);
  // Compares the whole object, so the shift has to be back at 0 as well as the zoom at 1.
  await expect.poll(lastKept).toEqual({ zoom: 1, panX: 0, panY: 0 });
});
