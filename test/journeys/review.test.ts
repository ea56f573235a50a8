/*
 * Checks playback on the review page by reading from the picture itself which tick is shown,
 * instead of trusting the player's clock. A match of three rounds is made once, and each journey
 * copies it into its own library before the app opens. The record of what was played gives the
 * expected ticks, and the sidecar gives the id for the address. Most waits are polls, because
 * seeking and drawing take time.
 */
import { cpSync, mkdtempSync, rmSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect } from 'vitest';
import type { Sidecar } from '../../src/shared/records/sidecar.ts';
import { writtenTickRow } from '../pretend/match-maker/to-video.ts';
import { runFfmpeg } from '../pretend/recording.ts';
import { type WrittenMatch, writeMatch } from '../pretend/match-maker/write-match.ts';
import type { PretendPc } from '../pretend/pretend-pc.ts';
import { journey } from './journey.ts';
import { shownTick as filmedTick } from './shown-tick.ts';

const made = mkdtempSync(join(tmpdir(), 'tolvanex-review-'));
/**
 * At 30 frames a second a frame spans 64 / 30, about 2.13 ticks; with one more as slack,
 * frameTicks is about 3.13.
 */
const tickrate = 64;
/** A frame of the recording, in ticks. */
const frameTicks = tickrate / 30 + 1;

/**
 * Both are filled by beforeAll, so they can be read inside a journey but not while the module
 * loads.
 */
let written: WrittenMatch;
let sidecar: Sidecar;

beforeAll(async () => {
  written = await writeMatch(made, { rounds: 3, name: 'Match' });
  sidecar = JSON.parse(await readFile(join(made, 'Match.json'), 'utf8')) as Sidecar;
}, 120_000);
afterAll(() => rmSync(made, { recursive: true, force: true }));

/** Puts the match into a library of its own. */
function addMatch(pc: PretendPc, settings = {}) {
  const library = join(pc.folder, 'Matches');
  cpSync(made, library, { recursive: true, preserveTimestamps: true });
  // The given settings come last and so win over the defaults.
  pc.writeSettings({ onboardingComplete: true, outputPath: library, ...settings });
}

async function openMatch(page: Page, query = '') {
  // The window finds its first page by itself.
  await page.locator('nav [aria-current=page]').waitFor();
  await page.evaluate((hash) => (location.hash = hash), `#/review/${sidecar.metadata!.id}${query}`);
  await page.locator('video').waitFor();
}

const shownTick = (page: Page) => filmedTick(page, writtenTickRow);

const pause = (page: Page) => page.evaluate(() => document.querySelector('video')!.pause());

/** Waits until the picture shows this tick, give or take a frame. */
const showsTick = async (page: Page, tick: number) => {
  // A picture with no readable tick becomes NaN, which fails the comparison, so the poll goes on
  // instead of passing.
  await expect.poll(async () => Math.abs(((await shownTick(page)) ?? NaN) - tick)).toBeLessThanOrEqual(frameTicks);
};

/**
 * Hits by player 0 that left someone else with no health, in the order of the record. The first
 * has to belong to the first kill marker on the page.
 */
const ownKills = () =>
  written.played.actions.filter(
    (action) => action.kind === 'hurt' && action.healthAfter === 0 && action.attacker === 0 && action.victim !== 0,
  );

journey('a click on a kill shows it, and the event keys land 3 s before', async ({ pc, app }) => {
  addMatch(pc);
  await app.open();
  const { page } = app;
  await openMatch(page);
  await page.locator('[data-marker=kill], [data-marker=headshot]').first().click();
  // Without the pause, playback would run on past the tick that is being checked.
  await pause(page);
  const [first] = ownKills();
  await showsTick(page, first!.tick);
  await app.screenshot('review');

  await page.keyboard.press('Control+ArrowLeft');
  // Three seconds are 192 ticks.
  await showsTick(page, first!.tick - 3 * tickrate);
});

journey('an address with a time starts there, once', async ({ pc, app }) => {
  addMatch(pc);
  await app.open();
  const { page } = app;
  await openMatch(page, '?time=12&play');
  // The time is dropped from the address once used, which is what lets the reload below resume
  // elsewhere.
  await expect.poll(() => page.evaluate(() => location.hash)).toBe(`#/review/${sidecar.metadata!.id}`);
  await expect.poll(() => shownTick(page)).toBeGreaterThanOrEqual(12 * tickrate - frameTicks);
  // The address also asked for playback, so the picture may have moved on, by less than four
  // seconds.
  expect(await shownTick(page)).toBeLessThan(16 * tickrate);
  await page.getByRole('slider', { name: 'Place in the video' }).click({ position: { x: 500, y: 70 } });
  await pause(page);
  await expect.poll(() => shownTick(page)).toBeGreaterThan(30 * tickrate);
  const left = (await shownTick(page))!;
  await page.reload();
  // The place left is past tick 1920. Starting again at 12 s would show about tick 768 and fail.
  await expect.poll(() => shownTick(page)).toBeGreaterThanOrEqual(left - tickrate);
});

