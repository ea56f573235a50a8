// Opens a match with 500 notes and filters them; then saves a note with a 1080p picture, and looks at how long the page stands still.
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Note } from '../../src/shared/records/note.ts';
import { BrowserApp } from '../journeys/browser-app.ts';
import { createPretendPc } from '../pretend/pretend-pc.ts';
import { runFfmpeg } from '../pretend/recording.ts';
import { figure, median } from './figure.ts';

const seconds = 20;
const runs = 5;
/** Long enough for whatever follows a click. */
const settleMs = 400;

const pc = await createPretendPc();
const library = join(pc.folder, 'Matches');
mkdirSync(library);
pc.writeSettings({ onboardingComplete: true, outputPath: library });

async function addMatch(id: string, noteCount: number) {
  const videoPath = join(library, `${id}.mkv`);
  await runFfmpeg(['-f', 'lavfi', '-i', `testsrc2=s=1920x1080:r=30:d=${seconds}`, '-preset', 'ultrafast', videoPath]);
  // The notes are spread evenly over the video: number 250 of 500 stands at 10 seconds. Every
  // fifth one has the tag #reload, which makes 100 for the filter to find, and every seventh has a
  // reply.
  const notes = Array.from({ length: noteCount }, (_, i): Note => ({
    v: 2,
    id: `note-${i}`,
    videoSrc: `file://${videoPath}`,
    timestamp: (i / noteCount) * seconds,
    content: `Look at the corner before you swing, the other one waits there. #${i % 5 ? 'peek' : 'reload'} ${i}`,
    createdAt: 1_760_000_000_000 + i,
    ...(i % 7 === 0 && { replies: [{ id: `reply-${i}`, content: 'I thought it was clear.', createdAt: 1 }] }),
  }));
  const metadata = { id, mapName: 'de_nuke', ctScore: 13, tScore: 4, timestamp: Date.UTC(2026, 0, 31) };
  // The sidecar lies beside the video and shares its name.
  writeFileSync(join(library, `${id}.json`), JSON.stringify({ schemaVersion: 2, metadata, events: [], notes }));
}
// The two matches differ only in their id and their notes, so the gap between their times is the
// cost of the notes.
await addMatch('many', 500);
await addMatch('none', 0);

const app = new BrowserApp(pc);
await app.open();
const { page } = app;
await page.setViewportSize({ width: 1920, height: 1080 });
await page.locator('nav [aria-current=page]').waitFor();

type TraceEvent = { name: string; pid: number; tid: number; tdur?: number; args: { name?: string } };

/**
 * What the page's main thread did meanwhile: the processor time of all its tasks and of the longest one, in ms. While a
 * task runs, no frame is shown. Processor time, since other work on the machine would count in any other.
 */
async function mainThread(work: () => Promise<unknown>) {
  const browser = page.context().browser()!;
  await browser.startTracing(page, { categories: ['toplevel'] });
  await work();
  const { traceEvents } = JSON.parse((await browser.stopTracing()).toString()) as { traceEvents: TraceEvent[] };
  // Threads are found by the name the browser gives the main thread of a page. Process and thread
  // number are needed together, as more than one process is in the trace.
  const threads = new Set(
    traceEvents
      .filter(({ name, args }) => name === 'thread_name' && args.name === 'CrRendererMain')
      .map(({ pid, tid }) => `${pid}:${tid}`),
  );
  const tasks = traceEvents
    .filter(({ name, pid, tid }) => name === 'ThreadControllerImpl::RunTask' && threads.has(`${pid}:${tid}`))
    .map(({ tdur = 0 }) => tdur / 1000);
  // Without any task the sum is 0, but the longest is -Infinity.
  return { all: tasks.reduce((sum, task) => sum + task, 0), longest: Math.max(...tasks) };
}

const panel = page.getByRole('complementary', { name: 'Notes' });
const open = (id: string, words: string) =>
  mainThread(async () => {
    // Changing the hash moves to the other match without loading the page anew, so the time is
    // that of the view and not of the app's start.
    await page.evaluate((hash) => (location.hash = hash), `#/review/${id}`);
    await panel.getByText(words).first().waitFor();
    // Inside the measured work, so that what is still drawn after the words appear counts too. The
    // wait itself takes hardly any processor time.
    await page.waitForTimeout(settleMs);
  });

const many: number[] = [];
const none: number[] = [];
// One pass more than is counted. The matches take turns, so each opening really replaces the other
// match.
for (let run = 0; run <= runs; run++) {
  const withNotes = await open('many', 'Look at the corner');
  const without = await open('none', 'No notes yet');
  // The first time the code is still on its way.
  if (run > 0) {
    many.push(withNotes.all);
    none.push(without.all);
  }
}
figure({ name: 'open a match with 500 notes, or with none', value: median(many), unit: 'ms', against: median(none) });

// The loop ended on the match without notes, and the filter needs the one with 500.
await open('many', 'Look at the corner');
// The list follows a match that plays.
await page.evaluate(() => document.querySelector('video')!.pause());
const idle: number[] = [];
const filtered: number[] = [];
for (let run = 0; run < runs; run++) {
  // The same wait without a click: what the page spends anyway, to hold against the filter.
  idle.push((await mainThread(() => page.waitForTimeout(settleMs))).all);
  // Looked up before the measurement starts, so that the search for the button isn't part of it.
  const tag = await panel.getByRole('button', { name: '#reload' }).first().elementHandle();
  const { all } = await mainThread(async () => {
    // Clicks from within the page, which spares the scrolling and mouse movement of a simulated
    // click.
    await tag!.evaluate((button) => (button as HTMLElement).click());
    await page.waitForTimeout(settleMs);
  });
  filtered.push(all);
  // Brings back the full list, or the next run would filter one that is already filtered.
  await panel.getByRole('button', { name: 'Show all notes' }).click();
}
figure({
  name: 'filter 500 notes by a tag, or do nothing',
  value: median(filtered),
  unit: 'ms',
  against: median(idle),
});

/** Takes pictures and saves their notes; answers the longest task of each. */
async function saveNotes() {
  // Works on whichever match is open, and adds a note to it in each pass, the uncounted first one
  // included.
  const taking: number[] = [];
  const saving: number[] = [];
  for (let run = 0; run <= runs; run++) {
    const taken = await mainThread(async () => {
      await page.keyboard.press('Control+n');
      await page.getByRole('img', { name: 'The moment of this note' }).waitFor();
    });
    // Typing happens between the two measurements and belongs to neither.
    await page.getByRole('textbox', { name: 'Note' }).fill(`New ${run}`);
    const saved = await mainThread(async () => {
      await page.keyboard.press('Control+Enter');
      // Twice the usual wait, as the end of the saving isn't watched for.
      await page.waitForTimeout(2 * settleMs);
    });
    // The first pass does its work like the others, but its times are dropped, as they may include
    // code that is loaded on first use.
    if (run === 0) continue;
    taking.push(taken.longest);
    saving.push(saved.longest);
  }
  return { taking: median(taking), saving: median(saving) };
}

const among500 = await saveNotes();
// Has to come before the second saveNotes: the words it waits for stand there only while the match
// has no note.
await open('none', 'No notes yet');
const alone = await saveNotes();
figure({
  name: 'longest task while a 1080p picture is taken, among 500 notes or alone',
  value: among500.taking,
  unit: 'ms',
  against: alone.taking,
});
figure({
  name: 'longest task while its note is saved, among 500 notes or alone',
  value: among500.saving,
  unit: 'ms',
  against: alone.saving,
});

await app.close();
await pc.remove();
