/*
 * Converts a match to 2D while the page plays its video, and checks that the player lets go of the
 * file and then plays on.
 */
import { expect } from 'vitest';
import { connect } from '../pretend/connect-page.ts';
import { addMatch } from './add-match.ts';
import { journey } from './journey.ts';

journey('a match that plays lets itself be rewritten, and plays on', async ({ app, pc }) => {
  const videoPath = await addMatch(pc);
  await app.open();
  const { page } = app;
  await page.evaluate(() => (location.hash = '#/review/match?time=20&play'));
  const video = page.locator('video');
  const time = () => video.evaluate((element: HTMLVideoElement) => element.currentTime);
  await expect.poll(time, { timeout: 15_000 }).toBeGreaterThan(20);
  await app.screenshot('held-before');

  const cookies = await page.context().cookies();
  const cookie = cookies.map(({ name, value }) => `${name}=${value}`).join('; ');
  const { client, close } = await connect(new URL(page.url()).origin, cookie);
  // Must listen before the conversion starts: a media element fires `emptied` when its source is
  // dropped or reloaded.
  await video.evaluate((element) => {
    element.addEventListener('emptied', () => (element.dataset.letGo = 'yes'), { once: true });
  });
  expect(await client.video.convertTo2D.mutate({ videoPath })).toMatchObject({ outcome: 'converted' });
  close();
  expect(await video.getAttribute('data-let-go')).toBe('yes');
  const afterwards = await time();
  // The floor of 20 matters if the reloaded video was caught at 0.
  await expect.poll(time, { timeout: 15_000 }).toBeGreaterThan(Math.max(20, afterwards));
});