journey('keys play, skip and step through the frames', async ({ pc, app }) => {
  addMatch(pc);
  await app.open();
  const { page } = app;
  await openMatch(page, '?time=40');
  await showsTick(page, 40 * tickrate);
  // The focus stays there, and the keys belong to the page all the same.
  const deaths = page.getByRole('tab', { name: 'Deaths' });
  await deaths.click();
  // On a focused tab this key could move the selection; here it must skip the video by 5 s, from
  // tick 2560 to 2880, and leave the tab selected.
  await page.keyboard.press('ArrowRight');
  expect(await deaths.getAttribute('aria-selected')).toBe('true');
  await showsTick(page, 45 * tickrate);
  const ticks = [await shownTick(page)];
  for (const key of ['.', '.', ',']) {
    await page.keyboard.press(key);
    let next: number | undefined;
    // An unreadable picture counts as unchanged, so the poll waits for a real tick that differs
    // from the last one.
    await expect.poll(async () => (next = await shownTick(page)) ?? ticks.at(-1)).not.toBe(ticks.at(-1));
    ticks.push(next);
  }
  const [start, one, two, back] = ticks as number[];
  expect(one! - start!).toBeLessThanOrEqual(frameTicks);
  expect(two! - one!).toBeLessThanOrEqual(frameTicks);
  // One step back must show exactly the same frame as before, with no tolerance.
  expect(back).toBe(one);

  const isPaused = () => page.evaluate(() => document.querySelector('video')!.paused);
  const rate = () => page.evaluate(() => document.querySelector('video')!.playbackRate);
  await page.keyboard.press('Space');
  await expect.poll(isPaused).toBe(false);
  // Held down, Space speeds playback up to 4; letting go returns it to 1 and must not pause as a
  // short press would.
  await page.keyboard.down('Space');
  await expect.poll(rate).toBe(4);
  await page.keyboard.up('Space');
  expect([await rate(), await isPaused()]).toEqual([1, false]);
});

journey('in light mode the board is light, and what lies over the recording dark', async ({ pc, app }) => {
  addMatch(pc, { themePreset: 'fathom', themeMode: 'light' });
  await app.open();
  const { page } = app;
  await openMatch(page);
  const ground = () =>
    page.locator('[data-picture-stage]').evaluate((stage) => getComputedStyle(stage).backgroundColor);
  await expect.poll(ground).toBe('rgb(11, 14, 19)');
  await page.getByRole('radio', { name: '2D' }).click();
  await expect.poll(ground).toBe('rgb(220, 227, 238)');
  // The board is a canvas, so its own painted pixel is read. Without the alpha value it has the
  // same form as the computed style it is compared with.
  const corner = () =>
    page.getByRole('img', { name: /2D replay/ }).evaluate((element) => {
      const { data } = (element as HTMLCanvasElement).getContext('2d')!.getImageData(2, 2, 1, 1);
      return `rgb(${data.slice(0, 3).join(', ')})`;
    });
  await expect.poll(corner).toBe(await ground());
});

journey('a nudged replay stays nudged', async ({ pc, app }) => {
  addMatch(pc);
  await app.open();
  const { page } = app;
  await openMatch(page);
  await page.getByRole('button', { name: 'auto' }).click();
  const later = page.getByRole('button', { name: 'Replay a frame later' });
  // With Shift, a single click moves the replay by 100 ms.
  await later.click({ modifiers: ['Shift'] });
  await page.getByRole('dialog', { name: 'Sync' }).getByText('+100 ms').waitFor();
  // Only a restart shows that the nudge was stored and not just held by the page.
  await app.restart();
  await openMatch(page);
  await page.getByRole('button', { name: 'auto' }).getByText('+100 ms').waitFor();
});

journey('a recording that can only be heard says so, and leads to the board', async ({ pc, app }) => {
  addMatch(pc);
  // Replaces the copied video before the app opens and leaves the sidecar as it is, so the match
  // still has its replay.
  const video = join(pc.folder, 'Matches/Match.mkv');
  const picture = ['-f', 'lavfi', '-i', 'testsrc2=size=320x180:rate=10'];
  const sound = ['-f', 'lavfi', '-i', 'sine=sample_rate=48000'];
  // The journey relies on the browser playing the sound but not the HEVC picture. Both sources are
  // endless, so -t ends the file at 20 s.
  await runFfmpeg([
    '-y',
    ...picture,
    ...sound,
    '-t',
    '20',
    '-c:v',
    'libx265',
    '-preset',
    'ultrafast',
    '-x265-params',
    'log-level=error',
    video,
  ]);
  await app.open();
  const { page } = app;
  await openMatch(page);
  await page.getByText("This PC can't show the recording's picture").waitFor();
  await app.screenshot('review-heard-only');
  await page.getByRole('button', { name: 'Watch the 2D replay' }).click();
  await page.getByRole('region', { name: '2D board' }).waitFor();
});
