/*
 * Drives the review page in a browser and checks notes in three places: the list on screen, the
 * match's JSON file and the stored pictures. One match is made for the whole file, and each
 * journey opens its own copy, so notes written in one never reach another. Pictures are compared
 * inside the page, where both the video element and a canvas are at hand. Spots are given as
 * fractions of a picture from 0 to 1, which lets the same spot be looked up in a screenshot, a
 * stored picture and a video frame of different sizes.
 */
import { cpSync, existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmdirSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect } from 'vitest';
import { radarCalibrationOf, radarSizePx, worldToRadar } from '../../src/shared/maps/radar-calibration.ts';
import type { Sidecar } from '../../src/shared/records/sidecar.ts';
import { writeMatch } from '../pretend/match-maker/write-match.ts';
import type { PretendPc } from '../pretend/pretend-pc.ts';
import type { BrowserApp } from './browser-app.ts';
import { journey } from './journey.ts';
import { seriousFaults } from './serious-faults.ts';

const made = mkdtempSync(join(tmpdir(), 'tolvanex-notes-'));
beforeAll(() => writeMatch(made, { rounds: 1, name: 'Match' }), 120_000);
afterAll(() => rmSync(made, { recursive: true, force: true }));

/** Opens the match at a time of its video, in a library of its own. */
async function openMatch(pc: PretendPc, app: BrowserApp, seconds: number) {
  const library = join(pc.folder, 'Matches');
  cpSync(made, library, { recursive: true, preserveTimestamps: true });
  pc.writeSettings({ onboardingComplete: true, outputPath: library });
  const sidecar = () => JSON.parse(readFileSync(join(library, 'Match.json'), 'utf8')) as Sidecar;
  await app.open();
  const { page } = app;
  await page.locator('nav [aria-current=page]').waitFor();
  // Setting only the hash moves the open app to the review page without loading it again.
  await page.evaluate((hash) => (location.hash = hash), `#/review/${sidecar().metadata!.id}?time=${seconds}`);
  // Runs inside the page, so it can use nothing from this module and gets the time as its
  // argument. A seek sets currentTime before the frame is there, hence the checks of seeking and
  // readyState too.
  const isThere = (at: number) => {
    const video = document.querySelector('video');
    return video && !video.seeking && video.readyState >= 2 && Math.abs(video.currentTime - at) < 0.1;
  };
  await page.waitForFunction(isThere, seconds);
  // Reads the file anew at each call, so polling it sees what the app has written since.
  return { page, library, notes: () => sidecar().notes ?? [] };
}

type Spot = { x: number; y: number };

/** From one spot of the recording's picture to another. */
async function drawLine(page: Page, from: Spot, to: Spot) {
  // Measured at each call, because the mouse needs window pixels while the spots are fractions of
  // the picture box.
  const box = (await page.locator('[data-picture-box]').boundingBox())!;
  await page.mouse.move(box.x + from.x * box.width, box.y + from.y * box.height);
  await page.mouse.down();
  await page.mouse.move(box.x + to.x * box.width, box.y + to.y * box.height, { steps: 8 });
  await page.mouse.up();
}

/** How far spots of a picture are from the same spots of the recording's own frame, 0 to 255. */
const differences = (page: Page, picture: string, spots: readonly Spot[]) =>
  page.evaluate(
    async ([data, places]) => {
      const image = await createImageBitmap(await (await fetch(data)).blob());
      const colorsOf = (source: CanvasImageSource) => {
        // Both sources are scaled to the same 640 by 360, so their pixels can be compared one by
        // one whatever size they came in.
        const canvas = new OffscreenCanvas(640, 360);
        const context = canvas.getContext('2d')!;
        context.drawImage(source, 0, 0, 640, 360);
        // A patch of 9 by 3 pixels around the spot: for x 0.75 and y 0.85 it covers columns 476 to
        // 484 and rows 305 to 307.
        return places.map(({ x, y }) => Array.from(context.getImageData(x * 640 - 4, y * 360 - 1, 9, 3).data));
      };
      const shown = colorsOf(image);
      // The largest gap of any channel in the patch counts, so one differing pixel is enough to
      // raise the result. The video must stand still on the moment of the picture, since its
      // current frame is the measure.
      return colorsOf(document.querySelector('video')!).map((frame, i) =>
        Math.max(...frame.map((value, at) => Math.abs(value - shown[i]![at]!))),
      );
    },
    [picture, spots] as const,
  );

/**
 * As a data URL the picture can be handed to the page as a string and fetched there without a
 * server.
 */
const asData = (bytes: Buffer, type: string) => `data:image/${type};base64,${bytes.toString('base64')}`;

// The recording's picture is empty there.
const line = { from: { x: 0.6, y: 0.85 }, to: { x: 0.9, y: 0.85 } };
/**
 * The middle of the line, well away from both ends.
 */
