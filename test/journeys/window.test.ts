/*
 * Drives the app's window as a user would, by role and name, and checks the game status bar, the
 * look, faulty settings and memory, a page that fails to load, and use by keyboard. Small helpers
 * read the page's state at one moment; where a change takes time, the tests poll them. Damage is
 * put in place before the app opens, since the tests are about what it does with what it finds at
 * its start.
 */
import { globSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { MatchScript } from '../pretend/match-script.ts';
import { addMatch } from './add-match.ts';
import { journey } from './journey.ts';
import { seriousFaults } from './serious-faults.ts';

const root = join(import.meta.dirname, '../..');

/**
 * Reads all three in one call, so they belong to the same moment.
 */
const look = (page: Page) =>
  page.evaluate(() => ({
    preset: document.documentElement.dataset.brandPreset,
    hasTokens: document.getElementById('tolvanex-brand-tokens') !== null,
    background: getComputedStyle(document.body).backgroundColor,
  }));
/**
 * Prefers the label to the text, so a button that is only an icon still has a name to compare.
 */
const focused = (page: Page) =>
  page.evaluate(() => document.activeElement?.getAttribute('aria-label') ?? document.activeElement?.textContent);

journey('without the game the bar says so, and the ignore switch is off with its reason', async ({ app }) => {
  await app.open();
  const { page } = app;
  await page.getByRole('button', { name: 'CS2 closed' }).click();
  const ignore = page.getByRole('switch', { name: 'Ignore this session' });
  await page.getByText("Open CS2 first. It covers the server you're playing on.").waitFor();
  // The switch can take the focus although it is off, so a key press can show that it really does
  // nothing.
  await ignore.focus();
  await page.keyboard.press('Space');
  expect(await ignore.getAttribute('aria-disabled')).toBe('true');
  expect(await ignore.getAttribute('aria-checked')).toBe('false');
  await app.screenshot('game-status');
});

journey('with the game open the bar follows it, and the next practice server can be ignored', async ({ app, pc }) => {
  // The game reads only a config that was there before it.
  await app.open();
  await pc.game.start();
  // The app now starts with the game already running and has to find it by itself.
  await app.restart();
  const { page } = app;
  await page.getByRole('button', { name: 'Watching for a match' }).click();
  const status = page.getByRole('dialog', { name: 'Game status' });
  const reads = (title: string | RegExp) => status.getByRole('heading', { name: title }).waitFor();
  await reads('CS2 open, watching for your next match');
  await status.getByRole('switch', { name: 'Ignore this session' }).click();
  await reads('Ignoring the next practice server');
  // `checked: true` matches only after the first click has taken effect, so this click surely
  // turns ignoring off again before the match is played.
  await status.getByRole('switch', { name: 'Ignore this session', checked: true }).click();
  await pc.play({ posts: new MatchScript({ startMs: Date.now(), map: 'de_nuke' }).warmup().posts });
  await reads(/^CS2 open.* on Nuke/);
  await app.screenshot('game-on-nuke');
});

journey('the window takes another look, and keeps it', async ({ app }) => {
  await app.open();
  const { page } = app;
  await page.getByRole('link', { name: 'Settings' }).click();
  await page.getByRole('link', { name: 'Look' }).click();
  const choose = (name: string) => page.getByRole('radio', { name }).click();
  const fathom = await look(page);
  expect(fathom).toMatchObject({ preset: 'fathom', hasTokens: true });
  await choose('Admiralty');
  await expect.poll(() => look(page)).toMatchObject({ preset: 'admiralty', hasTokens: true });
  const admiralty = await look(page);
  // A changed preset name alone would not prove that the colours changed with it.
  expect(admiralty.background).not.toBe(fathom.background);
  await choose('Light');
  await expect.poll(async () => (await look(page)).background).not.toBe(admiralty.background);
  await app.restart();
  await expect.poll(() => look(page)).toMatchObject({ preset: 'admiralty' });
  await page.getByRole('link', { name: 'Settings' }).click();
  await page.getByRole('link', { name: 'Look' }).click();
  await choose('Default');
  // The default look comes without the element that holds the tokens, unlike the two presets
  // before it.
  await expect.poll(() => look(page)).toMatchObject({ preset: 'default', hasTokens: false });
});

journey('settings that nobody can read never keep the window from opening', async ({ app, pc }) => {
  // `as never` lets values past the types that the settings do not allow: a number as preset, an
  // unknown mode and null for the keybinds.
  pc.writeSettings({ themePreset: 7, themeMode: 'purple', keybinds: null, onboardingComplete: true } as never);
  await app.open();
  await app.page.getByRole('button', { name: 'CS2 closed' }).waitFor();
  // The shortcut must work although the stored keybinds are null.
  await app.page.keyboard.press('?');
  await app.page.getByRole('heading', { name: 'Shortcuts' }).waitFor();
  await app.page.getByRole('link', { name: 'Look' }).click();
  // Chosen is what the page shows; without a chosen one the keyboard would never get there.
  for (const name of ['Default', 'Dark']) await app.page.getByRole('radio', { name, checked: true }).waitFor();
});

journey('a page whose code does not come says so, and comes with the next try', async ({ app }) => {
  // Named before the page is opened, because the aborted requests below cause errors that belong
  // to this test.
  app.expectedErrors.push(/settings-page/, /ERR_FAILED/);
  await app.open();
  const { page } = app;
  let asked = 0;
  // The comma counts the request first and then aborts it.
  await page.route(/settings-page/, (route) => (asked++, route.abort()));
  await page.getByRole('link', { name: 'Settings' }).click();
  const reload = page.getByRole('button', { name: 'Reload view' });
  await reload.waitFor();
  // A few tries are fine, but a page that can't load must not ask without end.
  expect(asked).toBeLessThan(5);
  // Lifted before the click, so that the next try can succeed.
  await page.unroute(/settings-page/);
  await reload.click();
  await page.getByRole('heading', { name: 'Shortcuts' }).waitFor();
});

/** Whatever a screen remembers between starts. */
const rememberedNames = globSync('src/components/**/*.{ts,tsx}', { cwd: root }).flatMap((file) =>
  Array.from(
    readFileSync(join(root, file), 'utf8').matchAll(/remembered(?:<.*?>)?\(\s*'(.*?)'/g),
    ([, name]) => name ?? '',
  ),
);

journey('no damaged memory keeps the window or a match from opening', async ({ app, pc }) => {
  await addMatch(pc);
  // Guards the search above: if its pattern stopped matching, the list would be empty and the test
  // would damage nothing.
  expect(rememberedNames).toContain('tolvanex.sound.v1');
  // Three kinds of damage: nothing at all, text, and an object whose field has the wrong type.
  // Every remembered name gets the same one in a round.
  for (const damaged of [null, 'damaged', { volume: 'loud' }]) {
    const memory = Object.fromEntries(rememberedNames.map((name) => [name, damaged]));
    // Written while no app runs: before the first start, and later after the quit that ends each
    // round.
    writeFileSync(join(pc.profile, 'window-memory.json'), JSON.stringify(memory));
    await app.open();
    // The window finds its first page by itself.
    await app.page.locator('nav [aria-current=page]').waitFor();
    await app.page.evaluate(() => (location.hash = '#/review/match'));
    await app.page.locator('video').waitFor();
    await app.page.goto('about:blank');
    await app.process.quit();
  }
});

journey('every page opens by keyboard alone, and assistive tools find their way', async ({ app, pc }) => {
  await addMatch(pc);
  await app.open();
  const { page } = app;
  await page.getByRole('button', { name: 'CS2 closed' }).waitFor();
  // The names come from the page itself, so a page added later is tested too. The next line makes
  // sure that the list is not empty.
  const links = await page.getByRole('navigation', { name: 'Pages' }).getByRole('link').allTextContents();
  expect(links).toContain('Settings');
  // Looks before it presses, so a control that already has the focus needs no key. The bound of 40
  // turns a trapped focus into an error with a name.
  const tabTo = async (name: string) => {
    for (let presses = 0; presses < 40; presses++) {
      if ((await focused(page)) === name) return;
      await page.keyboard.press('Tab');
    }
    throw new Error(`The keyboard never reaches "${name}"`);
  };
  for (const name of links) {
    await tabTo(name);
    await page.keyboard.press('Enter');
    // The link must have the name and be the current one; only then has the page changed, and the
    // check below looks at the right one.
    await page.getByRole('link', { name, exact: true }).and(page.locator('[aria-current=page]')).waitFor();
    expect(await seriousFaults(page)).toEqual([]);
  }
  // A match is not among the links, so it is opened by its address and checked on its own.
  await page.evaluate(() => (location.hash = '#/review/match'));
  await page.locator('video').waitFor();
  expect(await seriousFaults(page)).toEqual([]);
});
