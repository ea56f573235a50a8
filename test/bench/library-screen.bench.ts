// The match list with 2,000 matches in 60 folders: how long the window's thread is busy for each key and each frame.
import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import type { VideoTreeNode } from '../../src/shared/records/library.ts';
import { folderNode, matchNode } from '../../src/shared/library/tree-edits.ts';
import { boardMaps } from '../../src/shared/maps/map-names.ts';
import { BrowserApp } from '../journeys/browser-app.ts';
import { playMatch } from '../pretend/match-maker/play-match.ts';
import { sidecarOf } from '../pretend/match-maker/to-sidecar.ts';
import { createPretendPc } from '../pretend/pretend-pc.ts';
import { writeSmallMatch } from '../pretend/small-match.ts';
import { figure, median } from './figure.ts';

const matchCount = 2000;
/**
 * The newest matches, which stay outside the folders; the page must show this number before
 * anything is measured.
 */
const newCount = 40;
/**
 * About one frame at 60 frames a second, printed beside each figure as the limit to compare with.
 */
const frameMs = 16;
const pc = await createPretendPc();
const library = join(pc.folder, 'My matches');
mkdirSync(library);

const { events } = sidecarOf(playMatch(), { startMs: Date.now() });
/**
 * The first twelve folders get no other folder as their parent, and the other 48 are spread over
 * those twelve: folder 27 goes into folder-3.
 */
const videoTree: VideoTreeNode[] = Array.from({ length: 60 }, (_, i) =>
  folderNode(`folder-${i}`, i < 12 ? '' : `folder-${i % 12}`, `Folder ${i}`),
);
for (let i = 0; i < matchCount; i++) {
  const match = { name: `match_${i}`, id: `match-${i}`, mapName: boardMaps[i % boardMaps.length], kept: i >= newCount };
  // Each match ends 7,000 seconds before the one with the next lower index, so index 0 is the
  // newest and the whole list reaches back about 162 days.
  const path = writeSmallMatch(library, { ...match, endedMs: Date.now() - i * 7_000_000, sidecar: { events } });
  // Matches 40 to 1999 are filed in turn, which puts 32 or 33 into each folder.
  if (match.kept) videoTree.push(matchNode(path, match.id, `folder-${i % 60}`, ''));
}
pc.writeSettings({ onboardingComplete: true, outputPath: library, videoTree });

const app = new BrowserApp(pc);
await app.open();
const { page } = app;
await page.getByRole('treeitem', { name: `New ${newCount}` }).waitFor();
// Lets the work of the start die down, so that it isn't blamed on the first key.
await page.waitForTimeout(2000);

type TraceEvent = { name: string; pid: number; tid: number; ts: number; /** CPU time, in µs. */ tdur?: number };
const browser = page.context().browser()!;

/**
 * The longest piece of work of the window's thread after each act: whatever takes longer than a frame holds one up. CPU
 * time, since others work on the machine too.
 */
async function measure(name: string, acts: readonly (() => Promise<unknown>)[]) {
  // The first category brings the tasks of the threads, the second the marks that separate the
  // acts.
  await browser.startTracing(page, { categories: ['toplevel', 'blink.user_timing'] });
  for (const act of acts) {
    await page.evaluate(() => performance.mark('act'));
    await act();
    // Waits for the next frame and 30 ms more, so that the drawing an act causes still falls
    // before the next mark.
    await page.evaluate(() => new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve, 30))));
  }
  const { traceEvents } = JSON.parse(String(await browser.stopTracing())) as { traceEvents: TraceEvent[] };
  const marks = traceEvents.filter((event) => event.name === 'act').toSorted((x, y) => x.ts - y.ts);
  // The marks are set by the page's own script, so their process and thread identify the window's
  // thread among all those in the trace.
  const tasks = traceEvents.filter(({ pid, tid, tdur }) => tdur && pid === marks[0]?.pid && tid === marks[0].tid);
  const longest = marks.map(({ ts }, i) => {
    // The last act has no mark after it and takes all that remains of the trace.
    const end = marks[i + 1]?.ts ?? Infinity;
    // Durations come in microseconds. The 0 is for an act without any task; without it the maximum
    // of nothing would be -Infinity.
    return Math.max(0, ...tasks.filter((task) => task.ts > ts && task.ts < end).map(({ tdur = 0 }) => tdur / 1000));
  });
  const sorted = longest.toSorted((x, y) => x - y);
  // With 80 acts this is index 76, the fourth longest. With 20 acts it is index 19, the longest
  // itself.
  const late = sorted[Math.floor(sorted.length * 0.95)]!;
  figure({ name: `${name}, median`, value: median(longest), unit: 'ms', against: frameMs });
  figure({ name: `${name}, 95th percentile`, value: late, unit: 'ms', against: frameMs });
}

/**
 * Returns a function and presses nothing yet: measure must set its mark before the key goes down,
 * and wait before the next one.
 */
const press = (key: string) => () => page.keyboard.press(key);
await page.getByRole('searchbox').focus();
const words = ['nuke', 'mirage', 'de_dust2', 'match_19'];
/**
 * Each word is typed and then deleted letter by letter, so the next one starts with an empty
 * field. "nuke" alone makes eight acts, and the four words make 52.
 */
const letters = words.flatMap((word) => [...word.split(''), ...Array<string>(word.length).fill('Backspace')]);
await measure('a letter in the search field', letters.map(press));

// Every folder open: the longest list there is.
await page.getByRole('searchbox').fill('match');
// This first press, made while the search field has the focus, stays out of the figures.
await page.keyboard.press('ArrowDown');
await measure(
  'a step of the cursor',
  Array.from({ length: 80 }, () => press('ArrowDown')),
);

// One notch for each frame would be 7,200 pixels a second.
await page.getByRole('tree').hover();
await measure(
  'a turn of the wheel',
  Array.from({ length: 80 }, () => () => page.mouse.wheel(0, 120)),
);
// Shows what the waiting and tracing cost by themselves, as a floor for the figures above.
await measure(
  'nothing at all',
  Array.from({ length: 20 }, () => async () => {}),
);
await app.screenshot('library-screen');
await app.close();
await pc.remove();
