import { expect } from 'vitest';
import packageJson from '../../package.json' with { type: 'json' };
import { journey } from './journey.ts';

journey('the app opens, shows its version and survives a restart', async ({ app }) => {
  await app.open();
  await expect.poll(() => app.page.textContent('body')).toContain(packageJson.version);
  await app.screenshot('start');
  await app.restart();
  await expect.poll(() => app.page.textContent('body')).toContain(packageJson.version);
});
