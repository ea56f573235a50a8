import { cpSync, globSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { basename, join, relative } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import { gzipSync } from 'node:zlib';
import { probeMedia } from '../../src/node/services/media/probe-media.ts';
import { startupDelayMs } from '../../src/node/services/demo/tuning.ts';
import { applyUpdate, newestFirst } from '../../src/shared/library/list-updates.ts';
import { videoSrcOf } from '../../src/shared/media-paths.ts';
import type { LibraryVideo } from '../../src/shared/records/library.ts';
import type { Settings } from '../../src/shared/records/settings.ts';
import { HeadlessApp } from '../pretend/headless-app.ts';
import { playMatch } from '../pretend/match-maker/play-match.ts';
import { tickrate } from '../pretend/match-maker/played-match.ts';
import { menuPostOf, postsOf } from '../pretend/match-maker/to-posts.ts';
import { writeRecordingOf } from '../pretend/match-maker/to-recording.ts';
import { createPretendPc } from '../pretend/pretend-pc.ts';
import { ffmpegProgram, writeRecording } from '../pretend/recording.ts';

const patienceMs = 90_000;

const made = mkdtempSync(join(tmpdir(), 'tolvanex-bench-'));
process.on('exit', () => rmSync(made, { recursive: true, force: true }));
// Long enough for the demo to be known by what is left when a round's start falls into a crash.
const played = playMatch({ seed: 24, rounds: 6, quick: true });
const seconds = Math.ceil(played.ticks / tickrate);
const demo = join(made, 'match.dem.gz');
writeRecordingOf(played, join(made, 'match.dem'));
writeFileSync(demo, gzipSync(readFileSync(join(made, 'match.dem'))));
const recordingStartMs = Math.floor(Date.now() / 1000) * 1000 - (seconds + 60) * 1000;
const recording = await writeRecording(made, seconds + 20, { startMs: recordingStartMs, size: '64x36' });
const posts = postsOf(played, { startMs: recordingStartMs + 10_000 });

const picture = Buffer.alloc(50_000, 'picture').toString('base64');

export type Road = {
  killed: number;
  lost: string[];
  files: string[];
  errors: string[];
  seconds: number;
  log: readonly string[];
};

/** The way of one match on a PC of its own, with so many kills at most. */
export async function walk(mostKills: number): Promise<Road> {
  const pc = await createPretendPc();
  const library = join(pc.folder, 'Matches');
  pc.writeSettings({ onboardingComplete: true, outputPath: library });
  cpSync(recording, join(pc.recordingRoot, 'video', basename(recording)), {
    recursive: true,
    preserveTimestamps: true,
  });
  const app = new HeadlessApp(pc);
  await pc.game.start();

  const lost: string[] = [];
  let killed = 0;
  /** How often the app may still die before the road goes on: nobody pulls the plug on one save all day. */
  let killsHere = 0;
  let longestLifeMs = 0;
  let goOn = () => {};
  const expectKills = (count: number, withinMs = 2000) => {
    killsHere = count;
    longestLifeMs = withinMs;
    goOn();
  };
  const randomMoment = () => setTimeout(Math.random() * longestLifeMs);
  let isDone = false;
  /** The match is played in a few seconds, by a clock of its own. */
  let gameMs: number | undefined;
  let standsStill = false;
  async function live() {
    for (;;) {
      const started = app.start({ now: gameMs }).then(
        () => void (standsStill = false),
        () => {},
      );
      await randomMoment();
      while (killsHere === 0 && !isDone) {
        await new Promise<void>((resolve) => (goOn = resolve));
        await randomMoment();
      }
      if (isDone || killed === mostKills) return started;
      killsHere--;
      killed++;
      // In this quick match, the moment that a write takes would be half a round.
      standsStill = true;
      await setTimeout(Math.random() * 200);
      // A power cut ends the app's workers too.
      await (Math.random() < 0.5 ? app.process.kill() : app.process.end());
      await started;
    }
  }

  async function play() {
    const all = [...posts, menuPostOf(played, posts.at(-1)!.atMs + 2000)];
    for (const [i, post] of all.entries()) {
      if (i % Math.ceil(all.length / 6) === 0) expectKills(1);
      // Between the last round and the menu pass seconds, in which a disk writes what it has.
      if (i === all.length - 1) await setTimeout(500);
      do {
        while (standsStill) await setTimeout(10);
        gameMs = post.atMs;
        await app.setClock(gameMs);
      } while ((await pc.game.post(post.payload)) !== 200);
    }
    gameMs = undefined;
    expectKills(4);
    await pc.game.close();
    const { path: videoPath } = await matchThat(() => true);
    expectKills(1);
    await again(() => app.rpc.demo.importDemoFiles.mutate({ paths: [demo] }));
    const { folderId } = await again(() => app.rpc.library.createFolder.mutate({ parent: '', text: 'Scrims' }));
    const videoSrc = videoSrcOf(videoPath);
    const notes: string[] = [];
    let customName = '';
    // Without a pause, so that most kills fall into a write.
    expectKills(5);
    do {
      const content = `Note ${notes.length}`;
      const moment = { kind: 'frame', v: 1, map: 'de_mirage', round: 1, tick: 1 } as const;
      await again(() =>
        app.rpc.notes.save.mutate({
          videoSrc,
          timestamp: 20,
          content,
          snapshot: moment,
          image: picture,
          thumb: picture,
        }),
      );
      notes.push(content);
      const name = `Match ${notes.length}`;
      await again(() => app.rpc.video.setLifecycle.mutate({ videoPath, bucket: 'keep', folderId, customName: name }));
      customName = name;
    } while (killsHere > 0 && killed < mostKills);
    // The demo queue leaves the start of the app alone: its work begins later.
    expectKills(3, startupDelayMs + 4000);
    await matchThat((match) => Boolean(match.demo));
    return { videoPath, folderId, notes, customName };
  }

  /** The user tries again when the app was gone before it answered. */
  async function again<T extends object>(ask: () => Promise<T>): Promise<T> {
    for (;;) {
      try {
        const answer = await ask();
        if ('success' in answer && !answer.success) lost.push(`refused: ${JSON.stringify(answer)}`);
        return answer;
      } catch (error) {
        if (!(error as Error).message.startsWith('The connection was lost')) throw error;
      }
    }
  }

  const matchThat = (isReady: (match: LibraryVideo) => boolean) =>
    new Promise<LibraryVideo>((resolve) => {
      let list: readonly LibraryVideo[] = [];
      const following = app.rpc.video.list.subscribe(undefined, {
        onData(update) {
          list = applyUpdate(list, update, newestFirst);
          const found = list.find(isReady);
          if (!found) return;
          following.unsubscribe();
          resolve(found);
        },
      });
    });

  const living = live();
  const end = await Promise.race([play(), setTimeout(patienceMs, undefined, { ref: false })]);
  isDone = true;
  goOn();
  await living;
  // What was cut off last may take a moment; then one start in peace.
  await setTimeout(3000);
  await app.process.quit();
  await app.start();
  await setTimeout(3000);
  let savedSeconds = 0;
  const ofNotes = new Set<string | undefined>();
  if (!end) lost.push('the road never came to its end');
  else {
    const { videoPath, folderId, notes, customName } = end;
    const found = await matchThat(() => true);
    if (found.path !== videoPath || !found.demo) lost.push('the match');
    const kept = await app.rpc.notes.getOnce.query({ videoSrc: videoSrcOf(videoPath) });
    for (const text of notes) if (!kept.some(({ content }) => content === text)) lost.push(`the note "${text}"`);
    const { videoTree = [] } = JSON.parse(readFileSync(join(pc.profile, 'settings.json'), 'utf8')) as Settings;
    const node = videoTree.find((each) => !each.droppable && each.data.path === videoPath);
    if (node?.parent !== folderId || node.text !== customName) lost.push('its folder');
    for (const note of kept) for (const path of [note.snapshotImagePath, note.snapshotThumbPath]) ofNotes.add(path);
    savedSeconds = (await probeMedia(ffmpegProgram, videoPath)).durationSeconds;
  }
  await app.process.quit();
  const files = globSync('**/*', { cwd: pc.folder, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map((entry) => join(entry.parentPath, entry.name))
    .filter((path) => !ofNotes.has(path))
    .map((path) => relative(pc.folder, path));
  const { errors, log } = app.process;
  await app.process.end();
  await pc.remove();
  return { killed, lost, files, errors, seconds: savedSeconds, log };
}
