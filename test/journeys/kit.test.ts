/*
 * Builds the `kit` page with Vite into a temporary folder, serves it and tries its controls in
 * Chromium with real mouse and key input. What a control did is read from the page's Reported
 * list, from its ARIA state or from the focus. All tests share one page that isn't reloaded, so
 * reports, theme and focus carry over from one to the next. Errors of the page are gathered all
 * along and checked at the very end.
 */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import tailwindcss from '@tailwindcss/vite';
import react from '@vitejs/plugin-react';
import { type Browser, chromium, type Page } from 'playwright-core';
import { build, preview, type PreviewServer } from 'vite';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { findBrowser } from '../../src/node/shell/find-browser.ts';
import { seriousFaults } from './serious-faults.ts';

let folder: string;
let server: PreviewServer;
let browser: Browser;
let page: Page;
const errors: string[] = [];

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'tolvanex-kit-'));
  // Keeps Vite from looking for a config file, so the build names its plugins itself.
  const shared = { configFile: false, root: join(import.meta.dirname, 'kit'), logLevel: 'error' } as const;
  // The folder lies outside the root, where Vite empties it only when told to.
  await build({ ...shared, plugins: [react(), tailwindcss()], build: { outDir: folder, emptyOutDir: true } });
  // Port 0 takes any free port; the address is read from the server afterwards.
  server = await preview({ ...shared, build: { outDir: folder }, preview: { host: '127.0.0.1', port: 0 } });
  browser = await chromium.launch({
    executablePath: findBrowser(),
    chromiumSandbox: process.getuid?.() !== 0,
  });
  page = await browser.newPage({ viewport: { width: 1280, height: 800 } });
  // Both listeners stand before the page is opened, so errors while it loads count too.
  page.on('pageerror', (error) => errors.push(error.stack ?? error.message));
  page.on('console', (message) => message.type() === 'error' && errors.push(message.text()));
  await page.goto(server.resolvedUrls?.local[0] ?? '');
  // Being in the document is enough; the heading needn't be visible.
  await page.getByRole('heading', { name: 'Control kit' }).waitFor({ state: 'attached' });
});

afterAll(async () => {
  // If the setup failed halfway, there may be no browser or server to close.
  await browser?.close();
  await server?.close();
  await rm(folder, { recursive: true, force: true });
  // Comes last, so that a failure here leaves nothing running and no folder behind.
  expect(errors).toEqual([]);
});

const reported = () => page.getByRole('list', { name: 'Reported' }).getByRole('listitem').allTextContents();
const focused = () => page.evaluate(() => document.activeElement?.textContent);

test('a control that is off keeps the focus, says why and does nothing', async () => {
  const button = page.getByRole('button', { name: 'Send to coach' });
  await button.focus();
  // Leaving and coming back by Tab makes this a focus from the keyboard, unlike the one set by
  // script.
  await page.keyboard.press('Shift+Tab');
  await page.keyboard.press('Tab');
  expect(await focused()).toBe('Send to coach');
  await page.getByRole('tooltip').filter({ hasText: 'Play a match' }).waitFor();
  await page.keyboard.press('Enter');
  // Playwright would otherwise wait for the button to be enabled.
  await button.click({ force: true });
  expect(await reported()).not.toContain('Sent');
});

test('a slider saves once, on release, and only a new value', async () => {
  const slider = page.getByRole('slider', { name: 'Library size limit' }).first();
  // The middle of the thumb travels from 6 px to 6 px before the end. On a slider 552 px wide, 250
  // GB lies at 6 + 230 = 236 px.
  const box = (await slider.boundingBox())!;
  // From 20 to 560 GB, along the way of a 12 px thumb.
  const to = (gb: number) =>
    page.mouse.move(box.x + 6 + ((gb - 20) / 540) * (box.width - 12), box.y + box.height / 2, { steps: 4 });
  const before = await reported();
  await to(250);
  await page.mouse.down();
  await to(400);
  // Shows that the drag did move the slider, or the unchanged list below would prove nothing.
  expect(await slider.inputValue()).not.toBe('250');
  // Back at the value it started from, so the release has nothing to save.
  await to(250);
  await page.mouse.up();
  expect(await reported()).toEqual(before);
  await page.mouse.down();
  await to(560);
  // The new value is reached but the button is still down, so nothing may be saved yet.
  expect(await reported()).toEqual(before);
  await page.mouse.up();
  expect(await reported()).toEqual([...before, 'Saved 560 GB']);
});

test('a destructive button takes two presses that are no double click', async () => {
  // The double click arms the button, which then carries the name looked for below, but must not
  // confirm it.
  await page.getByRole('button', { name: 'Remove all' }).first().dblclick();
  expect(await reported()).not.toContain('Removed all');
  const armed = page.getByRole('button', { name: 'Remove 12 matches' }).first();
  // Lets enough time pass for the next press to count as a second decision.
  await page.waitForTimeout(450);
  await armed.click();
  expect(await reported()).toContain('Removed all');
});

test('a held Enter asks, and never answers', async () => {
  await page.getByRole('button', { name: 'Delete a match…' }).focus();
  await page.keyboard.down('Enter');
  const dialog = page.getByRole('alertdialog');
  // The held key can only be tested once the focus is on the button that it would press.
  await expect.poll(focused).toBe('Delete');
  // A second `down` without an `up` is sent as a repeat, as from a key that is held.
  await page.keyboard.down('Enter');
  await page.keyboard.up('Enter');
  expect(await reported()).not.toContain('Deleted');
  // A fresh press after the release is what answers.
  await page.keyboard.press('Enter');
  await dialog.waitFor({ state: 'hidden' });
  expect(await reported()).toContain('Deleted');
});

