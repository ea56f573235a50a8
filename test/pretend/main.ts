// npm run pretend: the app beside a pretend game that plays a short match. Both forget everything at the end.
import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import { openBrowser } from '../../src/node/shell/browser/browser-program.ts';
import { applyUpdate, newestFirst } from '../../src/shared/library/list-updates.ts';
import type { LibraryVideo } from '../../src/shared/records/library.ts';
import { AppProcess } from './app-process.ts';
import { connectPage } from './connect-page.ts';
import { playFilmed, shortMatch } from './filmed-match.ts';
import { writeMapFiles } from './maps/map-maker.ts';
import { tickrate } from './match-maker/played-match.ts';
import { writeRecordingOf } from './match-maker/to-recording.ts';
import { createPretendPc } from './pretend-pc.ts';

const say = (text: string) => console.log(text);

const pc = await createPretendPc();
const app = new AppProcess({ ...pc, shell: 'browser' });
let browser: ReturnType<typeof openBrowser>;
/**
 * Both signals and the browser's exit can call `end`, and its own `kill` makes the browser exit
 * once more. The flag lets the first call do the work and turns later ones away.
 */
let isEnding = false;
async function end() {
  if (isEnding) return;
  isEnding = true;
  browser?.kill();
  // Both calls to the app are awaited before the pretend PC is removed. A single collected error
  // is enough for exit code 1.
  await app.quit();
  await app.end();
  await pc.remove();
  for (const line of app.errors) console.error(line);
  process.exit(app.errors.length > 0 ? 1 : 0);
}
for (const signal of ['SIGINT', 'SIGTERM'] as const) process.once(signal, () => void end());

const played = shortMatch();
// The real ones come from the game, which is not here.
writeMapFiles(join(pc.profile, 'maps'), played.map);
const { client, address } = await connectPage(app);
browser = openBrowser(address, pc.profile);
const openedAt = Date.now();
browser?.once('exit', (code) => {
  // A nonzero code within five seconds counts as a window that could not open: code 1 after 800 ms
  // leaves the app running for another browser, code 1 after 6000 ms ends it. So does a browser
  // killed by a signal, whose code is null.
  if (code && Date.now() - openedAt < 5000) say(`No window can open here. Open ${address} in a browser. Ctrl+C ends.`);
  else void end();
});
if (!browser) say(`Open ${address} in a browser. Ctrl+C ends.`);

/** The first match of the library that is as far as that. */
const matchThat = (isReady: (match: LibraryVideo) => boolean) =>
  new Promise<LibraryVideo>((resolve) => {
    // Updates build on one another, so the list is kept between them and searched after each one.
    let list: readonly LibraryVideo[] = [];
    const following = client.video.list.subscribe(undefined, {
      onData(update) {
        list = applyUpdate(list, update, newestFirst);
        const found = list.find(isReady);
        if (!found) return;
        following.unsubscribe();
        resolve(found);
      },
    });
  });

await setTimeout(2000);
// `exitCode` is null while the browser runs and undefined if there is none, so this is said just
// for a live window.
if (browser?.exitCode === null) say('Tolvanex is open. Close its window to end.');
await pc.game.start();
const seconds = Math.round(played.ticks / tickrate);
say(
  `A pretend game has started. It plays three quick rounds on Mirage, ${seconds} seconds in all, and Steam records them.`,
);
/**
 * Subscribed before the match is played and awaited after it, so the video is noticed whenever it
 * arrives.
 */
const saved = matchThat(() => true);
await playFilmed(pc, played);
say('The match is over and the game closed: Tolvanex cuts the match out of the recording.');
await saved;
say('The video is in the New pile. Now the demo of the match is dropped on the window.');
const downloads = join(pc.env.HOME, 'Downloads');
// Throws if the folder exists already, so nothing may create it earlier.
mkdirSync(downloads);
const demo = join(downloads, 'match.dem');
writeRecordingOf(played, demo);
await client.demo.importDemoFiles.mutate({ paths: [demo] });
// The script goes on when a library entry carries the demo, not merely when the import has
// answered.
await matchThat((match) => Boolean(match.demo));
say('Video and demo are tied together. Click the match to review it.');