const onLine = { x: 0.75, y: 0.85 };

journey.for([
  { name: 'put together', grabs: false },
  { name: 'grabbed from the window', grabs: true },
])('a note with a drawing is listed at once and stored with its picture, $name', async ({ grabs }, { pc, app }) => {
  const { page, library, notes } = await openMatch(pc, app, 20);
  if (grabs) {
    // Only values that can be serialised cross from the test to the page, so the screenshot
    // travels as base64 and is turned back into bytes in grabPicture below.
    await page.exposeFunction('takeScreenshot', async (clip: { x: number; y: number; width: number; height: number }) =>
      (await page.screenshot({ clip })).toString('base64'),
    );
    await page.evaluate(() => {
      const { takeScreenshot } = window as unknown as { takeScreenshot(rect: object): Promise<string> };
      window.windowBridge!.grabPicture = async (rect) =>
        Uint8Array.from(atob(await takeScreenshot(rect)), (sign) => sign.charCodeAt(0));
    });
  }
  const box = (await page.locator('[data-picture-box]').boundingBox())!;
  const button = (await page.getByRole('region', { name: 'Minimap' }).getByRole('button').first().boundingBox())!;
  // The middle of the minimap's button as a fraction of the picture box. It stands for the
  // controls that lie over the recording, which must show on screen but not in the stored picture.
  const onButton = {
    x: (button.x + button.width / 2 - box.x) / box.width,
    y: (button.y + button.height / 2 - box.y) / box.height,
  };
  await page.keyboard.press('b');
  await drawLine(page, line.from, line.to);
  const seen = asData(await page.screenshot({ clip: box }), 'png');
  // Proves that the line and the button really cover the video at these spots. Without it, the
  // check of the stored picture further down would pass even if nothing had been drawn.
  expect(Math.min(...(await differences(page, seen, [onLine, onButton])))).toBeGreaterThan(50);

  await page.keyboard.press('Control+n');
  await page.getByRole('textbox', { name: 'Note' }).fill('Wait for the flash #patience');
  await page.getByRole('img', { name: 'The moment of this note' }).waitFor();
  await app.screenshot('note-composer');
  await page.keyboard.press('Control+Enter');
  const row = page.getByRole('article').filter({ hasText: 'Wait for the flash' });
  // count() does not wait, so the row has to be there right after the key, before the file is
  // known to be written.
  expect(await row.count()).toBe(1);
  // Points are a flat list of x and y in turn. The mouse moved in eight steps, yet a straight line
  // is stored as its two ends.
  await expect.poll(notes).toMatchObject([{ v: 2, timestamp: 20, drawing: [{ points: [0.6, 0.85, 0.9, 0.85] }] }]);
  // Once stored, the note must not stand beside its first, unsaved row as a second one.
  expect(await row.count()).toBe(1);
  await app.screenshot('note');
  expect(await seriousFaults(page)).toEqual([]);

  const { image, thumb } = notes()[0]!.snapshot!;
  const pictures = join(library, 'Match.notes');
  // Compared as sets because the order of a folder's listing does not matter; any extra file still
  // fails.
  expect(new Set(readdirSync(pictures))).toEqual(new Set([image, thumb]));
  expect([image, thumb]).toEqual([expect.stringMatching(/^[^.]+\.webp$/), expect.stringMatching(/\.thumb\.webp$/)]);
  const stored = asData(readFileSync(join(pictures, image!)), 'webp');
  // The stored picture is the bare frame: the drawing is kept apart as points, and the controls
  // are left out. The limit of 16 allows for small differences in colour from encoding and
  // scaling.
  expect(Math.max(...(await differences(page, stored, [onLine, onButton])))).toBeLessThan(16);

  await row.hover();
  await row.getByRole('button', { name: 'Delete' }).click();
  await page.waitForTimeout(450);
  await row.getByRole('button', { name: 'Delete note' }).click();
  await expect.poll(() => row.count()).toBe(0);
  // Deleting keeps the entry in the file and marks it with deletedAt, while its picture is removed
  // from the disk.
  expect(notes()).toMatchObject([{ deletedAt: expect.any(Number) }]);
  expect(existsSync(join(pictures, image!))).toBe(false);
});

