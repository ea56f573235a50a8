/*
 * Drives the real window with keys, mouse and drops, and compares the match list with what the app
 * has stored. A journey first writes a library and settings, then opens the app. After that,
 * `row`, `rows` and `says` read the page, while the object from writeLibrary reads sidecars and
 * the stored tree from the disk. The disk may lag behind the screen, so most stored values are
 * polled. Row ids tell matches and folders apart here, not the names on show.
 */
import { existsSync, mkdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { expect, vi } from 'vitest';
import { folderNode, matchNode } from '../../src/shared/library/tree-edits.ts';
import type { VideoTreeNode } from '../../src/shared/records/library.ts';
import type { Settings } from '../../src/shared/records/settings.ts';
import type { Sidecar } from '../../src/shared/records/sidecar.ts';
import { playMatch } from '../pretend/match-maker/play-match.ts';
import { writeRecordingOf } from '../pretend/match-maker/to-recording.ts';
import type { PretendPc } from '../pretend/pretend-pc.ts';
import { type SmallMatch, writeSmallMatch } from '../pretend/small-match.ts';
import { journey } from './journey.ts';
import { seriousFaults } from './serious-faults.ts';

const hourMs = 3_600_000;
const now = Date.now();

/** Three new matches, the newest first: Mirage, Nuke, Ancient. The file of Nuke is hard to name, and it has no id. */
const newMatches: SmallMatch[] = [
  { name: 'mirage', id: 'mirage', endedMs: now - hourMs },
  { name: 'Nuke #2 100%', mapName: 'de_nuke', endedMs: now - 2 * hourMs },
  { name: 'ancient', id: 'ancient', mapName: 'de_ancient', endedMs: now - 3 * hourMs },
];

/**
 * Call it before app.open, so that the app starts with this library and tree. The functions it
 * returns read the disk on each call, which makes them fit for polling.
 */
function writeLibrary(pc: PretendPc, matches: SmallMatch[], videoTree: VideoTreeNode[] = []) {
  const library = join(pc.folder, 'My matches');
  mkdirSync(library);
  for (const match of matches) writeSmallMatch(library, match);
  pc.writeSettings({ onboardingComplete: true, outputPath: library, videoTree });
  return {
    has: (file: string) => existsSync(join(library, file)),
    // Undefined as long as the sidecar holds no review progress. A missing sidecar throws instead.
    bucketOf: (name: string) =>
      (JSON.parse(readFileSync(join(library, `${name}.json`), 'utf8')) as Sidecar).reviewProgress?.bucket,
    /** The stored tree as names: `a / b / Mirage`. */
    tree() {
      const { videoTree: tree = [] } = JSON.parse(readFileSync(join(pc.profile, 'settings.json'), 'utf8')) as Settings;
      // Climbs from a node to the top by its parent ids: Nuke in b in a gives `a / b / Nuke`. An
      // id that no node has, such as the empty one, ends the climb.
      const pathOf = ({ text, parent }: VideoTreeNode): string => {
        const folder = tree.find(({ id }) => id === parent);
        return folder ? `${pathOf(folder)} / ${text}` : text;
      };
      return tree.map(pathOf);
    },
  };
}

/**
 * A string matches any part of the name, in upper or lower case, and the first hit in the list
 * wins. Give a pattern where that is too loose.
 */
const row = (page: Page, name: string | RegExp) => page.getByRole('treeitem', { name }).first();
/**
 * Cuts the row id down to what follows its last slash. A match without an id, like Nuke here,
 * therefore shows up under its file name with `.mkv`.
 */
const rows = (page: Page) =>
  page.getByRole('treeitem').evaluateAll((items) => items.map((item) => item.dataset.rowId?.replace(/^.*\//, '')));
const says = (page: Page, text: string) => page.getByRole('status').filter({ hasText: text }).waitFor();

journey('a window that stays open tells the right day', async ({ pc, app }) => {
  writeLibrary(pc, newMatches);
  await app.open();
  const { page } = app;
  await page.clock.install();
  // The page has to load again so that the app's own code starts on the installed clock. Timers it
  // had set before would not follow the jump below.
  await page.reload();
  await row(page, 'Mirage').waitFor();
  const today = await row(page, 'Mirage').innerText();
  await page.clock.fastForward('24:00:00');
  await expect.poll(() => row(page, 'Mirage').innerText()).not.toBe(today);
});

journey('a key keeps a new match, and Undo brings it back', async ({ pc, app }) => {
  const library = writeLibrary(pc, newMatches);
  await app.open();
  const { page } = app;
  await row(page, 'Mirage').waitFor();
  // The slash puts the keyboard into the list's search field, and the arrow moves from there to
  // the first match.
  await page.keyboard.press('/');
  await page.keyboard.press('ArrowDown');
  await page.keyboard.press('1');
  await says(page, 'Kept Mirage');
  await expect.poll(() => library.bucketOf('mirage')).toBe('keep');
  // The next one has taken its place under the cursor. A held key leaves the one after it alone.
  for (let i = 0; i < 3; i++) await page.keyboard.down('1');
  // Playwright marks a second `down` without an `up` as a repeat, so the loop is one press and two
  // repeats. Had the repeats counted, Ancient would have been kept as well and the count below
  // would be 3.
  await page.keyboard.up('1');
  await says(page, 'Kept Nuke');
  await expect.poll(() => library.bucketOf('Nuke #2 100%')).toBe('keep');
  await page.getByText('2 kept').waitFor();

  await page.getByRole('button', { name: 'Undo' }).click();
  await expect.poll(() => library.bucketOf('Nuke #2 100%')).toBe('unreviewed');
  // Nuke is back in its place by age, ahead of Ancient. Mirage was kept before it, stays kept, and
  // stands after the new ones.
  await expect.poll(() => rows(page)).toEqual(['__new__', 'Nuke #2 100%.mkv', 'ancient', 'mirage']);
  expect(library.bucketOf('mirage')).toBe('keep');
});

journey('a typed path files a match into new folders, which are there at the next start', async ({ pc, app }) => {
  const library = writeLibrary(pc, newMatches);
  await app.open();
  const { page } = app;
  await row(page, 'Nuke').click();
  // Space, `#` and `%` of the file name must be encoded in the address. A bare `#` would cut the
  // rest off as a fragment.
  await expect.poll(() => page.url()).toMatch(/Nuke%20%232%20100%25\.mkv$/);
  await page.keyboard.press('f');
  await page.getByRole('combobox', { name: 'Folder' }).waitFor();
  await page.keyboard.type('a / b');
  await app.screenshot('filing-picker');
  await page.keyboard.press('Enter');
  // The notice names just the last folder of the path.
  await says(page, 'Kept Nuke → b');
  await expect.poll(library.tree).toEqual(['a', 'a / b', 'a / b / Nuke']);
  expect(library.bucketOf('Nuke #2 100%')).toBe('keep');

  await app.restart();
  // Anchored patterns, because the plain string 'a' would also fit Ancient or Mirage.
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
  // The video must be gone by the time the notice shows. The sidecar may follow a little later, so
  // it is polled.
  expect(library.has('Nuke #2 100%.mkv')).toBe(false);
  await expect.poll(() => library.has('Nuke #2 100%.json')).toBe(false);
  // The next match down the list opens, not the first one.
  await expect.poll(() => page.url()).toMatch(/review\/ancient$/);
  await expect.poll(() => rows(page)).toEqual(['__new__', 'mirage', 'ancient']);
});

const folder = (id: string, parent = '') => folderNode(id, parent, `Folder ${id}`);
/**
 * B lies inside A, so it has no row of its own until A is opened.
 */
const sortedTree = [folder('A'), folder('B', 'A'), folder('C')];

journey('a search opens every folder, and its end closes them again', async ({ pc, app }) => {
  const filed = { name: 'inferno', id: 'inferno', mapName: 'de_inferno', kept: true };
  const path = join(pc.folder, 'My matches', 'inferno.mkv');
  writeLibrary(pc, [...newMatches, filed], [...sortedTree, matchNode(path, 'inferno', 'B', 'Inferno')]);
  await app.open();
  const { page } = app;
  // Opens C by hand. This is the state that the search must not lose, and it is checked again
  // after Escape.
  await row(page, 'Folder C').click();
  expect(await seriousFaults(page)).toEqual([]);
  // Inferno is filed in B inside the closed A, so neither of them is in the list yet.
  const before = ['__new__', 'mirage', 'Nuke #2 100%.mkv', 'ancient', 'A', 'C'];
  await expect.poll(() => rows(page)).toEqual(before);
  await page.keyboard.press('/');
  await page.keyboard.type('inferno');
  // The search opens A and B down to the hit. C and the New pile hold none and drop out.
  await expect.poll(() => rows(page)).toEqual(['A', 'B', 'inferno']);
  await page.keyboard.press('Escape');
  await expect.poll(() => rows(page)).toEqual(before);
  expect(await row(page, 'Folder C').getAttribute('aria-expanded')).toBe('true');

  // No slash this time: the search field still has the keyboard after Escape.
  await page.keyboard.type('inf');
  await page.keyboard.press('Enter');
  await expect.poll(() => page.url()).toMatch(/review\/inferno$/);
});

journey(
  'a dragged selection is kept into a folder, and a folder gives its matches up when it is deleted',
  async ({ pc, app }) => {
    const library = writeLibrary(pc, newMatches, sortedTree);
    await app.open();
    const { page } = app;
    // Control adds a row to the selection. Dragging one of the two then takes both along, and Nuke
    // stays in the New pile.
    await row(page, 'Mirage').click({ modifiers: ['Control'] });
    await row(page, 'Ancient').click({ modifiers: ['Control'] });
    await row(page, 'Ancient').dragTo(row(page, 'Folder C'));
    await says(page, 'Kept 2 matches → Folder C');
    // C is open with its two matches, and now stands ahead of A.
    await expect.poll(() => rows(page)).toEqual(['__new__', 'Nuke #2 100%.mkv', 'C', 'mirage', 'ancient', 'A']);
    expect([library.bucketOf('mirage'), library.bucketOf('ancient')]).toEqual(['keep', 'keep']);
    // Dropping a match on the New pile takes back the decision as well as the folder.
    await row(page, 'Ancient').dragTo(row(page, 'New'));
    await expect.poll(() => library.bucketOf('ancient')).toBe('unreviewed');

    // The field that was pressed is gone while its row's menu is open.
    await row(page, 'Folder C').click({ button: 'right' });
    await page.getByRole('menuitem', { name: 'Rename' }).click();
    await page.getByRole('textbox', { name: 'Name' }).click({ button: 'right' });
    await page.getByRole('menuitemcheckbox', { name: 'New Faceit matches go here' }).click();
    await page.getByRole('menuitem', { name: 'Delete folder' }).click();
    await page.getByRole('alertdialog').getByRole('button', { name: 'Delete folder' }).click();
    await says(page, 'Deleted the folder Folder C');
    await expect.poll(library.tree).not.toContain('Folder C');
    // toContain compares whole paths, so a bare 'Mirage' proves that the match moved to the top
    // level. 'Folder C / Mirage' would not pass.
    expect(library.tree()).toContain('Mirage');
    expect(library.has('mirage.mkv')).toBe(true);
  },
);

journey(
  'the list slides away from an open match, comes from the edge, and stays when it is pinned',
  async ({ pc, app }) => {
    writeLibrary(pc, newMatches);
    await app.open();
    const { page } = app;
    await row(page, 'Mirage').waitFor();
    const list = page.getByRole('complementary', { name: 'Matches' });
    await page.keyboard.press('/');
    await page.keyboard.press('ArrowDown');
    await page.keyboard.press('Enter');
    await expect.poll(() => page.url()).toMatch(/review\/mirage$/);
    // The keyboard is still at work in it.
    await page.keyboard.press('ArrowDown');
    await page.keyboard.press('Enter');
    await expect.poll(() => page.url()).toMatch(/Nuke/);
    await page.keyboard.press('Escape');
    await list.waitFor({ state: 'hidden' });

    // A pointer near the left edge calls the list, and one far out in the window sends it away.
    await page.mouse.move(58, 300);
    await list.waitFor();
    await page.mouse.move(900, 300);
    await list.waitFor({ state: 'hidden' });
    // The pointer is still at 900, so it is the shortcut that brings the list back.
    await page.keyboard.press('Control+b');
    await list.waitFor();
    await page.getByRole('button', { name: 'Hide the match list' }).click();
    await list.waitFor({ state: 'hidden' });
  },
);

/** Drops files on the window, as from the desktop. */
const dropFile = (page: Page, name: string) =>
  page.evaluate((fileName) => {
    // Built inside the page, since a DataTransfer cannot be handed over from the test. Just the
    // file name crosses over.
    const dataTransfer = new DataTransfer();
    dataTransfer.items.add(new File(['text'], fileName));
    // A real drag sends these three in this order. They bubble, so listeners further up hear them,
    // and they can be cancelled, which is how a page accepts a drop.
    for (const type of ['dragenter', 'dragover', 'drop']) {
      document.body.dispatchEvent(new DragEvent(type, { dataTransfer, bubbles: true, cancelable: true }));
    }
  }, name);

journey('dropped files without a demo change nothing', async ({ pc, app }) => {
  writeLibrary(pc, newMatches);
  await app.open();
  const { page } = app;
  await row(page, 'Mirage').waitFor();
  // The window listens a moment after its first picture.
  await vi.waitFor(async () => {
    // A drop that comes before the window listens is lost, so each try drops the file again
    // instead of just looking once more.
    await dropFile(page, 'notes.txt');
    await page.getByRole('button', { name: 'Nothing to import' }).waitFor({ timeout: 1000 });
  });
});

journey('an added demo waits in the New pile, and its match takes the place', async ({ pc, app }) => {
  writeLibrary(pc, newMatches);
  const demo = join(pc.folder, 'league final.dem');
  writeRecordingOf(playMatch({ rounds: 2 }), demo);
  await app.open();
  const { page } = app;
  await row(page, 'Mirage').waitFor();
  await page.getByRole('button', { name: 'Add' }).click();
  // The wait starts before the click that opens the chooser and is awaited after it. The other way
  // round, the event could pass unheard.
  const chooser = page.waitForEvent('filechooser');
  await page.getByRole('menuitem', { name: 'Add demo…' }).click();
  await (await chooser).setFiles(demo);
  // The space in the file name has become an underscore in the name of the import.
  await page.getByRole('group', { name: /^Importing league_final, / }).waitFor();
  await app.screenshot('pending-import');
  // Three matches and the import make four. The five rows below are these and the row of the pile
  // itself.
  const landed = page.locator('[data-row-id="__new__"]').getByText('New 4');
  await landed.waitFor();
  await expect.poll(() => rows(page)).toHaveLength(5);
  await row(page, 'Mirage').waitFor();
  await page.getByRole('group', { name: /^Importing/ }).waitFor({ state: 'detached' });
  const [, first] = await rows(page);
  expect(['mirage', 'ancient']).not.toContain(first);
});
