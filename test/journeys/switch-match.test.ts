/*
 * Moves one page between a long match and two small ones by changing the address hash, and checks
 * what carries over. The long match must come back at its old place, while a dialog's progress in
 * 'one' must not show up in 'two'. Between these, it switches many times and counts videos and
 * event listeners, to catch views that are not let go of.
 */
import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { writeMatch } from '../pretend/match-maker/write-match.ts';
import { writeSmallMatch } from '../pretend/small-match.ts';
import { journey } from './journey.ts';

/**
 * Resolves once the hash is set, not once the match is shown, so callers wait for what they need.
 * The id goes in as it is; a path has to be encoded beforehand.
 */
const open = (page: Page, match: string) => page.evaluate((id) => (location.hash = `#/review/${id}`), match);

/**
 * Lists the file name of every video on the page, such as 'one.mkv' for a path ending in
 * '/one.mkv'. A view left behind would show as a second entry.
 */
const shown = (page: Page) =>
  page.locator('video').evaluateAll((videos) => videos.map((video) => video.dataset.videoPath?.replace(/^.*\//, '')));

/** How often the page asks for a frame of its own within half a second. */
const framesAsked = (page: Page) =>
  page.evaluate(async () => {
    // Kept both to pass the calls on, so the page goes on working, and to put back after the
    // count.
    const ask = window.requestAnimationFrame;
    let count = 0;
    window.requestAnimationFrame = (run) => {
      count++;
      return ask(run);
    };
    await new Promise((resolve) => setTimeout(resolve, 500));
    window.requestAnimationFrame = ask;
    return count;
  });

/** How many listeners the page has that nothing has let go of. */
async function countListeners(page: Page) {
  const session = await page.context().newCDPSession(page);
  await session.send('Performance.enable');
  // Without this, listeners of objects that are merely waiting to be collected would be counted
  // too.
  await session.send('HeapProfiler.collectGarbage');
  const { metrics } = await session.send('Performance.getMetrics');
  await session.detach();
  return metrics.find(({ name }) => name === 'JSEventListeners')!.value;
}

journey('who leaves a match finds the next one fresh, and the first where it was', async ({ pc, app }) => {
  const library = join(pc.folder, 'Matches');
  mkdirSync(library);
  await writeMatch(library, { rounds: 1, name: 'Long' });
  for (const name of ['one', 'two']) writeSmallMatch(library, { name, id: name });
  pc.writeSettings({ onboardingComplete: true, outputPath: library });
  await app.open();
  const { page } = app;
  // The window finds its first page by itself.
  await page.locator('nav [aria-current=page]').waitFor();
  // Encoded, so that the path's slashes don't split the hash into more parts.
  const long = encodeURIComponent(join(library, 'Long.mkv'));
  await open(page, `${long}?time=20`);
  const time = () => page.locator('video').evaluate((video) => (video as HTMLVideoElement).currentTime);
  await expect.poll(time).toBe(20);
  await page.getByRole('region', { name: 'Minimap' }).waitFor();
  // A match that stands still must come to rest. Polled, because the page may still ask for frames
  // while it opens.
  await expect.poll(() => framesAsked(page), { timeout: 10_000 }).toBe(0);

  await open(page, 'one');
  const findDemo = page.getByRole('button', { name: 'Get 2D' });
  const asksFirst = page.getByRole('dialog', { name: '2D replay' }).getByText('No 2D replay yet');
  // Takes 'one' past the dialog's first question, so that 'two' would show it if the state were
  // shared.
  await findDemo.click();
  await page.getByRole('button', { name: 'Find the demo' }).click();
  await asksFirst.waitFor({ state: 'hidden' });
  await open(page, 'two');
  await findDemo.click();
  await asksFirst.waitFor();

  // Counted with 'two' open. The switching below ends on 'two' again, which makes the two counts
  // comparable.
  const listeners = await countListeners(page);
  for (let i = 0; i < 10; i++) {
    for (const match of ['one', long]) {
      await open(page, match);
      await expect.poll(() => shown(page)).toEqual([match === long ? 'Long.mkv' : 'one.mkv']);
    }
  }
  // No waiting in between: openings overtake each other, and only the last may remain.
  for (const match of ['two', long, 'one', long, 'two']) await open(page, match);
  await expect.poll(() => shown(page)).toEqual(['two.mkv']);
  // One listener left behind at each of the 25 switches would already exceed the allowance of ten.
  await expect.poll(() => countListeners(page)).toBeLessThan(listeners + 10);

  await open(page, long);
  // Opened without a time this time, so 20 can only be remembered. The upper bound leaves room for
  // a little playback.
  await expect.poll(time).toBeGreaterThanOrEqual(20);
  expect(await time()).toBeLessThan(25);
});
