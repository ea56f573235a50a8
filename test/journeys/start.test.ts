/*
 * Opens the app without starting the game and expects the page to say so, before and after a
 * restart.
 */
import { expect } from 'vitest';
import { journey } from './journey.ts';

journey('the app opens, tells that the game is closed and survives a restart', async ({ app }) => {
  await app.open();
  await expect.poll(() => app.page.textContent('body')).toContain('CS2 closed');
  await app.screenshot('start');
  await app.restart();
  await expect.poll(() => app.page.textContent('body')).toContain('CS2 closed');
});
