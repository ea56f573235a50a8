/*
 * Starts a match in the page, tells the app that the window was hidden, and expects the video to
 * pause and stay playable by its button.
 */
import { expect } from 'vitest';
import { connect } from '../pretend/connect-page.ts';
import { addMatch } from './add-match.ts';
import { journey } from './journey.ts';

journey('a match stops playing when its window goes to the tray', async ({ pc, app }) => {
  await addMatch(pc);
  await app.open();
  const { page } = app;
  await page.getByRole('treeitem', { name: 'Nuke' }).click();
  const isPlaying = () => page.locator('video').evaluate((video: HTMLVideoElement) => !video.paused);
  await expect.poll(isPlaying).toBe(true);

  // The second connection speaks to the same app as the page, so it brings the page's own cookies.
  const cookie = (await page.context().cookies()).map(({ name, value }) => `${name}=${value}`).join('; ');
  const { talk, close } = await connect(new URL(page.url()).origin, cookie);
  talk.tell('window', 'hide');
  await expect.poll(isPlaying).toBe(false);
  // Whoever brings it back decides when it goes on.
  await page.getByRole('button', { name: 'Play', exact: true }).click();
  await expect.poll(isPlaying).toBe(true);
  close();
});