test('menus work by keyboard and give the focus back', async () => {
  await page.getByRole('button', { name: 'Match menu' }).focus();
  await page.keyboard.press('Enter');
  await page.getByRole('menuitem', { name: 'Open' }).waitFor();
  for (const key of ['ArrowDown', 'ArrowDown', 'ArrowDown', 'ArrowRight']) await page.keyboard.press(key);
  await page.getByRole('menuitem', { name: 'Notes only' }).waitFor();
  for (const key of ['ArrowDown', 'Enter']) await page.keyboard.press(key);
  await expect.poll(reported).toContain('Shared the notes');
  // The choice was made in a submenu, yet the focus returns to the button that opened the whole
  // menu.
  await expect.poll(focused).toBe('Match menu');
});

test('several dragged rows move together, and the keyboard walks the tree', async () => {
  const tree = page.getByRole('tree', { name: 'Matches' });
  const row = (name: string) => tree.getByRole('treeitem', { name, exact: true });
  await row('Mirage 1').click({ modifiers: ['Control'] });
  await row('Dust 2 11').click({ modifiers: ['Control'] });
  // Only one of the two selected rows is dragged; the report has to count both.
  await row('Dust 2 11').dragTo(row('Season 3'));
  await expect.poll(reported).toContain('Moved 2 to season');
  await tree.focus();
  for (const key of ['Home', 'ArrowRight', 'ArrowLeft', 'ArrowLeft']) await tree.press(key);
  expect(await row('Premier').getAttribute('aria-expanded')).toBe('false');
  // The focus stays on the tree itself, which names its current row by id.
  expect(await tree.getAttribute('aria-activedescendant')).toBe(await row('Season 3').getAttribute('id'));
});

test('a new chord is recorded, and a taken one asks first', async () => {
  // A row's name ends in its present key, so finding the row also checks the chord.
  const row = (name: string) => page.getByRole('button', { name, exact: true });
  await row('Hold line H').click();
  // A modifier alone doesn't end the recording; the next press still sets the chord.
  await page.keyboard.press('Shift');
  await page.keyboard.press('Control+Shift+KeyL');
  await row('Hold line Ctrl Shift L').click();
  // Escape ends the recording and isn't taken as a key: the row keeps its chord.
  await page.keyboard.press('Escape');
  await row('Hold line Ctrl Shift L').click();
  await page.keyboard.press('Space');
  await page.getByText('is already “Play or pause”').waitFor();
  // Taking the key leaves its former owner with none, until the reset gives it back.
  await page.getByRole('button', { name: 'Use it here' }).click();
  await row('Hold line Space').waitFor();
  await row('Play or pause No key').waitFor();
  await page.getByRole('button', { name: 'Reset all' }).click();
  await row('Play or pause Space').waitFor();
});

test('Space presses a control reached by keyboard, and belongs to the page after a click', async () => {
  const plays = page.getByRole('status', { name: 'Plays' });
  const toggle = page.getByRole('button', { name: 'What went wrong' });
  await toggle.click();
  // The click closed what was open. The Space after it must play and leave this closed.
  expect(await toggle.getAttribute('aria-expanded')).toBe('false');
  await page.keyboard.press('Space');
  expect([await plays.textContent(), await toggle.getAttribute('aria-expanded')]).toEqual(['1', 'false']);
  // The same button, now reached by Tab, takes the Space for itself, and the count of plays stands
  // still.
  await page.keyboard.press('Shift+Tab');
  await page.keyboard.press('Tab');
  await page.keyboard.press('Space');
  expect([await plays.textContent(), await toggle.getAttribute('aria-expanded')]).toEqual(['1', 'true']);
  // In a text box, Space is typing and plays nothing.
  await page.getByRole('textbox', { name: 'Folder', exact: true }).press('Space');
  expect(await plays.textContent()).toBe('1');
});

test('presets colour the page, and what opens over a recording stays dark in light mode', async () => {
  const background = () => page.evaluate(() => getComputedStyle(document.body).backgroundColor);
  const root = page.locator('html');
  const tokens = page.locator('#tolvanex-brand-tokens');
  await page.getByRole('radio', { name: 'Admiralty' }).click();
  // The style element with the tokens is there for this preset and gone again with the default
  // one.
  expect([await root.getAttribute('data-brand-preset'), await tokens.count()]).toEqual(['admiralty', 1]);
  const dark = await background();
  await page.getByRole('radio', { name: 'Default' }).click();
  expect([await root.getAttribute('data-brand-preset'), await tokens.count()]).toEqual(['default', 0]);
  expect(await background()).not.toBe(dark);

  await page.getByRole('radio', { name: 'Light' }).last().click();
  await page.getByRole('button', { name: 'Over a recording' }).click();
  const menu = page.getByRole('menu');
  // The page is light by now, so a menu that followed it would have another colour.
  expect(await menu.evaluate((element) => getComputedStyle(element).backgroundColor)).toBe('rgb(35, 35, 38)');
  // Closes the menu, which would otherwise still be open for the next test.
  await page.keyboard.press('Escape');
});

test.each(['Dark', 'Light'])('has no serious fault for assistive tools, %s', async (mode) => {
  // The test before leaves the page in light mode, so each run sets its own.
  await page.getByRole('radio', { name: mode }).last().click();
  expect(await seriousFaults(page)).toEqual([]);
});
