// From a click on the bar to the first picture of another round on the 2D board, in the whole app.
import { join } from 'node:path';
import { BrowserApp } from '../journeys/browser-app.ts';
import { writeMapFiles } from '../pretend/maps/map-maker.ts';
import { writeMatch } from '../pretend/match-maker/write-match.ts';
import { createPretendPc } from '../pretend/pretend-pc.ts';
import { figure, median } from './figure.ts';

/**
 * jumpTo leaves its promise here between two `evaluate` calls: one sets up the watch before the
 * click, the other collects the answer after it.
 */
declare global {
  interface Window {
    roundShown: Promise<number>;
  }
}

const pc = await createPretendPc();
const library = join(pc.folder, 'Matches');
pc.writeSettings({ onboardingComplete: true, outputPath: library });
const { played, videoPath } = await writeMatch(library, { rounds: 6 });
writeMapFiles(join(pc.profile, 'maps'), played.map);

const app = new BrowserApp(pc);
await app.open();
const { page } = app;
await page.locator('nav [aria-current=page]').waitFor();

async function openBoard() {
  await page.evaluate((path) => (location.hash = `#/review/${encodeURIComponent(path)}?time=40`), videoPath);
  await page.getByRole('radio', { name: '2D' }).click();
  await page.getByRole('img', { name: /2D replay, / }).waitFor();
  // Without this, the first jump would also measure how long the video takes to load its first
  // picture.
  await page.waitForFunction(() => document.querySelector('video')!.readyState >= HTMLMediaElement.HAVE_CURRENT_DATA);
}

/** Clicks into a round. Answers the ms until the board shows it. */
async function jumpTo(round: number) {
  // The round has to be one of the six played.
  const { freezeEndTick } = played.rounds.find((each) => each.round === round)!;
  const box = (await page.getByRole('slider', { name: 'Place in the video' }).boundingBox())!;
  await page.getByRole('img', { name: /2D replay, / }).evaluate((board, label) => {
    let startMs = 0;
    // Runs in the capture phase, so the clock starts before handlers further down the page see the
    // press.
    window.addEventListener('pointerdown', () => (startMs = performance.now()), { capture: true, once: true });
    window.roundShown = new Promise((resolve) => {
      // The observer hears only of changes. A jump to the round already shown might never settle,
      // so callers must always ask for another one.
      new MutationObserver((_, observer) => {
        if (!board.ariaLabel?.endsWith(label)) return;
        observer.disconnect();
        resolve(performance.now() - startMs);
      }).observe(board, { attributes: true });
    });
  }, `Round ${round}`);
  // 640 ticks are 10 s at 64 ticks a second, so the click lands after the freeze time and not on
  // its edge. The share of all ticks equals the share of the bar's scale, which leaves 12 px at
  // either end.
  const share = (freezeEndTick + 640) / played.ticks;
  await page.mouse.click(box.x + 12 + share * (box.width - 24), box.y + 70);
  return page.evaluate(() => window.roundShown);
}

await openBoard();
const first = await jumpTo(5);
// Time to look at it, in which the others arrive.
await page.waitForTimeout(5000);
const far: number[] = [];
const near: number[] = [];
// No two jumps in a row go to the same round: 5, then 2, 3, 5, 6, 1, 2, 4, 5, 6, 5, 3, 4. Round 6
// has none after it, so its near jump goes back to 5.
for (const round of [2, 5, 1, 4, 6, 3]) {
  far.push(await jumpTo(round));
  await page.waitForTimeout(700);
  near.push(await jumpTo(round === 6 ? 5 : round + 1));
  await page.waitForTimeout(700);
}
// Stands without a comparison, as there is just one such jump in a run: only the first finds the
// match freshly opened.
figure({ name: 'far round, right after opening the match', value: first, unit: 'ms' });
figure({ name: 'far round', value: median(far), unit: 'ms', against: median(near) });
figure({ name: 'far round, longest', value: Math.max(...far), unit: 'ms', against: Math.max(...near) });

await app.close();
await pc.remove();