/** How much of a ring around each spot of a picture has a team's colour: the ground is grey, and a dot's middle a number. */
const teamColors = (page: Page, picture: string, spots: readonly Spot[], radius: number) =>
  page.evaluate(
    async ([data, places, ring]) => {
      const image = await createImageBitmap(await (await fetch(data)).blob());
      const context = new OffscreenCanvas(image.width, image.height).getContext('2d')!;
      context.drawImage(image, 0, 0);
      return places.map(({ x, y }) => {
        // Sixteen points, 22.5 degrees apart, on a circle whose radius is in pixels of the picture
        // itself, not a fraction of it.
        const colored = Array.from({ length: 16 }, (_, i) => {
          const [across, down] = [Math.cos((i * Math.PI) / 8), Math.sin((i * Math.PI) / 8)];
          const at = [x * image.width + ring * across, y * image.height + ring * down] as const;
          const [red, , blue] = context.getImageData(at[0], at[1], 1, 1).data;
          // Grey has equal red and blue, so its difference is near 0, while a team's colour leans
          // clearly to one of the two.
          return Math.abs(red! - blue!) > 50;
        });
        return colored.filter(Boolean).length / colored.length;
      });
    },
    [picture, spots, radius] as const,
  );

journey(
  'a note of the 2D board has the players where the board shows them, and the drawing where it was drawn',
  async ({ pc, app }) => {
    const { page, library, notes } = await openMatch(pc, app, 60);
    const writeNote = async (text: string) => {
      // The count from before tells when the new note has reached the file; only then is the last
      // entry the one just written.
      const before = notes().length;
      await page.keyboard.press('Control+n');
      await page.getByRole('textbox', { name: 'Note' }).fill(text);
      // The preview has to be there before saving, as the code below relies on the stored note
      // having a picture.
      await page.getByRole('img', { name: 'The moment of this note' }).waitFor();
      await page.keyboard.press('Control+Enter');
      await expect.poll(() => notes().length).toBe(before + 1);
      const note = notes().at(-1)!;
      const picture = asData(readFileSync(join(library, 'Match.notes', note.snapshot!.image!)), 'webp');
      return { ...note, picture };
    };
    await page.getByRole('radio', { name: '2D', exact: true }).click();
    const board = page.getByRole('img', { name: '2D replay, Round 1' });
    await board.waitFor();
    const whole = await writeNote('All of it');
    // Narrows the type as well: only this kind of snapshot has a map and players to read.
    if (whole.snapshot?.kind !== 'positions') throw new Error('The note has no positions');
    const { map, players } = whole.snapshot;
    const onMap = players.map((player) => {
      // worldToRadar answers in radar pixels, so dividing by the radar's size gives the fractions
      // that teamColors expects.
      const { x, y } = worldToRadar(radarCalibrationOf(map)!, player.x, player.y);
      return { x: x / radarSizePx, y: y / radarSizePx };
    });
    // Those who stand together are drawn beside each other.
    const alone = onMap.filter((spot) => onMap.every((other) => other === spot || distance(other, spot) > 0.05));
    expect(alone.length).toBeGreaterThan(0);
    // At least 12 of the 16 points must be coloured: 12 make 0.75, while 11 make 0.69 and fail.
    expect(Math.min(...(await teamColors(page, whole.picture, alone, 13)))).toBeGreaterThan(0.7);

    const { x, y, width, height } = (await board.boundingBox())!;
    const [player] = alone;
    // The map is a square as high as the board and centred in its width, so x is measured from the
    // middle in units of the height. With a height of 600, a player at 0.75 stands 150 px right of
    // the middle.
    const dot = { x: x + width / 2 + (player!.x - 0.5) * height, y: y + player!.y * height };
    const shown = asData(
      await page.screenshot({ clip: { x: dot.x - 20, y: dot.y - 20, width: 40, height: 40 } }),
      'png',
    );
    // A precision of 0.4 allows a gap just under 0.2, so 13 of 16 points (0.81) pass and 12 (0.75)
    // do not.
    expect(await teamColors(page, shown, [{ x: 0.5, y: 0.5 }], 7)).toEqual([expect.closeTo(1, 0.4)]);

    await page.keyboard.press('b');
    await page.mouse.move(dot.x - 60, dot.y - 60);
    await page.mouse.down();
    await page.mouse.move(dot.x, dot.y, { steps: 4 });
    await page.mouse.up();
    // The mouse still rests on the player's dot, where the line has just ended, when the wheel
    // zooms in.
    await page.mouse.wheel(0, -400);
    const close = await writeNote('Closer');
    await app.screenshot('note-board');
    // The last pair of points is the end of the line, which was drawn onto the dot. Finding the
    // team's colour around it in the zoomed picture shows that drawing and players moved together.
    const [endX, endY] = close.drawing![0]!.points.slice(-2);
    expect(close.snapshot!.aspect).toBeGreaterThan(1.2);
    expect(await teamColors(page, close.picture, [{ x: endX!, y: endY! }], 13)).toEqual([expect.closeTo(1, 0.4)]);
  },
);

/**
 * Used further up, but only inside a journey, which runs after the whole module has been
 * evaluated.
 */
const distance = (a: Spot, b: Spot) => Math.hypot(a.x - b.x, a.y - b.y);

