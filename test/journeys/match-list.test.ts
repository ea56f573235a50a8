import { existsSync, mkdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import type { VideoTreeNode } from '../../src/shared/records/library.ts';
import type { Settings } from '../../src/shared/records/settings.ts';
import type { Sidecar } from '../../src/shared/records/sidecar.ts';
import type { PretendPc } from '../pretend/pretend-pc.ts';
import { type SmallMatch, writeSmallMatch } from '../pretend/small-match.ts';
import { journey } from './journey.ts';

const hourMs = 3_600_000;
const now = Date.now();

/** Three new matches, the newest first: Mirage, Nuke, Ancient. The file of Nuke is hard to name, and it has no id. */
const newMatches: SmallMatch[] = [
  { name: 'mirage', id: 'mirage', endedMs: now - hourMs },
  { name: 'Nuke #2 100%', mapName: 'de_nuke', endedMs: now - 2 * hourMs },
  { name: 'ancient', id: 'ancient', mapName: 'de_ancient', endedMs: now - 3 * hourMs },
];

function writeLibrary(pc: PretendPc, matches: SmallMatch[], videoTree: VideoTreeNode[] = []) {
  const library = join(pc.folder, 'My matches');
  mkdirSync(library);
  for (const match of matches) writeSmallMatch(library, match);
  pc.writeSettings({ onboardingComplete: true, outputPath: library, videoTree });
  return {
    has: (file: string) => existsSync(join(library, file)),
    bucketOf: (name: string) =>
      (JSON.parse(readFileSync(join(library, `${name}.json`), 'utf8')) as Sidecar).reviewProgress?.bucket,
    /** The stored tree as names: `a / b / Mirage`. */
    tree() {
      const { videoTree: tree = [] } = JSON.parse(readFileSync(join(pc.profile, 'settings.json'), 'utf8')) as Settings;
      const pathOf = ({ text, parent }: VideoTreeNode): string => {
        const folder = tree.find(({ id }) => id === parent);
        return folder ? `${pathOf(folder)} / ${text}` : text;
      };
      return tree.map(pathOf);
    },
  };
}

const row = (page: Page, name: string | RegExp) => page.getByRole('treeitem', { name }).first();
const rows = (page: Page) =>
  page.getByRole('treeitem').evaluateAll((items) => items.map((item) => item.dataset.rowId?.replace(/^.*\//, '')));
const says = (page: Page, text: string) => page.getByRole('status').filter({ hasText: text }).waitFor();

journey('a key keeps a new match, and Undo brings it back', async ({ pc, app }) => {
  const library = writeLibrary(pc, newMatches);
  await app.open();
  const { page } = app;
  await row(page, 'Mirage').waitFor();
  await page.keyboard.press('/');
  await page.keyboard.press('ArrowDown');
  await page.keyboard.press('1');
  await says(page, 'Kept Mirage');
  await expect.poll(() => library.bucketOf('mirage')).toBe('keep');
  // The next one has taken its place under the cursor.
  await page.keyboard.press('1');
  await says(page, 'Kept Nuke');
  await expect.poll(() => library.bucketOf('Nuke #2 100%')).toBe('keep');
  await page.getByText('2 kept').waitFor();

  await page.getByRole('button', { name: 'Undo' }).click();
  await expect.poll(() => library.bucketOf('Nuke #2 100%')).toBe('unreviewed');
  await expect.poll(() => rows(page)).toEqual(['__new__', 'Nuke #2 100%.mkv', 'ancient', 'mirage']);
  expect(library.bucketOf('mirage')).toBe('keep');
});

journey('a typed path files a match into new folders, which are there at the next start', async ({ pc, app }) => {
  const library = writeLibrary(pc, newMatches);
  await app.open();
  const { page } = app;
  await row(page, 'Nuke').click();
  await expect.poll(() => page.url()).toMatch(/Nuke%20%232%20100%25\.mkv$/);
  await page.keyboard.press('f');
  await page.getByRole('combobox', { name: 'Folder' }).fill('a / b');
  await app.screenshot('filing-picker');
  await page.keyboard.press('Enter');
  await says(page, 'Kept Nuke → b');
  await expect.poll(library.tree).toEqual(['a', 'a / b', 'a / b / Nuke']);
  expect(library.bucketOf('Nuke #2 100%')).toBe('keep');

  await app.restart();
  await row(page, /^a/).click();
  await row(page, /^b/).click();
  await row(page, 'Nuke').waitFor();
});

journey('a deleted match leaves nothing behind, and the next new one opens', async ({ pc, app }) => {
  const library = writeLibrary(pc, newMatches);
  await app.open();
  const { page } = app;
  await row(page, 'Nuke').click();
  await page.keyboard.press('Delete');
  await page.getByRole('alertdialog', { name: 'Delete this match?' }).getByText('Nuke #2 100% will be').waitFor();
  await app.screenshot('delete-match');
  await page.keyboard.press('Enter');
  await says(page, 'Deleted Nuke');
  expect(library.has('Nuke #2 100%.mkv')).toBe(false);
  await expect.poll(() => library.has('Nuke #2 100%.json')).toBe(false);
  await expect.poll(() => page.url()).toMatch(/review\/ancient$/);
  await expect.poll(() => rows(page)).toEqual(['__new__', 'mirage', 'ancient']);
});
