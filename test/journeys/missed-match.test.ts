/*
 * Puts a finished match into a pretend PC's recording and timeline, then starts the headless app
 * three times against it. The first start is killed while the save is under way, the second has to
 * complete it, and the third has to leave the saved match alone. The starts share one profile and
 * one library folder, so each finds what the one before left behind.
 */
import { chmodSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import type { Sidecar } from '../../src/shared/records/sidecar.ts';
import type { CatchupProgress } from '../../src/shared/records/catchup-progress.ts';
import { HeadlessApp } from '../pretend/headless-app.ts';
import { MatchScript } from '../pretend/match-script.ts';
import { createPretendPc } from '../pretend/pretend-pc.ts';
import { ffmpegProgram, writeRecording } from '../pretend/recording.ts';
import { writeTimeline } from '../pretend/timeline.ts';

const startMs = Date.UTC(2026, 0, 31, 18);

/** A match of six minutes that Steam recorded while the app was closed. */
async function missAMatch() {
  const pc = await createPretendPc();
  onTestFinished(() => pc.remove());
  const { recordingRoot, profile, folder } = pc;
  await writeRecording(recordingRoot, 420, { startMs });
  // The match starts 30 s into the recording and its waits add up to 363 s, so it ends near 393 s,
  // inside the 420 s recorded.
  const match = new MatchScript({ startMs: startMs + 30_000 });
  match.freezeTime().wait(15).live().wait(8).kill('Ana', 'ak47', { headshot: true }).wait(120).roundEnd('CT');
  match.wait(5).freezeTime().wait(15).live().wait(180).roundEnd('CT').wait(20).menu();
  writeTimeline(recordingRoot, startMs, [match]);
  const library = join(folder, 'My matches');
  mkdirSync(profile, { recursive: true });
  writeFileSync(join(profile, 'settings.json'), JSON.stringify({ recordingPath: recordingRoot, outputPath: library }));
  return { pc, library, saved: () => readdirSync(library).filter((name) => /\.(mkv|json)$/.test(name)) };
}

test('a match that was missed is saved from Steam’s recording, once, though the app is killed meanwhile', async () => {
  const { pc, library, saved } = await missAMatch();
  // Slow enough to be caught in the act.
  const slowFfmpeg = join(pc.folder, 'ffmpeg');
  writeFileSync(slowFfmpeg, `#!/bin/sh\n${ffmpegProgram} "$@"\nstatus=$?\nsleep 2\nexit $status\n`);
  chmodSync(slowFfmpeg, 0o755);
  const env = { ...pc.env, TOLVANEX_FFMPEG_PATH: slowFfmpeg };
  const app = new HeadlessApp({ profile: pc.profile, env });
  onTestFinished(() => app.process.end());
  await app.start();
  const progress: (CatchupProgress | null)[] = [];
  app.rpc.gsi.onCatchupProgress.subscribe(undefined, { onData: (step) => progress.push(step) });
  // readdirSync throws while the library folder does not exist; waitFor retries after that just as
  // after a failed expectation.
  await vi.waitFor(() => expect(readdirSync(library).join()).toContain('.saving'), 20_000);
  const match = { total: 1, done: 0, mapName: 'de_mirage', startedAt: startMs + 30_000 };
  expect(await app.rpc.gsi.catchupProgress.query()).toMatchObject(match);
  await app.process.kill();
  expect(saved()).toEqual([]);
  // The expected list takes its length from the received one, so the number of steps is free, but
  // the first must be null and no later one may be.
  expect(progress).toEqual([null, ...progress.slice(1).map(() => expect.objectContaining(match))]);

  env.TOLVANEX_FFMPEG_PATH = '';
  await app.start();
  await vi.waitFor(() => expect(saved()).toHaveLength(2), 20_000);
  // The .json sorts before the .mkv of the same name, so the first entry is the sidecar.
  const sidecar = JSON.parse(readFileSync(join(library, saved()[0] ?? ''), 'utf8')) as Sidecar;
  expect(sidecar).toMatchObject({
    metadata: { mapName: 'de_mirage', gameMode: 'competitive' },
    events: expect.arrayContaining([expect.objectContaining({ type: 'kill', weapon: 'ak47', isHeadshot: true })]),
  });
  await vi.waitFor(() => expect(readdirSync(join(pc.profile, 'pending-saves'))).toEqual([]));
  await app.process.quit();
  await app.start();
  const looked = () =>
    app.process.log.some((line) => line.includes('Recovery leaves out de_mirage (already-extracted)'));
  // Both files exist before this start, so the count below means nothing until the log shows that
  // the recovery has looked at the match.
  await vi.waitFor(() => expect(looked()).toBe(true), 20_000);
  expect(saved()).toHaveLength(2);
  expect(readdirSync(library).toSorted()).toEqual(['Tolvanex Data', ...saved()].toSorted());
});
