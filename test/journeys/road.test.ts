/*
 * Takes one match from play to note through the real app: it is filmed, survives a restart, gets
 * its demo linked, is opened at a kill and annotated. The same `played` object supplies the map
 * files, the film and the demo, so a tick from its actions can be compared with the tick read off
 * the video picture. Each step needs the one before: maps and settings are on disk before the app
 * opens, and the note is on disk before the last restart.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { expect, vi } from 'vitest';
import type { Sidecar } from '../../src/shared/records/sidecar.ts';
import { playFilmed, shortMatch } from '../pretend/filmed-match.ts';
import { writeMapFiles } from '../pretend/maps/map-maker.ts';
import { filmedTickRow } from '../pretend/match-maker/film.ts';
import { tickrate } from '../pretend/match-maker/played-match.ts';
import { writeRecordingOf } from '../pretend/match-maker/to-recording.ts';
import { journey } from './journey.ts';
import { shownTick } from './shown-tick.ts';

/** The game's word takes 120 ms here, and only the picture could tell. */
const inStepTicks = 0.25 * tickrate;

/**
 * Polls until the picture is within a quarter of a second of `tick`. With no readable frame the
 * difference is NaN, which fails the comparison and leads to another try.
 */
const showsTick = (page: Page, tick: number, timeout = 20_000) =>
  expect
    .poll(async () => Math.abs(((await shownTick(page, filmedTickRow)) ?? NaN) - tick), { timeout })
    .toBeLessThanOrEqual(inStepTicks);

journey(
  'a match travels from the game to a note, with a restart on its way',
  async ({ pc, app }) => {
    const played = shortMatch();
    writeMapFiles(join(pc.profile, 'maps'), played.map);
    const library = join(pc.folder, 'Matches');
    pc.writeSettings({ onboardingComplete: true, outputPath: library });
    await app.open();
    await pc.game.start();
    const { page } = app;
    await playFilmed(pc, played);
    const row = page.getByRole('treeitem', { name: 'Mirage' });
    await row.waitFor({ timeout: 30_000 });

    await app.restart();
    await row.waitFor();
    const demo = join(pc.folder, 'match.dem');
    writeRecordingOf(played, demo);
    await page.getByRole('button', { name: 'Add' }).click();
    // The wait starts before the click that causes the event and is awaited only afterwards; the
    // other way round the chooser could open unheard.
    const chooser = page.waitForEvent('filechooser');
    await page.getByRole('menuitem', { name: 'Add demo…' }).click();
    await (await chooser).setFiles(demo);
    await page.getByRole('status').filter({ hasText: 'Linked demo to Mirage' }).waitFor({ timeout: 30_000 });

    await row.click();
    await page.getByRole('button', { name: 'Pause' }).click();
    await page.locator('[data-marker=kill], [data-marker=headshot]').first().click();
    // Takes the first hurt action that leaves no health and whose `attacker` is 0 or absent. It
    // has to be the action behind the marker clicked above, as its tick is the yardstick for both
    // jumps.
    const [firstKill] = played.actions.filter(
      (action) => action.kind === 'hurt' && !action.healthAfter && !action.attacker,
    );
    await showsTick(page, firstKill!.tick);
    await page.getByRole('img', { name: /2D replay, / }).waitFor();

    await page.keyboard.press('Control+n');
    await page.getByRole('textbox', { name: 'Note' }).fill('He never looked left');
    await page.keyboard.press('Control+Enter');
    const sidecar = () => {
      const name = readdirSync(library).find((file) => file.endsWith('.json'));
      return JSON.parse(readFileSync(join(library, name!), 'utf8')) as Sidecar;
    };
    // Waits for the file and not the page, so that the restart below has a stored note to bring
    // back.
    await expect.poll(() => sidecar().notes).toMatchObject([{ content: 'He never looked left' }]);
    await app.screenshot('road');

    await app.restart();
    await row.click();
    const note = page.getByRole('article').filter({ hasText: 'He never looked left' });
    // The opened match plays by itself, so that the place goes by.
    await vi.waitFor(async () => {
      await note.getByRole('button').first().click();
      await page.locator('video').evaluate((video) => (video as HTMLVideoElement).pause());
      // The short limit ends a missed try after two seconds, so that the click and the pause are
      // repeated within the minute.
      await showsTick(page, firstKill!.tick, 2000);
    }, 60_000);
  },
  240_000,
);