journey('a note that cannot be written stays in the list until it can', async ({ pc, app }) => {
  const { page, library, notes } = await openMatch(pc, app, 20);
  app.expectedErrors.push(/Could not change the notes/);
  // Keeps everybody from writing the match's file, root too.
  const obstacle = join(library, 'Match.json.tmp');
  mkdirSync(obstacle);
  await page.keyboard.press('Control+n');
  await page.getByRole('textbox', { name: 'Note' }).fill('Late');
  await page.keyboard.press('Control+Enter');
  const row = page.getByRole('article').filter({ hasText: 'Late' });
  await row.getByText("Couldn't save this note.").waitFor();
  await app.screenshot('note-failed');
  rmdirSync(obstacle);
  await row.getByRole('button', { name: 'Try again' }).click();
  await expect.poll(notes).toMatchObject([{ content: 'Late' }]);
  await expect.poll(() => row.getByRole('alert').count()).toBe(0);
  // Trying again has to save the same note, not add another.
  expect(await row.count()).toBe(1);

  mkdirSync(obstacle);
  await page.keyboard.press('Control+n');
  await page.getByRole('textbox', { name: 'Note' }).fill('Too late');
  await page.keyboard.press('Control+Enter');
  await page.getByText("Couldn't save this note.").waitFor();
  // The way is cleared before the reload, so this note must be written without a click on the
  // button, and still with its time of 20 s.
  rmdirSync(obstacle);
  await page.reload();
  await expect.poll(notes).toMatchObject([{ content: 'Late' }, { content: 'Too late', timestamp: 20 }]);
});

journey('a comment is pinned on the map, changed and answered', async ({ pc, app }) => {
  const { page, notes } = await openMatch(pc, app, 40);
  // Opens a menu and closes it again, so that the later check of the focus has something to catch.
  await page.getByRole('button', { name: '1×' }).click();
  await page.keyboard.press('Escape');
  await page.getByRole('radio', { name: '2D', exact: true }).click();
  const board = (await page.getByRole('region', { name: '2D board' }).boundingBox())!;
  // The line ends at this spot and the pin is set on it, which lets the two be compared in the
  // stored note.
  const spot = { x: board.x + board.width / 2, y: board.y + board.height / 2 };
  await page.keyboard.press('b');
  await page.mouse.move(spot.x - 80, spot.y);
  await page.mouse.down();
  await page.mouse.move(spot.x, spot.y, { steps: 4 });
  await page.mouse.up();
  await page.getByRole('button', { name: 'Pin a comment' }).click();
  await page.mouse.click(spot.x, spot.y);
  await page.getByRole('textbox', { name: 'Comment' }).fill('Hold here');
  await page.keyboard.press('Control+Enter');
  await expect.poll(notes).toMatchObject([{ content: 'Hold here', snapshot: { kind: 'positions' } }]);
  // The next key is for the match, not for the menu that was open before.
  expect(await page.evaluate(() => document.activeElement?.tagName)).toBe('BODY');
  const { x, y, strokes } = notes()[0]!.pin!;
  // The pin stands where the line ends.
  expect(strokes[0]?.points.slice(-2).map((at) => at.toFixed(2))).toEqual([x.toFixed(2), y.toFixed(2)]);
  await app.screenshot('note-pin');

  const row = page.getByRole('article').filter({ hasText: 'Hold here' });
  await page.getByRole('radio', { name: 'POV', exact: true }).click();
  await row.getByText('Hold here').click();
  await page.locator('[data-picture-stage]').getByText('Hold here').waitFor();
  const field = page.getByRole('textbox', { name: 'Note' });
  const isFocused = () => field.evaluate((element) => element === document.activeElement);
  await row.hover();
  await row.getByRole('button', { name: 'Edit' }).click();
  // Takes the focus away while the note is still being edited, so the second click on Edit has to
  // bring it back.
  await field.blur();
  await row.getByRole('button', { name: 'Edit' }).click();
  expect(await isFocused()).toBe(true);
  await field.fill('Hold there #a');
  await page.keyboard.press('Control+Enter');
  // Changing the text must leave the pin where it was.
  await expect.poll(notes).toMatchObject([{ content: 'Hold there #a', pin: { x } }]);
  // The old locator filters by the former text and no longer finds this row.
  const changed = page.getByRole('article').filter({ hasText: 'Hold there' });
  await changed.hover();
  await changed.getByRole('button', { name: 'Reply' }).click();
  await page.getByRole('textbox', { name: 'Reply' }).fill('Will');
  // A second click on Reply must neither send nor clear what was typed but return the focus to the
  // field: the keys that follow complete "Will" to "Will do".
  await changed.getByRole('button', { name: 'Reply' }).click();
  await page.keyboard.type(' do');
  await page.keyboard.press('Enter');
  await expect.poll(notes).toMatchObject([{ replies: [{ content: 'Will do' }] }]);
  await changed.getByRole('list', { name: 'Replies' }).getByText('Will do').waitFor();
});
