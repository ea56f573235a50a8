// A library of 2,000 matches, as the window gets it, beside a plain reading of the same files.
import { mkdirSync, readFileSync, rmSync, utimesSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import { MatchCache } from '../../src/node/services/library/matches/match-cache.ts';
import { MatchList } from '../../src/node/services/library/matches/match-list.ts';
import { EventDataLoader } from '../../src/node/services/library/sidecar/event-data-loader.ts';
import { applyUpdate, newestFirst } from '../../src/shared/library/list-updates.ts';
import type { LibraryVideo } from '../../src/shared/records/library.ts';
import { AppProcess } from '../pretend/app-process.ts';
import { connectPage } from '../pretend/connect-page.ts';
import { playMatch } from '../pretend/match-maker/play-match.ts';
import { sidecarOf } from '../pretend/match-maker/to-sidecar.ts';
import { snapshotOf } from '../pretend/match-maker/to-snapshot.ts';
import { createPretendPc } from '../pretend/pretend-pc.ts';
import { figure, median } from './figure.ts';

const matchCount = 2000;
const pc = await createPretendPc();
const library = join(pc.folder, 'My matches');
const sidecarPath = (i: number) => join(library, `de_mirage_${i}.json`);
pc.writeSettings({ onboardingComplete: true, outputPath: library });
mkdirSync(library);

const clock = { startMs: Date.UTC(2026, 0, 5, 18) };
const played = playMatch();
/**
 * All matches share this content, a demo's snapshot included; only the id is set for each one, in
 * the loop below.
 */
const sidecar = { ...sidecarOf(played, clock), demo: snapshotOf(played, clock, 'match.demo.json.gz') };
for (let i = 0; i < matchCount; i++) {
  const metadata = { ...sidecar.metadata, id: `match-${i}` };
  writeFileSync(sidecarPath(i), JSON.stringify({ ...sidecar, metadata }, null, 2));
  const videoPath = join(library, `de_mirage_${i}.mkv`);
  writeFileSync(videoPath, '');
  // Gives the empty videos distinct times, one second apart and rising with the index. Files
  // written in one go could otherwise share a time.
  utimesSync(videoPath, 1_700_000_000 + i, 1_700_000_000 + i);
}

const app = new AppProcess({ ...pc, shell: 'browser' });

/** Opens the app and answers how long the window then waits for matches, and for all of them. */
async function openWindow() {
  const { client, close } = await connectPage(app);
  let list: readonly LibraryVideo[] = [];
  let onList = () => {};
  // The clock starts with the call, and the condition is looked at only when an update arrives.
  // Two things follow: a condition that is already true must not be waited for, and there can be
  // one wait at a time, since a new one replaces onList.
  const timeUntil = (isReached: () => boolean) => {
    const start = performance.now();
    return new Promise<number>((resolve) => {
      onList = () => isReached() && resolve(performance.now() - start);
    });
  };
  // Started before the subscription, so that the time covers the request as well as the answer.
  // Connecting the page is already over and not counted.
  const someListed = timeUntil(() => list.length > 0);
  client.video.list.subscribe(undefined, {
    onData(update) {
      // An update is applied to the list so far, so the updates have to be taken in the order they
      // come.
      list = applyUpdate(list, update, newestFirst);
      onList();
    },
  });
  const someMs = await someListed;
  // If the first update brought the whole list, no further one may follow, and waiting for it
  // would hang. Otherwise the second wait starts where the first ended: 300 ms and then 500 ms
  // make 800 ms for all.
  const allMs = list.length === matchCount ? someMs : someMs + (await timeUntil(() => list.length === matchCount));
  return {
    someMs,
    allMs,
    async change(i: number) {
      // The wait is set up before the file is written, so that the update can't slip by. The value
      // i marks the change; it has to differ from run to run, or an earlier run's change would
      // already meet the condition.
      const changed = timeUntil(() => list.some(({ videoStartTime }) => videoStartTime === i));
      writeFileSync(sidecarPath(i), JSON.stringify({ ...sidecar, videoStartTime: i }));
      return changed;
    },
    async close() {
      close();
      await app.quit();
    },
  };
}

const times = { plain: [], newSome: [], newAll: [], all: [], change: [], rescan: [] } as Record<string, number[]>;
const log = { debug() {}, info() {}, warn: console.error, error: console.error };
/**
 * A list in this process, without app or window, for the time of a rescan alone. It has a cache
 * file of its own and so leaves the app's untouched.
 */
const matches = new MatchList({
  matchFolders: () => [library],
  videoTree: () => [],
  eventData: new EventDataLoader({ log }),
  cache: new MatchCache({ path: join(pc.profile, 'other.cache'), log }),
  onChanged() {},
  log,
});
const timeOf = async (job: () => unknown) => {
  const start = performance.now();
  await job();
  return performance.now() - start;
};

for (let run = 1; run <= 5; run++) {
  // The yardstick for all figures: each sidecar read and parsed, one after the other, with nothing
  // kept.
  const plain = await timeOf(() => {
    for (let i = 0; i < matchCount; i++) JSON.parse(readFileSync(sidecarPath(i), 'utf8'));
  });
  times.plain?.push(plain);
  // Without its cache the app meets the library as a new one. The force option lets the first run
  // pass if there is no such file yet.
  rmSync(join(pc.profile, 'matches.cache'), { force: true });
  const first = await openWindow();
  times.newSome?.push(first.someMs);
  times.newAll?.push(first.allMs);
  await setTimeout(1000);
  await first.close();
  // The cache is left in place this time, so this start can use what the first one stored.
  const second = await openWindow();
  times.all?.push(second.allMs);
  // What else the app does at its start.
  await setTimeout(5000);
  times.change?.push(await second.change(run));
  await second.close();
  // The first refresh takes in the match that was just changed, and in the first run the whole
  // library. Only after it is there a rescan without changes to measure.
  await matches.refresh();
  times.rescan?.push(await timeOf(() => matches.refresh()));
}
await app.end();
await pc.remove();

const against = median(times.plain ?? []);
for (const [name, key] of [
  ['first matches of a new library of 2,000', 'newSome'],
  ['all matches of a new library', 'newAll'],
  ['all matches at a later start', 'all'],
  ['a rescan without changes', 'rescan'],
  ['a changed match in the window', 'change'],
] as const) {
  figure({ name, value: median(times[key] ?? []), unit: 'ms', against });
}
